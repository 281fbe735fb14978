import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it } from 'vitest';
import { openTestShop, type TestShop, type TestTill } from '../../app/testing';

let shop: TestShop;
afterEach(() => shop.close());

const NAME = 'pictureURL.jpg';
const picture = (text: string) => ({ [NAME]: { content_type: 'image/jpeg', data: btoa(text) } });

async function synchronise({ db, dbCloud }: TestTill) {
  const stamp = (await db.getAppDatabase('items'))?.$syncedAt ?? '';
  const { downloadURLs = [], syncedAt } = await dbCloud.sync('items', [['$syncedAt', '>', stamp]]);
  await dbCloud.downloadAssets('items', downloadURLs);
  await db.updateAppCollection('items', syncedAt!);
  return downloadURLs;
}

it('brings pictures to the other till, a new one in the place of the old, and takes removed ones away', async () => {
  shop = await openTestShop();
  const second = await shop.openTill();
  const id = 'items:ยา/1:2';
  const shown = async () => (await second.db.getAttachment(id, NAME)).text();
  const change = async (fields: object) => {
    const doc = await shop.db.one(id);
    await shop.db.update(id, doc._rev, { ...doc, ...fields });
  };

  await shop.db.update(id, undefined, { name: 'a', _attachments: picture('one') });
  await shop.dbCloud.getDatabaseSyncStatus();
  expect(await synchronise(second)).toMatchObject([{ _id: id, name: NAME }]);
  expect(await shown()).toBe('one');

  await change({ _attachments: picture('two') });
  await shop.dbCloud.getDatabaseSyncStatus();
  expect(await synchronise(second)).toHaveLength(1);
  expect(await shown()).toBe('two');
  expect(await synchronise(second)).toEqual([]);

  await shop.dbCloud.deleteAttachment(`items/${id.slice(6)}/${NAME}`);
  expect(await synchronise(second)).toEqual([]);
  await expect(shown()).rejects.toMatchObject({ status: 404 });
  await expect(second.dbCloud.downloadStorage('items', id.slice(6), NAME)).rejects.toMatchObject({
    code: 'storage/object-not-found',
  });
});

it('shows files on the pages’ own origin as pictures and nothing else', async () => {
  shop = await openTestShop();
  const pages = createServer((request, response) => void shop.host.serve!(request, response));
  await new Promise<void>(done => pages.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(pages.address() as AddressInfo).port}`;
  const stored = async (name: string, type: string) => {
    const data = btoa('<script>alert(1)</script>');
    await shop.db.update(`items:${name}`, undefined, { _attachments: { [name]: { content_type: type, data } } });
    const answer = await fetch(origin + (await shop.dbCloud.downloadStorage('items', name, name)));
    expect(await answer.text()).toContain('<script>');
    return answer.headers;
  };
  expect((await stored('a.jpg', 'image/jpeg')).get('content-type')).toBe('image/jpeg');
  const page = await stored('a.html', 'text/html');
  expect(page.get('content-type')).toBe('application/octet-stream');
  expect(page.get('content-security-policy')).toContain('sandbox');
  expect((await fetch(`${origin}/files/items/none/x.jpg`)).status).toBe(404);
  expect((await fetch(`${origin}/files/items`)).status).toBe(404);
  pages.close().closeAllConnections();
});
