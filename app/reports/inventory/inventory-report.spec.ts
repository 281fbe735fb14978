/*
 * Tests stock reports against a real test shop, from sales, transfers and lots through to the CSV
 * and PDF text. report() makes a report, reads its head and its rows back separately and gives
 * both to the print template. The tests compare the report with other views of the same stock,
 * check the choice by expiry, category and type, cover a long catalogue and a failed read, and fix
 * the order and the blanks of the printed lines.
 */
import { addDays, endOfDay, format, startOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import { ITEM_TYPES, NO_CATEGORY_ID, fillModel } from '../../core/records';
import { InventoryDailyReport } from '../../core/reports';
import type { Section } from '../../documents';
import { CategoryServices } from '../../services/categories';
import { defaultPrice } from '../../services/products';
import { StoredReports } from '../../services/reports';
import {
  InventoryDailyReportServices,
  type InventoryReportRequest,
  type InventoryRow,
} from '../../services/reports/inventory';
import { Settlement } from '../../services/sale';
import { StockOperations } from '../../services/stock';
import { StockStatements } from '../../stock/statement/stock-statements';
import { openTestShop, type TestShop } from '../../testing';
import { BOX, branch, lotOf, paid, sell, stockOf, stocked } from '../../testing/counter';
import { InventoryDailyReportTemplate } from './inventory-daily-report-template';

/**
 * Stands for goods without a category; as the default choice it takes in the products that the
 * helpers store without one.
 */
const NONE = { _id: NO_CATEGORY_ID, name: '' };
const NORTH = { _id: 'contacts:north', name: 'สาขาเหนือ' };
/**
 * Expiry dates are counted from the start of the present day, so the tests hold whenever they are
 * run.
 */
const TODAY = startOfDay(new Date());
const inDays = (days: number) => addDays(TODAY, days).toISOString();

let shop: TestShop;
beforeEach(async () => void (shop = await openTestShop()));
afterEach(() => shop.close());

/**
 * The defaults take every item type and set no expiry window; a test overrides just what it is
 * about.
 */
const request = (choices: Partial<InventoryReportRequest> = {}): InventoryReportRequest => ({
  ...{ name: 'นับสต๊อก', branch, categories: [NONE], itemTypes: ITEM_TYPES, noticeExpireBeforeDays: null },
  ...choices,
});

/** Made, stored and read back. */
async function report(choices?: Partial<InventoryReportRequest>) {
  const reports = shop.get(StoredReports);
  const entry = await reports.create(shop.get(InventoryDailyReportServices), request(choices));
  if (!entry) return undefined;
  const stored = (await reports.get<InventoryDailyReport<InventoryRow>>('inventoryDaily', entry._id))!;
  // The rows are fetched apart from the head because a long report is stored in several pages.
  const rows = await reports.rows<InventoryRow>('inventoryDaily', stored);
  return { ...stored, rows, template: new InventoryDailyReportTemplate({ name: 'ร้านยาดี' }, stored.head, rows) };
}

it('agrees with the stock page and the stock card while a sale waits, once it is settled, and beyond the stock', async () => {
  const operations = shop.get(StockOperations);
  const item = await stocked(shop, []);
  await shop.db.commit([branch, defaultPrice(item, BOX, 100, inDays(0))]);
  // Ten units at 60 came in and four went to the other branch, which leaves six here. The added
  // cost stays 10 × 60 = 600 throughout the test.
  const first = await operations.add(item, BOX, branch, { addedQuantity: 10, date: inDays(-2), costPerUnit: 60 });
  await operations.transfer(item, BOX, branch, first, 4, NORTH);
  // A day to either side of now, so the stock card also covers whatever the test does at the
  // present moment.
  const today = { start: startOfDay(addDays(new Date(), -1)), end: endOfDay(addDays(new Date(), 1)) };
  // The same sum is expected from three places: the last line of the stock card, the stock helper
  // and the report. The quantities are those of the report's rows in order.
  const expectStock = async (sumQuantity: number, quantities: (number | undefined)[], totals: object) => {
    const { head, rows } = (await report())!;
    const card = (await shop.get(StockStatements).getStatements([item], today, branch.name)).at(-1)!;
    expect((card.describe() as Section).table!.body.at(-1)).toMatchObject({ amount: String(sumQuantity) });
    expect(await stockOf(shop, item)).toBe(sumQuantity);
    expect(rows.map(({ quantity }) => quantity)).toEqual(quantities);
    expect(head).toMatchObject({ sumQuantity, ...totals });
  };

  // A sale made offline is not yet taken from a lot, so it shows as a row of its own with -2. The
  // sum is already 4, but cost and value still follow the lot of 6: 360 and 600.
  await sell(shop, paid([[item, 2]]), 'offline');
  await expectStock(4, [6, -2], { sumAddedCost: 600, sumCost: 360, sumPrice: 600 });
  await shop.get(Settlement).settle();
  // Settling takes the two from the lot: one row of 4, worth 4 × 60 = 240 in cost and 4 × 100 =
  // 400 in price.
  await expectStock(4, [4], { sumAddedCost: 600, sumCost: 240, sumPrice: 400 });
  await sell(shop, paid([[item, 7]]));
  // Selling 7 out of 4 leaves -3. The quantity goes below 0, but cost and value stop at 0 and the
  // product counts as out of stock.
  await expectStock(-3, [-3], { numEmptyStocks: 1, sumCost: 0, sumPrice: 0 });
  // The transferred units kept their cost: 4 × 60 = 240.
  expect((await report({ branch: NORTH }))!.head).toMatchObject({ sumQuantity: 4, sumCost: 240, branch: NORTH });
});

it('prints and exports the lots that expire within 30 days', async () => {
  // The spaces around the barcode are there to be trimmed; the CSV expects it without them.
  const unit = { ...BOX, sku: 'Z-1', barcode: ' 0885001 ' };
  const zinc = await stocked(shop, [], { name: 'Zinc, 15 mg', units: [unit], noticeExpireBeforeDays: [90] });
  const syrup = await stocked(shop, [], { name: 'ยาน้ำแก้ไอ' });
  // With a window of 30 days the lot that expires in 20 and the one that expired yesterday are
  // taken, and the one of 45 days is not, although the product's own notice is 90 days.
  await shop.db.commit([
    { ...lotOf(zinc, 1200, 0), expiredDate: inDays(20), costPerUnit: 2.5, pricePerUnit: 4.12345 },
    { ...lotOf(zinc, 5, 1), expiredDate: inDays(45) },
    { ...lotOf(syrup, 3, 0), expiredDate: inDays(-1), costPerUnit: 0 },
    lotOf(syrup, 9, 1),
  ]);
  const { head, template } = (await report({ noticeExpireBeforeDays: 30 }))!;
  // The expired and nearly expired figures are sums of units, 3 and 1,200, while the stocks are a
  // count of lots.
  expect(head).toMatchObject({ notice: 30, numStocks: 2, numItems: 2, numExpireds: 3, numAlmostExpireds: 1200 });

  const day = (date: string, year = 'yyyy') => format(date, `d/M/${year}`);
  const added = day('2026-05-01T00:00:00.000Z');
  // The comma in the product's name is dropped in the CSV. A unit cost of 0 is written as 0.0000
  // but the sums made from it are blank. The others are 1,200 × 2.5 = 3,000 and 1,200 × 4.12345 =
  // 4,948.14.
  expect((await template.csvText()).split('\n').slice(1)).toEqual([
    `1,,,ยาน้ำแก้ไอ,กล่อง,L1,,${day(inDays(-1))},0.0000,${added},3,,3,,`,
    `2,Z-1,=""0885001"",Zinc 15 mg,กล่อง,L1,,${day(inDays(20))},2.5000,${added},1200,3000.0000,1200,3000.0000,4948.1400`,
  ]);
  const text = (await drawnPdf([await template.describe()])).text();
  expect(text).toMatch(/นับสต๊อก \(ข้อมูลถึงวันที่ \d\d\/\d\d\/\d{4}, \d\d:\d\d\).*และทุกประเภทสินค้า/s);
  // The quantity adds both lots, 1,200 + 3, and the expired one adds nothing to the value.
  expect(text).toMatch(/จำนวนสต๊อกทั้งหมด +1,203 .*มูลค่าสินค้าคงเหลือ +4,948\.14/);
  expect(text).toMatch(new RegExp(`Zinc, 15 mg +กล่อง +L1 +${day(inDays(20), 'yy')} +2.5 .* 1,200 +3,000 +4,948.14`));
});

it('takes the ticked goods, also imported ones without a type and those of a deleted category', async () => {
  const { _id, name } = await shop.get(CategoryServices).createCategory({ name: 'แก้ปวด' });
  const pain = { _id, name };
  // Has no item type, as an imported product may not.
  await stocked(shop, [1], { name: 'A imported', category: pain });
  await stocked(shop, [1], { name: 'B drink', category: pain, itemType: 'food_drink' });
  await stocked(shop, [1], { name: 'C orphan', category: { _id: 'categories:gone' }, itemType: 'medicine' });
  await stocked(shop, [1], { name: 'D removed', category: pain, $deletedAt: inDays(-1) });
  // One letter for each row, so the names begin with different letters.
  const names = async (choices: Partial<InventoryReportRequest>) =>
    (await report(choices))?.rows.map(({ displayName }) => displayName![0]).join('');

  // The deleted product D is missing even though its category is ticked.
  expect(await names({ categories: [NONE, pain] })).toBe('ABC');
  // A product without a type is found under the first item type.
  expect(await names({ categories: [pain], itemTypes: [ITEM_TYPES[0]] })).toBe('A');
  // A product whose category no longer exists counts as one without a category.
  expect(await names({ categories: [NONE] })).toBe('C');
  // No lot here expires within the window, so no report is made.
  expect(await names({ noticeExpireBeforeDays: 240 })).toBeUndefined();
});

it('counts every product of a long catalogue once, and makes no report when lots can’t be read', async () => {
  const items = Array.from({ length: 501 }, (_, index) => ({ _id: `items:${index}`, name: `${index}`, units: [BOX] }));
  // Three lots for each product, of 1, 2 and 0 units. The empty ones get no row, which leaves 501
  // × 2 = 1,002 rows and 501 × 3 = 1,503 units.
  await shop.db.commit(items.flatMap(item => [item, lotOf(item, 1, 0), lotOf(item, 2, 1), lotOf(item, 0, 2)]));
  const { entry, head, rows } = (await report())!;
  // The rows fill two stored pages, and the sums must span both without counting a product twice
  // at the seam.
  expect([entry.list.length, rows.length, head.sumQuantity, head.sumCost]).toEqual([2, 1002, 1503, 1503 * 70]);

  const handle = shop.db.instance!;
  // Bound before the spy replaces it, so that the other calls still reach the real database.
  const call = handle.call.bind(handle) as (...args: unknown[]) => never;
  // Fails just the calls whose last argument is 'quantity'. The error must come out of report()
  // and not shrink the stock unnoticed.
  vi.spyOn(handle, 'call').mockImplementation((...args: unknown[]) =>
    args.at(-1) === 'quantity' ? Promise.reject(new Error('disk')) : call(...args),
  );
  await expect(report()).rejects.toThrow('disk');
  // The one report left is the one made before the reads began to fail.
  expect(await shop.get(StoredReports).list('inventoryDaily')).toHaveLength(1);
});

it('numbers the rows of all pages by name, and shows a sold-out unit with a dash', async () => {
  // Given out of order, with two lots of the same name and a unit that has no quantity at all.
  const rows = [
    { displayName: 'ขี้ผึ้ง', unitName: 'ตลับ' },
    { displayName: 'เกลือแร่', lotNo: 'first', quantity: -2 },
    { displayName: 'เกลือแร่', lotNo: 'second', quantity: 0.5 },
  ];
  const template = new InventoryDailyReportTemplate(undefined, fillModel(new InventoryDailyReport(), {}), rows);
  // Thai order goes by the consonant after a leading vowel sign, so เกลือแร่ comes before ขี้ผึ้ง.
  // The two equal names keep the order they were given in, and the numbers follow the sorted
  // lines.
  expect((await template.describe()).table!.body).toMatchObject([
    { no: 1, lotNo: 'first', quantity: '-2' },
    { no: 2, lotNo: 'second', quantity: '0.5' },
    { no: 3, itemName: 'ขี้ผึ้ง', quantity: '-', costPerUnit: '', addedQuantity: '' },
  ]);
  // The dash belongs to print; in the CSV the same cell is empty.
  expect((await template.csvText()).split('\n').at(-1)).toBe('3,,,ขี้ผึ้ง,ตลับ,,,,,,,,,,');
});
