/*
 * Feeds a StockCount one product with made-up lots and prices, then compares its rows and totals.
 * The count helper builds the product and the rules around a fixed moment, and a test passes only
 * what matters to it. The first group covers the order of rows, minimums, empty units and
 * branches; the second covers expiry, both as a warning and as a filter.
 */
import { addDays, addHours } from 'date-fns';
import { describe, expect, it } from 'vitest';
import { MAIN_BRANCH, type ItemRecord, type PriceRecord, type StockLot } from '../../../../contracts/rules';
import { StockCount, type InventoryTotals } from './stock-count';

const NOW = new Date('2026-05-04T06:00:00.000Z');
/**
 * The cost of 4 is what a lot without a cost of its own falls back to.
 */
const STRIP = { _id: 'strip', name: 'แผง', sku: 'P-1', barcode: '885001', costPerUnit: 4 };
const BOX = { _id: 'box', name: 'กล่อง' };

const inDays = (days: number, hours = 0) => addHours(addDays(NOW, days), hours).toISOString();
/**
 * The extra fields are spread last, so a case can replace even the unit id.
 */
const lot = (quantity: number, more: StockLot = {}): StockLot => ({ unitId: 'strip', quantity, ...more });
const pending = (quantity: number, more: StockLot = {}) => lot(quantity, { stockType: 'pending', ...more });

interface Case {
  item?: ItemRecord;
  prices?: PriceRecord[];
  notice?: number;
  branchId?: string;
}

function count(lots: StockLot[], { item, prices = [], notice, branchId = MAIN_BRANCH }: Case = {}) {
  const counted = new StockCount({ branchId, now: NOW, notice });
  // Units given by a case replace the strip altogether, while the product's id stays fixed.
  counted.add({ item: { name: 'Paracetamol', units: [STRIP], ...item, _id: 'items:para' }, lots, prices });
  return counted;
}

describe('the whole stock', () => {
  it('has a row for each lot in the order of selling, and a bare one for a unit without any', () => {
    const first = { orderIndex: 0, lotNo: 'A1', date: inDays(-9), expiredDate: inDays(400), manufacturedDate: '' };
    // The lots come in shuffled, so the expected order has to be made by the count. The lot of 0
    // gets no row, and its intake of 99 must not reach the sums. The unit without a name is passed
    // over.
    const { rows, totals } = count(
      [
        pending(-2, { addedQuantity: 10, costPerUnit: 2.5, date: inDays(-9) }),
        lot(5, { orderIndex: 1, addedQuantity: 5, costPerUnit: '', pricePerUnit: 0 }),
        lot(7, { ...first, addedQuantity: 10, costPerUnit: 2.5, pricePerUnit: 6 }),
        lot(0, { addedQuantity: 99 }),
      ],
      { item: { units: [STRIP, BOX, { _id: 'nameless' }] } },
    );
    const strip = { displayName: 'Paracetamol', unitName: 'แผง', sku: 'P-1', barcode: '885001' };
    const dates = { lotNo: 'A1', date: first.date, expiredDate: first.expiredDate };
    const worth = { costPerUnit: 2.5, pricePerUnit: 6, cost: 17.5, addedCost: 25, price: 42 };
    // Strict equality also fails on a field that is present but undefined. The second lot's blank
    // cost becomes the unit's 4, yet its price of 0 stands. The pending row has neither date nor
    // intake nor worth, because its quantity is below zero and its intake belongs to the lot it
    // was sold from.
    expect(rows).toStrictEqual([
      { ...strip, ...dates, quantity: 7, addedQuantity: 10, ...worth },
      { ...strip, quantity: 5, addedQuantity: 5, costPerUnit: 4, pricePerUnit: 0, cost: 20, addedCost: 20, price: 0 },
      { ...strip, quantity: -2, costPerUnit: 2.5 },
      { displayName: 'Paracetamol', unitName: 'กล่อง' },
    ]);
    // The quantity is 7 + 5 - 2, and only the box is empty.
    expect(totals).toMatchObject({ numStocks: 4, numItems: 2, numEmptyStocks: 1, sumQuantity: 10 });
    expect(totals).toMatchObject({ sumAddedCost: 45, sumCost: 37.5, sumPrice: 42 });
  });

  // The minimum is compared with the sum of a unit's lots: 7 + 5 is above 10 but at 12. The tenths
  // add up to nothing only once floating-point noise is gone, which gives three lots and a bare
  // row. An oversold unit is empty too, but its lot already has a row, so no bare one follows. A
  // unit id that doesn't fit outweighs a name that does.
  it.each<[string, StockLot[], number | null, Partial<InventoryTotals>]>([
    ['above its minimum', [lot(7), lot(5)], 10, { numMinStocks: 0, numEmptyStocks: 0 }],
    ['at its minimum', [lot(7), lot(5)], 12, { numMinStocks: 1, numEmptyStocks: 0 }],
    ['at it through a sale that waits', [lot(12), pending(-2)], 10, { numMinStocks: 1, sumQuantity: 10 }],
    ['without a lot', [], 3, { numMinStocks: 1, numEmptyStocks: 1, numStocks: 1 }],
    ['with a cancelled lot', [lot(5, { canceledAt: inDays(-1) })], null, { numEmptyStocks: 1, sumQuantity: 0 }],
    ['sold out to the last tenth', [lot(0.1), lot(0.2), pending(-0.3)], null, { numEmptyStocks: 1, numStocks: 4 }],
    ['oversold', [lot(-3, { negative: true })], 3, { numEmptyStocks: 1, numStocks: 1, sumQuantity: -3, sumCost: 0 }],
    ['with a lot that knows it by name', [{ unitName: 'แผง', quantity: 2 }], null, { sumQuantity: 2 }],
    ['with a former unit’s lot', [lot(2, { unitId: 'old', unitName: 'แผง' })], null, { sumQuantity: 0 }],
  ])('counts a unit %s', (_, lots, min, totals) => {
    expect(count(lots, { item: { units: [{ ...STRIP, min }] } }).totals).toMatchObject(totals);
  });

  it.each([
    [MAIN_BRANCH, 3, 30], // 1 + 2, at 10 each
    ['contacts:north', 4, 48], // at its own 12
    ['contacts:south', 8, 80], // at the main branch's price
  ])('takes the lots and the walk-in price of %s', (branchId, sumQuantity, sumPrice) => {
    // A lot or price without a branch belongs to the main one.
    const at = (id: string) => ({ branch: { branchId: id } });
    const lots = [lot(1), lot(2, at(MAIN_BRANCH)), lot(4, at('contacts:north')), lot(8, at('contacts:south'))];
    // The wholesale price stands first to show that it is passed over: with it, the main branch's
    // 3 would come to 21 instead of 30.
    const prices = [
      { unitId: 'strip', customerType: 'wholesale_customer', pricePerUnit: 7 },
      { unitId: 'strip', isDefault: true, pricePerUnit: 10 },
      { unitId: 'strip', isDefault: true, pricePerUnit: 12, ...at('contacts:north') },
    ];
    expect(count(lots, { branchId, prices }).totals).toMatchObject({ sumQuantity, sumPrice });
  });
});

describe('expiry', () => {
  // Each quantity is a power of two, so a sum tells exactly which lots were counted. The
  // unreadable date and the missing one count as neither expired nor almost expired.
  const lots = [
    lot(1, { expiredDate: inDays(-1) }),
    lot(2, { expiredDate: inDays(0) }),
    lot(4, { expiredDate: inDays(30) }),
    lot(8, { expiredDate: inDays(30, 23) }),
    lot(16, { expiredDate: inDays(31) }),
    lot(32, { expiredDate: 'soon' }),
    lot(64),
  ];

  // The longest period counts: 90 takes in 4 + 8 + 16. With 30 the lot of 8 is left out, as it
  // expires 23 hours past that limit. The 3 expired are 1 + 2, since a lot that expires at this
  // very moment has expired.
  it.each([
    [[90, 30], 28],
    [30, 4],
    [[], 0],
  ])('warns by the product’s own periods %j', (noticeExpireBeforeDays, numAlmostExpireds) => {
    const { totals } = count(lots, { item: { noticeExpireBeforeDays } });
    expect(totals).toMatchObject({ numExpireds: 3, numAlmostExpireds });
  });

  // Whole days are compared here, so 30 days and 23 hours still pass as 30, unlike in the warning
  // above. The box has no lot to list and therefore counts neither as an item nor as empty.
  it('lists only what expires within the whole days asked for, less what was sold of it', () => {
    const sold = pending(-0.5, { expiredDate: inDays(30) });
    const { rows, totals } = count([...lots, sold], { notice: 30, item: { units: [STRIP, BOX] } });
    expect(rows.map(({ quantity }) => quantity)).toEqual([1, 2, 4, 8, -0.5]);
    expect(totals).toMatchObject({ numItems: 1, numEmptyStocks: 0, sumQuantity: 14.5 });
  });
});
