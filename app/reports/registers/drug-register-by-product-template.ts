/*
 * Splits a register into one template for each product and receipt, each printing its particulars
 * above its own lines. A key made from the product and its stock decides which lines belong
 * together. Every group becomes a register of its own, so the base class numbers and pads its
 * lines afresh.
 */
import type { RegisterLine } from '../../../contracts/rules';
import { groupBy } from '../../core/utils';
import type { Cell } from '../../documents';
import type { DrugRegisterReport } from '../../services/registers';
import { DrugRegisterTemplate, addressText, dayText, itemText, type ColumnLayout } from './drug-register-template';
import type { RegisterColumn } from './register-forms';

const COLUMNS: [RegisterColumn, ColumnLayout][] = [
  ['no', ['ลำดับ', 'center', 12]],
  ['date', ['วันที่ซื้อ/ขาย', 'center', 24]],
  ['from', ['จาก', 'left', 40]],
  ['to', ['ถึง', 'left', 40]],
  ['lotNo', ['เลขที่/อักษร\nของครั้งที่ผลิต', 'center', 32]],
  ['quantity', ['จำนวน / ปริมาณ', 'center', 24]],
  ['signature', ['ลายมือ\nผู้มีหน้าที่ปฏิบัติการ', 'center', 36]],
  ['remark', ['หมายเหตุ', 'left']],
];

/** The sheets of one product as it was received once: its particulars, and the lines that belong to it. */
export class DrugRegisterByProductTemplate extends DrugRegisterTemplate {
  protected readonly remarkWords: [string, string] = ['ใบสั่งซื้อสินค้า ', 'ใบรับสินค้า '];
  protected readonly columns = COLUMNS;

  /** One for each product and lot, in the order of their first lines. */
  static forEachProduct(register: DrugRegisterReport): DrugRegisterByProductTemplate[] {
    // The key is JSON text starting with a bracket, so it can't look like an array index, which
    // Object.values would move to the front.
    const keyed = register.items.map(line => ({ ...line, key: productKey(line) }));
    return Object.values(groupBy(keyed, 'key')).map(items => new DrugRegisterByProductTemplate({ ...register, items }));
  }

  protected createHead(): Cell[] {
    // A group has at least one line. The first can speak for the others on name, unit, maker, lot,
    // supplier, quantity received and day, since all of these are in the key.
    const [first] = this.register.items;
    return [
      addressText(this.register.place),
      { content: `ชื่อยา: ${itemText(first)}`, styles: { bold: true, padY: 1 } },
      { content: particulars(first), styles: { padX: 0.25, padY: 1.5 } },
    ];
  }
}

/**
 * Missing, null, 0 and empty parts all count as the same empty text. The date is cut to the day,
 * so the time of a receipt doesn't split a group. JSON keeps the parts apart: 'ab', 'c' and 'a',
 * 'bc' give different keys, which plain joining would not.
 */
function productKey({ displayName, unit, manufacturer, stock }: RegisterLine): string {
  const lot = [stock?.lotNo, stock?.goodsReceipt?.from?.name, stock?.addedQuantity, dayText(stock?.date)];
  return JSON.stringify([displayName, unit?.name, manufacturer, ...lot].map(part => String(part || '')));
}

/** What isn't known is left as dots, to be written on. */
function particulars({ manufacturer, unit, stock }: RegisterLine): string {
  const pieces: [label: string, value: string | number | null | undefined, dots: number][] = [
    ['ชื่อผู้ผลิต/ผู้นำเข้า', manufacturer, 40],
    ['เลขที่หรืออักษรของครั้งที่ผลิต', stock?.lotNo, 24],
    ['ขนาดบรรจุ', unit?.weight && unit.weightUnit && `${unit.weight} ${unit.weightUnit}`, 16],
    ['ได้มาจาก', stock?.goodsReceipt?.from?.name, 40],
    ['จำนวนรับ', stock?.addedQuantity, 16],
    ['วันที่รับ', dayText(stock?.date), 24],
    ['อ้างอิง', stock?.goodsReceipt?.documentNo, 24],
  ];
  // A received quantity of 40 becomes '40' and four spaces, while null or 0 becomes 16 dots. The
  // last trim removes the spaces left behind the final value.
  return pieces
    .map(([label, value, dots]) => `${label}: ${value ? `${value}    ` : '.'.repeat(dots)}`)
    .join(' ')
    .trimEnd();
}
