/*
 * Runs the customer store against a test shop with its own database, from paging to a change of
 * account. The tests share one store and their order counts: the first expects exactly the 43
 * imported customers, a later one creates Mali, and the last logs out. Failures are brought about
 * by closing the database and seen through requestFailed.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PictureCache } from '../../core/attachments';
import { CloudLink } from '../../core/cloud';
import { CacheStore } from '../../core/database';
import { Logger } from '../../core/logger';
import { CustomerServices } from '../../services/people';
import { requestFailed } from '../frame';
import type { TestShop } from '../../testing';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { CustomerActions } from '.';

let pages: TestStore;
let shop: TestShop;
let services: CustomerServices;
const slice = () => pages.state().customer;
const page = (request = {}) => pages.ask(CustomerActions.requestCustomers(request), CustomerActions.requestedCustomers);
const names = () => slice().customers.map(({ name }) => name);

beforeAll(async () => {
  // Some requests below are meant to fail, so their log entries are silenced.
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  pages = await openTestStore();
  shop = pages.shop;
  services = shop.get(CustomerServices);
  // Forty people of one name don't fit into a page of 16, so pages have to end and begin in the
  // middle of that name. With the other three that makes 43.
  const customers = ['Anan', ...Array<string>(40).fill('Nok'), 'Wichai', 'Ying'].map(name => ({ name }));
  await services.importCustomers(customers);
});
afterAll(() => pages.close());

it('lists everybody once, page by page, however many bear one name', async () => {
  await page();
  // The first page holds Anan and 15 of the 40 Noks.
  expect([names().length, slice().charIndexes, slice().isListLoading]).toEqual([16, ['N'], false]);
  // The one at whom the page ended is removed before the list goes on.
  const last = slice().customers.at(-1)!;
  const deleted = await pages.ask(CustomerActions.deleteCustomer({ customer: last }), CustomerActions.deletedCustomer);
  expect(deleted.customer).toMatchObject({ _id: last._id });
  // The deleted row stays in the list with its mark, so the length of the list doesn't shrink
  // between two pages.
  expect(slice().customers.at(-1)).toMatchObject({ isDeleted: true, hasUpdated: true });
  // Each round adds a page to the slice, and an empty answer ends the loop.
  while ((await page()).customers.length);
  expect(names()).toEqual(['Anan', ...Array<string>(40).fill('Nok'), 'Wichai', 'Ying']);
  // Equal names can't show a row listed twice, so the ids are counted.
  expect(new Set(slice().customers.map(({ _id }) => _id)).size).toBe(43);

  pages.store.dispatch(CustomerActions.resetCustomers());
  // The letter becomes the start key 'customers:w', so the list begins at Wichai and goes on past
  // the W to Ying.
  await page({ charIndex: 'W' });
  expect(names()).toEqual(['Wichai', 'Ying']);

  pages.store.dispatch(CustomerActions.resetCustomers());
  await page({ find: 'nok' });
  while ((await page({ find: 'nok' })).customers.length);
  // After the reset the list is read anew, and the deleted Nok is no longer found: 39 of 40.
  expect(names()).toEqual(Array<string>(39).fill('Nok'));
});

it('changes a listed customer in place, and the remark of each one that is noted', async () => {
  pages.store.dispatch(CustomerActions.resetCustomers());
  await page({ charIndex: 'w' });
  const [wichai, ying] = slice().customers;
  pages.store.dispatch(CustomerActions.updatedCustomer({ customer: { _id: wichai!._id, name: 'Wichai 2' } }));
  // The two remarks are dispatched without a pause; a switch to the latest one could lose the
  // first.
  for (const { _id } of [wichai!, ying!])
    pages.store.dispatch(CustomerActions.updateCustomerRemark({ customerId: _id, customerRemark: `for ${_id}` }));
  expect(slice().customers[0]).toMatchObject({ name: 'Wichai 2', hasUpdated: true, remark: `for ${wichai!._id}` });
  // No action announces a written remark, so the database is asked until both are there.
  await vi.waitFor(async () => {
    for (const { _id } of [wichai!, ying!]) expect(await shop.db.one(_id)).toMatchObject({ remark: `for ${_id}` });
  }, 30_000);
});

it('never shows unread allergies as "none", nor those of somebody else', async () => {
  const customer = { name: 'Mali' };
  const created = await pages.ask(
    CustomerActions.createCustomer({ customer, drugAllergy: { name: 'Aspirin' } }),
    CustomerActions.createdCustomer,
  );
  const { _id } = created.newCustomer!;
  await pages.ask(CustomerActions.requestDrugAllergies({ _id }), CustomerActions.requestedDrugAllergies);
  pages.store.dispatch(CustomerActions.resetCustomers());
  // Mali is still the open customer's case here: emptying the list must not wipe the allergies
  // already read.
  expect(slice()).toMatchObject({ drugAllergies: [{ name: 'Aspirin' }], areDrugAllergiesUnknown: false });

  await shop.db.close();
  // Aspirin is still in the slice when this read for somebody else fails, so the test would notice
  // if it stayed.
  await pages.ask(CustomerActions.requestDrugAllergies({ _id: 'customers:other' }), requestFailed);
  expect(slice()).toMatchObject({ drugAllergies: [], areDrugAllergiesUnknown: true, isDrugAllergiesLoading: false });
  // Nor is a customer said to be gone who isn't.
  await pages.ask(CustomerActions.deleteCustomer({ customer: { _id } }), requestFailed);
  await shop.db.reconnect();
  // A read that succeeds clears the unknown mark again.
  await pages.ask(CustomerActions.requestDrugAllergies({ _id }), CustomerActions.requestedDrugAllergies);
  expect(slice()).toMatchObject({ drugAllergies: [{ name: 'Aspirin' }], areDrugAllergiesUnknown: false });
});

it('leaves nothing of an account to the next one', async () => {
  await page();
  await pages.ask(
    CustomerActions.requestCustomer({ id: slice().customers[0]!._id }),
    CustomerActions.requestedCustomer,
  );
  // Fills the picture cache, which lives outside the store, so that the logout has something to
  // clear there too.
  await services.loadAvatars(slice().customers);
  expect(Object.keys(PictureCache.ContactAvatars)).not.toHaveLength(0);
  await shop.auth.logout();
  expect(slice()).toMatchObject({ customers: [], charIndexes: [], drugAllergies: [] });
  expect(slice().customer).toBeUndefined();
  expect(PictureCache.ContactAvatars).toEqual({});

  const next = { email: 'next@shop.test', password: 'opensesame' };
  const { uid } = await shop.get(CloudLink).call('signUp', next);
  CacheStore.initial(uid);
  await shop.db.initialDatabase(uid, 'savanto', {}, shop.dbCloud, true);
  await shop.dbCloud.initialDatabase(uid);
  // The new account sees no customers, and a search for the name that filled the former one finds
  // nobody.
  expect((await page()).customers).toEqual([]);
  expect(await services.findCustomersV1('nok')).toEqual([]);
});
