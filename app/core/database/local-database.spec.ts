import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../testing';

let test: TestDatabase;
beforeEach(async () => {
  test = await openTestDatabase();
});
afterEach(() => test.close());

it('writes, reads and finds', async () => {
  const { db } = test;
  const { id, rev } = await db.add('items', { type: 'item', name: 'พาราเซตามอล 500', barcodes: ['885'] });
  expect(await db.one(id)).toMatchObject({ _id: id, _rev: rev, name: 'พาราเซตามอล 500' });
  await expect(db.add('items', { _id: id })).rejects.toMatchObject({ status: 409 });
  expect((await db.find(['name'], 'ราเซ', 'items')).docs).toHaveLength(1);
  expect((await db.query('item_barcodes', { keys: ['item:885'], include_docs: true })).rows[0]?.doc?._id).toBe(id);
  expect(await test.store.outbox.next(10)).toMatchObject([{ kind: 'commit', writes: [{ collection: 'items' }] }]);
});
