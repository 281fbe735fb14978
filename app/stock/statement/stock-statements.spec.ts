/*
 * Runs StockStatements against a test shop and reads the finished cards back from what describe
 * returns. The first test follows imported stock through the statements; the second covers the
 * older reports, the hiding of costs, the cut-off day and a failed read.
 */
import { addDays, endOfDay, startOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { PdfTemplate, Section, Table } from '../../documents';
import { AppServices } from '../../platform/host';
import { InventoryServices } from '../../services/products';
import { StockOperations } from '../../services/stock';
import { openTestShop, type TestShop } from '../../testing';
import type { OldHistory } from './item-history-report-pdf-template';
import { StockStatements } from './stock-statements';

let shop: TestShop;
beforeEach(async () => {
  shop = await openTestShop();
  await shop.db.commit([{ _id: 'contacts:profile', name: 'ร้านยา' }], []);
});
afterEach(() => shop.close());

/**
 * The second unit starts below zero, to show that a negative import is told as goods gone out.
 */
const units = [
  { _id: 'u1', name: 'แผง', contains: 1, min: 5, costPerUnit: 2.5, addedQuantity: 1200 },
  { _id: 'u2', name: 'กล่อง', contains: 10, addedQuantity: -3 },
];
const product = { _id: 'items:1', displayName: 'Aspirin', units };

/**
 * Whole days, from the first moment of start to the last of end; without an end, a single day.
 */
async function cards(start: Date, end = start) {
  const range = { start: startOfDay(start), end: endOfDay(end) };
  return (await shop.get(StockStatements).getStatements([product], range, 'สาขา 1')).map(read);
}

/**
 * Flattens the four boxes into one record of title and value. The stamp is the one mark placed on
 * the last page, so it tells an older report from a statement.
 */
function read(template: PdfTemplate) {
  const { table, opening, marks } = template.describe() as Section;
  const boxes = (opening![1] as Table[]).flatMap(({ body }) => body.map(({ title, value }) => [title, value]));
  return { rows: table!.body, boxes: Object.fromEntries(boxes), isStamped: marks!.some(({ on }) => on === 'last') };
}

it('runs each unit from its opening balance to its stock, also to one below zero', async () => {
  const yesterday = addDays(new Date(), -1);
  await shop.get(StockOperations).importItems([product]);
  // Yesterday to tomorrow, so that today's import falls inside. The last two cards are the
  // statements, whether or not older reports stand before them.
  const [strip, box] = (await cards(yesterday, addDays(yesterday, 2))).slice(-2);
  expect(strip).toMatchObject({
    boxes: { สาขา: 'สาขา 1', หน่วยนับ: 'แผง', รับเข้า: '1,200', จ่ายออก: '-', ต้นทุน: '-' },
    rows: [
      { no: 1, type: 'ยอดยกมา', inQuantity: '', amount: '0' },
      { no: 2, type: 'import_stock', inQuantity: '1,200', amount: '1,200' },
    ],
  });
  expect(box!.rows).toMatchObject([{ amount: '0' }, { inQuantity: '', outQuantity: '3', amount: '-3' }]);
  // A period that ended before the import has an opening balance and no movements.
  expect((await cards(yesterday)).at(-1)!.rows).toMatchObject([{ type: 'ยอดยกมา', amount: '0' }]);
});

it('puts the older reports in front for days before July 2026', async () => {
  await shop.get(StockOperations).importItems([product]);
  // The three entries name the same unit in three ways: by unitId, by _id and by name. The last
  // has a type that counts neither in nor out.
  const histories: OldHistory[] = [
    { unit: { unitId: 'u1' }, historyType: 'stock:create', quantity: 10, costPerUnit: 2.5, sumInStock: 10 },
    { unit: { _id: 'u1' }, historyType: 'pos:sell', quantity: 10, pricePerUnit: 4, sumInStock: 0 },
    { unit: { unitName: 'แผง' }, historyType: 'stock:update', quantity: 1, costPerUnit: 1, sumInStock: -1 },
  ];
  const reading = vi.spyOn(shop.get(InventoryServices), 'getItemHistoriesByOnline');
  reading.mockResolvedValue(histories as never);
  const stamps = async (start: Date) => (await cards(start)).map(({ isStamped }) => isStamped);

  // A user without a role sees no costs, yet still the sales of 10 × 4 = 40.
  shop.get(AppServices).setUser({ _id: 'contacts:clerk' });
  expect((await cards(new Date(2026, 5, 30)))[0]).toMatchObject({
    boxes: { ต้นทุน: '-', ต้นทุนรวม: '-', ยอดขาย: '40.00', 'กำไร/ขาดทุน': '-' },
    rows: Array(3).fill({ costPerUnit: '', cost: '' }),
  });

  shop.get(AppServices).setUser({ _id: 'contacts:owner', role: 'leader' });
  // Costs add up to 10 × 2.5 + 0 + 1 × 1 = 26, which leaves 14 of the 40.
  const [strip, box] = await cards(new Date(2026, 5, 30));
  expect(strip).toMatchObject({
    boxes: { ต้นทุน: '2.50', คงเหลือ: '1,200', รับเข้า: '10', จ่ายออก: '10', ต้นทุนรวม: '26.00', 'กำไร/ขาดทุน': '14.00' },
    rows: [
      { inQuantity: '10', cost: '25', amount: '10' },
      { outQuantity: '10', price: '40', amount: '0' },
      { inQuantity: '', outQuantity: '', amount: '-1' },
    ],
  });
  // A unit without entries of its own still gets a card, since its product has some.
  expect(box).toMatchObject({ rows: [], boxes: { รับเข้า: '-', ยอดขาย: '-' } });
  // The stock sums must go into copies, not into the units that were passed in.
  expect(units[0]).not.toHaveProperty('sumQuantity');
  // Both older reports come before both statements; from 1 July on there are none.
  expect(await stamps(new Date(2026, 5, 30))).toEqual([true, true, false, false]);
  expect(await stamps(new Date(2026, 6, 1))).toEqual([false, false]);
  // When the histories can't be read, the statements still come.
  reading.mockRejectedValue(new Error('no line'));
  expect(await stamps(new Date(2026, 5, 30))).toEqual([false, false]);
});
