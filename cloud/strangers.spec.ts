/*
 * Checks the bounds the server sets on work per request, on room, on new accounts from one address
 * and on the life of unused ones. Requests reach a started server over HTTP, while the test of
 * turns works on `SqliteStore` directly. Where time matters, the test hands the server a clock of
 * its own and moves it by hand, so no test has to wait for real days to pass.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { expect, it, vi } from 'vitest';
import { increment, type CloudWrite } from '../contracts/cloud';
import { ROUTES, fileAddress } from '../contracts/cloud-api';
import { SqliteStore } from './store/sqlite-store';
import { Till, newFolder, send, startServer } from './testing/till';

const megabytes = (count: number) => 'x'.repeat(count * 1024 * 1024);
const DAY = 24 * 3_600_000;

it('refuses a short request that makes long work, but not a long deed', async () => {
  const till = await Till.open(await startServer());
  await till.put({ _id: 'x:large', text: megabytes(2) }, { _id: 'x:small' });
  // All 500 merges hit one record within one commit. Reads beyond the fifth add the record's size
  // to a budget of 16 Mi characters, so at 2 Mi each about eight more use it up, while the small
  // record stays far below.
  const count = (key: string) =>
    till.commit(...Array<CloudWrite>(500).fill({ collection: 'x', key, kind: 'merge', fields: { n: increment(1) } }));
  expect([(await count('large')).status, (await count('small')).status]).toEqual([413, 200]);
  // The refused commit must leave nothing behind, not even the merges that came before the limit.
  expect([(await till.get('x:large'))['n'], (await till.get('x:small'))['n']]).toEqual([undefined, 500]);

  const ids = Array.from({ length: 200_000 }, (_, n) => `receipts:${n}`);
  expect((await till.send('POST', `${ROUTES.api}reports/generate/receipt`, { ids })).status).toBe(400);
});

it('lets other accounts go on during a long transaction', async () => {
  const store = new SqliteStore(newFolder());
  let isServed = false;
  const long = store.transaction('busy', async records => {
    // This callback needs a turn of the event loop, which awaiting settled promises doesn't give.
    // If the long transaction never yielded, its loop would run to the end and return false.
    setImmediate(() => void store.transaction('other', other => other.put('x', '1', {})).then(() => (isServed = true)));
    for (let key = 0; key < 200_000 && !isServed; key++) await records.put('x', `${key}`, {});
    return isServed;
  });
  expect(await long).toBe(true);
  await store.close();
});

it('gives a demo account little room and none for files', async () => {
  const server = await startServer();
  const [demo, shop] = [await Till.open(server), await Till.register(server)];
  // The 11 MiB records show where a demo account's room ends: one fits, two don't. The small third
  // one must still get in after that refusal.
  const store = async (till: Till) => [
    (await till.put({ _id: 'x:1', text: megabytes(11) })).status,
    (await till.put({ _id: 'x:2', text: megabytes(11) })).status,
    (await till.put({ _id: 'x:3' })).status,
    (await till.send('PUT', fileAddress('x', '3', 'picture.jpg'), 'picture')).status,
  ];
  expect(await store(demo)).toEqual([200, 413, 200, 413]);
  expect(await store(shop)).toEqual([200, 200, 200, 200]);
});

it('slows down the making of accounts from one address', async () => {
  let now = Date.parse('2026-03-05T10:00:00.000Z');
  const server = await startServer({ now: () => new Date(now) });
  const body = JSON.stringify({ email: 'owner@shop.example', password: 'secret-1' });
  const create = async (from: string, route: string = ROUTES.anonymous) => {
    const headers = { 'x-forwarded-for': from, 'content-type': 'application/json' };
    return (await fetch(server.address + route, { method: 'POST', headers, body })).status;
  };
  const flood = await Promise.all(Array.from({ length: 20 }, () => create('203.0.113.1')));
  expect(flood.filter(status => status === 200)).toHaveLength(5);
  // Sign-up draws on the same allowance as demo accounts from that address, while another address
  // has its own. One second later on the test's clock, a further account is let through.
  expect([await create('203.0.113.1', ROUTES.signUp), await create('203.0.113.2')]).toEqual([429, 200]);
  now += 1000;
  expect(await create('203.0.113.1', ROUTES.signUp)).toBe(200);
});

it('removes a demo account that nobody has used for a month, and no other', async () => {
  let now = Date.parse('2026-03-05T10:00:00.000Z');
  const options = { dataFolder: newFolder(), now: () => new Date(now) };
  let server = await startServer(options);
  const tills = [await Till.open(server), await Till.open(server), await Till.register(server)];
  for (const till of tills) await till.put({ _id: 'x:1' });
  const refresh = async ({ session: { refreshToken } }: Till) =>
    (await send(server, 'POST', ROUTES.refresh, { refreshToken })).status;
  const isStored = ({ session }: Till) =>
    existsSync(path.join(options.dataFolder, 'accounts', `${session.account.uid}.sqlite`));

  // At the restart the first demo account has been idle for 40 days, but the second for only 20,
  // as its refresh counts as use. The registered one has been idle for 40 too and must stay.
  now += 20 * DAY;
  await refresh(tills[1]!);
  now += 20 * DAY;
  await server.close();
  server = await startServer(options);
  await vi.waitFor(() => expect(isStored(tills[0]!)).toBe(false), 20_000);
  expect(await Promise.all(tills.map(refresh))).toEqual([403, 200, 200]);
  expect(tills.map(isStored)).toEqual([false, true, true]);
});
