/*
 * Runs LocalDatabase against a test host with a real store, so each check covers the page's side
 * and the host's answer together. What is to go to the cloud is read from the store's outbox, not
 * from a server. Each test gets a database of its own from openTestDatabase and closes it at the
 * end. Further windows are played by a second caller on the same service.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CloudWrite } from '../../../contracts/cloud';
import { callerOf, openTestDatabase, type TestDatabase } from '../../testing';
import { CacheStore } from './cache-store';
import { LocalDatabase } from './local-database';

let test: TestDatabase;
let db: LocalDatabase;
beforeEach(async () => {
  test = await openTestDatabase();
  db = test.db;
});
afterEach(() => test.close());

const conflict = expect.objectContaining({ status: 409, error: 'conflict' });
/**
 * Flattens the first 100 outbox entries into their single cloud writes, in the order of sending.
 */
const waiting = async () => (await test.store.outbox.next(100)).flatMap(({ writes }) => writes);

describe('writes', () => {
  it('makes ids, replaces with a revision and fails loudly when the document has changed', async () => {
    const { id, rev } = await db.add('customers', { name: 'a' });
    expect(id).toMatch(/^customers:\d{4}-.*Z:[0-9a-f]{8}$/);
    // Without a revision the write means a new document, so an id that is already there is a
    // conflict.
    await expect(db.add('customers', { _id: id })).rejects.toEqual(conflict);
    const changed = await db.update(id, rev, { name: 'b' });
    await expect(db.update(id, rev, { name: 'c' })).rejects.toEqual(conflict);
    // The only document of the batch is refused, so the whole call rejects. The next test shows a
    // batch that is refused in part and answers instead.
    await expect(db.bulkDocs('customers', [{ _id: id, _rev: rev }])).rejects.toEqual(conflict);
    expect(await db.one(id)).toMatchObject({ _rev: changed.rev, name: 'b', $updatedAt: expect.any(String) });
    await expect(db.delete({ _id: id, _rev: rev })).rejects.toEqual(conflict);
    expect(await db.deleteById(id)).toMatchObject({ ok: true, id });
    await expect(db.one(id)).rejects.toMatchObject({ status: 404 });
    // A deleted document counts as missing, so a second deletion gets 404 and not a conflict.
    await expect(db.deleteById(id)).rejects.toMatchObject({ status: 404 });
  });

  it('answers what it has written, and sends only what is to be sent', async () => {
    // The false is the sync argument of add, which is true by default. The bulkDocs call below
    // passes no sync option either, so the outbox stays empty after both.
    await db.add('contacts', { _id: 'local:currentUser' }, '', false);
    const { data, result } = await db.bulkDocs('items', [{ _id: 'items:1' }, { _id: 'items:2', _rev: '1-old' }]);
    expect(data).toEqual([{ _id: 'items:1', _rev: expect.any(String) }]);
    expect(result).toMatchObject([{ ok: true, id: 'items:1' }, { error: 'conflict' }]);
    expect(await waiting()).toEqual([]);

    const history: CloudWrite = { collection: 'item_histories', key: '1', kind: 'set', fields: {} };
    // items:1 exists and comes without a revision, which refuses the whole commit. That receipts:1
    // can be created further down shows that nothing of this attempt was kept.
    await expect(db.commit([{ _id: 'receipts:1' }, { _id: 'items:1' }], [history])).rejects.toMatchObject({
      status: 409,
    });
    expect(await waiting()).toEqual([]);
    const [receipt] = await db.commit([{ _id: 'receipts:1' }], [history]);
    expect(receipt).toEqual(await db.one('receipts:1'));
    // The document's own cloud write comes before the extra one passed with it.
    expect((await waiting()).map(({ collection }) => collection)).toEqual(['receipts', 'item_histories']);
  });

  it('tells the caller when a new attachment has reached the cloud', async () => {
    const storage = { downloadStorage: async (...path: string[]) => path.join('/') };
    // Opened a second time to hand over a file storage, whose address here is just the path joined
    // with slashes.
    await db.initialDatabase(test.account, 'savanto', {}, storage, true);
    const _attachments = { 'avatar.jpg': { content_type: 'image/jpeg', data: btoa('picture') } };
    const url = new Promise<string>((done, failed) => {
      db.update('customers:1', undefined, { _attachments }, {}, true, task =>
        task.then(async ({ ref }) => done(await ref.getDownloadURL())).catch(failed),
      ).catch(failed);
    });
    // The update above isn't awaited, so the file may not be queued yet. Until it is, reading
    // place throws and waitFor tries again.
    const file = await vi.waitFor(async () => (await test.store.outbox.nextFile(0))!.place);
    // Marks the file as uploaded, which settles the task that update handed to its callback.
    await test.store.outbox.fileDone(file);
    expect(await url).toBe('customers/1/avatar.jpg');
    expect(await (await db.getAttachment('customers:1', 'avatar.jpg')).text()).toBe('picture');
  });
});

describe('reads', () => {
  it('answers a cached range until its prefix is cleared', async () => {
    await db.add('item_prices', { _id: 'item_prices:items:1:a' });
    const range = { startkey: 'item_prices:items:1:', endkey: 'item_prices:items:1:\uffff' };
    const read = async () => (await db.get('item_prices', range, 'item_prices:items:1')).rows.map(({ id }) => id);
    expect(await read()).toHaveLength(1);
    await db.add('item_prices', { _id: 'item_prices:items:1:b' });
    // Still one row: add doesn't touch the cache, so whoever writes must clear the prefix to have
    // the new price seen.
    expect(await read()).toHaveLength(1);
    await CacheStore.clearCacheDataByStartkey('item_prices:items:');
    expect(await read()).toHaveLength(2);
  });

  it('scans a large collection in parts', async () => {
    // With 2000 documents in a page, 4001 make two full pages and one of a single row, so the scan
    // crosses two page borders. The result must equal that of one undivided read.
    const docs = Array.from({ length: 4001 }, (_, index) => ({ _id: `inventory_stocks:${index}` }));
    await db.bulkDocs('inventory_stocks', docs);
    const all = { startkey: 'inventory_stocks:', endkey: 'inventory_stocks:\uffff', include_docs: true };
    expect(await db.cloneInstance!.allDocs(all)).toEqual(await db.instance!.allDocs(all));
  });

  it('finds receipts between two ids, the upper one first', async () => {
    await db.bulkDocs(
      'receipts',
      [1, 2, 3].map(day => ({ _id: `receipts:b:0${day}`, documentNo: `R${day}` })),
    );
    // The lower case text matches all three numbers, so it is the range alone that leaves out day
    // 03.
    const { docs } = await db.find(['documentNo'], 'r', ['receipts:b:02', 'receipts:b:']);
    expect(docs.map(({ _id }) => _id)).toEqual(['receipts:b:01', 'receipts:b:02']);
  });
});

it('opens again after a close or a destruction, for every window of the account', async () => {
  await db.add('items', { _id: 'items:1' });
  // A second window may open and close the account without ending it for the first.
  const other = { call: callerOf(test.service, 'sub_window') };
  await other.call.call('open', test.account, { sync: true });
  await other.call.call('close', test.account);
  expect(await db.one('items:1')).toBeTruthy();

  await db.close();
  expect([db.instance, db.cloneInstance, db.userUID]).toEqual([undefined, undefined, undefined]);
  await expect(db.one('items:1')).rejects.toThrow('No database is open');
  // After the main window's close a further window can't open the account by itself: it gets 410
  // until the main one has reconnected.
  await expect(other.call.call('open', test.account, { sync: true })).rejects.toMatchObject({ status: 410 });
  await expect(test.store.outbox.size()).rejects.toMatchObject({ status: 410 });
  // Closing twice is harmless, as no handle is left to call.
  await db.close();
  await db.viewCleanup();

  await db.reconnect();
  expect([db.userUID, await db.isFreshDatabase()]).toEqual([test.account, false]);
  // The write of items:1 was still waiting at the close and is there again after it.
  expect(await test.service.store(test.account)!.outbox.size()).toBe(1);
  await db.destroy();
  await db.reconnect();
  expect(await db.isFreshDatabase()).toBe(true);
  await expect(db.one('items:1')).rejects.toMatchObject({ status: 404 });
});

it('keeps the demo account’s documents here, whatever a further window says', async () => {
  const demo = await openTestDatabase({ sync: false });
  // The account was opened without sync, and this later open doesn't turn it on: the add below
  // asks for sync by default and still queues nothing.
  await callerOf(demo.service, 'sub_window').call('open', demo.account, { sync: true });
  await demo.db.add('items', { name: 'a' });
  expect(await demo.service.store(demo.account)!.outbox.size()).toBe(0);
  await demo.close();
});

it('keeps each collection’s sync stamp', async () => {
  expect(await db.getAppDatabase('items')).toBeUndefined();
  await db.updateAppCollection('items', '2026-01-01T00:00:00.000Z');
  expect(await db.getAppDatabase('items')).toEqual({ $syncedAt: '2026-01-01T00:00:00.000Z' });
});
