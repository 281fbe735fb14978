/*
 * Runs the stock examination against a test shop and checks which units and lots are listed, which
 * notifications are written and how many count as unread. The tests reach those lists in three
 * ways: by calling the generator's route, by selling or adding stock, and by posting sums to
 * `inventory/stocks`. The helpers then read the collections back from the cloud database. They
 * work on whichever shop `shop` holds at that moment, which is why the demo test can swap in
 * another one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MAIN_BRANCH, unreadCounter, type StockAlert } from '../../contracts/rules';
import type { NotificationRecord } from '../services/notifications';
import { Settlement } from '../services/sale';
import { StockOperations } from '../services/stock';
import { BOX, branch, lotOf, paid, sell, stocked } from '../testing/counter';
import { openTestShop, type TestShop } from '../testing/test-shop';
import { StockAlertGenerator } from './stock-alert-generator';

const HOUR = 3_600_000;
const SHORT = { ...BOX, min: 5 };

let shop: TestShop;
beforeEach(async () => {
  // The stamps of examined branches lie in localStorage, which outlives a shop. One left over
  // would make the branch look examined in the next test.
  localStorage.clear();
  shop = await openTestShop();
});
afterEach(async () => {
  // Puts the clock back even when a test fails while `Date` is faked.
  vi.useRealTimers();
  vi.restoreAllMocks();
  await shop.close();
});

const all = async <Doc>(collection: string) => (await shop.dbCloud.getDataListOnCloud<Doc>(collection, [])).data;
const short = () => all<StockAlert>('out_of_stocks');
const expiring = () => all<StockAlert>('expired_date_stocks');
const titles = async () => (await all<NotificationRecord>('notifications')).map(({ title }) => title);
/**
 * Goes straight to the route, past the checks for the online stage and the local stamp, so a
 * second call examines again at once.
 */
const examine = () => shop.get(StockAlertGenerator).outOfStocksAndExpiredDateStocksRoute([MAIN_BRANCH]);

/**
 * Undefined, not 0, as long as the branch has no counter document.
 */
async function unread() {
  const { collection, key } = unreadCounter(MAIN_BRANCH);
  return (await shop.dbCloud.getDataOnCloud<{ size: number }>(collection, key))?.size;
}

describe('after a start', () => {
  it('lists a long shortage whole, tells of it a hundred at a time, and drops what is stale', async () => {
    const ids = Array.from({ length: 250 }, (_, place) => `items:${String(place).padStart(3, '0')}`);
    const items = await shop.db.commit(ids.map(_id => ({ _id, type: 'item', name: _id, units: [SHORT] })));
    await examine();
    const first = await short();
    // No product has a lot, so all 250 are below the minimum of 5. The list takes them whole, but
    // one pass tells of only 100.
    expect([first.length, (await titles()).length, await unread()]).toEqual([250, 100, 100]);

    // Removed: the first product, one where two portions meet, and the last. One more has been stocked up.
    const removed = [0, 80, 249].map(place => ({ _id: ids[place], _rev: items[place]!._rev, _deleted: true }));
    // Six pieces lift place 200 above the minimum of 5, so it has to leave the list along with the
    // three removed products.
    await shop.db.commit([...removed, lotOf({ _id: 'items:200' }, 6)]);
    // As a page that is loaded anew asks: before the pass under way has ended.
    await Promise.all([examine(), examine(), examine()]);
    const last = await short();
    expect(last.map(({ itemId }) => itemId)).toEqual(ids.filter((_, place) => ![0, 80, 200, 249].includes(place)));
    // An entry that stays short keeps the time of the first pass; later passes must not renew it.
    expect(new Set(last.map(({ minInStockAt }) => minInStockAt))).toEqual(new Set([first[0]!.minInStockAt]));
    const links = (await all<NotificationRecord>('notifications')).map(({ link }) => link);
    // 100 were told before. Of the other 150, places 200 and 249 are no longer short, so 148
    // follow: 248 in all. As many different links show that overlapping passes told of nothing
    // twice.
    expect([links.length, new Set(links).size, await unread()]).toEqual([248, 248, 248]);
  });

  it('examines a branch, and reminds of a lot, only after 13 hours', async () => {
    const item = await stocked(shop, [], { noticeExpireBeforeDays: [90] });
    await shop.db.commit([{ ...lotOf(item, 3), expiredDate: new Date().toISOString() }]);
    const generator = shop.get(StockAlertGenerator);
    await examine();
    const examinedAt = Date.now();
    // Fakes `Date` alone, so real timers go on running. 12.9 hours count as 12 whole ones, and 12
    // <= 12 still means examined; at 13 the branch is due.
    vi.useFakeTimers({ toFake: ['Date'], now: examinedAt + 12.9 * HOUR });
    expect(generator.isCheckedInLocal(MAIN_BRANCH, 12)).toEqual({ diff: 12, hours: 12 });
    vi.setSystemTime(examinedAt + 13 * HOUR);
    expect(generator.isCheckedInLocal(MAIN_BRANCH, 12)).toBe(false);
    vi.useRealTimers();

    // As another till would, which has its own stamp.
    await examine();
    expect(await titles()).toEqual(['สินค้าใกล้หมดอายุ']);
    const [entry] = (await shop.dbCloud.getDataListOnCloud('expired_date_stocks', [])).docs;
    // The second pass added no notification, as the lot had just been told of. Setting
    // `notifiedAt` back by 13 hours makes the third pass remind, which brings the unread count to
    // 2.
    await entry!.ref.update({ notifiedAt: new Date(examinedAt - 13 * HOUR).toISOString() });
    await examine();
    expect(await unread()).toBe(2);
  });

  it('leaves a branch due when there are no products or its lists cannot be read', async () => {
    await examine();
    await stocked(shop, [1], { units: [SHORT] });
    await shop.goOffline();
    await expect(examine()).rejects.toThrow('cannot be reached');
    await shop.goOnline();
    // The stamp is written only after the call has succeeded and found products. Neither the empty
    // shop nor the failed call may leave one.
    expect([shop.get(StockAlertGenerator).isCheckedInLocal(MAIN_BRANCH, 12), await short()]).toEqual([false, []]);
  });
});

it('follows the sales and the new stock of the demo, which no server knows', async () => {
  // The shop from `beforeEach` is closed first, since `afterEach` closes only the one that `shop`
  // then holds.
  await shop.close();
  shop = await openTestShop({ guest: true });
  const item = await stocked(shop, [6], { units: [SHORT] });
  await sell(shop, paid([[item, 0.5]]));
  await sell(shop, paid([[item, 1]]));
  // Six less 0.5 is 5.5, still above 5; one more sold leaves 4.5, which is short. The lists follow
  // the sale in their own time, hence the polling.
  await expect.poll(titles, { timeout: 20_000 }).toEqual(['สินค้าใกล้หมด']);
  expect(await short()).toMatchObject([{ sumQuantity: 4.5 }]);
  await shop.get(StockOperations).add(item, SHORT, branch, { addedQuantity: 6, date: new Date().toISOString() });
  await expect.poll(short, { timeout: 20_000 }).toEqual([]);
});

describe('on the server', () => {
  it('tells once that sales have brought a unit low, once that it is sold out, and forgets it with new stock', async () => {
    const item = await stocked(shop, [7], { units: [SHORT] });
    await sell(shop, paid([[item, 1]]));
    expect(await short()).toEqual([]);
    // 7 - 1 = 6 is not short, but 5 is: a sum equal to the minimum counts. The next sale lowers
    // the entry to 3 without a second notification.
    await sell(shop, paid([[item, 1]]));
    await sell(shop, paid([[item, 2]]));
    expect([await short(), await titles()]).toMatchObject([[{ sumQuantity: 3 }], ['สินค้าใกล้หมด']]);

    // The last three pieces go, 3 - 3 = 0, which earns a notification of its own. The examination
    // after it must not repeat either.
    await sell(shop, paid([[item, 3]]), 'offline');
    await shop.get(Settlement).settle();
    await examine();
    expect([await titles(), await unread()]).toEqual([['สินค้าใกล้หมด', 'สินค้าหมด'], 2]);

    await shop.get(StockOperations).add(item, SHORT, branch, { addedQuantity: 6, date: new Date().toISOString() });
    await expect.poll(short).toEqual([]);
  });

  it('goes by its own sum for a sale whose line is older than a delivery', async () => {
    const item = await stocked(shop, [50], { units: [SHORT] });
    const receipt = paid([[item, 1]]);
    // The receipt claims that nothing is left, while 50 - 1 = 49 are in stock. Going by the line
    // would list the unit.
    receipt.items[0]!.unit = { ...SHORT, sumQuantity: 0 };
    await sell(shop, receipt);
    expect(await short()).toEqual([]);
  });

  it('takes a sum that it is given, and a lot without a date off the list', async () => {
    const item = await stocked(shop, [], { units: [SHORT, { name: 'ลัง', min: 1 }], noticeExpireBeforeDays: [90] });
    const lot = { ...lotOf(item, 9), expiredDate: new Date().toISOString() };
    await shop.db.commit([lot]);
    const tell = (stock: object, sumInStock: unknown) => {
      const items = [{ _id: item._id, unitName: BOX.name, stocks: [stock], sumInStock }];
      return shop.http.post('inventory/stocks', { branchId: MAIN_BRANCH, items }, { behindOutbox: true });
    };
    await tell(lot, 2);
    // Telling the same again must add neither an entry nor a notification: one for the unit and
    // one for the lot make the 2 unread below.
    await tell(lot, 2);
    // The given sum of 2 wins over the nine pieces in the lot. The second unit, with a minimum of
    // 1, isn't in the message and stays off the list.
    expect([await short(), await expiring()]).toMatchObject([[{ sumQuantity: 2 }], [{ stockId: lot._id }]]);
    await tell({ ...lot, expiredDate: null }, false);
    expect([await short(), await expiring(), await unread()]).toEqual([[], [], 2]);
  });
});
