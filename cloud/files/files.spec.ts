/*
 * Takes one file through its whole life over HTTP, from missing to stored, replaced, read and
 * deleted, and looks into the data folder to see that the content on disk keeps step.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { fileAddress } from '../../contracts/cloud-api';
import { Till, newFolder, startServer } from '../testing/till';

it('keeps files under any key, replaces and removes them', async () => {
  const dataFolder = newFolder();
  const till = await Till.register(await startServer({ dataFolder }));
  // Slashes, dots, colons and Thai letters in the key must all survive the address.
  const address = till.server.address + fileAddress('items', 'items:ยา/../2026-01-01T00:00:00.000Z', 'pictureURL.jpg');
  const authorization = `Bearer ${till.session.idToken}`;
  const call = (method: string, body?: Uint8Array<ArrayBuffer>) =>
    fetch(address, { method, body, headers: { authorization, ...(body && { 'content-type': 'image/jpeg' }) } });

  expect(await (await call('GET')).json()).toMatchObject({ code: 'storage/object-not-found' });
  // The first content is far longer than the second, so leftovers of it would show in the size or
  // the bytes.
  await call('PUT', new Uint8Array(300_000).fill(1));
  const picture = new Uint8Array([0xff, 0xd8, 0, 10]);
  expect(await (await call('PUT', picture)).json()).toMatchObject({ ok: true, size: 4 });

  const found = await call('GET');
  expect(found.headers.get('content-type')).toBe('image/jpeg');
  expect(new Uint8Array(await found.arrayBuffer())).toEqual(picture);
  const stored = () => readdirSync(path.join(dataFolder, 'files', till.session.account.uid));
  // One file after two uploads: the replaced content is gone from the disk.
  expect(stored()).toHaveLength(1);
  await call('DELETE');
  expect([(await call('GET')).status, stored()]).toEqual([404, []]);
});
