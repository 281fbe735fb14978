/*
 * Runs the product file through a test shop and its database: text is exported or taken from the
 * template, split into grid rows, checked, planned and imported. Most tests then compare the
 * stored records before and after, since the central promise is that an export imported unchanged
 * alters nothing. Others cover staff rights, the import that fails as a whole, and the choice of
 * what to export. Each test gets a shop of its own with an owner signed in, and the helpers build
 * on each other: `imported` uses `planOf`, which refuses rows that have faults.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAIN_BRANCH, type ItemRecord } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { timeStamp } from '../../core/utils';
import { AppServices } from '../../platform/host';
import { CategoryServices } from '../../services/categories';
import { InventoryServices, type ItemData } from '../../services/products';
import { StockInventoryServices } from '../../services/stock';
import { openTestShop, type TestShop } from '../../testing';
import { splitCsv } from '../../widgets/csv/split-csv';
import type { ExportChoice } from './export-rows';
import { readProductFile } from './import-file';
import { importFaults, prepareData } from './import-plan';
import type { ProductRow } from './product-columns';
import { ProductFiles } from './product-files';
import { templateFile } from './sample-item-rows';

let shop: TestShop;
let files: ProductFiles;
let items: InventoryServices;
// The order matters: the shop must be open before its services can be fetched, and the user is set
// before the main branch is stored. That record is needed later, when a test changes its setting
// for costs.
beforeEach(async () => {
  shop = await openTestShop();
  [files, items] = [shop.get(ProductFiles), shop.get(InventoryServices)];
  shop.get(AppServices).setUser({ _id: 'contacts:owner', role: 'leader' });
  await shop.db.commit([{ _id: MAIN_BRANCH }]);
});
afterEach(() => shop.close());

/**
 * Cuts off the first character before splitting, so it takes the text of a whole file and not bare
 * rows. An export of nothing is undefined, which the default turns into empty text.
 */
const gridOf = (text = '') => readProductFile(splitCsv(text.slice(1)).rows) as ProductRow[];

/**
 * Takes in every category and the products without one, unless the test narrows it: `choice` is
 * spread last and so wins.
 */
async function exported(choice: Partial<ExportChoice> = {}) {
  const categories = await shop.get(CategoryServices).getCategories();
  return files.export({ categories, withoutCategory: true, ...choice });
}

/**
 * Faults are checked against the same catalogue that the plan is made from. A test that expects
 * faults has to call importFaults itself.
 */
async function planOf(rows: ProductRow[]) {
  const catalogue = await files.catalogueFor(rows);
  expect(importFaults(rows, catalogue)).toEqual([]);
  return prepareData(rows, catalogue, timeStamp());
}

const imported = async (rows: ProductRow[]) => files.import(await planOf(rows));

/**
 * The range from 'i' to 'j' takes in the IDs that begin with 'items:', 'item_prices:' and
 * 'inventory_stocks:', but not categories or contacts.
 */
async function records() {
  const { rows } = await shop.db.instance!.allDocs<object>({ startkey: 'i', endkey: 'j', include_docs: true });
  return rows.map(({ doc }) => {
    // A revision changes with every write, even one that alters no field. Without it, records
    // compare by content alone.
    const { _rev, $syncedAt, _deleted, ...fields } = doc as Record<string, unknown>;
    return fields;
  });
}

/** With all that a file can't hold, and that an import would refuse of a new product. */
async function storeAwkwardProduct() {
  // The comma is deliberate: the exported cell reads 'ไอ หวัด', and the import must still find
  // this category.
  const { _id } = await shop.get(CategoryServices).createCategory({ name: 'ไอ, หวัด' });
  // A stock of 2.5 would be a fault in a new product, where a quantity may hold digits only. The
  // 300 characters of the seller's remark below exceed the limit of 240 in the same way. Both pass
  // here because the row carries an ID or merely repeats what is stored.
  const strip = { _id: 'u1', name: 'แผง 10 เม็ด', contains: 1, pricePerUnit: 12, addedQuantity: 2.5 };
  const product: ItemData = {
    _id: 'items:1',
    displayName: '"A", B',
    category: { _id },
    noticeExpireBeforeDays: [45],
    treatmentClasses: ['ผิวหนัง', 'ตา, หู'],
    content: { displayDosageTable: false, dosage: '1.50', numLunch: '1/2', beforeMeals: true },
    remarks: { remark: 'ลดไข้,\nแก้ปวด', seller: 'x'.repeat(300) },
    units: [
      { ...strip, barcode: 'AB-01', sku: 'low', costPerUnit: 0 },
      { _id: 'u2', name: 'ก,ล่อง', contains: 10, pricePerUnit: 100, barcode: '0012345' },
    ],
  };
  await items.createItems([product]);
  // A price of 99 at another branch. The export for the main branch must still show 12 for this
  // unit.
  const walkIn = { customerType: 'irregular_customer', isDefault: true, pricePerUnit: 99 };
  await items.addPrice(product, strip, walkIn, { _id: 'contacts:airport' });
}

it('makes the template’s products, with their units, prices and stock', async () => {
  // Has to exist before the import and bear the very name in the sample row, as the tablets are
  // expected to be linked to its ID.
  const category = await shop.get(CategoryServices).createCategory({ name: 'ยาแผนปัจจุบัน' });
  await imported(gridOf(templateFile()));
  const all = await files.allItems();
  // Six rows make four products: the thermometer and the tablets have one unit each, the
  // supplement and the medicine two each.
  expect(all.map(({ units }) => units!.length).sort()).toEqual([1, 1, 2, 2]);
  const tablets = all.find(({ displayName }) => displayName === 'ยาเม็ด ตราตัวอย่าง')!;
  expect(tablets).toMatchObject({
    category: { _id: category._id },
    vatType: 'vat7',
    reports: ['report9', 'report10', 'report11', 'report12', 'report13'],
    content: { dosage: 1, times: 4, beforeMeals: true, afterMeals: false, numLunch: 1, lunch: true },
    units: [{ name: 'แผง', isDefault: true, costPerUnit: 2.8, sku: 'SKU0011206' }],
  });
  expect(tablets.treatmentClasses).toHaveLength(4);
  expect(await items.getItemPrices(tablets._id)).toMatchObject([{ pricePerUnit: 18, branch: { _id: MAIN_BRANCH } }]);
  expect(await shop.get(StockInventoryServices).getItemStocks(tablets._id)).toMatchObject([{ quantity: 1000 }]);
  // Both rows of the medicine carry this barcode, yet one product is found, since they are two
  // units of it.
  expect(await items.getItemsByBarcode('2000000112046')).toHaveLength(1);

  // The template has no IDs, so the names now clash with stored products, once for each of the six
  // rows.
  const again = gridOf(templateFile());
  expect(importFaults(again, await files.catalogueFor(again))).toMatchObject(Array(6).fill({ key: 'toast.exists' }));
});

it('changes nothing by importing its own export, and no more than the cell that was changed', async () => {
  await storeAwkwardProduct();
  await imported(gridOf(templateFile()));
  const before = await records();
  const rows = gridOf(await exported());
  // The stored name is '"A", B'. The export drops the comma, so the import has to recognise the
  // shorter text as unchanged.
  expect(rows[0]).toMatchObject({ displayName: '"A" B', pricePerUnit: '12', barcode: 'AB-01', quantity: '2.5' });
  expect(rows[1]).toMatchObject({ barcode: '0012345', category: 'ไอ หวัด', medicineDescription: 'ลดไข้\nแก้ปวด' });
  await imported(rows);
  expect(await records()).toEqual(before);

  // The second row is the box, unit 'u2', whose price was 100.
  rows[1]!.pricePerUnit = '95';
  await imported(rows);
  // Compares whole records as JSON text, so whatever was added or altered is left over: here one
  // price and nothing else.
  const known = new Set(before.map(record => JSON.stringify(record)));
  const changed = (await records()).filter(record => !known.has(JSON.stringify(record)));
  expect(changed).toMatchObject([{ type: 'item_price', unitId: 'u2', pricePerUnit: 95 }]);
});

// Left, the cells typed over the first exported row; right, the part of the stored product to
// expect. Changing the VAT type must leave the comma in the name, and a rename must also renew the
// keywords.
it.each<[ProductRow, ItemRecord]>([
  [{ vatType: 'VAT 0%' }, { vatType: 'vat0', name: '"A", B' }],
  [{ displayName: 'ชื่อใหม่' }, { name: 'ชื่อใหม่', displayName: 'ชื่อใหม่', keywords: 'ชื่อใหม่:ab-01:0012345' }],
  [{ numDinner: '2' }, { content: { numDinner: 2, dinner: true, numLunch: '1/2', displayDosageTable: false } }],
  [{ suggestion: 'เขย่าขวด' }, { remarks: { customer: 'เขย่าขวด', remark: 'ลดไข้,\nแก้ปวด' } }],
  [{ category: '' }, { category: null }],
  [
    { barcode: '77', min: '5' },
    { barcodes: ['77', '0012345'], units: [{ sku: 'low', costPerUnit: 0 }, {}] },
  ],
])('takes %j into a stored product', async (cells, expected) => {
  await storeAwkwardProduct();
  // Only the row of unit 'u1' is imported. The last case shows that the absent 'u2' keeps its
  // barcode: '77' replaces 'AB-01' beside '0012345'.
  const [first] = gridOf(await exported());
  await imported([{ ...first, ...cells }]);
  expect(await shop.db.one('items:1')).toMatchObject(expected);
});

it('keeps costs and the change of prices from staff, and their file erases no cost', async () => {
  await imported(gridOf(templateFile()));
  const before = await records();
  // Without the role of leader, this user sees '***' for each cost. Importing those cells must
  // leave the stored costs alone.
  shop.get(AppServices).setUser({ _id: 'contacts:clerk' });
  const rows = gridOf(await exported());
  expect(new Set(rows.map(({ costPerUnit }) => costPerUnit))).toEqual(new Set(['***']));
  await imported(rows);
  expect(await records()).toEqual(before);

  rows[1]!.pricePerUnit = '1';
  expect(importFaults(rows, await files.catalogueFor(rows))).toMatchObject([{ row: 1, key: 'toast.ownersPrice' }]);
  // Spreads the stored record first, so the commit keeps its other fields and its revision.
  await shop.db.commit([{ ...(await shop.db.one(MAIN_BRANCH)), displayCostItemInStaff: true }]);
  expect(gridOf(await exported()).map(({ costPerUnit }) => costPerUnit)).toContain('2.8');
});

it('changes no stored product when the new ones of the same file can’t be stored', async () => {
  // The failure below is intended, so its one log entry is silenced.
  vi.spyOn(Logger, 'error').mockImplementationOnce(() => {});
  await storeAwkwardProduct();
  const [first] = gridOf(await exported());
  const plan = await planOf([{ ...first, pricePerUnit: '1' }, ...gridOf(templateFile())]);
  // Stores one of the planned products ahead of the import, which then meets a conflict, status
  // 409. The plan has to be made first, or the name would already count as a fault.
  await items.createItems([plan.created.at(-1)!]);
  const before = await records();
  await expect(files.import(plan)).rejects.toMatchObject({ status: 409 });
  expect(await records()).toEqual(before);
});

it('exports the chosen categories, made or changed since the chosen days', async () => {
  await storeAwkwardProduct();
  const units = [{ name: 'ขวด', contains: 1 }];
  // Its category doesn't exist, so the product is exported as one without a category.
  const old = { $createdAt: '2020-01-01T00:00:00.000Z', units, category: { _id: 'categories:gone' } };
  await items.createItems([{ ...old, _id: 'items:2', displayName: 'Old one' }]);
  const idsOf = async (choice: Partial<ExportChoice>) => {
    const text = await exported(choice);
    // A product has a row for each unit, so 'items:1' would appear twice without the set.
    return text && [...new Set(gridOf(text).map(({ _id }) => _id))];
  };
  const [past, future] = ['2021-01-01T00:00:00.000Z', '2999-01-01T00:00:00.000Z'];
  expect(await idsOf({ withoutCategory: false })).toEqual(['items:1']);
  expect(await idsOf({ categories: [] })).toEqual(['items:2']);
  // Made in 2020, it fails a creation date of 2021. It was stored just now, though, so the last
  // case finds it by its change: either date is enough.
  expect(await idsOf({ categories: [], createdAt: past })).toBeUndefined();
  expect(await idsOf({ categories: [], createdAt: past, updatedAt: future })).toBeUndefined();
  expect(await idsOf({ categories: [], createdAt: past, updatedAt: past })).toEqual(['items:2']);
});
