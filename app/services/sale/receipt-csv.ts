/*
 * Turns receipts into the text of a CSV table, encoded for use in an address. Each receipt is
 * spread over as many rows as it has lines: the first row carries the cells of the receipt, the
 * others leave them empty, and the cells of the line follow. The line cells come from one of two
 * builders, chosen by `itemType`, and both must fill the same columns. Totals are added up from
 * the receipts themselves, not from the rows.
 */
import {
  toNumber,
  withoutNoise,
  type DocumentSummary,
  type PaymentSplit,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { PaymentChannel } from '../../core/records';
import { dateInWords } from '../../core/utils';

/** A stored receipt, or the model of one. */
export type ExportedReceipt = Pick<
  StoredReceipt | Receipt,
  'itemType' | 'status' | 'documentNo' | 'paidAt' | 'date' | 'paymentChannel' | 'change' | 'subtotal' | 'grandTotal'
> & {
  to?: { name?: string };
  billPrices?: readonly { slug?: string; price?: number | null }[];
  items: readonly object[];
};

type Cell = string | number;

/**
 * 22 columns: 14 for the receipt and 8 for the line. A column added here needs a cell at the same
 * place in `headCells`, or in both `itemCells` and `documentCells`, and `HEAD_CELLS` must follow
 * the first group.
 */
const HEADER = [
  ...['ลำดับ', 'วันที่', 'ลูกค้า', 'ใบเสร็จรับเงิน', 'สถานะ', 'เงินสด', 'บัตรเครดิต', 'พร้อมเพย์', 'คนละครึ่ง', 'เงินทอน'],
  ...['มูลค่าสินค้า', 'ส่วนลด', 'VAT', 'มูลค่าใบเสร็จ', 'รหัส/บาร์โค้ด', 'รายละเอียด', 'ล็อต', 'หน่วยนับ', 'จำนวน', 'ราคา'],
  ...['ส่วนลด', 'รวม'],
];
/** Cells of the receipt itself; they stand on its first line only. */
const HEAD_CELLS = 14;

const STATUS: Record<string, string> = {
  idle: 'รอชำระ',
  paid: 'ชำระแล้ว',
  canceled_and_return: 'ยกเลิก/คืนสินค้า',
  canceled_and_no_return: 'ยกเลิก/ไม่คืนสินค้า',
};

/**
 * The order is that of the four payment columns in the header.
 */
const CHANNELS: [channel: PaymentChannel, part: keyof PaymentSplit][] = [
  [PaymentChannel.CASH, 'cash'],
  [PaymentChannel.CREDIT, 'credit'],
  [PaymentChannel.QRCODE, 'qrcode'],
  [PaymentChannel.HALFHALF, 'halfHalf'],
];

/** The income report as part of an address: a row for each line sold, then the totals. */
export function receiptsCSV(receipts: readonly ExportedReceipt[]): string {
  // A receipt without lines gives no row, yet it keeps its number and counts in the totals, so the
  // numbering can go from 1 to 3.
  const rows = receipts.flatMap((receipt, index) =>
    receipt.items.map((line, place) => [
      ...(place ? Array<Cell>(HEAD_CELLS).fill('') : headCells(receipt, index + 1)),
      ...(receipt.itemType === 'document'
        ? documentCells(line as DocumentSummary)
        : itemCells(line as StoredReceiptLine)),
    ]),
  );
  const table: Cell[][] = [HEADER, ...rows, [], [], ...totals(receipts)];
  // The byte order mark lets spreadsheet programs read the Thai text as UTF-8.
  return encodeURIComponent(`\ufeff${table.map(row => row.join(',')).join('\n')}`);
}

function headCells(receipt: ExportedReceipt, number: number): Cell[] {
  const { to, documentNo, status = '', change, subtotal, grandTotal } = receipt;
  return [
    number,
    dateInWords(receipt.paidAt || receipt.date, 'dd/MM/yy HH:mm', ''),
    plain(to?.name),
    plain(documentNo),
    plain(STATUS[status] ?? status),
    ...CHANNELS.map(([channel, part]) => amount(paidThrough(receipt, channel, part))),
    change ?? 0,
    amount(subtotal),
    amount(footPrice(receipt, 'discount')),
    amount(footPrice(receipt, 'vat7')),
    amount(grandTotal),
  ];
}

/**
 * The discount is stored above zero for each piece and shown below it: 10 becomes -10.00. A
 * missing quantity is written as 0, a missing price as nothing.
 */
function itemCells(line: StoredReceiptLine): Cell[] {
  const { barcode, name, displayName, unit, quantity, pricePerUnit, discountPrice, total } = line;
  const { lotNo } = line as { lotNo?: string };
  return [
    ...[barcode, name || displayName, lotNo, unit?.name].map(plain),
    quantity ?? 0,
    amount(pricePerUnit),
    amount(0 - toNumber(discountPrice)),
    amount(total),
  ];
}

/**
 * A document counts as one piece. Its stored subtotal of 0 is shown as 0.00, while a missing one
 * stays empty, and a grand total below zero is left empty.
 */
function documentCells(line: DocumentSummary): Cell[] {
  const { sentDate, documentNo } = (line.deliveryNote ?? {}) as { sentDate?: string; documentNo?: string };
  const sent = dateInWords(sentDate, 'dd/MM/yy', '');
  return [
    plain(documentNo),
    plain(describe(line)),
    sent && `วันที่จัดส่ง ${sent}`,
    '',
    1,
    amount(line.subtotal, true),
    amount(0 - toNumber(footPrice(line, 'discount'))),
    toNumber(line.grandTotal) < 0 ? '' : amount(line.grandTotal, true),
  ];
}

/** What a document was made from, and how many goods it holds. */
function describe({ refNo, refNo2, items }: DocumentSummary): string {
  if (!items?.length) return '';
  const references = [refNo, refNo2].filter(Boolean);
  const count = `สินค้า ${items.length} รายการ`;
  // For references A and B and three goods this gives "A, B, (สินค้า 3 รายการ)"; `plain` then
  // takes the commas out.
  return [...references, references.length ? `(${count})` : count].join(', ');
}

function totals(receipts: readonly ExportedReceipt[]): Cell[][] {
  const sum = (of: (receipt: ExportedReceipt) => number) => {
    // Rounding noise is removed after adding up, so a sum that is zero but for noise is written as
    // 0 and not as 0.00.
    const total = withoutNoise(receipts.reduce((all, receipt) => all + of(receipt), 0));
    return total ? total.toFixed(2) : 0;
  };
  const worth = ({ grandTotal }: ExportedReceipt) => toNumber(grandTotal);
  // Any status but `paid` goes to the second total, an unpaid receipt too: 5 idle and 107 canceled
  // make 112.00.
  const isPaid = ({ status }: ExportedReceipt) => status === 'paid';
  const rows: [label: string, value: Cell][] = [
    ['ยอดรวม', sum(worth)],
    ['ยอดยกเลิก', sum(receipt => (isPaid(receipt) ? 0 : worth(receipt)))],
    ['ยอดสุทธิ', sum(receipt => (isPaid(receipt) ? worth(receipt) : 0))],
    ['มูลค่าส่วนลด', sum(discountOf)],
    ['VAT', sum(receipt => toNumber(footPrice(receipt, 'vat7')))],
    ['จำนวนใบเสร็จรับเงิน', receipts.length],
  ];
  // Seven empty cells put the label in the eighth column and the value in the ninth.
  return rows.map(row => [...Array<Cell>(7).fill(''), ...row]);
}

/** Of the bill, whose discount is stored below zero, and of each piece sold. */
function discountOf(receipt: ExportedReceipt): number {
  const lines = receipt.items as readonly Partial<StoredReceiptLine>[];
  return lines.reduce(
    (sum, { discountPrice, quantity }) => sum + toNumber(discountPrice) * toNumber(quantity),
    Math.abs(toNumber(footPrice(receipt, 'discount'))),
  );
}

function paidThrough(receipt: ExportedReceipt, channel: PaymentChannel, part: keyof PaymentSplit) {
  const { paymentChannel, grandTotal } = receipt;
  // A split payment gives each channel its own part; a single channel takes the whole grand total.
  // `typeof null` is 'object' too, hence the `?.`.
  if (typeof paymentChannel === 'object') return paymentChannel?.[part];
  return paymentChannel === channel ? grandTotal : undefined;
}

const footPrice = ({ billPrices }: Pick<ExportedReceipt, 'billPrices'>, slug: string) =>
  billPrices?.find(entry => entry.slug === slug)?.price;

/** Cells are not quoted: a comma or a new line would begin another one. */
const plain = (text: string | null | undefined): string =>
  (text ?? '').replaceAll(',', '').replace(/\s*[\r\n]+\s*/g, ' ');

/** Two decimals; nothing for an amount of 0, unless that says something. */
function amount(value: number | null | undefined, showsZero = false): string {
  const number = toNumber(value);
  // 0 gives an empty cell, or 0.00 with `showsZero`; null and undefined stay empty either way.
  return number || (showsZero && typeof value === 'number') ? number.toFixed(2) : '';
}
