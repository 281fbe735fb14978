/*
 * Sells goods in a test shop, then cancels or restores the receipts and checks that stock,
 * histories and movements agree on the till and in the cloud. One shop and a second till on it
 * serve the tests, which run in order and keep apart by stocking goods of their own; the demo
 * account opens its own shop. The usual path is to stock lots, sell, cancel with or without
 * return, perhaps restore, then compare the local sum with the cloud's. Races are staged by a
 * second till, a cut network or a sale slipped in just before a commit.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH, type StockLot, type StoredReceipt, type StoredReceiptLine } from '../../../contracts/rules';
import { BOX, lotOf, paid, sell, stocked, stockInCloud, stockOf, type Product } from '../../testing/counter';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { StockInventoryServices } from '../stock';
import { ReceiptServices, Settlement } from '.';

let shop: TestShop;
let other: TestTill;
let receipts: ReceiptServices;
beforeAll(async () => {
  // Muted before the shop opens and given back only after it has closed, so that warnings from
  // failures the tests provoke stay out of the output in between.
  for (const kind of ['warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => undefined);
  shop = await openTestShop();
  other = await shop.openTill();
  receipts = shop.get(ReceiptServices);
});
afterAll(async () => {
  await shop.close();
  vi.restoreAllMocks();
});

const somchai = { _id: 'customers:1', name: 'สมชาย' };
/**
 * Reads the receipt back through the online lookup, so the tests cancel what the cloud holds and
 * not the draft that was sold.
 */
const sold = async (item: Product, quantity: number) =>
  firstValueFrom(receipts.getReceiptByOnline(await sell(shop, paid([[item, quantity]], somchai))));
/**
 * Tells returned lots from stocked ones by their `refId`. The `flatMap` drops other rows and
 * narrows the type in one go; sorting by `orderIndex` makes the parts comparable by position.
 */
const returnedLots = async (item: Product) =>
  (await shop.db.get<StockLot & { _id: string }>('inventory_stocks')).rows
    .flatMap(({ doc }) => (doc?.itemId === item._id && doc.refId ? doc : []))
    .sort((a, b) => a.orderIndex! - b.orderIndex!);
/**
 * Gives pairs of the quantity moved and the stock after it, as the cloud has them.
 */
const historiesOf = async (item: Product, kind: string) => {
  const { data } = await shop.dbCloud.getDataListOnCloud('item_histories', [
    ['itemId', '==', item._id],
    ['historyType', '==', `stock:${kind}`],
  ]);
  return data.map(({ quantity, sumInStock }) => [quantity, sumInStock]);
};

it('brings each part back as a lot of its own, with what the lot it came from told', async () => {
  // Selling 5 empties the lot of 2 and takes 3 of the 4, which leaves 1. The return must therefore
  // make lots of 2 and 3, not a single one of 5.
  const item = await stocked(shop, [2, 4]);
  const receipt = await sold(item, 5);
  await receipts.cancel(receipt, 'canceled_and_return');
  const goods = { costPerUnit: 70, branch: { branchId: MAIN_BRANCH }, receipt: { _id: receipt._id } };
  expect(await returnedLots(item)).toMatchObject([
    { ...goods, quantity: 2, orderIndex: 0 },
    { ...goods, quantity: 3, orderIndex: 1 },
  ]);
  // The sum runs on from part to part: 1 + 2 = 3, then 3 + 3 = 6.
  expect(await historiesOf(item, 'receipt_canceled_and_return')).toEqual([
    [2, 3],
    [3, 6],
  ]);
  const history = await shop.dbCloud.getDataListOnCloud('customer_histories', [['receipt._id', '==', receipt._id]]);
  expect(history.data).toMatchObject([{ customerId: somchai._id, receiptCanceledAt: expect.any(String) }]);
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([6, 6]);
});

it('cancels and restores a receipt of 200 lots', async () => {
  const item = await stocked(shop, []);
  const lot = lotOf(item, 1);
  // The copies need ids of their own, or they would be one document. With one piece in each lot,
  // selling 200 uses up the whole 200 lots, as many as `Settlement` puts in one request.
  await shop.db.commit(Array.from({ length: 200 }, (_, n) => ({ ...lot, _id: lot._id + n, orderIndex: n })));
  const receipt = await sold(item, 200);
  await receipts.cancel(receipt, 'canceled_and_return');
  expect(await stockInCloud(shop, item)).toBe(200);
  await receipts.restore(receipt);
  expect(await stockInCloud(shop, item)).toBe(0);
});

it('keeps number and dates of returned goods, for the next sale of them', async () => {
  const item = await stocked(shop, []);
  const marks = { lotNo: 'A7', manufacturedDate: '2026-01-01T00:00:00.000Z', expiredDate: '2029-01-01T00:00:00.000Z' };
  await shop.db.commit([{ ...lotOf(item, 2), ...marks }]);
  await receipts.cancel(await sold(item, 2), 'canceled_and_return');
  expect(await returnedLots(item)).toMatchObject([marks]);
  // The first sale took both pieces, so this one can draw only on the returned lot; the marks on
  // its receipt prove that they survived the round trip.
  expect(await sold(item, 1)).toMatchObject({ items: [{ useStocks: [marks] }] });
});

it('changes no stock when the goods stay away, neither way', async () => {
  const item = await stocked(shop, [5]);
  const receipt = await sold(item, 2);
  await receipts.cancel(receipt, 'canceled_and_no_return');
  await receipts.restore(receipt);
  // The first restore has already made the receipt valid again, so a second one is refused and not
  // quietly repeated.
  await expect(receipts.restore(receipt)).rejects.toMatchObject({ type: 'already_updated' });
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([3, 3]);
  // A cancellation without return still leaves one history, with an empty quantity and the
  // unchanged stock of 5 - 2 = 3.
  expect(await historiesOf(item, 'receipt_canceled_and_no_return')).toEqual([['', 3]]);
});

it.each([
  ['sold in part', 1, 'not_found_quantity'],
  ['gone', 0, 'not_found_stock'],
])('does not restore a receipt whose goods are %s, unless forced', async (_, quantity, type) => {
  const item = await stocked(shop, [5]);
  const receipt = await sold(item, 2);
  await receipts.cancel(receipt, 'canceled_and_return');
  const [lot] = await returnedLots(item);
  // Stands for a later sale out of the returned lot of 2: with 1 left the quantity falls short,
  // with 0 the lot counts as missing.
  await shop.db.update(lot!._id, lot!._rev, { ...lot, quantity });
  await expect(receipts.restore(receipt)).rejects.toMatchObject({ type, data: { unitName: 'กล่อง' } });
  // A refused restore must take nothing, not even the piece that is there: 3 + 1 = 4, or 3 + 0 =
  // 3.
  expect(await stockOf(shop, item)).toBe(3 + quantity);
  // Only the case with nothing left goes on to force the restore, which makes the receipt paid
  // again without pushing the stock below 3.
  if (quantity) return;
  await receipts.restore(receipt, true);
  expect(await stockOf(shop, item)).toBe(3);
  expect(await shop.db.one(receipt._id)).toMatchObject({ status: 'paid' });
});

it('does not take back goods that another till sells at the same moment', async () => {
  const item = await stocked(shop, [2]);
  const receipt = await sold(item, 2);
  await receipts.cancel(receipt, 'canceled_and_return');
  const commit = shop.dbCloud.commitConfirmed.bind(shop.dbCloud);
  // The other till sells after the restore has prepared its writes and before they are committed.
  // The restore has thus seen 2 pieces where the cloud has 1 left, and the commit itself has to
  // refuse. The mock holds for one call only.
  vi.spyOn(shop.dbCloud, 'commitConfirmed').mockImplementationOnce(async writes => {
    await sell(other, paid([[item, 1]]));
    return commit(writes);
  });
  await expect(receipts.restore(receipt)).rejects.toMatchObject({ type: 'not_found_quantity' });
  // This till learns of the other's sale only by pulling the lots; until then its own sum could
  // not be compared with the cloud's.
  await shop.dbCloud.sync('inventory_stocks', []);
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([1, 1]);
});

it('leaves goods where they are that went to another branch after they came back', async () => {
  const item = await stocked(shop, [5]);
  const receipt = await sold(item, 2);
  await receipts.cancel(receipt, 'canceled_and_return');
  const [lot] = await returnedLots(item);
  const to = { _id: 'contacts:second', name: 'สาขาสอง' };
  // Moves both returned pieces away, so this branch keeps 3. The restore must not fetch them back
  // from the other branch.
  await shop.get(StockInventoryServices).transferStock(item, BOX, lot!, 2, to);
  await expect(receipts.restore(receipt)).rejects.toMatchObject({ type: 'not_found_stock' });
  expect(await stockOf(shop, item)).toBe(3);
});

it('settles what an offline sale still holds back before its goods come back', async () => {
  const item = await stocked(shop, [5]);
  const id = await sell(shop, paid([[item, 3]]), 'offline');
  await receipts.cancel(await firstValueFrom(receipts.getReceipt(id)), 'canceled_and_return');
  // A further settlement must find nothing left to take: 5 - 3 + 3 stays 5, where taking the goods
  // twice would give 2.
  await shop.get(Settlement).settle();
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([5, 5]);
});

it('returns goods once when two tills cancel at the same time, and the till that sold hears of it', async () => {
  const item = await stocked(shop, [5]);
  const receipt = await sold(item, 3);
  await other.dbCloud.sync('items', []);
  await other.dbCloud.sync('inventory_stocks', []);
  // Either till may lose the race and be refused, so the rejection is swallowed; the stock and the
  // movements show whether the goods came back just once.
  const cancel = (till: TestTill) =>
    till
      .get(ReceiptServices)
      .cancel(receipt, 'canceled_and_return')
      .catch(() => undefined);
  await Promise.all([cancel(other), cancel(shop)]);
  await vi.waitFor(async () => expect(await stockInCloud(shop, item)).toBe(5));
  const { data } = await shop.dbCloud.getDataListOnCloud('inventory_movements', [['itemId', '==', item._id]]);
  // One sale and one return. A second return would show as another 3.
  expect(data.map(({ quantity }) => quantity).sort()).toEqual([-3, 3]);

  const second = await sold(item, 1);
  await other.get(ReceiptServices).cancel(second, 'canceled_and_no_return');
  const copy = await shop.db.one<StoredReceipt>(second._id);
  // The cancellation was made at the other till, and this copy still says paid. The edit below is
  // built on that outdated copy on purpose.
  expect(copy.status).toBe('paid');
  // Edited by somebody who doesn't know of it yet.
  await second.updateReceiptDat(shop.db, shop.dbCloud, copy._id, copy._rev, { ...copy, remark: 'ส่งของแล้ว' });
  // Settling also refreshes the receipts, even when no lot is pending. That brings the new status
  // here and must leave the remark in place.
  await shop.get(Settlement).settle();
  const status = 'canceled_and_no_return';
  expect(await shop.db.one(second._id)).toMatchObject({ status, remark: 'ส่งของแล้ว' });
});

it('keeps a cancellation when the receipt is edited meanwhile, offline or at a till that has no copy', async () => {
  const { _id } = await sold(await stocked(shop, [5]), 1);
  const inCloud = () => firstValueFrom(other.get(ReceiptServices).getReceiptByOnline(_id));
  await other.dbCloud.sync('items', []);
  shop.network.cut();
  await receipts.edit(_id, () => ({ remark: 'ส่งของแล้ว' }));
  await other.get(ReceiptServices).cancel(await inCloud(), 'canceled_and_no_return');
  // Writes down the status that the edit was handed. It matches below only if a till without a
  // copy starts from the cancelled receipt in the cloud.
  await other.get(ReceiptServices).edit(_id, stored => ({ refNo: stored?.status }));
  shop.network.restore();
  const status = 'canceled_and_no_return';
  const both = { status, refNo: status, remark: 'ส่งของแล้ว' };
  await vi.waitFor(async () => expect(await inCloud()).toMatchObject(both), 15_000);
});

it('keeps costs that are corrected offline before the sale is settled, and at two tills side by side', async () => {
  const [one, two] = [await stocked(shop, [2, 4]), await stocked(shop, [5])];
  const id = await sell(
    shop,
    paid([
      [one, 5],
      [two, 1],
    ]),
    'offline',
  );
  const correct = (till: TestTill, lotOn: (lines: StoredReceiptLine[]) => StockLot, costPerUnit: number) =>
    till.get(ReceiptServices).edit(id, stored => {
      // Works on a clone, so the stored receipt stays as it was until the edit returns the new
      // lines.
      const items = structuredClone(stored!.items) as StoredReceiptLine[];
      // Counts up with each correction, starting from 0 where the lot has none yet.
      Object.assign(lotOn(items), { costPerUnit, costCorrections: (lotOn(items).costCorrections ?? 0) + 1 });
      return { items };
    });
  // Shows each line as its lots' quantity and cost, so 5 pieces drawn from lots of 2 and 4 read as
  // `2,61 3,61` once corrected.
  const costs = async () => {
    const { items } = await firstValueFrom(other.get(ReceiptServices).getReceiptByOnline(id));
    return (items as StoredReceiptLine[]).map(line =>
      line.useStocks?.map(lot => [lot.quantity, lot.costPerUnit]).join(' '),
    );
  };
  await shop.dbCloud.getDataOnCloud('receipts', 'behind the sale');
  await shop.goOffline();
  // Before settlement the cost is corrected on the line's `stocks`; it has to carry over to both
  // lots that settlement later names in `useStocks`.
  await correct(shop, ([line]) => line.stocks[0], 61);
  // The second till did not make this sale, so it settles by receipt from the cloud. Only then
  // does the line have the `useStocks` that the next correction changes.
  await other.get(Settlement).settleReceipt(id);
  await correct(other, ([, line]) => line.useStocks![0], 62);
  await shop.goOnline();
  await vi.waitFor(async () => expect(await costs()).toEqual(['2,61 3,61', '1,62']), 15_000);
});

it('lists, cancels and restores the sales of a demo account on its own computer, once', async () => {
  const demo = await openTestShop({ guest: true });
  const services = demo.get(ReceiptServices);
  const item = await stocked(demo, [2, 4]);
  const receipt = await firstValueFrom(services.getReceiptByOnline(await sell(demo, paid([[item, 5]], somchai))));
  // Two cancellations at once, of which one may reject. The stock must come to 1 + 5 = 6, not 11.
  await Promise.allSettled([1, 2].map(() => services.cancel(receipt, 'canceled_and_return')));
  expect(await stockOf(demo, item)).toBe(6);
  const { data } = await firstValueFrom(services.getReceiptsByOnline(MAIN_BRANCH, somchai._id));
  expect(data).toMatchObject([
    { status: 'canceled_and_return', items: [{ useStocks: [{ quantity: 2 }, { quantity: 3 }] }] },
  ]);
  await services.restore(receipt);
  expect(await stockOf(demo, item)).toBe(1);
  const inCloud = async (collection: string) => (await demo.dbCloud.getDataListOnCloud(collection, [])).size;
  // The demo's receipts and lots stay off the cloud, while its movements do arrive there.
  expect(await Promise.all(['receipts', 'inventory_stocks', 'inventory_movements'].map(inCloud))).toEqual([0, 0, 5]);
  await demo.close();
});

it('says so when goods were sold beyond the stock, or the cloud can’t be asked', async () => {
  const item = await stocked(shop, [1]);
  const receipt = await sold(item, 3);
  await expect(receipts.cancel(receipt, 'canceled_and_return')).rejects.toMatchObject({ type: 'negative_stock' });
  // The refused cancellation leaves the stock at 1 - 3 = -2.
  expect(await stockOf(shop, item)).toBe(-2);
  // Nothing joins the network again afterwards, so this test has to stay the last one using the
  // shared shop.
  shop.network.cut();
  await expect(receipts.cancel(receipt, 'canceled_and_return')).rejects.toBeNull();
});
