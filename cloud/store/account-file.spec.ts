/*
 * Builds a database file with a plain three-column table, opens it through `AccountFile`, and
 * expects range queries to find its records together with one that is put afterwards.
 */
import Database from 'better-sqlite3';
import path from 'node:path';
import { expect, it } from 'vitest';
import { newFolder } from '../testing/till';
import { AccountFile } from './account-file';

it('searches the records of a file from before its fields had columns', async () => {
  const name = path.join(newFolder(), 'shop.sqlite');
  const former = new Database(name);
  former.exec('CREATE TABLE documents (collection TEXT, key TEXT, data TEXT NOT NULL, PRIMARY KEY (collection, key))');
  former.exec(`CREATE INDEX "by paidAt" ON documents (collection, json_extract(data, '$."paidAt"'))`);
  const insert = former.prepare(`INSERT INTO documents VALUES ('receipts', ?, ?)`);
  for (const day of [1, 2, 3])
    insert.run(`${day}`, JSON.stringify({ paidAt: `2026-01-0${day}`, receipt: { _id: day } }));
  former.close();

  const file = new AccountFile(name);
  await file.put('receipts', '4', { paidAt: '2026-01-04', receipt: { _id: 4 } });
  const keys = async (field: string, value: unknown) =>
    (await file.find({ collection: 'receipts', where: [[field, '>=', value]] })).map(({ key }) => key);
  // Records 2 and 3 come from the former table and 4 from `put`. The second query compares numbers
  // in a nested field, for which the former file had no index.
  expect(await Promise.all([keys('paidAt', '2026-01-02'), keys('receipt._id', 3)])).toEqual([
    ['2', '3', '4'],
    ['3', '4'],
  ]);
  await file.close();
});
