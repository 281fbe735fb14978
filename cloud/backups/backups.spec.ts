/*
 * Uploads and fetches backups over HTTP and checks which are accepted, in which order they are
 * offered and which are kept. The helpers work as a pair: upload sends content with its checksum,
 * and offered asks again and again until nothing is left. Short texts stand in for archives, so
 * each expected list can be read as a history of uploads. The last test feeds the form reader
 * directly, without a server.
 */
import { createHash } from 'node:crypto';
import { readdirSync, truncateSync } from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { ROUTES } from '../../contracts/cloud-api';
import { Till, newFolder, startServer } from '../testing/till';
import { formFile } from './form-file';

const DAY = 24 * 60 * 60_000;

function call(till: Till, query: Record<string, string | number>, body?: FormData) {
  const search = new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]));
  const headers = { authorization: `Bearer ${till.session.idToken}` };
  return fetch(`${till.server.address}${ROUTES.backup}?${search}`, { method: body ? 'POST' : 'GET', headers, body });
}

async function upload(till: Till, content: string, query: Record<string, string | number> = {}, name = 'backup') {
  // The checksum is that of the content unless the query brings its own, which overrides it. Tests
  // use this, and the field name, to send a form that must be refused.
  const form = new FormData();
  form.set(name, new Blob([content]), 'backup.zip');
  const sha256 = createHash('sha256').update(content).digest('hex');
  return (await call(till, { sha256, receipts: 1, ...query }, form)).status;
}

/** All backups, in the order in which the server offers them. */
async function offered(till: Till, query: Record<string, string> = {}): Promise<string[]> {
  const found: string[] = [];
  // The count found so far is the number to skip, so each round asks for the next backup. A 404
  // marks the end.
  for (;;) {
    const answer = await call(till, { ...query, skip: found.length });
    if (answer.status === 404) return found;
    expect(answer.status).toBe(200);
    found.push(await answer.text());
  }
}

it('keeps a backup for the token’s account alone, and nothing that has not arrived as it was sent', async () => {
  const dataFolder = newFolder();
  const server = await startServer({ dataFolder });
  const [shop, other, demo] = [await Till.register(server), await Till.register(server), await Till.open(server)];
  expect(await upload(shop, 'good')).toBe(200);
  // Refused in turn are a wrong checksum, an empty file, a wrong field name, a till name that is a
  // path, a demo account and a call without a token.
  expect([
    await upload(shop, 'changed', { sha256: 'a'.repeat(64) }),
    await upload(shop, ''),
    await upload(shop, 'misnamed', {}, 'file'),
    await upload(shop, 'climbing', { till: `../${other.session.account.uid}/1` }),
    await upload(demo, 'demo'),
    (await fetch(server.address + ROUTES.backup)).status,
  ]).toEqual([400, 400, 400, 400, 413, 403]);
  expect([await offered(shop), await offered(other), await offered(demo)]).toEqual([['good'], [], []]);
  // The two entries are the shop's folder and its one good file, so the refused uploads have left
  // nothing behind.
  expect(readdirSync(path.join(dataFolder, 'backups'), { recursive: true })).toHaveLength(2);
});

it('offers a till its own backups, then its computer’s, then the newest; those without receipts last', async () => {
  const shop = await Till.register(await startServer());
  await upload(shop, 'front', { till: 'a', computer: 'front' });
  await upload(shop, 'back', { till: 'b', computer: 'back' });
  await upload(shop, 'office', { till: 'c', computer: 'office', receipts: 0 });
  expect(await offered(shop, { till: 'a', computer: 'back' })).toEqual(['front', 'back', 'office']);
  expect(await offered(shop, { till: 'new', computer: 'front' })).toEqual(['front', 'back', 'office']);
  // Even the till's own backup goes last when it holds no receipts. Neither of the others matches
  // the till or computer, so the newer one, back, leads.
  expect(await offered(shop, { till: 'c', computer: 'office' })).toEqual(['back', 'front', 'office']);
});

it('keeps five generations of each till and its fullest one, also when the clock is set back', async () => {
  let time = Date.UTC(2026, 4, 1);
  const server = await startServer({ now: () => new Date(time) });
  const shop = await Till.register(server);
  for (const day of [1, 2]) await upload(shop, `b${day}`, { till: 'b' });
  await upload(shop, 'full', { till: 'a', receipts: 900 });
  // The clock goes back a second before each upload, yet a6 must come first, so the order cannot
  // rest on the clock alone. The a6 sent twice counts once, which leaves a2 to a6 as the five
  // generations. The full one is kept besides them for its 900 receipts, and a1 is dropped.
  for (const day of [1, 2, 3, 4, 5, 6, 6]) {
    time -= 1000;
    await upload(shop, `a${day}`, { till: 'a' });
  }
  expect(await offered(shop)).toEqual(['a6', 'a5', 'a4', 'a3', 'a2', 'full', 'b2', 'b1']);

  // After 91 days and one more upload, each till keeps only its latest backup and its fullest one:
  // a6 and full for a, b2 for b.
  time += 91 * DAY;
  const { refreshToken } = shop.session;
  const later = new Till(server, (await shop.send<Till['session']>('POST', ROUTES.refresh, { refreshToken })).body);
  await upload(later, 'c1', { till: 'c' });
  expect(await offered(later)).toEqual(['c1', 'a6', 'full', 'b2']);
});

it('refuses a further till’s backup when the account’s room is taken, and removes none for it', async () => {
  const dataFolder = newFolder();
  const shop = await Till.register(await startServer({ dataFolder }));
  await upload(shop, 'a1', { till: 'a' });
  const folder = path.join(dataFolder, 'backups', shop.session.account.uid);
  // A hole, which takes no room on the disk.
  truncateSync(path.join(folder, readdirSync(folder)[0]!), 64 * 1024 ** 3);
  // The first file now measures 64 GiB. Till b, which has no backup yet, is refused, while till a
  // may still add its next one. Both of a's files are there afterwards.
  expect([await upload(shop, 'b1', { till: 'b' }), await upload(shop, 'a2', { till: 'a' })]).toEqual([413, 200]);
  expect(readdirSync(folder)).toHaveLength(2);
});

it.each([1, 7, 1000])('reads a form that arrives %i bytes at a time', async size => {
  // The content holds a blank line and a line one letter short of the boundary. The reader must
  // pass both on as content, also when a chunk ends in the middle of them.
  const content = 'PK\r\n\r\n--edg\r\n';
  const form = Buffer.from(`--edge\r\nContent-Disposition: form-data; name="backup"\r\n\r\n${content}\r\n--edge--\r\n`);
  const read = (bytes: Buffer) => {
    const chunks = Array.from({ length: Math.ceil(bytes.length / size) }, (_, n) =>
      bytes.subarray(n * size, (n + 1) * size),
    );
    return buffer(formFile(Readable.from(chunks), 'multipart/form-data; boundary=edge', 'backup'));
  };
  expect(String(await read(form))).toBe(content);
  // Without its last six bytes the form ends in "--ed", so the closing boundary never comes and
  // the upload counts as broken off.
  await expect(read(form.subarray(0, -6))).rejects.toMatchObject({ status: 400 });
});
