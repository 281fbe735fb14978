/*
 * Checks the account's cache against an in-memory IndexedDB, and the view search that keeps its
 * rows there. Each test opens a store under a random account name, so none sees another's entries.
 * CacheStore holds one static instance, which has to be dropped after each test or the next
 * initial would only warn and keep the old store.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DatabaseHandle, ViewOptions } from '../../../contracts/database';
import { CacheStore } from './cache-store';
import { KeyValueStore } from './key-value-store';
import { LocalQuery } from './local-query';

beforeEach(() => CacheStore.initial(crypto.randomUUID()));
afterEach(() => {
  CacheStore.removeCacheInstance();
  vi.restoreAllMocks();
});

it('keeps entries, clears them by key, by prefix and all at once', async () => {
  for (const key of ['items:1', 'items:2', 'item', 'pos:receipts:b:u']) await CacheStore.addCacheData(key, [key]);
  expect(await CacheStore.getCacheData('items:1')).toEqual({ name: 'cache:items:1', data: ['items:1'] });
  // Read before another window's clear, so perhaps the very rows that it was to forget.
  const otherWindow = new KeyValueStore(CacheStore.instance!.name);
  // The removal runs inside the read, after rows has noted the last removal. The marker has
  // changed by the time the rows are to be stored, so they are returned but items:3 is missing
  // from the keys below.
  const read = async () => otherWindow.removeByPrefix('cache:items:').then(() => ['old']);
  expect(await CacheStore.rows('items:3', read)).toEqual(['old']);
  // One exact key: the entries under 'cache:items:' went with the prefix above, not with this
  // call.
  await CacheStore.clearCacheData('item');
  expect(await CacheStore.instance!.keys()).toEqual(['cache:pos:receipts:b:u']);
  await CacheStore.clearCacheData();
  expect(await CacheStore.instance!.keys()).toEqual([]);
});

it('does nothing while no store is open, so that the open sales outlast a restart', async () => {
  const account = CacheStore.instance!.name.replace('cache-storage-', '');
  await CacheStore.addCacheData('pos:receipts:b:u', ['sale']);
  CacheStore.removeCacheInstance();
  await CacheStore.clearCacheData();
  expect([await CacheStore.getCacheData('pos:receipts:b:u'), await CacheStore.addCacheData('a', 1)]).toEqual([
    null,
    null,
  ]);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The same account name opens the same database, so the sale is found again below. The second
  // initial changes nothing but the log.
  CacheStore.initial(account);
  CacheStore.initial('another');
  expect(warn.mock.calls[0]!.slice(2)).toEqual(['already cache instance', 'another']);
  expect((await CacheStore.getCacheData('pos:receipts:b:u'))?.data).toEqual(['sale']);
});

it('works again once the browser’s database does', async () => {
  // Only the first open fails. The store forgets that failed attempt, so the second write opens
  // the database instead of meeting the old rejection.
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new Error('The disk is full.');
  });
  await expect(CacheStore.addCacheData('a', 1)).rejects.toThrow('disk');
  await CacheStore.addCacheData('a', 2);
  expect((await CacheStore.getCacheData('a'))?.data).toBe(2);
});

it('searches a view from its text on and filters the cached rows anew each time', async () => {
  const names = ['para 500', 'para 325', 'para'];
  const asked: ViewOptions[] = [];
  const query = async (_: string, options: ViewOptions) => {
    asked.push(options);
    return { rows: names.map(name => ({ id: name, key: `item:${name}`, value: null, doc: { name } })) };
  };
  const local = new LocalQuery({ query } as unknown as DatabaseHandle, 'item_name_index2');
  const options = { startkey: 'item:', endkey: 'item:para', cache: true, fields: ['name'] };
  const find = async (filter: string | null, more = {}) =>
    (await local.find<{ name: string }>('para', 'item', filter, { ...options, ...more })).map(({ doc }) => doc!.name);

  expect(await find('500')).toEqual(['para 500']);
  expect(await find(null, { filterLimit: 2 })).toEqual(['para 500', 'para 325']);
  // One query for two searches: the second took its rows from the cache, and its limit was applied
  // afterwards. The start key was narrowed from 'item:' to 'item:para'.
  expect(asked).toEqual([{ startkey: 'item:para', endkey: 'item:para\uffff', include_docs: true, descending: false }]);
  expect(await CacheStore.instance!.keys()).toEqual([
    'cache:item_name_index2->item->{"startkey":"item:para","endkey":"item:para\uffff","include_docs":true,"descending":false}',
  ]);
  const failing = new LocalQuery({ query: () => Promise.reject(new Error('gone')) } as unknown as DatabaseHandle, 'x');
  // A failed read reaches the caller as a rejection, not as an empty result.
  await expect(failing.find('a', 'item', null, options)).rejects.toThrow('gone');
});
