/*
 * Imports and updates products in a freshly opened test shop, then checks what lands in the local
 * database and in the cloud. beforeEach opens a new shop, so each test starts without products,
 * and row builds input whose product id, unit id and barcode follow from one index. Changes reach
 * the cloud through the outbox, so a test waits until that is empty before it counts cloud
 * records.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop } from '../../testing';
import { InventoryMovementService } from '../movements';
import { StockOperations } from '../stock';
import { InventoryServices, type ItemData } from '.';

let shop: TestShop;
let items: InventoryServices;
beforeEach(async () => {
  shop = await openTestShop();
  items = shop.get(InventoryServices);
});
afterEach(() => shop.close());

/**
 * Four padded digits keep the ids in the order of their index: 7 gives "0007" and 1500 gives
 * "1500".
 */
const idOf = (index: number) => `items:2026-06-01T00:00:00.${String(index).padStart(4, '0')}Z`;

const row = (index: number, units: ItemData['units'] = []): ItemData => ({
  _id: idOf(index),
  displayName: `สินค้า ${index}`,
  units: [
    {
      _id: `u${index}`,
      name: 'ชิ้น',
      contains: 1,
      isDefault: true,
      pricePerUnit: 10,
      barcode: `${index}`,
      addedQuantity: 5,
    },
    ...units,
  ],
  $createdAt: '2020-01-01T00:00:00.000Z',
});

const cloudCount = async (collection: string) =>
  (await shop.dbCloud.getDataListOnCloud(collection, [['_deleted', '==', false]])).size;

it('stores two thousand products with their prices, opening lots and histories', async () => {
  // One millisecond back, so that a movement stamped in the very millisecond the import begins
  // still lies after the start of the range.
  const start = new Date(Date.now() - 1);
  const progress = vi.fn();
  const box = { name: 'กล่อง', contains: 10, pricePerUnit: 90, addedQuantity: 0 };
  const { stocks = [] } = await shop.get(StockOperations).importItems(
    Array.from({ length: 2000 }, (_, index) => row(index, [box])),
    true,
    progress,
  );
  // 2000 rows in chunks of 500 make four reports. chunkData holds the whole list of chunks, so its
  // length is 4 each time while index runs from 0 to 3.
  expect(
    progress.mock.calls.map(([{ collectionName, index, chunkData }]) => [collectionName, index, chunkData.length]),
  ).toEqual([0, 1, 2, 3].map(index => ['items', index, 4]));
  // The box adds a quantity of 0 and opens no lot, so two units still make one lot a product. The
  // box does have a price, which is why item_prices reaches 4000 below.
  expect(stocks).toHaveLength(2000);
  expect(stocks[7]).toMatchObject({ itemId: idOf(7), unitId: 'u7', quantity: 5, branch: { _id: MAIN_BRANCH } });
  expect(await items.countItems()).toBe(2000);
  expect(await items.getItemPrices(idOf(1500))).toMatchObject([{ pricePerUnit: 90 }, { pricePerUnit: 10 }]);
  expect(await items.getItemsByBarcode('1999')).toMatchObject([{ _id: idOf(1999), displayName: 'สินค้า 1999' }]);
  expect((await items.findProductsV1('สินค้า 1234', { limit: 16 })).items[0]).toMatchObject({ _id: idOf(1234) });

  await vi.waitFor(async () => expect(await shop.store.outbox.size()).toBe(0), 50_000);
  const range = { itemId: idOf(7), startAfter: start, endAt: new Date(Date.now() + 60_000) };
  const { docs } = await shop.get(InventoryMovementService).getMovementsByDateRange(range);
  expect(docs.map(doc => doc.data())).toMatchObject([
    { movementType: 'import_stock', quantity: 5, referenceType: 'product' },
  ]);

  const counts = ['items', 'item_prices', 'inventory_stocks', 'item_histories'].map(cloudCount);
  expect(await Promise.all(counts)).toEqual([2000, 4000, 2000, 2000]);
});

// Row 599 falls into the second chunk, after 500 rows have been prepared. Its id is already
// stored, so the single commit for both chunks fails with 409 and the 599 rows before it must
// leave nothing behind.
it('stores nothing of an import that fails at one of its last rows', async () => {
  vi.spyOn(Logger, 'error').mockImplementationOnce(() => {});
  await items.createItems([row(599)]);
  const rows = Array.from({ length: 600 }, (_, index) => row(index));
  await expect(items.createItems(rows)).rejects.toMatchObject({ status: 409 });
  await vi.waitFor(async () => expect(await shop.store.outbox.size()).toBe(0), 50_000);
  const counts = ['items', 'item_prices', 'inventory_stocks', 'item_histories'].map(cloudCount);
  expect([await items.countItems(), ...(await Promise.all(counts))]).toEqual([1, 1, 1, 1, 1]);
});

it('changes stored products and their prices, and adds units that are new', async () => {
  await items.createItems([row(1), row(2), row(3)]);
  const { $createdAt } = await shop.db.one(idOf(1));
  const strip = { name: 'แผง', contains: 4, pricePerUnit: 35, barcode: 'S1' };
  const changed = { ...row(1, [strip]), displayName: 'ชื่อใหม่', category: { _id: 'categories:1' } };
  changed.units![0]!.pricePerUnit = 12;
  const dearer = row(2);
  dearer.units![0]!.pricePerUnit = 11;
  const written = await items.updateItems([changed, dearer, row(3), row(404)]);

  // Product 1 alone is answered: in row 2 just a price differs, which changes no product document,
  // row 3 is as stored, and 404 matches no product.
  expect(written.map(({ _id }) => _id)).toEqual([idOf(1)]);
  expect(await items.getItem(idOf(1))).toMatchObject({
    displayName: 'ชื่อใหม่',
    barcodes: ['1', 'S1'],
    keywords: 'ชื่อใหม่:1:s1',
    $createdAt,
    units: [{ _id: 'u1' }, { _id: expect.stringMatching(/^item_units:/), name: 'แผง', contains: 4 }],
  });
  const prices = async (index: number) => (await items.getItemPrices(idOf(index))).map(price => price.pricePerUnit);
  expect(await prices(1)).toEqual([35, 12]);
  expect(await prices(2)).toEqual([11]);
});

it('leaves the prices of other branches alone', async () => {
  await items.createItems([row(1)]);
  const dearer = row(1);
  const [unit] = dearer.units!;
  const walkIn = { customerType: 'irregular_customer', isDefault: true, pricePerUnit: 15 };
  // Its price is read before the main branch's.
  await items.addPrice(dearer, unit!, walkIn, { _id: 'contacts:airport' });
  unit!.pricePerUnit = 11;
  // The row now says 11 for a unit that has two stored prices. The update has to pick the main
  // branch's 10 and leave the 15, although that one is read first.
  await items.updateItems([dearer]);
  const prices = await items.getItemPrices(idOf(1));
  expect(prices.map(({ branch, pricePerUnit }) => [branch?.branchId, pricePerUnit])).toEqual([
    ['contacts:airport', 15],
    [MAIN_BRANCH, 11],
  ]);
});

it('keeps a demo shop’s products on this computer', async () => {
  const demo = await openTestShop({ guest: true, server: shop.server });
  const { stocks } = await demo.get(InventoryServices).createItems([row(1)], false);
  const [lot] = stocks!;
  const operations = demo.get(StockOperations);
  await operations.adjust({ _id: idOf(1) }, { name: 'ชิ้น' }, { _id: MAIN_BRANCH }, lot!, 3);
  await vi.waitFor(async () => expect(await demo.store.outbox.size()).toBe(0));
  const { size } = await demo.dbCloud.getDataListOnCloud('inventory_stocks', []);
  // An empty outbox would also fit a lot that was sent or refused; these two checks rule out both.
  expect([size, await demo.store.outbox.refused()]).toEqual([0, []]);
  // afterEach closes `shop` but not this second one.
  await demo.close();
});
