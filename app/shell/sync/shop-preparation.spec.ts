/*
 * Runs whole starts of `ShopPreparation` on one or more tills of the same test shop and checks
 * what each local database holds afterwards. A case opens a shop, lets `start` set the stage and
 * run `prepare`, then reads ids and records back or compares the code that `failure` takes from a
 * rejection. Broken pulls come from `goOffline` or from a spy on a till's `dbCloud.sync`. The
 * opened shops gather in one shared list, which is emptied after each test.
 */
import { TranslateService } from '@ngx-translate/core';
import { readFile } from 'node:fs/promises';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { verifyPin } from '../../access';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { CustomerServices, ShopServices } from '../../services/people';
import { openTestShop, type ShopOptions, type TestShop, type TestTill } from '../../testing';
import { SeedCategories } from '../starter';
import { ShopPreparation } from './shop-preparation';

// The titles are not looked at here.
const providers = [
  { provide: TranslateService, useValue: { instant: (key: string) => key } },
  { provide: ToastService, useValue: {} },
];
const shops: TestShop[] = [];

/**
 * `providers` comes after the spread, so it wins over any that the options carry.
 */
const openShop = async (options: ShopOptions = {}) => {
  const shop = await openTestShop({ ...options, providers });
  shops.push(shop);
  return shop;
};

/**
 * The stage has to be set first: `prepareShop` reads it at once, and when it is not online it
 * pulls nothing.
 */
function start(till: TestTill): Promise<void> {
  till.get(AppServices).appStage.changeStage('online');
  return till.get(ShopPreparation).prepare();
}

const idsOf = async (till: TestTill, collection: string) => (await till.db.get(collection)).rows.map(({ id }) => id);
/**
 * Turns a rejection into its code and a success into `undefined`, so a start that unexpectedly
 * succeeds fails the comparison too.
 */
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
  // `splice(0)` hands over the shops and empties the list in one step, so the next test closes
  // only its own. The logger is still silenced while they close.
  for (const shop of shops.splice(0)) await shop.close();
  vi.restoreAllMocks();
});

it('gives a new shop its owner, main branch and categories, and a second computer the same', async () => {
  const shop = await openShop();
  await start(shop);
  expect(await idsOf(shop, 'contacts')).toEqual(['contacts:owner', 'contacts:profile']);
  expect(await idsOf(shop, 'categories')).toHaveLength(SeedCategories.length);

  const { _rev } = await shop.db.one('contacts:owner');
  // The changed name tells a pulled owner from a freshly seeded one.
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
  // A plain error with no `status`, while the stage is online, does not count as out of reach. It
  // therefore ends as 2003, before `seedNewShop` could take the empty contacts for a new shop.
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
    // `prepareShop` reads the branches at its start and `seedNewShop` reads them again after the
    // pull. The first till makes its shop at that second read, too late for the pull that has just
    // ended.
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
  // `start` sets the stage to online again, so the sync is attempted and fails; the finished first
  // pull and the known branch let the start succeed all the same.
  await start(shop);
  const fresh = await shop.openTill({ providers });
  fresh.get(AppServices).appStage.changeStage('offline');
  expect(await failure(fresh.get(ShopPreparation).prepare())).toBe('[101.2004]');
});

/** The line goes as soon as the till has the contacts. */
function cutAfterContacts(till: TestTill): void {
  const sync = till.dbCloud.sync.bind(till.dbCloud);
  vi.spyOn(till.dbCloud, 'sync').mockImplementation(async (collection, ...rest) => {
    const result = await sync(collection, ...rest);
    if (collection === 'contacts') await till.goOffline();
    return result;
  });
}

it('does not sell before its first pull has come to the end', async () => {
  const shop = await openShop();
  await start(shop);
  const second = await shop.openTill({ providers });
  const startOffline = () => {
    second.get(AppServices).appStage.changeStage('offline');
    return failure(second.get(ShopPreparation).prepare());
  };
  cutAfterContacts(second);
  await shop.dbCloud.getDatabaseSyncStatus();
  // The contacts have arrived, so there is a branch, but `FIRST_PULL` is stamped only after the
  // last collection. Both are needed to sell.
  expect(await failure(start(second))).toBe('[101.2004]');
  expect(await idsOf(second, 'contacts')).toContain('contacts:profile');
  expect([await failure(start(second)), await startOffline()]).toEqual(['[101.2004]', '[101.2004]']);

  vi.mocked(second.dbCloud.sync).mockRestore();
  await second.goOnline();
  await start(second);
  expect(await startOffline()).toBeUndefined();
});

it('has the allergies of every customer that a broken later pull has brought', async () => {
  const shop = await openShop();
  await start(shop);
  const second = await shop.openTill({ providers });
  await start(second);
  const { _id } = (await shop.get(CustomerServices).createCustomer({ name: 'Mali' }, { name: 'Penicillin' }))!;
  // A collection whose stamps match is skipped without a call to `sync`. The new supplier makes
  // the contacts due for a pull, and so brings on the cut.
  await shop.dbCloud.add('contacts', 'supplier', { _id: 'contacts:supplier' });
  cutAfterContacts(second);
  await start(second);
  expect(await idsOf(second, 'customers')).toEqual([_id]);
  // `drug_allergies` stands ninth in `COLLECTIONS`, behind the cut at the contacts; only the extra
  // pull ahead of `customers` can have brought this record.
  expect(await second.get(CustomerServices).getDrugAllergies(_id)).toMatchObject([{ name: 'Penicillin' }]);
});

it('fills the demo account, whose PIN is stored as a hash', async () => {
  const shop = await openShop({ guest: true });
  const network = globalThis.fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) =>
    String(address).startsWith('assets/') ? new Response(await readFile(String(address))) : network(address, options),
  );
  await start(shop);
  // `prepareDemo` does not ask whether the data is there already, so the second start runs the
  // starter's steps over their own records.
  await start(shop);
  expect((await idsOf(shop, 'items')).length).toBeGreaterThan(30);
  const { pin } = await shop.db.one<{ pin: string }>('contacts:owner');
  expect(pin).not.toMatch(/^\d{4}$/);
  expect(await verifyPin('1234', pin)).toBe(true);
});
