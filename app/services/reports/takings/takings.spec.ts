/*
 * Checks the daily and product reports against sales with known sums, from the sale through the
 * stored report that is read back. Two tills of one shop serve nearly all the tests and keep their
 * sales from test to test, so each test pays on days of its own and its sums stay free of the
 * others. `daily` and `byProduct` make a report through `StoredReports` and return its head, which
 * the tests compare with totals worked out by hand. Only the demo test opens a shop of its own, on
 * the same server.
 */
import { endOfDay, startOfDay } from 'date-fns';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { keyOf } from '../../../../contracts/rules';
import { ITEM_TYPES, NO_CATEGORY_ID } from '../../../core/records';
import type { DailyReport, ProductReport } from '../../../core/reports';
import { Logger } from '../../../core/logger';
import { openTestShop, type TestShop, type TestTill } from '../../../testing';
import { BOX, branch, lotOf, sell, stocked } from '../../../testing/counter';
import { rungUp, type Sale } from '../../../testing/rung-up';
import { TradeDocumentServices, documentModel } from '../../documents';
import { ReceiptServices } from '../../sale';
import { SalesDocumentServices } from '../../sales-documents';
import { CHANNEL_NAMES, DailyReportServices, type ReportedReceipt } from '../daily';
import { ProductReportServices, type ProductReportRequest, type ReportedProduct } from '../product';
import { StoredReports } from '../stored-reports';

let shop: TestShop;
let other: TestTill;

beforeAll(async () => {
  shop = await openTestShop();
  other = await shop.openTill();
});
// Takes away the silenced logger and the failing cloud reader, which would otherwise stay on the
// shared shop for the tests that follow.
afterEach(() => vi.restoreAllMocks());
afterAll(() => shop.close());

/** Each test has its own days of March. */
const march = (day: number, hour = 12) => new Date(2025, 2, day, hour);
/**
 * Whole days in local time, with both ends included. A day past the end of the month rolls over:
 * `days(1, 32)` runs to the end of 1 April.
 */
const days = (first: number, last = first) => ({ start: startOfDay(march(first)), end: endOfDay(march(last)) });

/**
 * Reads the report back by the id of its entry, so the tests see what was stored. Without an
 * entry, as when no receipt falls in the range, the answer is undefined; a failure rejects.
 */
async function daily(date: ReturnType<typeof days>, till: TestTill = shop) {
  const reports = till.get(StoredReports);
  const request = { branch, name: '', date, customer: 'all', paymentChannel: CHANNEL_NAMES } as const;
  const entry = await reports.create(till.get(DailyReportServices), request);
  return entry && (await reports.get<DailyReport<ReportedReceipt>>('daily', entry._id))!.head;
}

/**
 * By default nothing is narrowed: all item types, and "no category" as the only known category.
 * `choices` is spread last and so replaces these.
 */
async function byProduct(date: ReturnType<typeof days>, choices: Partial<ProductReportRequest> = {}) {
  const reports = shop.get(StoredReports);
  const categories = [{ _id: NO_CATEGORY_ID }];
  const all = { orderType: 'all' as const, itemTypes: [...ITEM_TYPES], categories, allCategories: categories };
  const entry = await reports.create(shop.get(ProductReportServices), { branch, name: '', date, ...all, ...choices });
  return entry && (await reports.get<ProductReport<ReportedProduct>>('product', entry._id))!.head;
}

/**
 * One line of one unit, so the price is also the receipt's total.
 */
const sale = (pricePerUnit: number, paidAt: Date, line: NonNullable<Sale['lines']>[number] = {}) =>
  rungUp({ lines: [{ pricePerUnit, ...line }], paidAt });

it('counts the standing receipts of all the branch’s tills, each on the day of its payment', async () => {
  const [first, last] = [days(2).start, days(2).end];
  // The later sale is rung up first, yet the list further down shows 10 before 20: the order is
  // that of payment. The two sit on the first and last moment of the day, and both count.
  await sell(other, sale(20, last));
  await sell(shop, sale(10, first));
  await sell(shop, sale(1, days(1).end));
  await sell(shop, sale(2, days(3).start));
  // Paid on the same day but at a second branch: its 400 must be missing from 10 + 20 + 100 + 200
  // = 330.
  const elsewhere = sale(400, march(2));
  elsewhere.setBranch({ _id: 'contacts:second', name: 'สาขา 2' });
  await sell(shop, elsewhere);
  const ids = [await sell(shop, sale(100, march(2))), await sell(shop, sale(200, march(2)))];
  expect(await daily(days(2))).toMatchObject({ sumGrandTotal: 330 });

  // This till's own copies know nothing of it.
  await other.dbCloud.update('receipts', keyOf(ids[0]), { status: 'canceled_and_no_return' });
  await other.dbCloud.update('receipts', keyOf(ids[1]), { _deleted: true });
  expect(await daily(days(2))).toMatchObject({
    name: '02/03/25, มูลค่า ฿30',
    receipts: [{ grandTotal: 10 }, { grandTotal: 20 }],
  });
  // 1 + 10 + 20 + 2 = 33 in four units: the neighbouring days are in the range now, while the
  // cancelled and the deleted receipt stay out.
  expect(await byProduct(days(1, 3))).toMatchObject({ sumSubtotal: 33, products: [{ quantity: 4 }] });
  // They were all rung up today.
  expect(await daily({ start: startOfDay(new Date()), end: endOfDay(new Date()) })).toBeUndefined();
});

it('counts what was sold offline once, whether or not the server has it yet', async () => {
  await shop.goOffline();
  await sell(shop, sale(10, march(5)), 'offline');
  await shop.goOnline();
  // With `sync: false` this receipt stays on this till. So the other till counts only 10, and this
  // one 10 + 20 = 30, with the sale of nine o'clock ahead of the one at noon.
  await shop.db.commit([sale(20, march(5, 9)).prepareReceipt('receipts:contacts:profile:unsent')], [], { sync: false });
  expect(await daily(days(5), other)).toMatchObject({ sumCash: 10 });
  expect(await daily(days(5))).toMatchObject({ sumCash: 30, receipts: [{ grandTotal: 20 }, { grandTotal: 10 }] });
});

it('makes no report, and doesn’t say "nothing", when a day can’t be read or there are too many', async () => {
  await sell(shop, sale(10, march(7)));
  vi.spyOn(Logger, 'error').mockReturnValue();
  const read = shop.dbCloud.getDataListOnCloud.bind(shop.dbCloud);
  const lost = new Error('The line is gone.');
  // Only the read that starts with day 8 fails; others go through to the real reader, which was
  // bound before the spy replaced it. Day 7 can thus be read, and the report must still reject
  // instead of showing its 10 alone.
  vi.spyOn(shop.dbCloud, 'getDataListOnCloud').mockImplementation((collection, conditions, refine) =>
    conditions[0]?.[2] === days(8).start.toJSON() ? Promise.reject(lost) : read(collection, conditions, refine),
  );
  await expect(daily(days(7, 8))).rejects.toBe(lost);
  await expect(byProduct(days(8))).rejects.toBe(lost);
  await expect(daily(days(1, 32))).rejects.toMatchObject({ reason: 'days' });
});

it('narrows the products to categories and item types, and loses none when all are chosen', async () => {
  const [cough, gone] = ['cough', 'gone'].map(name => ({ _id: `categories:${name}`, name }));
  const lines = [
    { _id: 'items:1', pricePerUnit: 1, category: cough },
    { _id: 'items:2', pricePerUnit: 20, category: gone, itemType: 'food_drink' },
    { _id: 'items:3', pricePerUnit: 300, itemType: 'herb' },
  ];
  await sell(shop, rungUp({ lines, paidAt: march(10) }));
  const none = { _id: NO_CATEGORY_ID };
  const worth = async (categories: object[], itemTypes = [...ITEM_TYPES]) =>
    (await byProduct(days(10), { categories, itemTypes, allCategories: [none, cough] }))?.sumSubtotal;
  // `gone` is not among the known categories, so its 20 counts as uncategorised along with the
  // 300: 1 + 320 = 321, and nothing falls between the choices.
  expect([await worth([none, cough]), await worth([cough]), await worth([none])]).toEqual([321, 1, 320]);
  // A line without an item type counts as the first type, which leaves the 1. Where the choices
  // match no line, the report is still made, with a sum of 0.
  expect([await worth([none, cough], [ITEM_TYPES[0]]), await worth([none], [ITEM_TYPES[0]])]).toEqual([1, 0]);
});

it('takes discounts, VAT and costs of a receipt over merged billing notes from each note', async () => {
  const item = await stocked(shop, []);
  await shop.db.commit([{ ...lotOf(item, 1), costPerUnit: 40 }, lotOf(item, 20, 1)]);
  const [sales, date] = [shop.get(SalesDocumentServices), march(12).toJSON()];
  const to = { _id: 'customers:clinic', name: 'คลินิก' };
  const notes = [];
  // 214 − 21.40 = 192.60 with 12.60 of VAT; (100 − 20) × 1.07 = 85.60; 100 − 5 = 95.
  for (const [vat, discount, pricePerUnit, quantity] of [
    ['included', '10%', 107, 2],
    ['on top', '20', 100, 1],
    [undefined, '5', 100, 1],
  ] as const) {
    // Rung up only for its lines, foot and VAT flags, which the quotation takes over; this receipt
    // itself is never sold.
    const { items, billPrices, hasVAT, includeVAT } = rungUp({
      vat,
      discount,
      lines: [{ ...item, pricePerUnit, quantity }],
    });
    const quotation = Object.assign(documentModel('quotation', { date, to, branch }), {
      items,
      billPrices,
      hasVAT,
      includeVAT,
    });
    quotation.generateDocumentNo(date);
    quotation.calculate();
    const quoted = await shop.get(TradeDocumentServices).create('quotation', quotation);
    const { deliveryNote } = await sales.issueDeliveryNote(quoted, date);
    notes.push((await sales.deliver(deliveryNote, { date }, { branch })).billingNote);
  }
  // The merged note gets the foot of a new receipt, not that of one of its three notes.
  const billPrices = shop.get(ReceiptServices).getBillPrices();
  await sales.issueReceipt((await sales.merge(notes, { date, to, billPrices }, { branch })).billingNote, march(12));

  // One box at 40 and three at 70, once the server has settled them.
  const sums = { sumSubtotal: 414, sumDiscount: 46.4, sumVat: 18.2, sumCost: 250, sumProfit: 117.6 };
  // Costs arrive only after settlement, so the report is made again until they do. Discounts are
  // 21.40 + 20 + 5 = 46.40, VAT is 12.60 + 5.60 = 18.20, and profit is 414 − 46.40 − 250 = 117.60.
  await vi.waitFor(async () => expect(await daily(days(12))).toMatchObject(sums), 20_000);
  // Only the VAT on top adds to the total: 414 − 46.40 + 5.60 = 373.20. A receipt holds its
  // discount as a negative number, while the report's sum is positive.
  expect(await daily(days(12))).toMatchObject({
    sumGrandTotal: 373.2,
    sumCash: 373.2,
    receipts: [{ discountPrice: -46.4 }],
  });
  expect(await byProduct(days(12))).toMatchObject({
    ...sums,
    products: [{ unitName: BOX.name, quantity: 4, vat: 18.2 }],
  });
});

it('reports the demo’s sales, which no server knows', async () => {
  const demo = await openTestShop({ guest: true, server: shop.server });
  try {
    await sell(demo, sale(10, march(14)));
    expect(await daily(days(14), demo)).toMatchObject({ sumCash: 10 });
  } finally {
    // `afterAll` closes only `shop`, so the demo is closed here, also when the check fails.
    await demo.close();
  }
});
