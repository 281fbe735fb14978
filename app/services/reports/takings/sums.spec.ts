/*
 * Tests both sales reports on the same receipts, so that their sums of goods, discounts, VAT and
 * profit can't drift apart. Each receipt is rung up by the testing helper and cut down to
 * COUNTED_FIELDS before DailySums or ProductSums adds it; a field that the sums need but the
 * choice lacks would therefore show up here. Further cases cover lots, payment channels, filters,
 * the order of rows and the length and name of a period.
 */
import { describe, expect, it } from 'vitest';
import { narrowed } from '../../../../contracts/field-choice';
import type { StockLot, StoredReceipt, StoredReceiptLine } from '../../../../contracts/rules';
import { BOX } from '../../../testing/counter';
import { rungUp, type Sale } from '../../../testing/rung-up';
import { CHANNEL_NAMES, DailySums, passes, type ReceiptFilter } from '../daily/daily-sums';
import { ProductSums } from '../product/product-sums';
import { COUNTED_FIELDS } from './counted-fields';
import { isTooLong, periodName } from './sales-period';

/** As the server hands it to a report. */
const receipt = (sale?: Sale, fields: Partial<StoredReceipt> = {}): StoredReceipt =>
  narrowed({ ...rungUp(sale).prepareReceipt('receipts:1'), ...fields }, COUNTED_FIELDS);

function daily(...receipts: StoredReceipt[]): DailySums {
  const sums = new DailySums();
  for (const one of receipts) sums.add(one);
  return sums;
}

function byProduct(...receipts: StoredReceipt[]): ProductSums {
  // Lets each line through; the test of chosen goods further down passes a narrower choice.
  const sums = new ProductSums(() => true);
  for (const one of receipts) sums.add(one);
  return sums;
}

/** A box costs 70. */
describe('goods, discounts and VAT', () => {
  const two = (pricePerUnit: number) => ({ pricePerUnit, quantity: 2 });
  const bundle = {
    promotionType: 'bundle',
    customerTypes: ['irregular_customer'],
    data: [{ quantity: 2, percentage: 5 }],
  };

  // Goods, discount, VAT, profit, grand total.
  it.each<[string, Sale, number[]]>([
    ['no discount', { lines: [two(100)] }, [200, 0, 0, 60, 200]],
    ['a promotion', { lines: [{ ...two(100), promotion: bundle }] }, [200, 10, 0, 50, 190]],
    // 10 % of the 180 that are left, not of 200.
    [
      'a line’s and the bill’s',
      { lines: [{ ...two(100), discountPrice: 10 }], discount: '10%' },
      [200, 38, 0, 22, 162],
    ],
    // 267.50 − 26.75 = 240.75 = 225 × 1.07
    [
      'VAT included',
      { lines: [two(107), { pricePerUnit: 53.5 }], discount: '10%', vat: 'included' },
      [267.5, 26.75, 15.75, 30.75, 240.75],
    ],
    // (250 − 20) × 1.07
    [
      'VAT on top',
      { lines: [two(100), { pricePerUnit: 50 }], discount: '20', vat: 'on top' },
      [250, 20, 16.1, 20, 246.1],
    ],
    [
      'goods free of VAT',
      { lines: [{ pricePerUnit: 107 }, { pricePerUnit: 80, vatType: 'vat0' }], vat: 'included' },
      [187, 0, 7, 47, 187],
    ],
    // 99 − 9.90 = 89.10
    ['rounded up', { lines: [{ pricePerUnit: 99 }], discount: '10%', rounding: 'roundUp' }, [99, 9.9, 0, 19.1, 90]],
    // (90 + 13) + 7 % of 90 = 109.30
    [
      'VAT on top of some goods, rounded to a quarter',
      { lines: [{ discountPrice: 10 }, { pricePerUnit: 13, vatType: 'vat0' }], vat: 'on top', rounding: 'satang' },
      [113, 10, 6.3, -37, 109.25],
    ],
    ['given away', { discount: '100%', vat: 'included' }, [100, 100, 0, -70, 0]],
  ])('%s', (_, sale, [sumSubtotal, sumDiscount, sumVat, sumProfit, sumGrandTotal]) => {
    // Profit is goods less discount less cost, with included VAT left in and VAT on top left out.
    // In "VAT included" three boxes cost 210, so 240.75 − 210 = 30.75; in "VAT on top" 230 − 210 =
    // 20. Rounding doesn't touch it either: 89.10 − 70 = 19.10, though 90 was charged.
    const both = { sumSubtotal, sumDiscount, sumVat, sumProfit };
    expect(daily(receipt(sale)).totals).toMatchObject({ ...both, sumGrandTotal });
    expect(byProduct(receipt(sale)).totals).toMatchObject(both);
  });
});

describe('the lots of a line of five boxes', () => {
  // A cost of '' is an unknown one, for which the unit's 70 stands in. A cost of 0 is known and
  // stays 0.
  const lot = (lotNo: string, quantity: number, costPerUnit: number | ''): StockLot => ({
    lotNo,
    quantity,
    costPerUnit,
  });
  // The given lot is spread last, so a case can replace either unit name.
  const used = (...lots: StockLot[]) => ({
    stockStatus: 'done' as const,
    useStocks: lots.map(one => ({ unitName: BOX.name, fromUnitName: BOX.name, ...one })),
  });

  it.each<[string, Partial<StoredReceiptLine>, string[]]>([
    ['settled from two', { stock: lot('A', 9, 50), ...used(lot('B', 2, 60), lot('C', 3, 0)) }, ['B 2 × 60', 'C 3 × 0']],
    ['beyond the stock', used(lot('B', 1, 60), lot('', 4, '')), ['B 1 × 60', '- 4 × 70']],
    ['owed from another unit', used({ ...lot('', 5, 55), ...{ fromUnitName: 'ลัง', negative: true } }), ['- 5 × 55']],
    ['not settled yet', { stock: lot('A', 9, 50) }, ['A 5 × 50']],
    ['only held back', { stocks: [lot('', -5, 55)] }, ['- 5 × 55']],
    ['with the whole shelf on it', { stocks: [lot('A', 86, 50), lot('', -5, 55)] }, ['A 5 × 50']],
    ['from two of another unit', used(...['B', 'C'].map(no => ({ ...lot(no, 1, 9), unitName: 'ลัง' }))), ['B 5 × 70']],
    ['without any', {}, ['- 5 × 70']],
  ])('%s', (_, fields, rows) => {
    const whole = receipt({ lines: [{ quantity: 5, pricePerUnit: 107 }], vat: 'included' });
    // Changed only after ringing up, so the amounts stay those of five boxes at 107. The result is
    // narrowed again because the lots put in here must pass through COUNTED_FIELDS too.
    Object.assign(whole.items[0], fields);
    const sold = narrowed(whole, COUNTED_FIELDS);
    const { items } = daily(sold).receipts[0];
    expect(items.map(row => `${row.lotNo ?? '-'} ${row.quantity} × ${row.costPerUnit}`)).toEqual(rows);
    // However the lots split the line, the product row keeps its quantity and money. For "beyond
    // the stock", 1 × 107 + 4 × 107 = 535, and the VAT is 7 + 28 = 35.
    expect(byProduct(sold).rows('all')).toMatchObject([{ quantity: 5, total: 535, vat: 35 }]);
  });
});

describe('takings of a receipt of 80 baht', () => {
  // Cash, card, transfer, co-payment.
  it.each<[string, StoredReceipt['paymentChannel'], number, number[], string[]]>([
    ['cash with change', { cash: 100, credit: 0, qrcode: 0, halfHalf: 0 }, 20, [80, 0, 0, 0], ['cash']],
    ['split', { cash: 50, qrcode: 20, halfHalf: 40 }, 30, [20, 0, 20, 40], ['cash', 'qrcode', 'halfHalf']],
    ['too much by card, the rest back in cash', { cash: 0, credit: 100 }, 20, [-20, 100, 0, 0], ['credit']],
    ['one channel, whose total holds no change', 1, 20, [80, 0, 0, 0], ['cash']],
    ['one channel that isn’t cash', 3, 20, [0, 0, 80, 0], ['qrcode']],
    ['nothing paid', { cash: 0, credit: 0, qrcode: 0, halfHalf: 0 }, 0, [0, 0, 0, 0], CHANNEL_NAMES],
    ['no channel', '', 0, [0, 0, 0, 0], ['cash']],
  ])('%s', (_, paymentChannel, change, takings, channels) => {
    const sold = receipt({ lines: [{ pricePerUnit: 80 }] }, { paymentChannel, change });
    const { sumCash, sumCreditCard, sumQRCode, sumHalfHalf, sumChange } = daily(sold).totals;
    // Where amounts are given by channel, change comes out of the cash: 100 − 20 = 80, or 0 − 20 =
    // −20 when the card paid too much. A single channel number takes the 80 as they are, and the
    // change is still summed by itself.
    expect([sumCash, sumCreditCard, sumQRCode, sumHalfHalf, sumChange]).toEqual([...takings, change]);
    // Asks for one channel at a time. With nothing paid the receipt passes under each of them;
    // without a channel it passes as cash.
    expect(CHANNEL_NAMES.filter(name => passes(sold, { customer: 'all', paymentChannel: [name] }))).toEqual(channels);
  });
});

it.each<object>([
  { items: 'none' },
  { items: [null] },
  { items: [{ quantity: 1, stocks: 'A' }] },
  { itemType: 'document', items: [null] },
  { itemType: 'document', items: [{ items: {}, billPrices: 'none' }] },
  { items: [], billPrices: [null] },
])('counts the money of a receipt whose goods can’t be read: %j', fields => {
  const receipts = [receipt({}, fields), receipt()];
  // Only the goods are spoilt, the stored grand total of 100 is not. Money thus adds up to 200,
  // goods to the 100 of the readable receipt.
  expect(daily(...receipts).totals).toMatchObject({ sumGrandTotal: 200, sumSubtotal: 100 });
  expect(byProduct(...receipts).totals).toMatchObject({ sumSubtotal: 100 });
});

it('adds up small amounts without noise', () => {
  const sums = daily(...[0.1, 0.2, 0.6].map(pricePerUnit => receipt({ lines: [{ pricePerUnit }] })));
  // Compared without tolerance: 0.1 + 0.2 alone already gives 0.30000000000000004.
  expect(sums.totals).toMatchObject({ sumGrandTotal: 0.9, sumCash: 0.9, minReceipt: 0.1, maxReceipt: 0.6 });
  expect(sums.totals.avgReceipt).toBe(0.3);
});

it('counts the drawer in whole satang, receipt by receipt', () => {
  // Each is 38.35 × 1.07 = 41.0345, paid with 41.03.
  const sold = receipt({ lines: [{ pricePerUnit: 38.35 }], vat: 'on top' });
  // Cash is rounded per receipt, 3 × 41.03 = 123.09. Rounding the sum instead would give 123.10,
  // which was never in the drawer.
  expect(daily(sold, sold, sold).totals).toMatchObject({ sumGrandTotal: 123.1035, sumCash: 123.09 });
});

// The customer types matter only under "customer", where a buyer without a type passes as a
// regular one. The other two filters ignore them.
it.each<[ReceiptFilter['customer'], string[], string[]]>([
  ['all', [], ['-', 'regular', 'wholesale', 'untyped']],
  ['no_customer', ['regular_customer'], ['-']],
  ['customer', ['regular_customer'], ['regular', 'untyped']],
])('buyers of the filter %s', (customer, customerTypes, names) => {
  const buyers = [
    undefined,
    ...['regular', 'wholesale'].map(name => ({ _id: name, name, customerType: `${name}_customer` })),
    { _id: 'untyped', name: 'untyped' },
  ];
  const filter = { customer, customerTypes, paymentChannel: CHANNEL_NAMES };
  const passed = buyers.map(to => receipt({}, { to })).filter(sold => passes(sold, filter));
  expect(daily(...passed).receipts.map(({ toName }) => toName)).toEqual(names);
});

describe('by product', () => {
  // The lot holds more than either sale takes, and its cost replaces the box's 70.
  const at = (costPerUnit: number) => ({ quantity: 9, costPerUnit });

  it('merges the sales of a product and unit, in whatever order they came', () => {
    // Prices count after the discount: 2 × 50 + 3 × 40 = 220, on average 44. Costs are 2 × 10 + 3
    // × 12 = 56, on average 11.2, which leaves a profit of 164. The average discount spreads 15
    // over all five pieces, but the smallest is 5: the sale without one doesn't make it 0.
    const sales = [
      { quantity: 2, pricePerUnit: 50, stock: at(10) },
      { quantity: 3, pricePerUnit: 45, discountPrice: 5, stock: at(12) },
    ].map(line => receipt({ lines: [line] }));
    // Run both ways round, since a minimum or maximum could otherwise hang on which sale came
    // first.
    for (const order of [sales, sales.toReversed()])
      expect(byProduct(...order).rows('all')).toMatchObject([
        {
          ...{ displayName: 'Amoxicillin', unitName: BOX.name, itemType: 'ยารักษาโรค', quantity: 5, profit: 164 },
          ...{ minCost: 10, maxCost: 12, avgCost: 11.2, totalCost: 56 },
          ...{ minPrice: 40, maxPrice: 50, avgPrice: 44, total: 220 },
          ...{ minDiscount: 5, maxDiscount: 5, avgDiscount: 3, totalDiscount: 15 },
        },
      ]);
  });

  it('keeps units apart and orders its rows', () => {
    // The first and last line share an id and differ in their unit, so they must stay two rows, 30
    // and 5.
    const lines = [
      { _id: 'items:2', name: 'ไอบูโพรเฟน', pricePerUnit: 30 },
      { _id: 'items:3', name: 'พาราเซตามอล', pricePerUnit: 10 },
      { _id: 'items:4', name: 'เกลือแร่', pricePerUnit: 20 },
      { _id: 'items:2', name: 'ไอบูโพรเฟน', pricePerUnit: 5, unit: { name: 'แผง' } },
    ];
    const sums = byProduct(receipt({ lines }));
    const totals = (['all', 'high', 'low'] as const).map(order => sums.rows(order).map(({ total }) => total));
    // A vowel that is written first doesn't count first.
    expect(totals).toEqual([
      [20, 10, 30, 5],
      [30, 20, 10, 5],
      [5, 10, 20, 30],
    ]);
  });

  it('gives chosen goods their share of the whole bill’s discount and VAT', () => {
    const lines = [{ pricePerUnit: 300 }, { _id: 'items:2', pricePerUnit: 100 }];
    const sums = new ProductSums(line => line._id === 'items:2');
    // The discount is 40 of 400, a tenth, so the chosen 100 bear 10. VAT is 7 % of 360 = 25.20, of
    // which a quarter is 6.30. Shares taken from the chosen lines alone would load the whole 40 on
    // them.
    sums.add(receipt({ lines, discount: '40', vat: 'on top' }));
    expect(sums.totals).toEqual({ sumSubtotal: 100, sumDiscount: 10, sumVat: 6.3, sumCost: 70, sumProfit: 20 });
  });
});

it('takes 31 days and no more, and names a report after them', () => {
  // Months count from 0, so 2 is March. The end is the last millisecond of its day: 1 to 31 March
  // holds 30 full days, plus 1 makes the 31 allowed, and 1 April makes 32.
  const from = (last: Date) => ({ start: new Date(2026, 2, 1), end: new Date(last.setHours(23, 59, 59, 999)) });
  const [day, month, more] = [new Date(2026, 2, 1), new Date(2026, 2, 31), new Date(2026, 3, 1)].map(from);
  expect([month, more].map(isTooLong)).toEqual([false, true]);
  // A single day is named once, and a worth of 0 is left out.
  expect([periodName(day, 1250.5), periodName(month, 0)]).toEqual(['01/03/26, มูลค่า ฿1250.5', '01/03/26-31/03/26']);
});
