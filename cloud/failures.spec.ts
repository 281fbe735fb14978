/*
 * Checks which status a till sees when a request fails: 503 for troubles of the machine, 500 for a
 * programming error, and 400 for bodies that are malformed or nested too deeply. The first test
 * makes the store fail on purpose, the second sends raw requests to a running server.
 */
import Database from 'better-sqlite3';
import { afterEach, expect, it, vi } from 'vitest';
import { ROUTES } from '../contracts/cloud-api';
import { AccountFile } from './store/account-file';
import { Till, startServer } from './testing/till';

afterEach(() => vi.restoreAllMocks());

it('tells the troubles of its machine from a request that it fails on', async () => {
  const till = await Till.open(await startServer());
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const put = vi.spyOn(AccountFile.prototype, 'put');
  for (const [error, status] of [
    [new Database.SqliteError('database or disk is full', 'SQLITE_FULL'), 503],
    [new Database.SqliteError('database is locked', 'SQLITE_BUSY'), 503],
    [new Database.SqliteError('disk I/O error', 'SQLITE_IOERR_WRITE'), 503],
    [Object.assign(new Error('no space left on device'), { code: 'ENOSPC' }), 503],
    [new TypeError('lines is not iterable'), 500],
  ] as const) {
    // Fails one put only; later calls reach the real method again, so each case starts from a
    // working store.
    put.mockRejectedValueOnce(error);
    // The message stands beside the status so that a failed comparison names its case.
    expect([error.message, (await till.put({ _id: 'receipts:1' })).status]).toEqual([error.message, status]);
  }
});

it('answers 400 to malformed ids and deep nesting', async () => {
  const { server, session } = await Till.open(await startServer());
  const deep = `${'{"a":'.repeat(20_000)}1${'}'.repeat(20_000)}`;
  const lot = { _id: 'inventory_stocks:pending:1', stockType: 'pending', itemId: 'items:1', quantity: -1 };
  const pending = (fields: object) =>
    [`${ROUTES.api}inventory/pending`, { branchId: '', pendingStocks: [{ ...lot, ...fields }] }] as const;
  const headers = { authorization: `Bearer ${session.idToken}`, 'content-type': 'application/json' };
  for (const [route, request] of [
    pending({ receipt: { _id: 5 } }),
    pending({ itemId: { toString: 1 } }),
    pending({ branch: { branchId: { toString: 1 } } }),
    [ROUTES.commit, { id: '1', writes: [{ collection: 'x', key: '1', kind: 'merge', fields: 'DEEP' }] }],
    [ROUTES.query, { collection: 'x', where: [['a', '==', 'DEEP']] }],
  ] as const) {
    // The nested text goes in after stringify, which so never has to walk 20,000 levels itself.
    // The quotes are part of what is replaced, which turns the string into an object.
    const body = JSON.stringify(request).replace('"DEEP"', deep);
    const { status } = await fetch(server.address + route, { method: 'POST', headers, body });
    expect([request, status]).toEqual([request, 400]);
  }
});
