/*
 * Checks that paged queries find their records through an index instead of reading the whole
 * collection. It fills an in-memory account file with 2,000 records, then puts a counter in the
 * place of SQLite's `json_extract`, and each case compares both the keys found and the number of
 * records opened for them.
 */
import type Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { CloudQuery, Condition } from '../../contracts/cloud';
import { AccountFile } from './account-file';

const file = new AccountFile(':memory:');
/**
 * Padded so that texts sort as the numbers do: unpadded, "10" would come before "9".
 */
const at = (n: number) => String(n).padStart(4, '0');
/** Records that the database has opened. */
let opened = 0;

beforeAll(async () => {
  for (let n = 0; n < 2000; n++) {
    const dates = { paidAt: at(n), createdAt: at(n), $syncedAt: at(n) };
    // The first 1,000 are deleted. `i7` belongs to 7, 207, 407 and so on, so its first living
    // record is 1007.
    const marks = { customerId: `c${n % 2}`, itemId: `i${n % 200}`, _deleted: n < 1000, documentNo: `26-N${n}X` };
    await file.put('x', at(n), { ...dates, ...marks, seen: n });
  }
  // Every query below begins with a condition on "seen", which only the record's own text can answer.
  (file as unknown as { db: Database.Database }).db.function('json_extract', { varargs: true }, () => ++opened);
});
afterAll(() => file.close());

const alive: Condition = ['_deleted', '==', false];
const year: Condition[] = [
  ['paidAt', '>=', at(0)],
  ['paidAt', '<=', at(2000)],
];
const after = (n: number) => ({ startAfter: { key: at(n) } });

it.each<[string, Omit<CloudQuery, 'collection'>, number[]]>([
  ['a late page', { where: [alive], orderBy: [['paidAt', 'asc']], ...after(1900) }, [1901, 1902]],
  ['a late page of a range', { where: year, orderBy: [['paidAt', 'asc']], ...after(1900) }, [1901, 1902]],
  ['a late page, newest first', { where: year, orderBy: [['paidAt', 'desc']], ...after(100) }, [99, 98]],
  ['the last page, newest first', { where: year, orderBy: [['paidAt', 'desc']], ...after(1) }, [0]],
  ['a page after a value', { orderBy: [['paidAt', 'desc']], startAfter: { value: at(100) } }, [99, 98]],
  ['a page without an ordering', after(100), [101, 102]],
  [
    'a part of a number',
    { where: [alive, ['documentNo', 'contains', 'n1900x']], orderBy: [['paidAt', 'asc']] },
    [1900],
  ],
  ['a customer’s latest', { where: [['customerId', '==', 'c0']], orderBy: [['createdAt', 'desc']] }, [1998, 1996]],
  ['a first pull, behind many deleted', { where: [alive], orderBy: [['$syncedAt', 'asc']] }, [1000, 1001]],
  ['a product’s lots', { where: [alive, ['itemId', '==', 'i7']] }, [1007, 1207]],
])('opens only the records it answers with: %s', async (_, { where = [], ...query }, expected) => {
  opened = 0;
  // The counter never returns null, so the condition on "seen" holds for every record and changes
  // only the count.
  const found = await file.find({ collection: 'x', where: [['seen', '!=', null], ...where], limit: 2, ...query });
  expect(found.map(({ key }) => Number(key))).toEqual(expected);
  // Without this, a query that never called the counter would pass the upper bound unnoticed.
  expect(opened).toBeGreaterThan(0);
  expect(opened).toBeLessThan(10);
});
