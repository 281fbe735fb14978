/*
 * Runs tills from openTestShop against one cloud to see how pictures travel. A picture is written
 * into a document on one till, the test waits until that till's outbox is empty, and another till
 * then pulls records and files with synchronise. That order matters: a pull made before the outbox
 * is empty could miss the change. The last test goes through HTTP instead and looks at what the
 * host answers to a browser.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it, vi } from 'vitest';
import { openTestShop, type TestShop, type TestTill } from '../../app/testing';

let shop: TestShop;
afterEach(() => shop.close());

const NAME = 'pictureURL.jpg';
const picture = (text: string) => ({ [NAME]: { content_type: 'image/jpeg', data: btoa(text) } });

/** Everything has reached the cloud, pictures too. */
const sent = ({ store }: TestTill) => vi.waitFor(async () => expect(await store.outbox.size()).toBe(0), 10_000);

/**
 * Fields replace whole values: a given _attachments takes the place of the old map, and undefined
 * overrides it. The revision is read just before, as the update is made against it.
 */
async function change({ db }: TestTill, id: string, fields: object) {
  const doc = await db.one(id);
  return db.update(id, doc._rev, { ...doc, ...fields });
}

async function synchronise({ db, dbCloud }: TestTill) {
  // A till that has never pulled has no stamp; the empty string sorts before every other, so it
  // asks for everything.
  const stamp = (await db.getAppDatabase('items'))?.$syncedAt ?? '';
  const { downloadURLs = [], syncedAt } = await dbCloud.sync('items', [['$syncedAt', '>', stamp]]);
  // Files come before the stamp is stored: if a download rejects, updateAppCollection isn't
  // reached and the stamp isn't moved past files that are still lacking.
  await dbCloud.downloadAssets('items', downloadURLs);
  await db.updateAppCollection('items', syncedAt!);
  return downloadURLs;
}

it('brings pictures to the other till, a new one in the place of the old, and takes removed ones away', async () => {
  shop = await openTestShop();
  const second = await shop.openTill();
  // A key with a slash, a colon and letters beyond ASCII, to show that addresses survive them. The
  // prefix 'items:' has six characters, so slice(6) leaves 'ยา/1:2'.
  const id = 'items:ยา/1:2';
  const shown = async () => (await second.db.getAttachment(id, NAME)).text();

  await shop.db.update(id, undefined, { name: 'a', _attachments: picture('one') });
  await sent(shop);
  expect(await synchronise(second)).toMatchObject([{ _id: id, name: NAME }]);
  expect(await shown()).toBe('one');

  await change(shop, id, { _attachments: picture('two') });
  await sent(shop);
  expect(await synchronise(second)).toHaveLength(1);
  expect(await shown()).toBe('two');
  // Nothing has changed since the last stamp, so no file is fetched twice.
  expect(await synchronise(second)).toEqual([]);

  await shop.dbCloud.deleteAttachment(`items/${id.slice(6)}/${NAME}`);
  await sent(shop);
  // A removal lists no download, yet the local copy must be gone after the same round.
  expect(await synchronise(second)).toEqual([]);
  await expect(shown()).rejects.toMatchObject({ status: 404 });
  await expect(second.dbCloud.downloadStorage('items', id.slice(6), NAME)).rejects.toMatchObject({
    code: 'storage/object-not-found',
  });
});

it('brings all tills to the same pictures after changes without a network', async () => {
  shop = await openTestShop();
  const tills = [shop, await shop.openTill()] as const;
  const shown = async ({ db }: TestTill, id: string) =>
    db
      .getAttachment(id, NAME)
      .then(file => file.text())
      .catch(() => '');
  for (const id of ['items:removed', 'items:changed'])
    await shop.db.update(id, undefined, { _attachments: picture(id) });
  await sent(shop);
  await synchronise(tills[1]);
  await Promise.all(tills.map(till => till.goOffline()));

  await change(shop, 'items:removed', { _attachments: undefined });
  await shop.dbCloud.deleteAttachment(`items/removed/${NAME}`);
  // Both tills change the same picture while offline: the first writes 'till 0', the second 'till
  // 1'.
  for (const [number, till] of tills.entries())
    await change(till, 'items:changed', { _attachments: picture(`till ${number}`) });
  // One after the other, each with its outbox emptied before the next goes online, so that 'till
  // 1' reaches the cloud last and is the picture expected on both.
  for (const till of tills) {
    await till.goOnline();
    await sent(till);
  }
  for (const till of tills) {
    await synchronise(till);
    expect([await shown(till, 'items:removed'), await shown(till, 'items:changed')]).toEqual(['', 'till 1']);
  }
});

it('shows files on the pages’ own origin as pictures and nothing else', async () => {
  shop = await openTestShop();
  const pages = createServer((request, response) => void shop.host.serve!(request, response));
  // Port 0 lets the system choose a free one, which address() knows only once the server listens.
  await new Promise<void>(done => pages.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(pages.address() as AddressInfo).port}`;
  const stored = async (name: string, type: string) => {
    const data = btoa('<script>alert(1)</script>');
    await shop.db.update(`items:${name}`, undefined, { _attachments: { [name]: { content_type: type, data } } });
    await sent(shop);
    const answer = await fetch(origin + (await shop.dbCloud.downloadStorage('items', name, name)));
    // The bytes arrive unchanged whatever the type; the headers alone keep a browser from running
    // them.
    expect(await answer.text()).toContain('<script>');
    return answer.headers;
  };
  expect((await stored('a.jpg', 'image/jpeg')).get('content-type')).toBe('image/jpeg');
  const page = await stored('a.html', 'text/html');
  // 'text/html' doesn't match the image pattern in serveFile, so it goes out as plain binary.
  expect(page.get('content-type')).toBe('application/octet-stream');
  expect(page.get('content-security-policy')).toContain('sandbox');
  expect((await fetch(`${origin}/files/items/none/x.jpg`)).status).toBe(404);
  expect((await fetch(`${origin}/files/items`)).status).toBe(404);
  // fetch may keep its connections open, and close alone would wait for those in use.
  pages.close().closeAllConnections();
});
