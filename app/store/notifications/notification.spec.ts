/*
 * Runs the notification, drug allergy and loyalty card slices against a test store, from the
 * dispatched request to the resulting state. The tests share one store, opened before the first
 * and closed after the last, so records added by one are still there for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { DrugAllergyActions } from '../drug-allergies';
import { LoyaltyCardActions } from '../loyalty-cards';
import { NotificationActions } from '.';

let pages: TestStore;
beforeAll(async () => {
  pages = await openTestStore();
});
afterAll(() => pages.close());

it('lists the notices that were raised together, page after page', async () => {
  const batch = pages.shop.dbCloud.batch();
  // The padding makes the keys sort as text in the order of their numbers: b:02 comes before b:10.
  const keys = Array.from({ length: 20 }, (_, index) => `b:${String(index).padStart(2, '0')}`);
  for (const key of keys) {
    const notice = { _id: `notifications:${key}`, branch: { _id: 'b' }, date: '2026-05-01T00:00:00.000Z', readAt: '' };
    // The twentieth notice is marked as deleted, so 19 are expected. That is more than one page of
    // 16, and as they share one date, the second page has to start in the middle of that date.
    batch.set(pages.shop.dbCloud.getDocRef('notifications', key), { ...notice, _deleted: key === 'b:19' });
  }
  await batch.commit();
  const { requestNotifications, requestedNotifications, notificationReadAll } = NotificationActions;
  const request = requestNotifications({ branchId: 'b' });
  // The same action can be repeated, since the effect takes the place from the state. The loop
  // ends with the first empty page.
  while ((await pages.ask(request, requestedNotifications)).notifications.length);
  const readAt = '2026-05-02T00:00:00.000Z';
  pages.store.dispatch(notificationReadAll({ readAt }));
  const listed = pages.state().notification.notifications.map(notice => [notice._id, notice.readAt]);
  expect(listed).toEqual(
    keys
      .slice(0, 19)
      .map(key => [`notifications:${key}`, readAt])
      .reverse(),
  );
});

it('suggests medicines by their common names', async () => {
  const add = (commonName: string, itemType: string) =>
    pages.shop.db.add('items', { type: 'item', name: commonName, commonName, itemType, units: [] });
  await add('Paracetamol', 'medicine');
  await add('Paraffin', 'beauty_product');
  await add('Aspirin', 'medicine');
  const { requestDrugAllergies, requestedDrugAllergies } = DrugAllergyActions;
  const found = async (find: string) => {
    await pages.ask(requestDrugAllergies({ find }), requestedDrugAllergies);
    return pages.state().drugAllergy.drugAllergies.map(({ commonName }) => commonName);
  };
  // Quotes, outer spaces and case don't count. Paraffin begins with the same letters but is no
  // medicine, so it stays out.
  expect(await found(' "PARA" ')).toEqual(['Paracetamol']);
  // Without a text both medicines come by name, though Aspirin was added last.
  expect(await found('')).toEqual(['Aspirin', 'Paracetamol']);
});

it('lists the loyalty cards that are on this computer', async () => {
  await pages.shop.db.add('loyalty_cards', { _id: 'loyalty_cards:1', id: 1, name: 'Gold' });
  await pages.ask(LoyaltyCardActions.requestLoyaltyCards(), LoyaltyCardActions.requestedLoyaltyCards);
  expect(pages.state().crm).toMatchObject({ loyaltyCards: [{ name: 'Gold' }], isListLoading: false });
});
