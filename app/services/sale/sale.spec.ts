/*
 * Sells through the real services against a test shop and checks that till and cloud end with the
 * same stock, receipts and stock movements. A test puts goods in stock, pays receipts while the
 * network, the database or the host fails in some way, lets `Settlement` settle, and then compares
 * the numbers. Most of them come down to one rule: goods leave the stock once per sale, however
 * often a request is repeated or an answer is lost. `shop` and `tills` are shared by the helpers
 * and set up anew around each test, so no test relies on what another left behind.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH, type StockLot, type StoredReceipt } from '../../../contracts/rules';
import { BillingNote } from '../../core/documents';
import { openTestShop, type TestShop } from '../../testing';
import { SuddenTill } from '../../testing/sudden-till';
import { InventoryMovementService } from '../movements';
import { ReceiptReport, ReceiptServices, Settlement } from '.';
import {
  BOX,
  lotOf,
  paid,
  payFor,
  sell,
  stocked,
  stockInCloud,
  stockOf,
  type Product,
  type Till,
} from '../../testing/counter';

let shop: TestShop;
/**
 * Further tills of the running test. The array stays the same one throughout and is emptied after
 * each test.
 */
const tills: SuddenTill[] = [];
beforeEach(async () => {
  // Most of these tests are about failures, which are logged.
  for (const kind of ['warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => undefined);
  // A new shop for each test, so counts such as "one receipt in the cloud" can be exact.
  shop = await openTestShop();
});
afterEach(async () => {
  // `splice(0)` empties the list as it hands the tills over, so the next test doesn't close them
  // again. They were opened on the shop and therefore close before it; the console is restored
  // last, which keeps warnings from closing silent too.
  for (const till of tills.splice(0)) await till.close();
  await shop.close();
  vi.restoreAllMocks();
});

/**
 * Opens a second till on the same shop, whose network can be cut and whose host can be restarted.
 * It is listed at once so that `afterEach` closes it even when the test fails halfway.
 */
async function suddenTill(): Promise<SuddenTill> {
  const till = await SuddenTill.open(shop);
  tills.push(till);
  return till;
}

const HOUR = 60 * 60 * 1000;
/**
 * The stock card of a product as pairs of type and quantity, such as `['sale', -3]`. The range
 * reaches an hour to either side of now, so a movement written during the test falls well inside
 * it.
 */
const movementsOf = async (item: Product) => {
  const startAfter = new Date(Date.now() - HOUR);
  const range = { itemId: item._id, branchId: MAIN_BRANCH, startAfter, endAt: new Date(Date.now() + HOUR) };
  const { docs } = await shop.get(InventoryMovementService).getMovementsByDateRange(range);
  return docs.map(doc => [doc.data()!.movementType, doc.data()!.quantity]);
};
const pullStock = (till: Till) => till.dbCloud.sync('inventory_stocks', [['$syncedAt', '>', '2000']]);
/**
 * Brings products and stock to a till. A till that is to sell without a network needs this before
 * its line is cut.
 */
const pull = async (till: Till) => {
  await till.dbCloud.sync('items', [['_deleted', '==', false]]);
  await pullStock(till);
};
/**
 * Asks the cloud and not the till, without a filter, so a receipt stored twice would show up in
 * the count.
 */
const receiptsInCloud = async () => (await shop.dbCloud.getDataListOnCloud<StoredReceipt>('receipts', [])).data;

it('sells, takes back and sells again: the stock is right at every moment', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const seen = new Set<number>();
  const sale = sell(shop, paid([[item, 3]]));
  let isSettled = false;
  void sale.finally(() => (isSettled = true));
  // Reads the stock over and over while the sale is under way. `setImmediate` gives the event loop
  // a turn between two readings, so the sale can go on.
  while (!isSettled) {
    seen.add(await stockOf(shop, item));
    await new Promise(setImmediate);
  }
  // 5 may be seen before the sale is stored. After that the one other value is 5 - 3 = 2; goods
  // counted both as held back and as taken would show -1 for a moment.
  expect([...seen].filter(sum => sum !== 5)).toEqual([2]);
  expect(await movementsOf(item)).toEqual([['sale', -3]]);

  const stored = await firstValueFrom(receipts.getReceiptByOnline(await sale));
  // `stored` was read before the first cancel and is handed in again for the second, which must be
  // refused all the same: otherwise 3 more would come back and make 8.
  await receipts.cancel(stored, 'canceled_and_return');
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([5, 5]);
  await expect(receipts.cancel(stored, 'canceled_and_return')).rejects.toMatchObject({ type: 'already_updated' });
  await receipts.restore(stored);
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([2, 2]);
  // Undoing adds lines to the stock card and removes none: -3 + 3 - 3 = -3, which agrees with the
  // stock going from 5 to 2.
  expect(await movementsOf(item)).toEqual([
    ['sale', -3],
    ['return_in', 3],
    ['return_out', -3],
  ]);
  expect(await shop.db.one(await sale)).toMatchObject({ status: 'paid', canceledAt: null });
});

it('sells 50 times without a network, starts again and brings everything to the cloud once', async () => {
  const item = await stocked(shop, [100]);
  const till = await suddenTill();
  await pull(till);
  till.network.cut();
  const numbers: string[] = [];
  for (let sold = 0; sold < 50; sold++) {
    // Quantities alternate between 1 and 2, so 50 sales take 25 × 1 + 25 × 2 = 75 boxes and leave
    // 25 of 100.
    const receipt = paid([[item, 1 + (sold % 2)]]);
    await sell(till, receipt, 'offline');
    numbers.push(receipt.documentNo!);
  }
  await till.restart();
  // Checked after the restart and before the line is back: the 25 can come only from what the till
  // itself had stored.
  expect(await stockOf(till, item)).toBe(25);
  // The worst line for repeats: requests arrive three times and the answers get lost. The counts
  // below must still be 50 and not 150.
  till.network.deliveries = 3;
  till.network.losesAnswers = true;
  await till.online();
  await till.get(Settlement).settle();

  const receipts = await receiptsInCloud();
  expect(receipts.map(({ documentNo }) => documentNo).sort()).toEqual(numbers.sort());
  // 75 boxes at 100 each. A receipt missing or stored twice would change the sum.
  expect(receipts.reduce((sum, { grandTotal }) => sum + grandTotal!, 0)).toBe(7500);
  expect(receipts.every(({ inventoryUpdatedAt }) => inventoryUpdatedAt)).toBe(true);
  expect([await stockOf(till, item), await stockInCloud(shop, item)]).toEqual([25, 25]);
  expect(await movementsOf(item)).toHaveLength(50);
  const [counter] = (await shop.dbCloud.getDataListOnCloud<{ size: number }>('watch_list', [])).data;
  expect(counter).toMatchObject({ size: 50 });
});

it('takes the goods of a sale out of the stock whatever the till’s clock says', async () => {
  const item = await stocked(shop, [5]);
  // Fakes `Date` alone, since timers that stood still could hold up the database and the network.
  // The real clock is back before settling, so only the sale carries the false time.
  vi.useFakeTimers({ now: new Date('2025-06-01T03:00:00.000Z'), toFake: ['Date'] });
  await sell(shop, paid([[item, 2]]), 'offline').finally(() => vi.useRealTimers());
  await shop.get(Settlement).settle();
  expect(await shop.db.one(lotOf(item, 5)._id)).toMatchObject({ quantity: 3 });
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([3, 3]);
});

it('lets two tills sell the last box without a network: the shortage is one lot, and both see it', async () => {
  const item = await stocked(shop, [1]);
  const other = await suddenTill();
  await pull(other);
  await shop.goOffline();
  other.network.cut();
  for (const till of [shop, other]) await sell(till, paid([[item, 1]]), 'offline');
  await shop.goOnline();
  await other.online();
  // Each round pulls first and then settles with what it has learnt. The shop has a second turn to
  // see what the other till's settlement changed, and the other till pulls once more after the
  // loop; only then can both show the same lots.
  for (const till of [shop, other, shop]) {
    await pullStock(till);
    await till.get(Settlement).settle();
  }
  await pullStock(other);

  expect(await receiptsInCloud()).toHaveLength(2);
  for (const till of [shop, other]) {
    expect(await stockOf(till, item)).toBe(-1);
    const { rows } = await till.db.get<StockLot>('inventory_stocks');
    // The stocked box is down to 0 and the second sale is a single negative lot: 0 - 1 = -1.
    // `sort` compares the pairs as text, which puts "-1,true" before "0,false" on both tills.
    expect(rows.map(({ doc }) => [doc?.quantity, doc?.negative === true]).sort()).toEqual([
      [-1, true],
      [0, false],
    ]);
  }
});

it.each([
  ['twice', { deliveries: 2 }],
  ['too late to be heard', { losesAnswers: true }],
  ['never', { isCut: true }],
])(
  'comes to the same result when the server answers a payment %s',
  async (_, line: { isCut?: boolean; deliveries?: number; losesAnswers?: boolean }) => {
    const item = await stocked(shop, [5]);
    // A cut is made by calling `cut()`, while the other faults are plain properties of the
    // network, so `isCut` is taken out before the rest is assigned.
    const { isCut, ...badLine } = line;
    Object.assign(shop.network, badLine);
    if (isCut) shop.network.cut();
    await shop.get(ReceiptServices).sync(paid([[item, 2]]), 'online');
    // The till shows 5 - 2 = 3 at once, whether or not it heard from the server.
    expect(await stockOf(shop, item)).toBe(3);
    if (isCut) await shop.goOnline();
    // One row means that the lot held back for the sale is gone and just the stocked lot is left.
    // Each retry settles again, so this also shows that settling repeatedly takes nothing twice.
    await vi.waitFor(async () => {
      await shop.get(Settlement).settle();
      expect((await shop.db.get('inventory_stocks')).rows).toHaveLength(1);
    });
    expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([3, 3]);
    expect(await receiptsInCloud()).toHaveLength(1);
  },
);

describe('a host that ends without warning', () => {
  it.each([0, 1, 2, 3])('after %i writes leaves a whole sale or none', async writes => {
    const item = await stocked(shop, [5]);
    const till = await suddenTill();
    await pull(till);
    const receipt = paid([[item, 3]], { _id: 'customers:1', name: 'สมชาย' });
    await receipt.updateFrontReceiptStore();
    // Set after the open receipt is stored, so that this write isn't counted among those the till
    // has left.
    till.writesLeft = writes;
    const sale = await till.get(ReceiptServices).sync(receipt, 'online');
    await till.restart();

    // The first write brings receipt and held goods together: with 0 there is no receipt and 5
    // boxes, with 1 there is a receipt and 2 boxes. With 2 or 3 the receipt has already left the
    // open ones, so `dropSoldReceipts` finds nothing to drop.
    const isThere = writes > 0;
    // Sold, and still among the open ones: nobody may be asked to pay it again.
    expect(await till.get(ReceiptServices).dropSoldReceipts(receipt.storeId)).toBe(Number(writes === 1));
    expect((await till.db.get('receipts')).rows).toHaveLength(Number(isThere));
    expect(await stockOf(till, item)).toBe(isThere ? 2 : 5);
    // A sale that wasn't stored leaves its receipt open and unpaid, so it is paid again before the
    // restarted till sells it.
    if (!isThere) {
      expect([sale.isStored, receipt.status]).toEqual([false, 'idle']);
      payFor(receipt);
      expect(await till.get(ReceiptServices).sync(receipt, 'online')).toMatchObject({ isStored: true });
    }
    // From here on it no longer matters where the host ended: 5 - 3 = 2 in the cloud, one receipt
    // and one movement.
    await till.get(Settlement).settle();
    await vi.waitFor(async () => expect(await stockInCloud(shop, item)).toBe(2));
    expect(await receiptsInCloud()).toHaveLength(1);
    expect(await movementsOf(item)).toHaveLength(1);
  });
});

it('tells plainly that a sale could not be stored, and stores it later as the same one', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const receipt = paid([[item, 3]]);
  // A function, because the number and the ids of the held lots are compared before and after the
  // second attempt. Lots with new ids would hold 3 more boxes back, next to those of the first
  // attempt.
  const held = () => [receipt.documentNo, receipt.items[0]?.stocks?.map(({ _id }) => _id)];
  await shop.db.close();
  expect(await receipts.sync(receipt, 'online')).toMatchObject({ isStored: false, message: expect.any(String) });
  expect([receipt.status, receipt.isSyncing]).toEqual(['idle', false]);
  const before = held();

  await shop.db.reconnect();
  payFor(receipt);
  await sell(shop, receipt);
  expect(held()).toEqual(before);
  expect(await stockOf(shop, item)).toBe(2);
  expect(await receipts.sync(paid([]), 'online')).toMatchObject({ isStored: false, type: 'item_not_found' });
});

it('knows a sale to be stored though the answer was lost', async () => {
  const item = await stocked(shop, [5]);
  const commit = shop.db.commit.bind(shop.db);
  vi.spyOn(shop.db, 'commit').mockImplementationOnce(async (...args) => {
    await commit(...args);
    throw new Error('The database has started again.');
  });
  await sell(shop, paid([[item, 3]]));
  // Had the failure been taken at its word and the sale stored anew, 5 - 3 - 3 = -1 would be left.
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([2, 2]);
});

it('never takes money for goods that the stored receipt does not name', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const receipt = paid([[item, 2]]);
  const commit = shop.db.commit.bind(shop.db);
  vi.spyOn(shop.db, 'commit').mockImplementationOnce(async (...args) => {
    await commit(...args);
    throw new Error('The connection was lost.');
  });
  // Nobody can look whether it was stored.
  vi.spyOn(shop.db, 'one').mockRejectedValueOnce(new Error('The connection was lost.'));
  // The receipt for 2 boxes is in the database, but neither the commit nor the look afterwards
  // could confirm it, so the till has to answer that it isn't stored.
  expect(await receipts.sync(receipt, 'online')).toMatchObject({ isStored: false });

  // Now the receipt asks for 3 while the stored one names 2. Accepting it as already stored would
  // take money for a box that no receipt mentions, so it is refused and gets another number.
  receipt.items[0]!.quantity = 3;
  payFor(receipt);
  const { documentNo } = receipt;
  expect(await receipts.sync(receipt, 'online')).toMatchObject({ isStored: false });
  expect(receipt.documentNo).not.toBe(documentNo);
  receipt.items[0]!.quantity = 2;
  payFor(receipt);
  await sell(shop, receipt);
  // 5 - 2 = 3 with one receipt: the three attempts together sold the 2 boxes once.
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([3, 3]);
  expect(await receiptsInCloud()).toHaveLength(1);
});

it('sends a stored receipt once more without selling it twice', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const id = await sell(shop, paid([[item, 3]]));
  const stored = await firstValueFrom(receipts.getReceipt(id));
  // The answer arrives through the observer's `next`, so the promise waits for that call and not
  // for the one `sync` returns.
  const answered = new Promise(next => void receipts.sync(stored, 'online', true, { next }, false));
  expect(await answered).toMatchObject({ inventoryPending: { ok: true } });
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([2, 2]);
  expect(await movementsOf(item)).toHaveLength(1);
  expect(await receiptsInCloud()).toMatchObject([{ _id: id, items: [{ stockStatus: 'done' }] }]);
});

it('sells a receipt once, however often it is handed in as new', async () => {
  const item = await stocked(shop, [9]);
  const receipt = paid([[item, 3]]);
  const id = await sell(shop, receipt);
  const readBack = await firstValueFrom(shop.get(ReceiptServices).getReceipt(id));
  // Handed in first as the object that was sold and then as a copy read back from the database.
  // Both give the id of the first sale, and 9 - 3 = 6 stays.
  expect([await sell(shop, receipt), await sell(shop, readBack)]).toEqual([id, id]);
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([6, 6]);
  expect(await receiptsInCloud()).toHaveLength(1);
});

it('reports a past day anew after a sale was dated back to it, or deleted', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [9]);
  // Months count from 0, so this is noon on 3 May 2026, local time. The range in `reported` runs
  // from 2 to 4 May and encloses it.
  const paidAt = new Date(2026, 4, 3, 12);
  const sellThen = () => {
    const receipt = paid([[item, 1]]);
    receipt.pay(100, { cash: 100 }, false, { paidAt });
    return sell(shop, receipt);
  };
  const reported = async () => {
    const range = { startDate: new Date(2026, 4, 2), endDate: new Date(2026, 4, 4) };
    // Receipts marked `_deleted` are left out of the count here, whether or not the report still
    // hands them over.
    return (await shop.get(ReceiptReport).getReceipts(range)).receipts.filter(({ _deleted }) => !_deleted).length;
  };
  await sellThen();
  expect(await reported()).toBe(1);
  const id = await sellThen();
  // The day was already reported with one receipt. An answer kept from then would still say 1,
  // both here and in the sale's absence from later counts.
  expect(await reported()).toBe(2);
  await receipts.deleteReceipt(await firstValueFrom(receipts.getReceipt(id)));
  expect(await reported()).toBe(1);
});

it('settles a receipt with a line that was reduced to nothing', async () => {
  const item = await stocked(shop, [5]);
  const receipt = paid([
    [item, 1],
    [item, 2],
  ]);
  // A line of 0 takes no goods but must still end as `done`, or the receipt would never count as
  // settled. The other line leaves 5 - 2 = 3.
  receipt.items[0]!.quantity = 0;
  await sell(shop, receipt);
  const [stored] = await receiptsInCloud();
  expect(stored).toMatchObject({ items: [{ stockStatus: 'done' }, { stockStatus: 'done' }] });
  expect([!!stored!.inventoryUpdatedAt, await stockOf(shop, item)]).toEqual([true, 3]);
});

it('counts parts of a box without the noise of binary fractions', async () => {
  const item = await stocked(shop, [1]);
  await sell(shop, paid([[item, 0.9]]), 'offline');
  // In binary fractions 1 - 0.9 gives 0.09999999999999998, and `toBe` compares exactly, so the sum
  // has to be rounded.
  expect(await stockOf(shop, item)).toBe(0.1);
});

it('takes the goods that a demo account sells from its lots, once, and on its own computer', async () => {
  const demo = await openTestShop({ guest: true });
  const item = await stocked(demo, [2, 4]);
  const lots = async () => (await demo.db.get<StockLot>('inventory_stocks')).rows.map(({ doc }) => doc?.quantity);
  // The sale and a settlement run at the same time and must not both take the goods. The 3 boxes
  // empty the lot of 2 and take 1 from the lot of 4, which leaves 0 and 3.
  await Promise.all([sell(demo, paid([[item, 3]])), demo.get(Settlement).settle()]);
  expect(await lots()).toEqual([0, 3]);
  await sell(demo, paid([[item, 4]]));
  // 4 boxes are sold with 3 left: the second lot goes down to 0 and the missing one becomes a lot
  // of -1.
  expect([await lots(), await stockOf(demo, item)]).toEqual([[0, 0, -1], -1]);
  expect((await demo.dbCloud.getDataListOnCloud('inventory_stocks', [])).size).toBe(0);
  await demo.close();
});

it('makes a receipt of a billing note, which takes no stock', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const note = Object.assign(new BillingNote(), { documentNo: 'B1', refNo: 'R1', itemType: 'item' });
  note.setTo({ _id: 'customers:1', name: 'สมชาย' });
  note.setBranch({ _id: MAIN_BRANCH });
  note.setBillPrices([{ slug: 'vat7', value: 7, priceType: 1, enabled: true, isInclude: true }]);
  const line = { ...item, vatType: 'vat7', pricePerUnit: 107, quantity: 2, unit: BOX };
  // Each line is 2 × 107 = 214, and the one marked `childItem` counts as well: 428 in all. The
  // price includes 7% VAT, so the tax is 428 × 7 / 107 = 28, compared loosely because of binary
  // fractions.
  note.items = [line, { ...line, childItem: true }];
  const receipt = receipts.createReceiptInstance(note, 'item', { _id: 'contacts:owner', name: 'สมศรี' });
  expect(receipt).toMatchObject({ refNo: 'B1', refNo2: 'R1', grandTotal: 428, vat: expect.closeTo(28), numItems: 2 });

  receipt.pay(428, { cash: 428 });
  expect(await receipts.sync(receipt, 'online', false)).toMatchObject({ isStored: true });
  // The sale is stored, yet the 5 boxes stay, with no movement and no customer history, although
  // the note names a buyer.
  expect(await stockOf(shop, item)).toBe(5);
  expect(await movementsOf(item)).toEqual([]);
  expect((await shop.dbCloud.getDataListOnCloud('customer_histories', [])).size).toBe(0);
});
