/*
 * Turns stock history records into table rows: sorted by time, with the quantity put under in or
 * out by type, and changes told in Thai. `historyRows` makes the rows and calls `itemUpdateFields`
 * for the types that carry changes. The records passed in are copied, not altered.
 */
import { toNumber } from '../../../contracts/rules';
import { dateInWords } from '../../core/utils';
import type { ItemHistory } from '../../services/products';

/**
 * A type in neither this list nor the next gets 0 for both quantities, so a new kind of movement
 * must be added to one of them to count.
 */
const INCOMING = [
  'item:create',
  'stock:adjust_stock:increment',
  'stock:unpack',
  'stock:receipt_canceled_and_return',
  'stock:goods_receipt',
  'stock:create',
  'stock:transfer_stock_in',
];
const OUTGOING = [
  'stock:split_unit',
  'stock:clear',
  'stock:adjust_stock:decrement',
  'stock:delete',
  'stock:receipt_restore_and_cut_stock',
  'pos:sell',
  'stock:transfer_stock_out',
  'delivery_note:delivery',
];
const WITH_CHANGES = ['price:update', 'stock:update', 'unit:update'];

const FIELD_NAMES = new Map([
  ['name', 'ชื่อหน่วยนับ'],
  ['contains', 'ขนาดบรรจุ'],
  ['min', 'จุดสั่งซื้อ'],
  ['pricePerUnit', 'ราคาขายต่อหน่วย'],
  ['costPerUnit', 'ต้นทุนต่อหน่วย'],
  ['unitName', 'หน่วยนับ'],
  ['barcodes', 'บาร์โค้ด'],
]);

/**
 * A sale's last word must have this length to pass as a receipt number: `260313-K7M2QX4D` has 6 +
 * 1 + 8 = 15.
 */
const DOCUMENT_NUMBER_LENGTH = 15;

export interface HistoryRow extends ItemHistory {
  userName?: string | null;
  unitName?: string;
  /** The first row of its day. */
  isGroupBy: boolean;
  /** The number of a sale's receipt. */
  clipboard?: string;
  inQuantity: number;
  outQuantity: number;
  /**
   * Undefined unless the price is a number; a record may hold an empty text instead.
   */
  total?: number;
  changes: string;
}

/** The records as the table shows them, the oldest first. Without `showsCost` a change of cost goes unmentioned. */
export function historyRows(histories: readonly ItemHistory[], showsCost: boolean): HistoryRow[] {
  // Records without a time are dropped, as they can't be placed. `filter` makes a new array, so
  // `sort` leaves the caller's list alone. Comparing texts gives the order of time as long as the
  // times are ISO texts of one form.
  const dated = histories.filter(({ createdAt }) => createdAt).sort((a, b) => a.createdAt.localeCompare(b.createdAt));
  const dayOf = (history: ItemHistory | undefined) => dateInWords(history?.createdAt, 'yyyyMMdd', '');
  return dated.map((history, index) => {
    const { historyType, remark, pricePerUnit } = history;
    const quantity = toNumber(history.quantity);
    const lastWord = historyType === 'pos:sell' ? remark?.split(' ').at(-1) : undefined;
    // The cost is taken out before the wording, so no stray comma is left in the text.
    const { costPerUnit: _, ...withoutCost } = history.fields ?? {};
    return {
      ...history,
      userName: history.user?.name,
      unitName: history.unit?.name,
      isGroupBy: dayOf(history) !== dayOf(dated[index - 1]),
      clipboard: lastWord?.length === DOCUMENT_NUMBER_LENGTH ? lastWord : undefined,
      inQuantity: INCOMING.includes(historyType) ? quantity : 0,
      outQuantity: OUTGOING.includes(historyType) ? quantity : 0,
      total: typeof pricePerUnit === 'number' ? pricePerUnit * quantity : undefined,
      changes: WITH_CHANGES.includes(historyType) ? itemUpdateFields(showsCost ? history.fields : withoutCost) : '',
    };
  });
}

/** What was changed, in Thai as the rest of a history is. Only the empty text is nothing: 0 is a value. */
export function itemUpdateFields(fields: ItemHistory['fields'] | undefined): string {
  const phrases = Object.entries(fields ?? {}).flatMap(([field, pair]) => {
    const name = FIELD_NAMES.get(field);
    if (!name || !Array.isArray(pair)) return [];
    const [before, after] = pair;
    // `['', 5]` is told as added, `['กล่อง', '']` as removed, and a pair of empty texts not at
    // all. `[0, 12]` passes on to the phrase for a change, because 0 is compared strictly.
    if (before === '') return after === '' ? [] : `เพิ่ม${name} ${after}`;
    return after === '' ? `ลบ${name}` : `แก้ไข${name} จาก "${before}" เปลี่ยนเป็น "${after}"`;
  });
  return phrases.join(', ');
}
