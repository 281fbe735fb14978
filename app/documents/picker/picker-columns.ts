/*
 * Describes the columns of the picker's tables as data: a title, a width and functions that take
 * text or a date from a line. Small builders make the money and stock columns, and the exported
 * lists, one for each sort of table, combine them with shared groups.
 */
import { formatNumber } from '@angular/common';
import { amountOrNull, toNumber } from '../../../contracts/rules';
import type { PickedLine } from './picked-lines';

/** A column behind the product's own. */
export interface PickerColumn {
  title: string;
  /** In pixels. */
  width: number;
  isFigure?: boolean;
  text?(line: PickedLine): string | null | undefined;
  isBad?(line: PickedLine): boolean;
  /** Shown in the given format, with how long ago it was beneath where that is asked for. */
  date?: { of(line: PickedLine): string | undefined; format: string; withAge?: boolean };
}

const figure = (value: unknown, digits: string): string => formatNumber(toNumber(value), 'en-US', digits);
/**
 * Zero gives an empty text, on which `left` relies; 1234.5 gives 1,234.5.
 */
const count = (value: unknown): string => (toNumber(value) ? figure(value, '1.0-2') : '');
/**
 * Unlike `count`, this goes by null and not by zero, and has two decimals throughout: 1234.5 gives
 * ฿1,234.50.
 */
const baht = (value: unknown): string => (amountOrNull(value) === null ? '' : `฿${figure(value, '1.2-2')}`);

const amount = (title: string, of: (line: PickedLine) => unknown): PickerColumn => ({
  title,
  width: 96,
  isFigure: true,
  text: line => baht(of(line)),
});

const left = (of: (line: PickedLine) => unknown): PickerColumn => ({
  title: 'คงเหลือ',
  width: 72,
  isFigure: true,
  // 3 reads 3x and zero reads as sold out. A stock of -2 reads -2x and is marked bad.
  text: line => (count(of(line)) ? `${count(of(line))}x` : 'หมด'),
  isBad: line => toNumber(of(line)) < 0,
});

const UNIT: PickerColumn[] = [
  { title: 'บาร์โค้ด', width: 124, text: ({ barcode }) => barcode },
  { title: 'หน่วยนับ', width: 68, text: ({ unitName }) => unitName },
];
const PRICES = [
  amount('ราคาหน้าร้าน', ({ pricePerUnit }) => pricePerUnit),
  amount('ต้นทุน', ({ unit }) => unit?.costPerUnit),
];
const LOT: PickerColumn = { title: 'ล็อตผลิต', width: 104, text: ({ lotNo }) => lotNo };
/**
 * Shared by two lists. The expired list spreads it into a new object to add the age, so the
 * documents' column stays without.
 */
const expiry = { of: ({ expiredDate }: PickedLine) => expiredDate, format: 'd/M/yy' };

export const STOCK_COLUMNS: PickerColumn[] = [
  ...UNIT,
  { title: 'หมวดหมู่สินค้า', width: 160, text: ({ category }) => category?.name },
  ...PRICES,
];

export const OUT_OF_STOCK_COLUMNS: PickerColumn[] = [
  ...UNIT,
  left(({ sumQuantity }) => sumQuantity),
  { title: 'จุดสั่งซื้อ', width: 64, isFigure: true, text: ({ min }) => count(min) },
  {
    title: 'แจ้งเตือนเมื่อ',
    width: 140,
    date: { of: ({ minInStockAt }) => minInStockAt, format: 'd/M/yy, HH:mm', withAge: true },
  },
  ...PRICES,
];

export const EXPIRED_COLUMNS: PickerColumn[] = [
  ...UNIT,
  left(({ quantity }) => quantity),
  LOT,
  { title: 'วันหมดอายุ', width: 124, date: { ...expiry, withAge: true } },
  ...PRICES,
];

/**
 * Prices pass through `|| null` here, so a zero leaves the cell empty, whereas `PRICES` hands its
 * values on unchanged.
 */
export const DOCUMENT_COLUMNS: PickerColumn[] = [
  ...UNIT,
  LOT,
  { title: 'วันที่ผลิต', width: 68, date: { of: ({ manufacturedDate }) => manufacturedDate, format: 'd/M/yy' } },
  { title: 'วันหมดอายุ', width: 68, date: expiry },
  { title: 'จำนวน', width: 56, isFigure: true, text: ({ quantity }) => count(quantity) },
  amount('ต่อหน่วย', ({ pricePerUnit }) => pricePerUnit || null),
  amount('ราคา', ({ total }) => total || null),
];
