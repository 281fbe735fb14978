import { TranslateService } from '@ngx-translate/core';
import { readFile } from 'node:fs/promises';
import { of } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { verifyPin } from '../../access';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { ShopServices } from '../../services/people';
import { openTestShop, type ShopOptions, type TestShop, type TestTill } from '../../testing';
import { SeedCategories } from '../starter';
import { ShopPreparation } from './shop-preparation';

// The titles are not looked at here.
const providers = [{ provide: TranslateService, useValue: { get: (key: string) => of(key) } }];
const shops: TestShop[] = [];

const openShop = async (options: ShopOptions = {}) => {
  const shop = await openTestShop({ ...options, providers });
  shops.push(shop);
  return shop;
};

function start(till: TestTill): Promise<void> {
  till.get(AppServices).appStage.changeStage('online');
  return till.get(ShopPreparation).prepare();
}

const idsOf = async (till: TestTill, collection: string) => (await till.db.get(collection)).rows.map(({ id }) => id);
const failure = (work: Promise<unknown>) =>
  work.then(
    () => undefined,
    (error: { code: string }) => error.code,
  );

beforeEach(() => {
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
});
afterEach(async () => {
  for (const shop of shops.splice(0)) await shop.close();
  vi.restoreAllMocks();
});

it('gives a new shop its owner, main branch and categories, and a second computer the same', async () => {
  const shop = await openShop();
  await start(shop);
  expect(await idsOf(shop, 'contacts')).toEqual(['contacts:owner', 'contacts:profile']);
  expect(await idsOf(shop, 'categories')).toHaveLength(SeedCategories.length);

  const { _rev } = await shop.db.one('contacts:owner');
  await shop.db.update('contacts:owner', _rev, { ...(await shop.db.one('contacts:owner')), name: 'Malee' });
  const second = await shop.openTill({ providers });
  await start(second);
  expect(await second.db.one('contacts:owner')).toMatchObject({ name: 'Malee', role: 'leader' });
  expect(await idsOf(second, 'categories')).toEqual(await idsOf(shop, 'categories'));
});

it('puts nothing over a shop that it could not read', async () => {
  const shop = await openShop();
  await start(shop);
  const second = await shop.openTill({ providers });
  const sync = second.dbCloud.sync.bind(second.dbCloud);
  vi.spyOn(second.dbCloud, 'sync').mockImplementation((collection, ...rest) =>
    collection === 'contacts' ? Promise.reject(new Error('refused')) : sync(collection, ...rest),
  );
  expect(await failure(start(second))).toBe('[101.2003]');
  expect(await idsOf(second, 'contacts')).toEqual([]);
  // The next start tries the same collection again.
  vi.mocked(second.dbCloud.sync).mockRestore();
  await start(second);
  expect(await idsOf(second, 'contacts')).toEqual(['contacts:owner', 'contacts:profile']);
});

it('leaves a shop alone that another computer has begun in the same moment', async () => {
  const shop = await openShop();
  const second = await shop.openTill({ providers });
  // Both have read an empty shop before either writes.
  const read = second.get(ShopServices);
  const branches = read.getBranches.bind(read);
  let reads = 0;
  vi.spyOn(read, 'getBranches').mockImplementation(async () => {
    if (++reads === 2) {
      await start(shop);
      const owner = await shop.db.one('contacts:owner');
      await shop.db.update('contacts:owner', owner._rev, { ...owner, name: 'Malee' });
    }
    return branches();
  });
  await start(second);
  const third = await shop.openTill({ providers });
  await start(third);
  expect(await third.db.one('contacts:owner')).toMatchObject({ name: 'Malee' });
});

it('sells on with what it has when the line goes', async () => {
  const shop = await openShop();
  await start(shop);
  await shop.goOffline();
  await start(shop);
  const fresh = await shop.openTill({ providers });
  fresh.get(AppServices).appStage.changeStage('offline');
  expect(await failure(fresh.get(ShopPreparation).prepare())).toBe('[101.2004]');
});

it('fills the demo account, whose PIN is stored as a hash', async () => {
  const shop = await openShop({ guest: true });
  const network = globalThis.fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) =>
    String(address).startsWith('assets/') ? new Response(await readFile(String(address))) : network(address, options),
  );
  await start(shop);
  await start(shop);
  expect((await idsOf(shop, 'items')).length).toBeGreaterThan(30);
  const { pin } = await shop.db.one<{ pin: string }>('contacts:owner');
  expect(pin).not.toMatch(/^\d{4}$/);
  expect(await verifyPin('1234', pin)).toBe(true);
});
