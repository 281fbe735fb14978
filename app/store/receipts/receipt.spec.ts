/*
 * Drives the receipt actions through one test store that the tests share, from listing and paging
 * to export and today's count. The setup sells fourteen receipts, and later tests build on what
 * earlier ones leave behind, so they have to run in the order written. Results are read back
 * through the selectors or from the answering action that `ask` resolves with.
 */
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { AppServices } from '../../platform/host';
import { ReceiptServices } from '../../services/sale';
import { branch, paid, sell, stocked } from '../../testing/counter';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { ReceiptActions, selectNumTodayReceipts, selectReceipts } from '.';

let pages: TestStore;
/**
 * Kept in order of sale, which is also the order the selector is expected to give.
 */
const ids: string[] = [];
beforeAll(async () => {
  pages = await openTestStore();
  const app = pages.shop.get(AppServices);
  app.setBranch(branch);
  app.appStage.changeStage('online');
  const item = await stocked(pages.shop, [90], { reports: ['report11'] });
  // Thirteen sales here and one below make 14, two more than a cloud page of 12, so that paging
  // has a short last page to show.
  for (let sale = 0; sale < 13; sale++) ids.push(await sell(pages.shop, paid([[item, 1]])));
  // Sold last and in the 'offline' mode; the first test expects this id among the receipts whose
  // register lines get made afterwards.
  ids.push(await sell(pages.shop, paid([[item, 1]]), 'offline'));
});
afterAll(() => pages.close());

const listed = () => selectReceipts(pages.state()).map(({ _id }) => _id);

it('lists the receipts of this computer, and has the missing register lines made', async () => {
  const { requestLocalReceipts, requestedLocalReceipts, createdReceiptReports } = ReceiptActions;
  const request = requestLocalReceipts({ branch });
  expect((await pages.ask(request, createdReceiptReports)).receiptIds).toContain(ids.at(-1));
  expect(listed()).toEqual(ids);
  // Asking again must leave the same 14 rows, not 28.
  await pages.ask(request, requestedLocalReceipts);
  expect(listed()).toEqual(ids);
});

it('turns the pages of the cloud, and marks what becomes of a receipt', async () => {
  const { store, ask } = pages;
  const A = ReceiptActions;
  // The list still holds the local receipts from the test before; without the reset they would be
  // mixed with the pages.
  store.dispatch(A.resetReceipts());
  const next = () => ask(A.requestReceiptsByOnline({ branch }), A.requestedReceiptsByOnline);
  // The awaits run left to right, so the second page is requested when the first has arrived: 12,
  // then the 2 that remain.
  expect([(await next()).receipts.length, (await next()).receipts.length]).toEqual([12, 2]);
  expect(listed()).toEqual(ids);

  const [first, second] = selectReceipts(pages.state());
  // Dispatched without a request, so this checks the reducer alone; the receipt in the database
  // stays as it was.
  store.dispatch(A.canceledReceipt({ receipt: first!, status: 'canceled_and_return', canceledAt: 'now' }));
  expect(selectReceipts(pages.state())[0]).toMatchObject({ status: 'canceled_and_return', canceledAt: 'now' });
  store.dispatch(A.restoredReceipt({ receipt: first! }));
  expect(selectReceipts(pages.state())[0]).toMatchObject({ status: 'paid', canceledAt: null });
  // Index 1 leaves the list, and `toSpliced` returns a copy, so `ids` keeps its 14 entries.
  await ask(A.deleteReceipt({ receipt: second as never }), A.deletedReceipt);
  expect(listed()).toEqual(ids.toSpliced(1, 1));
});

it('follows the number of today’s receipts', async () => {
  const { shop, store } = pages;
  store.dispatch(ReceiptActions.watchTodayReceipts({ uid: shop.account, branchId: branch._id }));
  // Still 14 after the deletion above: the number counts sales made, not rows left.
  await vi.waitFor(() => expect(selectNumTodayReceipts(pages.state())).toBe(14), 5000);
  store.dispatch(ReceiptActions.unwatchTodayReceipts());
  // This leaves a watch running outside the store, which is why the midnight test calls
  // `unwatchTodayReceipts` on the service first.
  expect(shop.get(ReceiptServices).watchTodayReceipts(shop.account, branch._id)).toBeDefined();
});

it('answers an export that fails, and the next one', async () => {
  const { requestReceipts, requestedReceipts } = ReceiptActions;
  const today = { startDate: new Date(), endDate: new Date() };
  pages.shop.network.cut();
  // A failed export still resolves with `requestedReceipts`, its error inside, so whoever waits
  // for that action gets an answer.
  expect(await pages.ask(requestReceipts({ date: today }), requestedReceipts)).toMatchObject({
    receipts: [],
    error: true,
    message: expect.stringContaining('unavailable'),
  });
  await pages.shop.goOnline();
  const { receipts } = await pages.ask(requestReceipts({ date: today, branch }), requestedReceipts);
  // Fourteen sold less the one deleted gives 13.
  expect(receipts.length).toBeGreaterThanOrEqual(13);
});

it('begins today’s count anew after midnight', async () => {
  const { shop, store } = pages;
  // Timeouts stay real; the faked date and intervals move on with real time, until the test jumps
  // ahead.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  // Raises the count without a sale, from 14 to 15, so the value awaited below can't be the
  // earlier one.
  await shop.get(ReceiptServices).updateNumberOfTodayReceipts({ branch });
  shop.get(ReceiptServices).unwatchTodayReceipts();
  store.dispatch(ReceiptActions.watchTodayReceipts({ uid: shop.account, branchId: branch._id }));
  await vi.waitFor(() => expect(selectNumTodayReceipts(pages.state())).toBe(15), 5000);
  // Setting the clock fires no interval by itself, hence the 30 seconds of timers run after it.
  vi.setSystemTime(Date.now() + 24 * 3_600_000);
  vi.advanceTimersByTime(30_000);
  await vi.waitFor(() => expect(selectNumTodayReceipts(pages.state())).toBe(0), 5000);
  store.dispatch(ReceiptActions.unwatchTodayReceipts());
});
