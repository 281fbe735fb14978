/*
 * Checks what becomes of a sign-in over restarts, sign-outs and lost keys, against a running test
 * server. Each test opens a shop, and `restart` sets up a second database and cloud service over
 * the same folder, so the new start knows only what was kept on disk. `shop` and `ends` are
 * shared: a test assigns `shop` before it calls `restart`, and the hook after each test closes
 * both.
 */
import { createServer } from 'node:http';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { callerOf, openTestShop, type TestShop } from '../../app/testing';
import { ROUTES } from '../../contracts/cloud-api';
import { TOKEN_MARKER, type CloudSession } from '../../contracts/gateway';
import { createDatabaseService } from '../database';
import { createCloudService } from '.';

let shop: TestShop;
const ends: (() => Promise<unknown>)[] = [];
// What was started last is closed first, and the shop last of all, since the restarted services
// work in its folder. `splice(0)` empties the list, so nothing is closed again after the next
// test.
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end();
  await shop.close();
});

/** The next start of the first till, with what lies in its folder. */
function restart(server = shop.network.address) {
  const database = createDatabaseService({ appPath: shop.appPath, dbName: 'savanto' });
  const host = createCloudService({
    appPath: shop.appPath,
    database,
    server,
    keyFolder: path.join(shop.appPath, 'key'),
  });
  ends.push(
    () => host.close(),
    () => database.close(),
  );
  return callerOf(host);
}

/**
 * The till hands out only a marker in place of its token, so the header is read from the request
 * that Node keeps on its answer. The cast is needed because Node's types don't declare `req`.
 */
const authorizationOf = async (target: TestShop) => {
  const answer = await target.host.request(target.account, ROUTES.status);
  return (answer.stream as unknown as { req: { getHeader(name: string): string } }).req.getHeader('authorization');
};

it('stays signed in over a restart without a network, shows its token to no other server, and leaves none behind', async () => {
  shop = await openTestShop();
  const kept = path.join(shop.appPath, 'sign-in');
  // Read now, because the file is gone by the end; its length then shows that there was something
  // to remove.
  const old = readFileSync(kept);
  await shop.goOffline();
  const session = await restart().call<CloudSession>('session');
  expect(session).toMatchObject({ user: { uid: shop.account, email: shop.credentials.email }, online: false });
  await shop.goOnline();

  const requests: string[] = [];
  const stranger = createServer((request, response) => {
    requests.push(request.url!);
    response.end('{"ok":true}');
  });
  await new Promise<void>(done => stranger.listen(0, '127.0.0.1', done));
  // Clients keep their connections alive, and `close` calls back only when the last one has ended.
  ends.push(() => new Promise(done => stranger.close(done).closeAllConnections()));
  const elsewhere = restart(`http://127.0.0.1:${(stranger.address() as AddressInfo).port}`);
  expect(await elsewhere.call('session')).toEqual({ user: null, online: true });
  expect(requests).toEqual([ROUTES.health]);
  expect(existsSync(kept)).toBe(false);
  expect(old.length).toBeGreaterThan(100);
});

it('has no token in force after signing out, here or on the server', async () => {
  shop = await openTestShop();
  const { account, host, auth } = shop;
  const authorization = await authorizationOf(shop);
  const status = () => fetch(shop.server.address + ROUTES.status, { headers: { authorization } });
  // Shows that the header is good before the sign-out, so that the later 403 can only come from
  // it.
  expect((await status()).status).toBe(200);
  const user = auth.user!;
  expect(await user.getIdToken(true)).toBe(TOKEN_MARKER);

  expect(await auth.logout()).toEqual({});
  expect(host.account).toBeUndefined();
  expect(existsSync(path.join(shop.appPath, 'sign-in'))).toBe(false);
  await expect(user.getIdToken()).rejects.toMatchObject({ status: 403 });
  await expect(host.request(account, ROUTES.status)).rejects.toMatchObject({ status: 403 });
  await expect(shop.http.post('user/init')).rejects.toMatchObject({ status: 403 });
  // The sign-out doesn't wait for the server to hear of it, so the refusal may come a little
  // later.
  await vi.waitFor(async () => expect((await status()).status).toBe(403));
});

it('goes on selling when the server ends the session, and asks for the password at the next start', async () => {
  shop = await openTestShop();
  const authorization = await authorizationOf(shop);
  // Sent past the till, which learns of the end only when its next request is refused.
  await fetch(shop.server.address + ROUTES.signOut, { method: 'POST', headers: { authorization } });

  await expect(shop.http.post('receipts', { date: '2026-01-01' })).rejects.toMatchObject({ status: 403 });
  await expect(shop.auth.user!.getIdToken(true)).rejects.toMatchObject({ status: 403 });
  expect(await shop.dbCloud.add('items', '1', { price: 1 })).toBe(true);
  expect(await shop.store.outbox.size()).toBe(1);
  expect(shop.host.account).toBe(shop.account);
  // The kept sign-in was marked as ended, so the new session forgets it instead of opening it.
  expect(await restart().call('session')).toEqual({ user: null, online: true });
});

it('signs in anew when the kept sign-in has lost its key, but not for good when the key can’t be read just now', async () => {
  shop = await openTestShop({ guest: true });
  const key = path.join(shop.appPath, 'key');
  const file = path.join(key, 'sign-in-key');
  renameSync(file, `${file}.held`);
  // A folder in the key's place makes reading fail, while a missing file would mean that the key
  // is lost.
  mkdirSync(file);
  expect(await restart().call('session')).toMatchObject({ user: null });
  rmSync(file, { recursive: true });
  renameSync(`${file}.held`, file);
  expect(await restart().call('session')).toMatchObject({ user: { uid: shop.account } });
  rmSync(key, { recursive: true });
  expect(await restart().call('session')).toMatchObject({ user: null });
});
