/*
 * Puts a product in an open receipt and asks for it by user and by product id. The same test runs
 * twice, once with an alert that is shown and pressed, once with one that answers false, and both
 * runs must end with the same answer and the same app state.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AlertServices } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { branch, paid } from '../../testing/counter';
import { openTestDatabase, type TestDatabase } from '../../testing';
import { ItemServices } from '.';

let test: TestDatabase;
const present = vi.fn();
beforeEach(async () => {
  test = await openTestDatabase({ providers: [{ provide: AlertServices, useValue: { present } }] });
});
afterEach(() => test.close());

it.each([
  ['shown', true],
  ['kept back by another alert', false],
])('tells the sale screen of a changed product in an open receipt, the warning being %s', async (_, isShown) => {
  const item = { _id: 'items:1', name: 'ยาแก้ไอ' };
  await paid([[item, 1]]).updateFrontReceiptStore();
  present.mockImplementation(async ({ buttons }: { buttons: { handler(): void }[] }) => {
    // The press comes from a timer, so it happens after `present` was called and not during that
    // call.
    if (isShown) setTimeout(() => buttons[0]!.handler());
    return isShown;
  });
  const services = test.get(ItemServices);
  const isOpen = (user: string, _id = item._id, warn = false) =>
    services.getItemInPOSSelectedItems(branch._id, user, { _id }, warn);
  expect([await isOpen('contacts:owner'), await isOpen('contacts:other'), await isOpen('contacts:owner', '2')]).toEqual(
    [true, false, false],
  );
  const app = test.get(AppServices);
  // The three questions before this ran with `warn` off, so no message may have been left yet.
  expect(app.notificationMessage).toBe('');
  expect(await isOpen('contacts:owner', item._id, true)).toBe(true);
  expect(app).toMatchObject({ sharedObject: { existPOSItemId: item._id }, notificationMessage: expect.any(String) });
});
