/*
 * Takes products through their life in a test shop: creating, changing and deleting them with
 * their units, prices, pictures and lots, and reading back what was stored and which history was
 * written. One shop serves all tests, but each creates its own products and looks only at those.
 * `interfere` and `touch` play a second person who writes at the same moment; what `interfere`
 * returns has to be called before the test goes on to undisturbed writes.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop } from '../../testing';
import { StockInventoryServices, StockOperations } from '../stock';
import { InventoryServices, PICTURE, type ItemData } from '.';

let shop: TestShop;
let items: InventoryServices;

beforeAll(async () => {
  for (const kind of ['warn', 'error'] as const) vi.spyOn(Logger, kind).mockImplementation(() => {});
  shop = await openTestShop();
  items = shop.get(InventoryServices);
});
afterAll(() => shop.close());

/**
 * The given data is spread last, so a test can replace either default.
 */
const create = (data: ItemData) => items.createItem({ displayName: data.name, defaultUnitName: 'เม็ด', ...data });
/**
 * Worked out anew at each call, a minute to either side, so that entries written just before fall
 * inside.
 */
const lately = () => ({ start: new Date(Date.now() - 60_000), end: new Date(Date.now() + 60_000) });
/**
 * Covers the main branch alone; what was done for another branch has to be asked for separately.
 */
const historyTypes = async (itemId: string) =>
  (await items.getItemHistoriesByOnline(itemId, MAIN_BRANCH, lately())).map(({ historyType }) => historyType);

/** Lets somebody else change the record just before each write of the service, so many times. */
function interfere(times: number, change: () => Promise<unknown>) {
  // Bound before the spy takes its place, or the replacement would call itself.
  const commit = shop.db.commit.bind(shop.db);
  const spy = vi.spyOn(shop.db, 'commit').mockImplementation(async (...args) => {
    // With 1, the first commit meets a changed record and a second try goes through; with 2, the
    // second try fails as well.
    if (times-- > 0) await change();
    return commit(...args);
  });
  return () => spy.mockRestore();
}

async function touch(id: string, fields: object = {}) {
  const { _rev, ...stored } = await shop.db.one(id);
  // The random value makes each write differ from what is stored, even when no fields are given.
  await shop.db.update(id, _rev, { ...stored, ...fields, touched: Math.random() });
}

it('stores a product with its unit, price, words and history', async () => {
  const item = await create({ name: 'Aspirin', refCode: 'a1', defaultPrice: 0, commonName: '--' });
  expect(item).toMatchObject({ _id: item.id, displayName: 'Aspirin', pictureURL: '' });
  // Without a barcode the list holds one empty string and the keywords end in a bare colon. The
  // reference code enters the slug in capitals, and a common name of '--' counts as none.
  expect(await shop.db.one(item._id)).toMatchObject({
    type: 'item',
    barcodes: [''],
    keywords: 'aspirin:',
    slug: { displayName: `ASPIRIN:A1:${item._id.slice('items:'.length)}`, commonName: '', shortName: '' },
    units: [{ name: 'เม็ด', contains: 1, isDefault: true, pricePerUnit: '', barcode: null }],
  });
  // A price of 0 is a price: it gets its record, while the unit itself keeps an empty one.
  expect(await items.getItemPrices(item._id)).toMatchObject([
    { isDefault: true, customerType: 'irregular_customer', pricePerUnit: 0, unitName: 'เม็ด' },
  ]);
  expect(await historyTypes(item._id)).toEqual(['item:create']);
});

it('changes a product as it is now, once more when somebody was faster, and leaves no trace when it can’t', async () => {
  const { _id } = await create({ name: 'Ibuprofen', defaultBarcode: '111' });
  // The manufacturer is written between the service's read and its commit. The service must then
  // start again from the new record, so that both the manufacturer and the new name survive.
  let stop = interfere(1, () => touch(_id, { manufacturer: 'A' }));
  const saved = await items.updateItem({ _id, name: 'Ibuprofen 400', displayName: 'Ibuprofen 400' });
  stop();
  expect(saved).toMatchObject({ manufacturer: 'A', keywords: 'ibuprofen 400:111', barcodes: ['111'] });

  // Now both tries collide, and the conflict reaches the caller. The name stays as it was, and the
  // history below has no entry for the lost change.
  stop = interfere(2, () => touch(_id));
  await expect(items.updateItem({ _id, name: 'Lost' })).rejects.toMatchObject({ status: 409 });
  stop();
  expect(await shop.db.one(_id)).toMatchObject({ name: 'Ibuprofen 400' });
  expect(await historyTypes(_id)).toEqual(['item:create', 'item:update']);

  await expect(items.updateItem({ _id: 'items:gone' })).rejects.toMatchObject({ code: 'not_found_item' });
  expect(await items.deleteItem(_id)).toBe(_id);
  await expect(items.getItem(_id)).rejects.toMatchObject({ code: 'not_found_item', name: 'getItem(2)' });
});

it('keeps, replaces and removes a product’s picture', async () => {
  // The text has nine characters, hence the length of 9 expected of the attachment.
  const picture = `data:image/png;base64,${btoa('a picture')}`;
  const { _id } = await create({ name: 'With picture', pictureURL: picture });
  const stored = async () => (await shop.db.one(_id))._attachments?.[PICTURE];
  expect(await stored()).toMatchObject({ content_type: 'image/jpeg', length: 9 });
  const { pictureURL } = await items.getItem(_id);
  expect(pictureURL).toMatch(/^blob:/);
  // Handing back the blob address that was read keeps the picture, and so does leaving the field
  // out. Only an empty string removes it.
  await items.updateItem({ _id, shortName: 'P', pictureURL });
  await items.updateItem({ _id, shortName: 'Q' });
  expect(await stored()).toMatchObject({ length: 9 });
  const { _rev } = await items.updateItem({ _id, pictureURL: '' });
  expect(await stored()).toBeUndefined();
  // The revision returned must be the one finally stored, also after the attachment is gone; with
  // an older one the caller's next write would conflict.
  expect((await shop.db.one(_id))._rev).toBe(_rev);
});

it('lets prices, barcodes and words follow the units', async () => {
  const item = await create({ name: 'Vitamin C', defaultBarcode: '201', defaultPrice: 3 });
  const { _id } = item;
  const box = await items.addUnit(item, { name: 'กล่อง', contains: 10, pricePerUnit: 25, barcode: '202' });
  const branch = { _id: 'contacts:second', branchName: 'B' };
  await items.addPrice(item, box, { customerType: 'regular_customer', pricePerUnit: 22 }, branch);
  // An old price that knows its unit by name alone.
  await shop.db.add('item_prices', { _id: `item_prices:${_id}:old`, itemId: _id, unitName: 'กล่อง', branch });

  // Contains 12 by default, which no other unit has, so the first case can fail by its name alone.
  // The second brings '10' as text, which must still equal the box's 10.
  const refused = (unit: object, code: string) =>
    expect(items.addUnit(item, { contains: 12, ...unit })).rejects.toMatchObject({ code, name: 'addUnit' });
  await refused({ name: 'กล่อง' }, 'already_exist_unit_name');
  await refused({ name: 'แผง', contains: '10' }, 'already_exist_unit_contains');

  // Barcode 202 gives way to 203 in the list and in the keywords.
  await items.updateUnit(item, { _id: box._id, name: 'ลัง', barcode: '203' });
  expect(await shop.db.one(_id)).toMatchObject({ barcodes: ['201', '203'], keywords: 'vitamin c:201:203' });
  const names = async () => (await items.getItemPrices(_id)).map(({ unitName }) => unitName).sort();
  // Three prices follow the new name: the box's own, the one for regular customers in the second
  // branch, and the old one without a unit id. All three go with the unit below.
  expect(await names()).toEqual(['ลัง', 'ลัง', 'ลัง', 'เม็ด']);

  expect(await items.deleteUnit(item, { _id: box._id, name: 'ลัง' })).toMatchObject({ barcodes: ['201'] });
  expect(await names()).toEqual(['เม็ด']);
  // The refused units have left no entry.
  expect(await historyTypes(_id)).toEqual(['item:create', 'unit:create', 'unit:update', 'unit:delete']);
});

it('renames a unit on its lots, and deletes it with them, in every branch', async () => {
  const item = await create({ name: 'Loratadine' });
  const strip = await items.addUnit(item, { name: 'แผง', contains: 10 });
  const stock = shop.get(StockInventoryServices);
  const receive = (unit: object, branchId: string, addedQuantity: number) =>
    stock.addStock(item, unit, { _id: branchId }, { addedQuantity, date: '2026-06-01' });
  await receive(item.units![0]!, MAIN_BRANCH, 7);
  await receive(strip, MAIN_BRANCH, 5);
  // An imported lot knows its unit by name alone.
  await receive({ name: 'แผง' }, 'contacts:second', 3);
  // Quantity and unit name in one string, sorted, so that the order in which lots are read doesn't
  // matter.
  const lots = async () => (await stock.getItemStocks(item._id)).map(lot => `${lot.quantity} ${lot.unitName}`).sort();

  const renamed = await items.updateUnit(item, { _id: strip._id, name: 'แผ่น' });
  expect(await lots()).toEqual(['3 แผ่น', '5 แผ่น', '7 เม็ด']);
  // The renamed unit still finds both lots, the one in the second branch included. It is the unit
  // to pass on from here, since that lot is matched by name.
  expect(await items.getUnitLots(item, renamed)).toHaveLength(2);

  await shop.get(StockOperations).deleteUnit(item, renamed);
  expect(await lots()).toEqual(['7 เม็ด']);
  // The lots' entry comes before the unit's. Each branch records the loss of its own lot, so the 3
  // appear only in the second branch, and nothing else does there.
  expect((await historyTypes(item._id)).slice(-2)).toEqual(['stock:delete', 'unit:delete']);
  expect(await items.getItemHistoriesByOnline(item._id, 'contacts:second', lately())).toMatchObject([
    { historyType: 'stock:delete', quantity: 3 },
  ]);
});

// Case and outer spaces don't count, but the whole name must match. The id given is left out, so a
// product doesn't collide with itself.
it('knows a name that another product bears', async () => {
  const { _id } = await create({ name: 'Cetirizine 10' });
  expect(await items.findItemNamed(' CETIRIZINE 10 ')).toMatchObject({ _id });
  expect(await items.findItemNamed('Cetirizine 10', _id)).toBeUndefined();
  expect(await items.findItemNamed('Cetirizine')).toBeUndefined();
});

it('has one price for each unit, branch and customer type', async () => {
  // The default price already takes the place of the walk-in customer in the main branch, which
  // the change further down runs into.
  const item = await create({ name: 'Zinc', defaultPrice: 3 });
  const [unit] = item.units!;
  const main = { _id: MAIN_BRANCH };
  const regular = { customerType: 'regular_customer', customerTypeText: 'customer.type.regular_customer' };
  const { price } = await items.addPrice(item, unit!, { ...regular, pricePerUnit: 2.5 }, main);
  const taken = { code: 'already_exist_customer_type' };
  await expect(items.addPrice(item, unit!, { ...regular, pricePerUnit: 1 }, main)).rejects.toMatchObject(taken);
  await items.addPrice(item, unit!, { ...regular, pricePerUnit: 1 }, { _id: 'contacts:second' });

  const changed = { _id: price._id, customerType: 'irregular_customer', pricePerUnit: 2 };
  await expect(items.updatePrice(item, unit!, changed, main)).rejects.toMatchObject(taken);
  // `regular` is spread last and puts the customer type back. The price then meets only itself,
  // which is no collision, and goes from 2.5 to 2.
  await items.updatePrice(item, unit!, { ...changed, ...regular }, main);
  expect(await items.getPriceDat(price._id!)).toMatchObject({ pricePerUnit: 2 });
  await items.deletePrice(item, price, unit);
  expect(await items.getPriceDat(price._id!)).toBe(false);
  await expect(items.deletePrice(item, price)).rejects.toMatchObject({ code: 'not_found_price' });
  // The first entry is the product's creation. The refused attempts and the second branch's price
  // must not appear, or the three that follow would be out of place.
  const [, created, updated, deleted] = await items.getItemHistoriesByOnline(item._id, MAIN_BRANCH, lately());
  expect([created, updated, deleted]).toMatchObject([
    { remark: 'ราคาขาย ลูกค้าประจำ ฿2.5 ของหน่วยนับ เม็ด' },
    { fields: { pricePerUnit: [2.5, 2] } },
    { historyType: 'price:delete', remark: expect.stringMatching(/^ลูกค้าประจำ ฿/) },
  ]);
});
