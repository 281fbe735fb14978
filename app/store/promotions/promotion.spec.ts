/*
 * Follows one promotion from its creation to its deletion, through the actions, the database and
 * the selector.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { addDays } from 'date-fns';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { PromotionActions, selectPromotions } from '.';

let pages: TestStore;
beforeAll(async () => {
  pages = await openTestStore();
});
afterAll(() => pages.close());

it('creates, lists and deletes promotions, and stores the status that their dates give', async () => {
  const { ask, shop, store } = pages;
  const A = PromotionActions;
  const now = new Date();
  const promotion = {
    name: 'ลดราคา',
    branchId: 'contacts:profile',
    promotionType: 'discount',
    items: [{ _id: 'items:1' }],
    date: { startDate: addDays(now, -3), endDate: addDays(now, 3) },
  };
  // A promotion without items is refused, and the refusal arrives as an action of its own.
  expect(
    await ask(A.createPromotion({ promotion: { ...promotion, items: [] } }), A.failedCreatePromotion),
  ).toBeTruthy();
  const { promotion: created } = await ask(A.createPromotion({ promotion }), A.createdPromotion);
  // The dates already include today, from three days ago to three days ahead, yet the stored
  // status is still pending.
  expect(await shop.db.one(created._id)).toMatchObject({ status: 'pending' });

  // Creation has put the promotion in the list; emptying it makes sure that the next check sees
  // what the request found.
  store.dispatch(A.resetPromotions());
  await ask(A.requestPromotions({ status: 'active' }), A.requestedPromotions);
  expect(selectPromotions(pages.state())).toMatchObject([{ name: 'ลดราคา', status: 'active' }]);
  // The status is written by an effect that follows the list's answer and that ask doesn't wait
  // for, hence the polling.
  await vi.waitFor(async () => expect(await shop.db.one(created._id)).toMatchObject({ status: 'active' }));

  await ask(A.deletePromotion({ promotion: created }), A.deletedPromotion);
  expect(selectPromotions(pages.state())).toEqual([]);
});
