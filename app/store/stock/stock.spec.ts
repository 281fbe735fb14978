/*
 * Plays two tills of one shop against each other and checks that the lots in the store follow what
 * the other till sells. The first test goes through the live watch and then through a single
 * request; the second has no network and sees local lots alone. Both tills and the store are
 * opened afresh for each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppServices } from '../../platform/host';
import { HeldStock } from '../../services/sale';
import { branch, BOX, paid, sell, stocked, stockOf } from '../../testing/counter';
import type { TestTill } from '../../testing';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { InventoryActions } from '../inventory';

let pages: TestStore;
let other: TestTill;
beforeEach(async () => {
  pages = await openTestStore();
  other = await pages.shop.openTill();
  const app = pages.shop.get(AppServices);
  app.setBranch(branch);
  // Without this stage a request would answer from the local lots and not ask the server.
  app.appStage.changeStage('online');
});
afterEach(() => pages.close());

/**
 * Notes the stamp of the last lot change in the till's own database and returns it, so that a
 * watch can begin right behind what the till already holds.
 */
const bringUpToDate = async (till: TestTill) => {
  await till.dbCloud.sync('items', []);
  const { syncedAt } = await till.dbCloud.sync('inventory_stocks', []);
  await till.db.updateAppCollection('inventory_stocks', syncedAt!);
  return syncedAt!;
};

it('shows what other tills sell, settled or not, and nothing twice', async () => {
  const { shop, store, ask } = pages;
  // Stocked before both tills are brought up to date, so the 9 boxes lie before the stamp and only
  // later changes reach the watch.
  const item = await stocked(shop, [9]);
  await bringUpToDate(other);
  const syncedAt = await bringUpToDate(shop);
  store.dispatch(InventoryActions.setItemAndBranch({ itemId: item._id, branchId: branch._id }));
  store.dispatch(InventoryActions.watchItemStocks({ uid: shop.account, branchId: branch._id, syncedAt, delay: 0 }));

  // Puts in by hand what this till holds back for two boxes. It has to be back at 0 once the lots
  // of the sale arrive, or the same boxes would count twice.
  HeldStock.AddPendingInventoryStocks(BOX._id!, -2);
  await sell(other, paid([[item, 2]]));
  await vi.waitFor(async () => expect(await stockOf(shop, item)).toBe(7));
  expect(HeldStock.GetPendingInventoryStocks(BOX._id!)).toBe(0);
  await vi.waitFor(() => expect(pages.state().inventory.stocks).toMatchObject([{ quantity: 7 }]));

  // Sold by the other till and not settled: known with the next change of any lot.
  await sell(other, paid([[item, 1]]), 'offline');
  // The sale of another product changes a lot and thereby wakes the watch, which brings the
  // earlier sale along: 7 - 1 = 6.
  await sell(other, paid([[await stocked(other, [5]), 1]]));
  await vi.waitFor(async () => expect(await stockOf(shop, item)).toBe(6));

  // Nothing is asked while nothing changes.
  await vi.waitFor(async () => {
    // Late messages may still be under way, so waitFor tries again until one span of 200 ms passes
    // without any.
    const asked = shop.network.messages;
    await new Promise(done => setTimeout(done, 200));
    expect(shop.network.messages).toBe(asked);
  });
  store.dispatch(InventoryActions.unwatchItemStocks());

  // The watch has ended, so this answer comes from the request alone.
  await ask(InventoryActions.requestItemStocks({}), InventoryActions.requestedItemStocks);
  expect(pages.state().inventory.stocks).toMatchObject([{ quantity: 6 }]);
  expect(await stockOf(shop, item)).toBe(6);
});

it('answers with the lots of this computer when there is no network', async () => {
  const { shop, store, ask } = pages;
  const item = await stocked(shop, [5]);
  shop.get(AppServices).appStage.changeStage('offline');
  await sell(shop, paid([[item, 3]]), 'offline');
  store.dispatch(InventoryActions.setItemAndBranch({ itemId: item._id, branchId: branch._id }));
  // Waits for the action behind requestedItemStocks, so that the reconciling step, here with no
  // server lots, has run as well.
  await ask(InventoryActions.requestItemStocks({}), InventoryActions.updatedItemStocks);
  // An offline sale leaves the lot of 5 alone and stands beside it as a pending lot of -3, which
  // makes 2 together.
  expect(pages.state().inventory.stocks).toMatchObject([{ quantity: 5 }, { quantity: -3, stockType: 'pending' }]);
});
