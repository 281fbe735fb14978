/*
 * Tests the request server and the sign-out through real slices, mainly that of the categories.
 * Services are made to fail or to answer late by spies, and the tests then compare what the asker
 * is told with what the store holds. Each test opens its own store and shop, and needs the effects
 * to be running before it asks.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PictureCache } from '../../core/attachments';
import { CloudLink } from '../../core/cloud';
import { CacheStore } from '../../core/database';
import { ErrorReporter, Logger } from '../../core/logger';
import { CategoryServices } from '../../services/categories';
import { InventoryServices } from '../../services/products';
import type { TestShop } from '../../testing';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { CategoryActions } from '../categories';
import { InventoryActions } from '../inventory';
import { logout, requestFailed, Requests } from '.';

let pages: TestStore;
let shop: TestShop;
/**
 * A function, so that each call sees the state of that moment.
 */
const slice = () => pages.state().category;

beforeEach(async () => {
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  pages = await openTestStore();
  shop = pages.shop;
});
afterEach(() => pages.close());

it('ends a failed request: the list stops waiting, the code is reported, and the next request is served', async () => {
  const reported: unknown[] = [];
  ErrorReporter.use(record => reported.push(record.code));
  // Only the first call fails; the second reaches the real method, which is why two calls are
  // counted at the end.
  const read = vi.spyOn(shop.get(CategoryServices), 'getCategories').mockRejectedValueOnce(new Error('No disk.'));
  // Not awaited yet, so that the next line can see the list while it waits.
  const failed = pages.ask(CategoryActions.requestCategories({}), requestFailed);
  expect(slice().isListLoading).toBe(true);
  expect(await failed).toMatchObject({ request: '[Category API] requestCategories', code: '[133.002]' });
  expect([slice().isListLoading, reported]).toEqual([false, ['[133.002]']]);
  // Takes the reporter away again, so that later tests don't write into this list.
  ErrorReporter.use(undefined);

  await pages.ask(CategoryActions.createCategory({ category: { name: 'ยา' } }), CategoryActions.createdCategory);
  await pages.ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories);
  expect(slice()).toMatchObject({ isListLoading: false, categories: [{ name: 'ยา' }] });
  expect(read).toHaveBeenCalledTimes(2);
});

it('answers only the newest of two requests', async () => {
  const services = shop.get(CategoryServices);
  // The second category is there to be left out: a search that ignored its text would bring both.
  const [drugs] = [await services.createCategory({ name: 'ยา' }), await services.createCategory({ name: 'อาหาร' })];
  let answerLate = () => {};
  // Holds the first read open until `answerLate` is called; the read after it uses the real
  // method.
  vi.spyOn(services, 'getCategories').mockImplementationOnce(() => new Promise(done => (answerLate = () => done([]))));
  pages.store.dispatch(CategoryActions.requestCategories({}));
  await pages.ask(CategoryActions.requestCategories({ find: 'ยา' }), CategoryActions.requestedCategories);
  // The older read now ends with an empty page, after the newer one has been answered. The list
  // must still show the row of the newer.
  answerLate();
  await Promise.resolve();
  expect(slice().categories).toMatchObject([{ _id: drugs._id }]);
});

it('gives each asker the answer to its own request, and the store only the newest', async () => {
  const services = shop.get(CategoryServices);
  const requests = shop.get(Requests);
  const ask = (find: string) =>
    requests.ask(CategoryActions.requestCategories({ find }), CategoryActions.requestedCategories);
  await services.createCategory({ name: 'ยา' });
  await services.createCategory({ name: 'อาหาร' });
  // Both are dispatched before either is answered, so the second overtakes the first. The first
  // goes on because its asker waits in `Requests`, but it is marked late and kept from the store.
  expect(await Promise.all([ask('อาหาร'), ask('ยา')])).toMatchObject([
    { ok: true, isLate: true, answer: { categories: [{ name: 'อาหาร' }] } },
    { ok: true, isLate: false, answer: { categories: [{ name: 'ยา' }] } },
  ]);
  expect(slice().categories).toMatchObject([{ name: 'ยา' }]);

  const beforeReset = ask('อาหาร');
  // The reset arrives while the read is under way. The asker's promise still settles, but the rows
  // must not land in the emptied list.
  pages.store.dispatch(CategoryActions.resetCategories());
  await beforeReset;
  expect(slice().categories).toEqual([]);

  const beforeSignOut = ask('ยา');
  pages.store.dispatch(logout());
  // At the sign-out `Requests` settles whoever still waits with an empty code and no action.
  expect(await beforeSignOut).toEqual({ ok: false, code: '' });
  // The sign-out ends the running effect streams and `repeat` starts them anew, so a later request
  // is served.
  expect(await ask('ยา')).toMatchObject({ ok: true });
});

it('answers every write, also one that fails while the next is waiting', async () => {
  const services = shop.get(CategoryServices);
  const requests = shop.get(Requests);
  const categories = [];
  for (const name of ['ยา', 'อาหาร', 'เครื่องดื่ม']) categories.push(await services.createCategory({ name }));
  await requests.ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories);
  vi.spyOn(services, 'deleteCategory').mockRejectedValueOnce(new Error('No disk.'));
  // All three deletions are dispatched at once, so the second and third queue behind the one that
  // fails. Its error is caught within its own request, and the queue moves on.
  const deletions = categories.map(({ _id }) =>
    requests.ask(CategoryActions.deleteCategory({ category: { _id: _id! } }), CategoryActions.deletedCategory),
  );
  expect(await Promise.all(deletions)).toMatchObject([{ ok: false, code: '[133.001]' }, { ok: true }, { ok: true }]);
  // Only the row whose deletion failed is left of the three.
  expect(slice().categories).toMatchObject([{ name: 'ยา' }]);
});

it('leaves nothing of an account behind when another one signs in', async () => {
  const items = shop.get(InventoryServices);
  const item = await items.createItem({ name: 'Sara', displayName: 'Sara' });
  const past = { start: '2026-01-01T00:00:00.000Z', end: '2026-01-02T00:00:00.000Z' };
  const history = items.addItemHistory({ item, createdAt: past.start, historyType: 'stock:create' });
  await shop.dbCloud.add('item_histories', history.key, history);
  // Reads the history once for the former account; the same query at the end must find nothing.
  expect(await items.getItemHistoriesByOnline(item._id, null, past)).toHaveLength(1);
  await pages.ask(InventoryActions.requestItem({ id: item._id }), InventoryActions.requestedItem);
  await pages.ask(InventoryActions.requestInventoryItems({}), InventoryActions.requestedInventoryItems);
  PictureCache.ProductPictures[item._id] = 'blob:1';

  let answerLate = () => {};
  // Keeps the price read open across the sign-out; `answerLate` then delivers a row of the former
  // account.
  vi.spyOn(items, 'getItemPrices').mockReturnValue(
    new Promise(done => (answerLate = () => done([{ _id: 'item_prices:items:1' }]))),
  );
  pages.store.dispatch(InventoryActions.requestItemPrices());
  await shop.auth.logout();
  answerLate();

  const link = shop.get(CloudLink);
  // A random address keeps the sign-up from meeting an account that exists already.
  const { uid } = await link.call('signUp', { email: `${randomUUID()}@shop.test`, password: 'opensesame' });
  CacheStore.initial(uid);
  await shop.db.initialDatabase(uid, 'savanto', {}, shop.dbCloud, true);
  await shop.dbCloud.initialDatabase(uid);
  const { inventory } = pages.state();
  // The price delivered after the sign-out must be absent here, as must the items loaded before
  // it.
  expect(inventory).toMatchObject({ items: [], prices: [], isPricesLoading: true, isLoading: true });
  expect([inventory.item, PictureCache.ProductPictures]).toEqual([undefined, {}]);
  await pages.ask(InventoryActions.requestInventoryItems({}), InventoryActions.requestedInventoryItems);
  expect(pages.state().inventory.items).toEqual([]);
  expect(await items.getItemHistoriesByOnline(item._id, null, past)).toEqual([]);
});
