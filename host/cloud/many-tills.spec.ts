/*
 * Lets three tills change the same records at random while their lines fail, then checks that they
 * all end with equal records and that no subtraction from the stock is lost or counted twice. A
 * seeded generator chooses till, value and action at each step. Afterwards every outbox is emptied
 * before the final pulls, since a till that pulled earlier would miss what another still had to
 * send.
 */
import { expect, it, vi } from 'vitest';
import type { FieldMap } from '../../contracts/cloud';
import { openTestShop, type TestTill } from '../../app/testing';

type Change = (doc: FieldMap, value: number) => FieldMap;

const LOT = 'inventory_stocks:1';
const ITEMS = ['items:1', 'items:2'];
const FIRST = { unit: { name: 'box', size: 1 }, barcodes: [1], category: { _id: 'a', name: 'A', icon: 1 } };
/**
 * Sets and removes a field, sets and removes a nested one, and replaces a list and a reference.
 * Odd and even values take different ways: 7 writes unit.name, 8 writes unit.dose.
 */
const CHANGES: Change[] = [
  (doc, price) => ({ ...doc, price }),
  ({ price: _, ...doc }) => doc,
  (doc, value) => ({ ...doc, unit: { ...(doc['unit'] as object), [value % 2 ? 'name' : 'dose']: value } }),
  ({ unit, ...doc }) => ({ ...doc, unit: { name: (unit as FieldMap)['name'] } }),
  (doc, value) => ({ ...doc, barcodes: [value, { value }] }),
  (doc, value) => ({ ...doc, category: { _id: value, name: value, ...(value % 2 ? { icon: value } : {}) } }),
];

/** The same numbers at every run. */
function numbers(seed: number): (below: number) => number {
  let state = seed;
  return below => {
    // The product stays below 2^53, so it is exact. Seed 1 gives 48271, then 182605794: below 3
    // that is till 1, below 100 the value 94.
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

async function pull({ db, dbCloud }: TestTill): Promise<void> {
  for (const collection of ['items', 'inventory_stocks']) {
    const stamp = (await db.getAppDatabase(collection))?.$syncedAt ?? '';
    const { syncedAt } = await dbCloud.sync(collection, [['$syncedAt', '>', stamp]]);
    // Without a new stamp the old one stays, and the next pull asks from there again.
    if (syncedAt) await db.updateAppCollection(collection, syncedAt);
  }
}

async function edit({ db }: TestTill, id: string, change: (doc: FieldMap) => FieldMap): Promise<void> {
  const doc = await db.one<FieldMap & { _rev: string }>(id);
  // After a conflict the change is applied to the document as it is now, so a subtraction never
  // starts from an outdated quantity.
  await db.update(id, doc._rev, change(doc)).catch((error: { status?: number }) => {
    // A pull came in between.
    if (error.status !== 409) throw error;
    return edit({ db } as TestTill, id, change);
  });
}

it.each([1, 2])('leaves three tills with the same records after changes over bad lines (%i)', async seed => {
  const next = numbers(seed);
  const shop = await openTestShop();
  const tills = [shop, await shop.openTill(), await shop.openTill()];
  let quantity = 1000;
  await shop.db.add('inventory_stocks', { _id: LOT, quantity });
  for (const _id of ITEMS) await shop.db.add('items', { _id, ...FIRST });
  const isSent = ({ store }: TestTill) => vi.waitFor(async () => expect(await store.outbox.size()).toBe(0), 20_000);
  await isSent(shop);
  for (const till of tills) await pull(till);

  for (let step = 0; step < 120; step++) {
    const till = tills[next(3)]!;
    const value = next(100);
    const action = next(10);
    if (action === 0) till.network.cut();
    else if (action === 1) till.network.restore();
    else if (action === 2) till.network.losesAnswers = !till.network.losesAnswers;
    else if (action === 3) await pull(till).catch(() => undefined);
    else if (action < 6) {
      // Each till subtracts from what it sees. If two see 1000 offline and take 30 and 20, the end
      // must be 950, not the 970 or 980 of whoever wrote last.
      await edit(till, LOT, doc => ({ ...doc, quantity: Number(doc['quantity']) - value }));
      quantity -= value;
    } else await edit(till, ITEMS[next(2)]!, doc => CHANGES[next(CHANGES.length)]!(doc, value));
  }

  for (const till of tills) {
    till.network.restore();
    await isSent(till);
  }
  const records = async ({ db }: TestTill) => {
    const rows = [...(await db.get<FieldMap>('items')).rows, ...(await db.get<FieldMap>('inventory_stocks')).rows];
    // Revisions are blanked, so only the contents are compared.
    return rows.map(({ doc }) => ({ ...doc, _rev: '' }));
  };
  for (const till of tills) await vi.waitFor(() => pull(till), 20_000);
  const [first, ...others] = await Promise.all(tills.map(records));
  for (const other of others) expect(other).toEqual(first);
  // The stock rows come after the items, so the last record is the lot.
  expect(first!.at(-1)).toMatchObject({ quantity });
  await shop.close();
});
