/*
 * Lets tills work against a cloud server while the network between them is cut, falls silent,
 * repeats messages or gives foreign answers. Shops come from open, which remembers them for
 * closing, and openTill adds another till to the same account. Writes wait in a till's outbox
 * until the server has answered. The tests then compare three places: the outbox, what stored
 * reads from the server, and what pull brings into the database of another till.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { increment } from '../../contracts/cloud';
import { CloudLink, type CloudSnapshot } from '../../app/core/cloud';
import { openTestShop, type TestShop, type TestTill } from '../../app/testing';

const shops: TestShop[] = [];
const open = async (...options: Parameters<typeof openTestShop>) => {
  const shop = await openTestShop(...options);
  shops.push(shop);
  return shop;
};
afterEach(async () => {
  // splice empties the list for the next test. The last shop closes first, because a later one may
  // use the server of an earlier one.
  for (const shop of shops.splice(0).reverse()) await shop.close();
});

const stored = async ({ dbCloud }: TestTill, collection: string) =>
  (await dbCloud.getDataListOnCloud<Record<string, unknown>>(collection, [], all => all.orderBy('_id'))).data;

/** What the synchronisation page does for one collection. */
async function pull({ db, dbCloud }: TestTill, collection: string) {
  // The first pull has no stamp and asks for what is not deleted. Later ones ask for everything
  // after the stamp, deleted records included, or a removal would never reach this till. The stamp
  // moves only when the answer brings one.
  const stamp = (await db.getAppDatabase(collection))?.$syncedAt;
  const result = await dbCloud.sync(collection, [stamp ? ['$syncedAt', '>', stamp] : ['_deleted', '==', false]]);
  if (result.syncedAt) await db.updateAppCollection(collection, result.syncedAt);
  return result;
}

it('brings what one till changed to the other, and keeps both changes that were made without a network', async () => {
  const first = await open();
  const second = await first.openTill();
  await first.db.add('items', { _id: 'items:1', name: 'Paracetamol', price: 10, unit: { name: 'box', size: 10 } });
  expect((await pull(second, 'items')).dataToUpdate).toMatchObject([{ _id: 'items:1', name: 'Paracetamol' }]);
  expect((await pull(second, 'items')).dataToUpdate).toEqual([]);

  await Promise.all([first.goOffline(), second.goOffline()]);
  // Writes the whole document back, yet only fields that differ may count as changed. One till
  // changes the size of the unit from 10 to 12 and the other its name, and both have to be in the
  // result, so the comparison goes into nested objects.
  const change = async ({ db }: TestTill, fields: object) => {
    const doc = await db.one('items:1');
    await db.update('items:1', doc._rev, { ...doc, ...fields });
  };
  await change(first, { price: 12, unit: { name: 'box', size: 12 } });
  await change(second, { name: 'Paracetamol 500', unit: { name: 'กล่อง', size: 10 } });
  await first.goOnline();
  await second.goOnline();

  for (const till of [first, second]) {
    await pull(till, 'items');
    const unit = { name: 'กล่อง', size: 12 };
    expect(await till.db.one('items:1')).toMatchObject({ name: 'Paracetamol 500', price: 12, unit });
  }
  await first.db.deleteById('items:1');
  const removed = await pull(second, 'items');
  expect(removed.dataToUpdate).toMatchObject([{ _id: 'items:1', _deleted: true }]);
  // The removal came as a record with _deleted, and for a reader of the local database the
  // document is then gone.
  await expect(second.db.one('items:1')).rejects.toMatchObject({ status: 404 });
});

it('stores the same when every message arrives ten times and the first answer to each is lost', async () => {
  const results = await Promise.all(
    [false, true].map(async isBad => {
      const shop = await open();
      if (isBad) Object.assign(shop.network, { deliveries: 10, losesAnswers: true });
      const { db, dbCloud } = shop;
      for (let sale = 1; sale <= 10; sale++) {
        await db.add('receipts', { _id: `receipts:${sale}`, total: sale });
        // Increments show repetition, which plain values would hide: setting a total twice changes
        // nothing, adding 1 twice does.
        await dbCloud.getDocRef('watch_list', 'today').set({ size: increment(1) }, { merge: true });
        const batch = dbCloud.batch();
        batch.set(dbCloud.getDocRef('inventory_stocks', '1'), { quantity: increment(-sale) }, { merge: true });
        await batch.set(dbCloud.getDocRef('item_histories', String(sale)), { sale }).commit();
      }
      await dbCloud.deleteDocs([dbCloud.getDocRef('item_histories', '3')]);
      // Until the outbox is empty, the server may hold only a part of the sales.
      await vi.waitFor(async () => expect(await shop.store.outbox.size()).toBe(0), 10_000);
      // The stamps are times and differ between the two shops, so they are left out of the
      // comparison.
      const plain = ({ $syncedAt, $createdAt, $updatedAt, ...record }: Record<string, unknown>) => record;
      const collections = ['receipts', 'watch_list', 'inventory_stocks', 'item_histories'];
      return Promise.all(collections.map(async collection => (await stored(shop, collection)).map(plain)));
    }),
  );
  expect(results[1]).toEqual(results[0]);
  expect(results[1]![1]).toEqual([{ size: 10, _deleted: false }]);
  // The sales take away 1 + 2 + ... + 10 = 55 from a stock that began with nothing. The field
  // negative is expected although no write here names it.
  expect(results[1]![2]).toEqual([{ quantity: -55, negative: true, _deleted: false }]);
});

it('keeps one account from everything of another, whatever it asks for', async () => {
  const victim = await open();
  const thief = await open({ server: victim.server });
  await victim.dbCloud.add('items', 'secret', { price: 10 });
  // A key may hold slashes and dots and is still one key: this record must not land on the one
  // called secret, as the two prices at the end show.
  await victim.dbCloud.add('items', 'a/../secret', { price: 11 });

  const { account } = victim;
  for (const key of ['secret', `../${account}/items/secret`, `/userData/${account}/items/secret`])
    expect(await thief.dbCloud.getDataOnCloud('items', key)).toBeUndefined();
  for (const collection of [`userData/${account}/items`, `../${account}/items`, account]) {
    // A refusal counts the same as an empty list here, since both reveal nothing.
    expect((await thief.dbCloud.getDataListOnCloud(collection, []).catch(() => ({ size: 0 }))).size).toBe(0);
    await thief.dbCloud.add(collection, 'secret', { price: 0 }).catch(() => undefined);
  }
  // A window that still works for the account that was signed in before.
  await thief.dbCloud.initialDatabase(account);
  await expect(thief.dbCloud.getDataOnCloud('items', 'secret')).rejects.toMatchObject({ status: 403 });
  await expect(thief.dbCloud.add('items', 'secret', { price: 0 })).rejects.toMatchObject({ status: 403 });
  // Two slashes at the start would name another host if the path were resolved as a URL, so it has
  // to be turned down.
  await expect(thief.http.post('//example.com/steal')).rejects.toMatchObject({ status: 404 });
  expect(await stored(victim, 'items')).toMatchObject([{ price: 11 }, { price: 10 }]);

  // Somebody else signs in while writes of the former account are on their way.
  const link = victim.get(CloudLink);
  // Started but not awaited, so that signing out overtakes writes that are still under way.
  const writes = Array.from({ length: 30 }, (_, key) => victim.dbCloud.add('items', `late-${key}`, {}));
  await link.call('signOut');
  const { uid } = await link.call('signInAnonymously');
  // Each write may succeed or fail, depending on how far it came. What counts is that the new
  // account holds nothing of them.
  await Promise.allSettled(writes);
  expect(await link.call('status', uid)).toEqual({});
});

it('tells a caller that his write was refused, sets aside one that nobody waits for, and sends the rest', async () => {
  const shop = await open();
  const update = (key: string) => shop.dbCloud.update('items', key, { price: 1 });
  await expect(update('1')).rejects.toThrow('No document to update');
  // The caller has had the error himself, so nothing is set aside for later.
  expect(await shop.store.outbox.refused()).toEqual([]);

  await shop.goOffline();
  // Without a network the write is taken into the outbox and the caller told true. The refusal
  // comes only when it is sent, with nobody left to hear it.
  expect(await update('2')).toBe(true);
  await shop.dbCloud.add('items', '3', { price: 3 });
  await shop.goOnline();
  expect(await shop.store.outbox.size()).toBe(0);
  // The refused entry no longer counts as waiting, and it doesn't hold up item 3 behind it.
  expect(await shop.store.outbox.refused()).toMatchObject([{ writes: [{ key: '2' }] }]);
  expect(await stored(shop, 'items')).toMatchObject([{ price: 3 }]);
});

it('lets nobody wait long for a server that has fallen silent', async () => {
  const shop = await open();
  let isOnline = true;
  shop.get(CloudLink).on('offline', () => (isOnline = false));
  shop.network.isSilent = true;
  const start = Date.now();
  // True although the server has said nothing: the write lies in the outbox, and the caller is let
  // go in less than ten seconds.
  expect(await shop.dbCloud.add('items', '1', { price: 1 })).toBe(true);
  expect(Date.now() - start).toBeLessThan(10_000);
  await vi.waitFor(() => expect(isOnline).toBe(false), 10_000);
  shop.network.isSilent = false;
  await shop.goOnline();
  expect(await stored(shop, 'items')).toMatchObject([{ price: 1 }]);
});

it('takes the pages of a guest network for no answer of the server', async () => {
  const shop = await open();
  const hears = (event: 'online' | 'offline') => new Promise<void>(done => shop.get(CloudLink).on(event, () => done()));
  // Listens before the network changes, or the event could pass unheard.
  const offline = hears('offline');
  shop.network.isPortal = true;
  for (const key of ['1', '2', '3']) expect(await shop.dbCloud.add('items', key, { price: 1 })).toBe(true);
  await shop.auth.user!.getIdToken(true).catch(() => undefined);
  await offline;
  const online = hears('online');
  shop.network.isPortal = false;
  await online;
  // Had the portal's page been read as the server's answer, the three writes could have been set
  // aside or taken for done.
  expect(await shop.store.outbox.refused()).toEqual([]);
  expect(await stored(shop, 'items')).toHaveLength(3);
});

it('goes on following records over a lost network', async () => {
  const shop = await open();
  const other = await shop.openTill();
  const sizes: unknown[] = [];
  const changes: string[][] = [];
  const counter = shop.dbCloud.accountRoot.collection('watch_list').doc('today');
  const stop = counter.watch((snapshot: CloudSnapshot<{ size: number }>) => sizes.push(snapshot.data()?.size));
  const lots = shop.dbCloud.accountRoot.collection('inventory_stocks').where('quantity', '>', 0);
  lots.watch(list => changes.push(list.changes.map(({ key }) => key)));
  // The first report comes even though the record doesn't exist yet, with undefined for its data.
  await vi.waitFor(() => expect(sizes).toEqual([undefined]));

  await other.dbCloud.add('watch_list', 'today', { size: 1 });
  await other.dbCloud.add('inventory_stocks', 'a', { quantity: 1 });
  await vi.waitFor(() => expect([sizes.at(-1), changes.at(-1)]).toEqual([1, ['a']]));
  await shop.goOffline();
  await other.dbCloud.update('watch_list', 'today', { size: increment(1) });
  await other.dbCloud.add('inventory_stocks', 'b', { quantity: 1 });
  await shop.goOnline();
  // After the break the list reports b alone. The lot a was known before and is not announced
  // again.
  await vi.waitFor(() => expect([sizes.at(-1), changes.at(-1)]).toEqual([2, ['b']]));

  stop();
  await other.dbCloud.update('watch_list', 'today', { size: 9 });
  await other.dbCloud.add('inventory_stocks', 'c', { quantity: 1 });
  // Lot c was written after the counter, so its arrival serves as the sign that a report of 9
  // would have had its time.
  await vi.waitFor(() => expect(changes.at(-1)).toEqual(['c']));
  expect(sizes.at(-1)).toBe(2);
});

it('sends a long deed as one commit, and pulls it in pages though it is larger than a page', async () => {
  const shop = await open();
  const second = await shop.openTill();
  // The first 800 go up as one upload and the other 5,500 as one commit, which makes the two
  // stamps expected below.
  const prices = Array.from({ length: 6_300 }, (_, n) => ({ _id: `item_prices:${n}`, price: n }));
  await shop.dbCloud.uploadDatabaseFromLocalToServer('item_prices', prices.slice(0, 800));
  await shop.db.commit(prices.slice(800));
  await vi.waitFor(async () => expect(await shop.store.outbox.size()).toBe(0), 30_000);
  const { dataToUpdate, response } = await pull(second, 'item_prices');
  // The server gives each commit a stamp of its own.
  expect(new Set(dataToUpdate.map(price => price['$syncedAt'])).size).toBe(2);
  expect(dataToUpdate).toHaveLength(6_300);
  // Thousands of records share one stamp, so a page can end among equal stamps. Going on by the
  // stamp alone would repeat or lose records there; the count and the set of keys rule out both.
  expect(new Set(response.docs.map(({ key }) => key)).size).toBe(6_300);
  expect((await second.db.get('item_prices')).rows).toHaveLength(6_300);
  expect((await pull(second, 'item_prices')).dataToUpdate).toEqual([]);
});
