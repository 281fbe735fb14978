/*
 * Kills a process in the middle of writing sales, opens the database it left behind and checks
 * that each confirmed sale is whole; a second test ends the engine's worker thread and expects the
 * next call to work. The seller and the worker run outside the test's own thread, so both are
 * bundled once beforehand into a folder that is removed at the end. Several tills run side by
 * side, but within one till selling and checking take turns, because each round starts from the
 * number of sales that the last check found.
 */
import { build } from 'esbuild';
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Rows } from '../../contracts/database';
import { AccountDatabase } from './account-database';
import { ThreadEngine } from './engine';
import { FIRST_STOCK } from './testing/sale';

// Below node_modules, so that the built files find the packages they leave outside.
const built = fileURLToPath(new URL(`../../node_modules/.cache/savanto-${process.pid}`, import.meta.url));
/** The bench asks for more. */
const KILLS = Number(process.env['SAVANTO_KILLS'] ?? 40);
/**
 * The kills are shared among the tills and rounded up for each: 40 make 5 rounds per till, 41 make
 * 6.
 */
const TILLS = 8;
let folder: string;

beforeAll(async () => {
  mkdirSync(built, { recursive: true });
  folder = mkdtempSync(path.join(tmpdir(), 'savanto-'));
  const entryPoints = ['testing/seller.ts', 'worker.ts'].map(file => fileURLToPath(new URL(file, import.meta.url)));
  const outExtension = { '.js': '.mjs' };
  const options = { bundle: true, platform: 'node', format: 'esm', packages: 'external' } as const;
  // With the worker's folder as the base, the output keeps the layout of the sources:
  // `testing/seller.mjs` and `worker.mjs`, the paths that the tests start.
  await build({ ...options, entryPoints, outExtension, outdir: built, outbase: path.dirname(entryPoints[1]!) });
});
afterAll(() => {
  for (const made of [built, folder]) rmSync(made, { recursive: true, force: true });
});

/** Sells, ends without warning after about that many sales, and answers the last confirmed one. */
function sellAndDie(account: string, from: number, sales: number): Promise<number> {
  return new Promise((done, failed) => {
    const seller = spawn(process.execPath, [path.join(built, 'testing/seller.mjs'), account, `${from}`, `${sales}`], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    let said = '';
    seller.stdout.on('data', (text: Buffer) => (said += text));
    // Waits for "close" rather than "exit", because only then has the pipe been read to its end
    // and the last number arrived.
    seller.on('close', (code, signal) => {
      // The seller prints one number a line, so "4\n5\n6\n" answers 6. An end by any other way
      // than the kill fails the test.
      if (signal === 'SIGKILL') done(Number(said.trimEnd().split('\n').pop()));
      else failed(new Error(`The seller ended by itself with ${code}.`));
    });
  });
}

/** Opens what was left behind; answers how many sales it holds after making sure that each is whole. */
function soundSales(account: string): number {
  const database = new AccountDatabase(account, true);
  try {
    const ids = (startkey: string) =>
      (JSON.parse(database.allDocs({ startkey, endkey: `${startkey}\uffff` })) as Rows).rows.map(({ id }) => id);
    const receipts = ids('receipts:');
    // Receipt numbers are padded to eight digits, so each one here contains a 0 and the search has
    // to find them all.
    const found = JSON.parse(database.find({ fields: ['documentNo'], text: '0', collection: 'receipts' }));
    const entries = database.next(10_000);
    expect(ids('inventory_stocks:pending:')).toHaveLength(receipts.length);
    expect(found.docs).toHaveLength(receipts.length);
    // One outbox entry for each sale, with four writes: its three documents and the one meant for
    // the cloud alone.
    expect(entries.map(({ writes }) => writes.length)).toEqual(receipts.map(() => 4));
    // Each sale takes one piece, so 7 receipts must leave 999,993.
    expect(JSON.parse(database.get('inventory_stocks:1')).quantity).toBe(FIRST_STOCK - receipts.length);
    return receipts.length;
  } finally {
    database.close();
  }
}

it(`opens after ${KILLS} sudden ends in the middle of sales: every confirmed sale is there, none is half there`, async () => {
  const till = async (name: string) => {
    const account = path.join(folder, name);
    const database = new AccountDatabase(account, true);
    // Stored as pulled, the stock must add no outbox entry, or the entries would outnumber the
    // receipts.
    database.writePulled('inventory_stocks', [{ key: '1', data: { quantity: FIRST_STOCK } }]);
    database.close();
    for (let kill = 0, sales = 0; kill < KILLS / TILLS; kill++) {
      // Numbers start at 0, so the count of sales is also the next number: if 6 was confirmed
      // last, 7 or 8 sales are found, and the next round begins there.
      const confirmed = await sellAndDie(account, sales, 1 + Math.floor(Math.random() * 10));
      sales = soundSales(account);
      // The sale that was being written when the end came may be there or not.
      expect([confirmed + 1, confirmed + 2]).toContain(sales);
    }
  };
  await Promise.all(Array.from({ length: TILLS }, (_, number) => till(`till-${number}`)));
}, 180_000);

it('works in a thread of its own, which is started again when it ends', async () => {
  const appended: string[] = [];
  const engine = new ThreadEngine(path.join(built, 'worker.mjs'), {
    appended: account => appended.push(account),
    damaged: () => undefined,
  });
  const account = path.join(folder, 'thread');
  await engine.open(account, true);
  const writing = engine.call(account, 'write', [[{ _id: 'items:1', name: 'a' }], { sync: true }]);
  expect(await writing).toMatchObject([{ ok: true }]);
  expect(appended).toEqual([account]);
  await expect(engine.call(account, 'get', ['items:2'])).rejects.toMatchObject({ status: 404 });

  // This call may be answered or fail with the thread, and either will do. What counts is that the
  // next one succeeds without the account being opened again.
  const reading = engine.call(account, 'get', ['items:1']);
  await (engine as unknown as { thread: { terminate(): Promise<number> } }).thread.terminate();
  await reading.catch(() => {});
  expect(JSON.parse((await engine.call(account, 'get', ['items:1'])) as string)).toMatchObject({ name: 'a' });
  await engine.close(account);
  await expect(engine.call(account, 'get', ['items:1'])).rejects.toMatchObject({ status: 410 });
  await engine.end();
});
