/*
 * Runs the notification service against the cloud of a test shop: first the counter of unread
 * notifications while it is followed, read down and let go, then marking many read and paging
 * through them. The helper raise writes notifications and their counter straight to the cloud, in
 * place of whoever raises them.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { openTestShop, type TestShop } from '../../testing';
import { type NotificationRecord, NotificationServices } from '.';

const BRANCH = 'contacts:profile';

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * The same record that the service follows and lowers.
 */
const counter = (branch: string) => shop.dbCloud.getDocRef('watch_list', `${branch}_notification`);
const stored = async (branch: string) => (await counter(branch).get<{ size: number }>()).data()?.size;

async function raise(branch: string, count: number): Promise<NotificationRecord[]> {
  const records = Array.from({ length: count }, (_, index) => {
    // The padding makes the keys sort in the order of raising, which the notifications of one
    // moment need.
    const key = `${branch}:${String(index).padStart(3, '0')}`;
    // Ten are raised in the same moment.
    const date = new Date(Date.UTC(2026, 4, 1, 0, Math.floor(index / 10))).toISOString();
    // Unread must be an empty string, as readAll searches for exactly that.
    return { _id: `notifications:${key}`, key, branch: { _id: branch }, date, readAt: '' };
  });
  const batch = shop.dbCloud.batch();
  for (const record of records) batch.set(shop.dbCloud.getDocRef('notifications', record.key), record);
  // Notifications and counter go in one commit.
  await batch.set(counter(branch), { size: count }, { merge: true }).commit();
  return records;
}

it('follows the number of unread notifications and lowers it as they are read', async () => {
  const service = shop.get(NotificationServices);
  const [first, second] = await raise(BRANCH, 2);
  // Nobody counts yet: the notification is read, the counter stays.
  await service.readNotification(first!);
  expect(await stored(BRANCH)).toBe(2);

  const counts: number[] = [];
  // Must come before the counter is followed: numbers are published only once watch has been
  // called. The first 0 is the starting value.
  service.watch().subscribe(count => counts.push(count));
  service.watchNotifications(BRANCH);
  await vi.waitFor(() => expect(counts).toEqual([0, 2]), 5000);
  // Has no effect, since a branch is already being followed.
  service.watchNotifications('contacts:other');

  // Already read above, so the number is published again as 2. Only the second one lowers it to 1.
  await service.readNotification(first!);
  await service.readNotification(second!);
  expect(counts).toEqual([0, 2, 2, 1]);
  expect(await stored(BRANCH)).toBe(1);

  // One more than the limit of 200, at which new notifications would still be allowed.
  await counter(BRANCH).set({ size: 201 });
  await vi.waitFor(() => expect(counts.at(-1)).toBe(201), 5000);
  expect(service.isAllowCreateNotification).toBe(false);
  expect(await firstValueFrom(service.unwatchNotifications())).toBeNull();
  service.resetNumNotification();
  expect([counts.at(-1), service.isAllowCreateNotification]).toEqual([0, true]);
  // The followed number is 0 after the reset, though the cloud has just been set to 1. Reading one
  // would give -1, which is held at 0 and stored.
  await service.readNotification((await raise(BRANCH, 1))[0]!);
  expect(await stored(BRANCH)).toBe(0);
});

it('marks the newest hundred read and lists page after page', async () => {
  const service = shop.get(NotificationServices);
  const branch = 'contacts:busy';
  const raised = await raise(branch, 150);
  const readAt = await service.readAll(branch);
  const pages: NotificationRecord[] = [];
  for (;;) {
    // The page starts behind the last notification and not behind its date. Ten share a date, and
    // a page of 64 ends in the middle of such a group. The pages hold 64, 64 and 22, then none.
    const page = await service.getNotifications(branch, { limit: 64, startkey: pages.at(-1) });
    if (!page.length) break;
    pages.push(...page);
  }
  expect(pages.map(({ _id }) => _id)).toEqual(raised.map(({ _id }) => _id).reverse());
  // One call marks a hundred at most, so the fifty oldest stay unread.
  expect(pages.map(record => record.readAt)).toEqual([...Array(100).fill(readAt), ...Array(50).fill('')]);
  expect(await stored(branch)).toBe(0);
});
