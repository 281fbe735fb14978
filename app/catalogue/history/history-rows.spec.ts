/*
 * Pins down how history records become table rows and how changed fields are put into words. The
 * Thai phrases are compared whole, so a new wording in the code has to be made here too.
 */
import { expect, it } from 'vitest';
import type { ItemHistory } from '../../services/products';
import { historyRows, itemUpdateFields } from './history-rows';

/**
 * Months count from 0, so 2 is March. The time is local, then written as ISO text, by which the
 * rows are sorted.
 */
const history = (day: number, hour: number, fields: Partial<ItemHistory>) =>
  ({ createdAt: new Date(2026, 2, day, hour).toISOString(), quantity: '', pricePerUnit: '', ...fields }) as ItemHistory;

it('puts records in the order of time, with their day, direction, total and receipt', () => {
  const sale = { historyType: 'pos:sell', quantity: 2, pricePerUnit: 25, remark: 'ใบเสร็จ 260313-K7M2QX4D' };
  // Given newest first, so that the test fails without sorting. Hours 23 and 0 are an hour apart
  // but on two days.
  const records = [
    history(13, 0, sale),
    history(12, 23, { historyType: 'stock:negative_unpack', quantity: 3, remark: '260313-K7M2QX4D' }),
    history(12, 1, { historyType: 'stock:create', quantity: 5 }),
  ];
  // The unpacking is of a type in neither list, so both its quantities are 0. The sale's total is
  // 25 × 2 = 50.
  expect(historyRows(records, true)).toMatchObject([
    { isGroupBy: true, inQuantity: 5, outQuantity: 0, total: undefined },
    { isGroupBy: false, inQuantity: 0, outQuantity: 0, clipboard: undefined },
    { isGroupBy: true, inQuantity: 0, outQuantity: 2, total: 50, clipboard: '260313-K7M2QX4D' },
  ]);
});

it('keeps a changed cost from those who may not see costs', () => {
  const change = history(12, 9, { historyType: 'unit:update', fields: { costPerUnit: ['', 7], min: ['', 5] } });
  const told = (showsCost: boolean) => historyRows([change], showsCost)[0].changes;
  expect([told(true), told(false)]).toEqual(['เพิ่มต้นทุนต่อหน่วย 7, เพิ่มจุดสั่งซื้อ 5', 'เพิ่มจุดสั่งซื้อ 5']);
});

// `shelf` has no Thai name and is passed over.
it.each<[ItemHistory['fields'], string]>([
  [{ pricePerUnit: [0, 12], shelf: ['A', 'B'] }, 'แก้ไขราคาขายต่อหน่วย จาก "0" เปลี่ยนเป็น "12"'],
  [{ name: ['กล่อง', ''], min: ['', ''] }, 'ลบชื่อหน่วยนับ'],
])('words the changes %j', (fields, words) => expect(itemUpdateFields(fields)).toBe(words));
