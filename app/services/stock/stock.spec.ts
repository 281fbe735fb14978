/*
 * Runs the stock services in a test shop with a cloud behind it, and compares what the computer
 * holds with what reaches the cloud. Most tests start from paracetamol(), a product with two
 * units, and several read its written trail back through traces(). StockInventoryServices changes
 * lots alone, whereas StockOperations also writes histories and movements about the change. Some
 * tests open a second till to see how changes made apart from one another come together. The shop
 * and its services live in module variables that are replaced before each test, so no lot is
 * carried over from one test to the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAIN_BRANCH, type StockLot } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop } from '../../testing';
import { InventoryMovementService } from '../movements';
import { InventoryServices } from '../products';
import { StockInventoryServices, StockOperations, type Lot, type LotData } from '.';

const MAIN = { _id: MAIN_BRANCH, name: 'ร้านค้า' };
const SECOND = { _id: 'contacts:second', name: 'สาขาสอง' };
const DATE = '2026-06-01T03:00:00.000Z';

let shop: TestShop;
/**
 * These are the services of the first till. Another till's must be asked of that till, as with
 * second.get(), because each till works on lots of its own.
 */
let stocks: StockInventoryServices;
beforeEach(async () => {
  // Deleting leaked lots writes a warning even when all goes well, which would clutter the output
  // of the tests.
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  shop = await openTestShop();
  stocks = shop.get(StockInventoryServices);
});
afterEach(() => shop.close());

/** A product that is sold by the tablet and by the box of ten. */
async function paracetamol() {
  const items = shop.get(InventoryServices);
  const name = 'Paracetamol 500';
  const tablet = { defaultUnitName: 'เม็ด', defaultPrice: 2, defaultBarcode: '8851' };
  const { _id } = await items.createItem({ name, displayName: name, commonName: 'พาราเซตามอล', ...tablet });
  const box = await items.addUnit({ _id }, { name: 'กล่อง', contains: 10, pricePerUnit: 18, barcode: '8852' });
  // The product is read again after the box was added, so that its units hold both: the tablet
  // first, then the box.
  return { item: await items.getItem(_id), box };
}

/** What the cloud has written down about a product's stock, the oldest first. */
async function traces(itemId: string) {
  // A minute on either side takes in whatever the test has just written.
  const [start, end] = [new Date(Date.now() - 60_000), new Date(Date.now() + 60_000)];
  // The method is called without its service in front, so it must not depend on how it is called
  // to find `this`.
  const { getItemHistoriesByOnline } = shop.get(InventoryServices);
  const branches = [MAIN, SECOND].map(({ _id }) => getItemHistoriesByOnline(itemId, _id, { start, end }));
  // The histories are asked for branch by branch, so they come as two lists that have to be joined
  // and then sorted by time. Entries that aren't about stock are dropped.
  const histories = (await Promise.all(branches)).flat().filter(({ historyType }) => historyType.startsWith('stock:'));
  const range = { itemId, startAfter: start, endAt: end };
  const { docs } = await shop.get(InventoryMovementService).getMovementsByDateRange(range);
  return {
    histories: histories
      .sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1))
      .map(({ historyType, quantity, sumInStock, branch }) => [historyType, quantity, sumInStock, branch.branchId]),
    movements: docs
      .map(doc => doc.data()!)
      .map(({ movementType, quantity, baseQuantity, branchId }) => [movementType, quantity, baseQuantity, branchId]),
  };
}

it('finds a new product by barcode and by both names, with its price, its stock and one movement in', async () => {
  const { item, box } = await paracetamol();
  await shop.get(StockOperations).add(item, box, MAIN, { addedQuantity: 5, date: DATE });

  const items = shop.get(InventoryServices);
  const found = async (text: string) => (await items.findProductsV1(text, { limit: 16 })).items.map(({ _id }) => _id);
  expect([await found('parac'), await found('พาราเซ')]).toEqual([[item._id], [item._id]]);
  const [scanned] = await items.getItemsByBarcode('8852');
  // A scanned product has to be told which of its units was meant. Barcode 8852 is the box's, so
  // the price must be 18 and not the 2 of a tablet.
  scanned!.setUnit(scanned!.units!.find(({ barcode }) => barcode === '8852')!);
  scanned!.setPrices(await items.getItemPrices(scanned!._id));
  expect(scanned!.findPOSPrice()).toMatchObject({ pricePerUnit: 18 });
  // Without a unit id the name alone has to find the unit. The sum is in boxes, hence 5 and not
  // 50.
  expect(await stocks.getSumQuantityInUnit(item._id, MAIN._id, null, 'กล่อง')).toMatchObject({ sumQTYInUnit: 5 });
  // A movement holds the quantity in the unit that was moved and then in the smallest one: 5 boxes
  // of 10 are 50 tablets.
  expect((await traces(item._id)).movements).toEqual([['direct_stock_in', 5, 50, MAIN._id]]);
});

it('keeps lots, histories and movements in step through a lot’s whole life', async () => {
  const { item, box } = await paracetamol();
  const operations = shop.get(StockOperations);
  // In tablets, at both branches: here, and in the cloud.
  const sums = async () => {
    // The local sum comes in tablets already. The cloud's lots are counted in their own unit,
    // which is the box for all lots of this test, so each quantity is multiplied by 10.
    const here = [MAIN, SECOND].map(branch => stocks.calculateSumQuantityItem(item, branch));
    const cloud = [MAIN, SECOND].map(({ _id }) => stocks.getInventoryStock(item._id, _id));
    return [
      (await Promise.all(here)).map(({ totalQuantityInSmallestUnit }) => totalQuantityInSmallestUnit),
      (await Promise.all(cloud)).map(lots => lots.reduce((sum, { quantity = 0 }) => sum + 10 * quantity, 0)),
    ];
  };

  const lot = await operations.add(item, box, MAIN, { addedQuantity: 5, date: DATE, lotNo: 'A1', costPerUnit: 12 });
  expect(await sums()).toEqual([
    [50, 0],
    [50, 0],
  ]);

  const moved = await operations.transfer(item, box, MAIN, lot, 2, SECOND);
  expect(moved).toMatchObject({ oldStock: { quantity: 3 }, newStock: { quantity: 2, lotNo: 'A1', costPerUnit: 12 } });
  // Only 3 boxes are left at the main branch, so moving 4 is refused with false instead of an
  // error, and the sums below show that neither branch has changed.
  expect(await operations.transfer(item, box, MAIN, lot, 4, SECOND)).toBe(false);
  expect(await sums()).toEqual([
    [30, 20],
    [30, 20],
  ]);

  // The last argument is the quantity that was counted, not the difference: from 3 to 4 adds one
  // box, and from 4 to -3 takes seven away.
  await operations.adjust(item, box, MAIN, lot, 4);
  await operations.adjust(item, box, MAIN, lot, -3);
  // The two sides differ for a lot below zero: here -3 boxes count as -30 tablets, while the lots
  // that getInventoryStock returns add up to 0.
  expect(await sums()).toEqual([
    [-30, 20],
    [0, 20],
  ]);
  // Clearing brings the lot from -3 to 0 and keeps it, so it can still be adjusted to 1. Deleting
  // then takes that last box out as well.
  await operations.clear(item, box, lot);
  await operations.adjust(item, box, MAIN, lot, 1);
  await operations.delete(item, box, MAIN, lot);
  expect(await sums()).toEqual([
    [0, 20],
    [0, 20],
  ]);
  expect(await stocks.getStockDat(lot._id)).toBe(false);

  // A history has the size of the change and then what is left in the lot; a movement shows the
  // direction by its sign. Going from 4 to -3 is written as 7 and -3 in the one, and as -7 boxes
  // or -70 tablets in the other. The main branch's movements add up to what is left there: 5 - 2 +
  // 1 - 7 + 3 + 1 - 1 = 0.
  expect(await traces(item._id)).toEqual({
    histories: [
      ['stock:create', 5, 5, MAIN._id],
      ['stock:transfer_stock_out', 2, 3, MAIN._id],
      ['stock:transfer_stock_in', 2, 2, SECOND._id],
      ['stock:adjust_stock:increment', 1, 4, MAIN._id],
      ['stock:adjust_stock:decrement', 7, -3, MAIN._id],
      ['stock:clear', -3, 0, MAIN._id],
      ['stock:adjust_stock:increment', 1, 1, MAIN._id],
      ['stock:delete', 1, 0, MAIN._id],
    ],
    movements: [
      ['direct_stock_in', 5, 50, MAIN._id],
      ['transfer_out', -2, -20, MAIN._id],
      ['transfer_in', 2, 20, SECOND._id],
      ['adjustment_in', 1, 10, MAIN._id],
      ['adjustment_out', -7, -70, MAIN._id],
      ['remove_negative_stock', 3, 30, MAIN._id],
      ['adjustment_in', 1, 10, MAIN._id],
      ['direct_stock_out', -1, -10, MAIN._id],
    ],
  });
});

it('refuses a lot without goods, day or place, and leaves nothing of a change that can’t be stored', async () => {
  const { item, box } = await paracetamol();
  const add = (...[unit, branch, data]: [object, object, LotData]) => stocks.addStock(item, unit, branch, data);
  await expect(add(box, MAIN, { date: DATE, addedQuantity: 0 })).rejects.toMatchObject({ type: 'quantity_required' });
  await expect(add(box, MAIN, { addedQuantity: 1 })).rejects.toMatchObject({ type: 'date_required' });
  // Quantity and date are missing here too, yet the error names the unit, and in the next line the
  // branch: both are checked before the goods and the day.
  await expect(add({}, MAIN, {})).rejects.toMatchObject({ code: 'not_found_unit' });
  await expect(add(box, {}, {})).rejects.toMatchObject({ code: 'not_found_branch' });
  const gone = { _id: 'inventory_stocks:gone' };
  await expect(stocks.adjustStock(item, box, gone, 1)).rejects.toMatchObject({ code: 'not_found_stock' });

  const { stock } = await stocks.addStock(item, box, MAIN, { addedQuantity: 3, date: DATE });
  // From here until mockRestore every commit of this till fails, so the lot has to be stored
  // before.
  const commit = vi.spyOn(shop.db, 'commit').mockRejectedValue(new Error('The disk is full.'));
  const operations = shop.get(StockOperations);
  await expect(operations.adjust(item, box, MAIN, stock, 1)).rejects.toThrow('disk');
  // The same failure shows in two ways: adjust passes the error on, while transfer answers with
  // false.
  expect(await operations.transfer(item, box, MAIN, stock, 1, SECOND)).toBe(false);
  commit.mockRestore();
  expect(await stocks.getItemStocks(item._id)).toMatchObject([{ _id: stock._id, quantity: 3 }]);
  // The lot was made through addStock, which writes neither history nor movement, so any entry
  // found here would come from one of the two failed operations.
  expect(await traces(item._id)).toEqual({ histories: [], movements: [] });
});

it('adds up what two tills do to one lot', async () => {
  const { item, box } = await paracetamol();
  const { stock } = await stocks.addStock(item, box, MAIN, { addedQuantity: 10, date: DATE });
  const second = await shop.openTill();
  // The second till needs its own copy of the lot, with 10 boxes, before the two go separate ways.
  await second.dbCloud.sync('inventory_stocks', []);

  await shop.goOffline();
  await stocks.adjustStock(item, box, stock, 7);
  // The whole lot as it was read before.
  await stocks.updateStock(item, box, { ...stock, lotNo: 'B2' });
  // Like the update above, this sends a copy that still says 10 boxes. Only the lot number and the
  // order may change by it; the quantity counted in between must stay.
  await stocks.updateStocksOrderIndex([{ ...stock, orderIndex: 3 }]);
  await second.get(StockInventoryServices).adjustStock(item, box, stock, 9);
  await shop.goOnline();

  const key = stock._id.slice('inventory_stocks:'.length);
  // A till's read goes out behind its own writes, not behind another's.
  const lot = (till = second) => till.dbCloud.getDataOnCloud<Lot>('inventory_stocks', key);
  // Counts travel as differences: from 10 to 7 is -3 and from 10 to 9 is -1, which leaves 6. Had
  // the quantities been stored as they were counted, the later till would have wiped out what the
  // earlier one did.
  expect(await lot()).toMatchObject({ quantity: 6, lotNo: 'B2', orderIndex: 3 });

  // One removes it while the other, without a network, counts more into it; and so the other way round.
  await shop.dbCloud.sync('inventory_stocks', []);
  await second.goOffline();
  await second.get(StockInventoryServices).adjustStock(item, box, stock, 11);
  await stocks.deleteStock(item, box, stock);
  // Deleting takes away the 6 boxes that this till knows of, and with nothing left the lot is
  // marked as deleted.
  expect(await lot(shop)).toMatchObject({ quantity: 0, _deleted: true });
  await second.goOnline();
  // The second till still had 9 boxes, so its count of 11 is a difference of +2. Added to the 0 in
  // the cloud that makes 2, and a lot with goods in it must come back.
  expect(await lot()).toMatchObject({ quantity: 2, _deleted: false });
  await second.get(StockInventoryServices).deleteStock(item, box, stock);
  // This till believes that it removes 11 boxes where the cloud has 2. The lot ends at 2 - 11 = -9
  // and stays visible as a negative one, so that the shortage isn't lost.
  expect(await lot()).toMatchObject({ quantity: -9, _deleted: false, negative: true });
});

it('reads the lots of the products asked for in the order of selling, with what sales hold back', async () => {
  // The letter at the end of the id is what the expectations below are spelled with. A lot with a
  // stockType gets the id of a pending lot.
  const lot = (itemId: string, name: string, fields: Partial<StockLot>) => {
    const pending = fields.stockType ? 'pending:' : '';
    return { _id: `inventory_stocks:${pending}${itemId}:${name}`, itemId, unitName: 'เม็ด', quantity: 1, ...fields };
  };
  await shop.db.bulkDocs('inventory_stocks', [
    lot('items:1', 'a', { orderIndex: 2 }),
    lot('items:1', 'b', { orderIndex: 1, branch: SECOND }),
    lot('items:1', 'c', { quantity: 0 }),
    lot('items:1', 'd', { stockType: 'pending', quantity: -0.5 }),
    lot('items:10', 'e', {}),
    lot('items:2', 'f', { date: '2026-02-01' }),
    lot('items:2', 'h', { date: '2026-01-01' }),
    lot('items:3', 'g', { canceledAt: DATE }),
  ]);
  const read = async (ids: string | string[]) =>
    (await stocks.getItemStocks(ids)).map(({ _id }) => _id.slice(-1)).join('');
  // Lots with an order index come first, then those without a date, then the older date before the
  // newer (h before f), and pending lots last. The empty lot c is left out, the cancelled g is
  // not. Asking for items:1 must not bring e of items:10, although the one id begins with the
  // other, while "items" brings the lots of all products.
  expect([await read('items:1'), await read(['items:1', 'items:3']), await read('items')]).toEqual([
    'bad',
    'bagd',
    'baeghfd',
  ]);
  const item = { _id: 'items:1', units: [{ name: 'เม็ด' }] };
  // Without a branch, lot b of the second branch isn't counted: 1 from a and 0 from c, less the
  // half tablet that d holds back, is 0.5.
  expect(await stocks.calculateSumQuantityItem(item)).toMatchObject({ units: [{ sumQuantity: 0.5 }] });
});

it('keeps a unit and its stock when another till, not knowing of it, changes another unit', async () => {
  const { item, box } = await paracetamol();
  const other = await shop.openTill();
  await shop.dbCloud.getDatabaseSyncStatus();
  // The other till takes its copy of the product before the crate exists, so its change to the box
  // is made from a record with only two units.
  await other.dbCloud.sync('items', []);
  const crate = await shop.get(InventoryServices).addUnit(item, { name: 'ลัง', contains: 100, barcode: '8853' });
  await stocks.addStock(item, crate, MAIN, { addedQuantity: 2, date: DATE });
  await shop.dbCloud.getDatabaseSyncStatus();
  await other.get(InventoryServices).updateUnit(item, { ...box, min: 3 });
  // Both tills are checked: the one that changed the box has to receive the crate, and the one
  // that added the crate must not lose it.
  for (const till of [other, shop]) {
    for (const collection of ['items', 'inventory_stocks']) await till.dbCloud.sync(collection, []);
    const [scanned] = await till.get(InventoryServices).getItemsByBarcode('8853');
    const { units } = await till.get(StockInventoryServices).calculateSumQuantityItem(scanned!, MAIN);
    expect(units).toMatchObject([{ name: 'เม็ด' }, { min: 3 }, { name: 'ลัง', sumQuantity: 2 }]);
  }
});

it('keeps a unit and its lots while a sale of it waits for the server', async () => {
  const { item, box } = await paracetamol();
  const operations = shop.get(StockOperations);
  await operations.add(item, box, MAIN, { addedQuantity: 5, date: DATE });
  const sale = { _id: 'receipts:1', branch: MAIN, items: [{ ...item, unit: box, quantity: 2 }] as DocumentLine[] };
  // generatePendingStocks only builds the lots, so they are committed here. The stored lot has the
  // id by which it is deleted below.
  const [held] = (await shop.db.commit(stocks.generatePendingStocks(sale) as Lot[])) as Lot[];
  await expect(operations.deleteUnit(item, box)).rejects.toMatchObject({ code: 'unsettled_unit' });
  expect(await stocks.getItemStocks(item._id)).toMatchObject([{ quantity: 5 }, { quantity: -2 }]);

  // With the pending lot gone nothing waits for the unit any more, and deleting it takes its five
  // boxes along.
  await shop.db.deleteById(held!._id);
  await operations.deleteUnit(item, box);
  expect(await stocks.getItemStocks(item._id)).toEqual([]);
});

it('gives a new unit nothing of a deleted one of the same name', async () => {
  const { item, box } = await paracetamol();
  const items = shop.get(InventoryServices);
  await shop.get(StockOperations).deleteUnit(item, box);
  // Received by a till that had not heard of the deletion.
  await stocks.addStock(item, box, MAIN, { addedQuantity: 5, date: DATE });
  // The name is the same but the unit is another, with 100 tablets in it. If lots were matched by
  // name alone, the five old boxes would now count as 500 tablets.
  const larger = await items.addUnit(item, { name: box.name, contains: 100 });
  const sums = await stocks.calculateSumQuantityItem(await items.getItem(item._id), MAIN);
  const { sumQTYInUnit } = await stocks.getSumQuantityInUnit(item._id, MAIN._id, larger._id, larger.name);
  expect([sums.totalQuantityInSmallestUnit, sumQTYInUnit]).toEqual([0, 0]);
});

it('writes into the history what is there after unpacking', async () => {
  const { item, box } = await paracetamol();
  const tablet = item.units![0]!;
  await stocks.addStock(item, box, MAIN, { addedQuantity: 5, date: DATE });
  // A lot may start below zero when it is marked as negative; it stands for three tablets that
  // were sold without being in stock.
  const { stock } = await stocks.addStock(item, tablet, MAIN, { addedQuantity: -3, date: DATE, negative: true });
  await shop.get(StockOperations).unpack(item, tablet, stock);
  // One box covers the shortage: 10 - 3 leaves 7 tablets, and that is the number the history must
  // hold, next to the 3 that were missing.
  expect((await traces(item._id)).histories).toEqual([['stock:negative_unpack', 3, 7, MAIN._id]]);
});

it('has the server settle what a delivery took, and deletes what had leaked', async () => {
  const { item, box } = await paracetamol();
  const { stock } = await stocks.addStock(item, box, MAIN, { addedQuantity: 5, date: DATE });
  const note = { _id: 'delivery_notes:1', documentNo: 'D1', branch: MAIN, sentDate: DATE };
  const lines = [
    { ...item, unit: box, quantity: 2 },
    { ...item, unit: null, units: [], quantity: 1 },
  ] as DocumentLine[];
  // The second line has no unit to take goods from, so it yields no lot. As the id doesn't begin
  // with "receipts:", the lot is linked to a delivery note, and the remark is copied onto it.
  const taken = stocks.generatePendingStocks({ ...note, items: lines }, { remark: 'x' });
  expect(taken).toMatchObject([{ quantity: -2, deliveryNote: { documentNo: 'D1' }, remark: 'x' }]);

  const pending = (name: string, $createdAt: string): Lot => ({
    ...{ _id: `inventory_stocks:pending:${item._id}:${name}`, stockType: 'pending', branch: { branchId: MAIN._id } },
    ...{ itemId: item._id, unitName: box.name, unitId: box._id, quantity: -1, $createdAt },
  });
  const dates = ['2025-12-31T23:59:59.999Z', '2026-03-15T00:00:00.000Z', '2026-02-28T23:00:00.000Z'];
  // Only a lot with both an id and a revision can be found to have leaked, so these are stored
  // first and passed on as the database returns them.
  const { data: stored } = await shop.db.bulkDocs(
    'inventory_stocks',
    dates.map((date, index) => pending(`${index}`, date)),
  );
  const answer = await stocks.updatePendingStocks([...taken, ...(stored as Lot[])], MAIN._id);
  const settled = answer ? answer.data.filter(({ status }) => status === 'done') : [];
  expect(settled.map(({ quantity }) => quantity)).toEqual([-2, -1]);
  // The server takes both settled lots from the five boxes: 5 - 2 - 1 = 2.
  expect(answer && answer.data.find(({ _id }) => _id === stock._id)).toMatchObject({ quantity: 2 });
  // Leaked lots are deleted without updatePendingStocks waiting for it, so the result has to be
  // looked for repeatedly.
  await vi.waitFor(async () => expect(await stocks.getPendingStocks(item._id)).toHaveLength(1));
  expect(await stocks.updatePendingStocks([], MAIN._id)).toBe(false);
});

it('gathers the lots that change in the cloud until nobody watches', async () => {
  const { item, box } = await paracetamol();
  const batches: string[][] = [];
  let isOver = false;
  const since = new Date(Date.now() - 60_000).toISOString();
  // Changes are gathered for 50 milliseconds here instead of the usual three seconds.
  stocks.watchItemStocks(shop.account, MAIN._id, since, 50).subscribe({
    next: lots => batches.push(lots.map(({ lotNo }) => lotNo!)),
    complete: () => (isOver = true),
  });
  for (const lotNo of ['A', 'B']) await stocks.addStock(item, box, MAIN, { addedQuantity: 5, date: DATE, lotNo });
  // Whether A and B arrive in one batch or in two depends on timing, so only the flattened list is
  // compared.
  await vi.waitFor(() => expect(batches.flat()).toEqual(['A', 'B']));
  // This completes the stream instead of merely silencing it, which is what `isOver` records.
  await stocks.unwatchItemStocks();
  expect(isOver).toBe(true);
});
