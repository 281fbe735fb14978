/*
 * Checks what survives when an account's database file is damaged on disk. Before each test a real
 * database is filled in a temporary folder and closed; the test then spoils the file, opens it
 * again through the engine and compares what can be read with what was written. `damages` collects
 * the folders the engine reports.
 */
import SQLite from 'better-sqlite3';
import { closeSync, mkdtempSync, openSync, readdirSync, rmSync, truncateSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { CloudCommit } from '../../contracts/cloud';
import type { Rows } from '../../contracts/database';
import { DirectEngine } from './engine';

/**
 * With names of 500 characters these records fill many pages, so that the middle page of the table
 * holds items and not receipts.
 */
const RECORDS = 3000;
/**
 * Must be the page size of the database file, or `spoilPage` would hit the wrong place.
 */
const PAGE = 8192;
let appPath: string;
let folder: string;
let file: string;
let engine: DirectEngine;
let damages: string[];

beforeEach(async () => {
  appPath = mkdtempSync(path.join(tmpdir(), 'savanto-'));
  folder = path.join(appPath, 'account');
  file = path.join(folder, 'records.db');
  damages = [];
  engine = new DirectEngine({ appended: () => undefined, damaged: reported => damages.push(reported) });
  await engine.open(folder, true);
  const items = Array.from({ length: RECORDS }, (_, key) => ({ _id: `items:${key}`, name: 'x'.repeat(500) }));
  await engine.call(folder, 'write', [items]);
  const picture = { 'a.jpg': { content_type: 'image/jpeg', data: btoa('picture') } };
  // A call for each receipt makes 50 commits. The items are written without `sync`, so the outbox
  // holds receipts alone.
  for (let sale = 0; sale < 50; sale++)
    await engine.call(folder, 'write', [[{ _id: `receipts:${sale}`, _attachments: picture }], { sync: true }]);
  await engine.call(folder, 'setCollectionStamp', ['items', '2026-01-01']);
  await engine.close(folder);
});
afterEach(async () => {
  await engine.end();
  rmSync(appPath, { recursive: true });
});

const ids = async (startkey: string) => {
  const range = { startkey, endkey: `${startkey}\uffff`, include_docs: true };
  return (JSON.parse((await engine.call(folder, 'allDocs', [range])) as string) as Rows).rows.map(({ id }) => id);
};
const waiting = async () =>
  ((await engine.call(folder, 'next', [1000])) as CloudCommit[]).flatMap(({ writes }) => writes[0]!.key);

function spoilPage(number: number): void {
  // `r+` overwrites in place and keeps the rest of the file. SQLite counts pages from 1, so page 3
  // begins at byte 16384.
  const handle = openSync(file, 'r+');
  writeSync(handle, Buffer.alloc(PAGE, 'x'), 0, PAGE, (number - 1) * PAGE);
  closeSync(handle);
}

/** Writes nonsense over a page in the middle of a table. */
function spoil(table: string): void {
  const database = new SQLite(file);
  // Leaf pages hold the rows themselves; `dbstat` tells which pages belong to the table. The
  // database is closed before the file is written to.
  const pages = database.prepare("SELECT pageno FROM dbstat WHERE name = ? AND pagetype = 'leaf'").pluck().all(table);
  database.close();
  spoilPage(Number(pages[pages.length >> 1]));
}

it('goes on with all that can be read when a part of the file is damaged, also in the middle of the day', async () => {
  spoil('documents');
  await engine.open(folder, true);
  const items = await ids('items:');
  expect(damages).toEqual([folder]);
  // One page is lost: 8192 bytes have room for at most 16 names of 500 characters, so fewer than
  // 20 items are missing.
  expect(items.length).toBeGreaterThan(RECORDS - 20);
  expect(items.length).toBeLessThan(RECORDS);
  expect(await ids('receipts:')).toHaveLength(50);
  expect(await waiting()).toHaveLength(50);
  // The word "picture" has 7 bytes.
  expect(await engine.call(folder, 'getAttachment', ['receipts:7', 'a.jpg'])).toMatchObject({ length: 7 });
  // The next synchronisation reads everything, also what was removed meanwhile.
  expect(await engine.call(folder, 'collectionStamp', ['items'])).toBe('1970-01-01T00:00:00.000Z');
  expect(await engine.call(folder, 'write', [[{ _id: 'items:new' }], { sync: true }])).toMatchObject([{ ok: true }]);
});

// To SQLite this file is sound; the texts fail only when parsed as JSON. The other 49 commits and
// 2999 items must remain.
it('gives up a record and a commit that are no longer readable texts, and nothing else', async () => {
  const database = new SQLite(file);
  database.exec(
    "UPDATE documents SET body = '{' WHERE id = 'items:7'; UPDATE outbox_writes SET fields = '{' WHERE entry = 7",
  );
  database.close();
  await engine.open(folder, true);
  expect(await waiting()).toHaveLength(49);
  expect(await ids('items:')).toHaveLength(RECORDS - 1);
});

// The lines are not copied from the damaged file but made anew from the documents. As all
// documents were readable, the collection keeps its stamp and need not be read from the beginning.
it('loses no document when only a list of them is damaged', async () => {
  spoil('search_lines');
  await engine.open(folder, true);
  const search = { fields: ['name'], text: 'x', collection: 'items' };
  const { docs } = JSON.parse((await engine.call(folder, 'find', [search])) as string) as { docs: unknown[] };
  expect([docs.length, damages]).toEqual([RECORDS, [folder]]);
  expect(await engine.call(folder, 'collectionStamp', ['items'])).toBe('2026-01-01');
});

// Here nothing is said about how many records survive, only that the database can be read and
// written again.
it.each([
  ['is cut off', () => truncateSync(file, 60 * PAGE)],
  ['has lost its beginning', () => spoilPage(1)],
])('opens and keeps the old file when it %s', async (_, damage) => {
  damage();
  await engine.open(folder, true);
  // Reads through all documents, so that damage which opening did not meet comes up before the
  // write.
  await ids('');
  expect(await engine.call(folder, 'write', [[{ _id: 'items:new' }], { sync: true }])).toMatchObject([{ ok: true }]);
  expect(readdirSync(`${folder}.damaged`)).toContain('records.db');
  // Destroying the account must also remove the folder with the damaged files beside it, hence the
  // empty list.
  await engine.destroy(folder);
  expect(readdirSync(appPath)).toEqual([]);
});
