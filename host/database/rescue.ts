import SQLite, { type Database } from 'better-sqlite3';
import { renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { inflateRawSync } from 'node:zlib';

export const FILE_NAME = 'records.db';

/** A synchronisation that starts here also hears of what was removed meanwhile. */
export const BEGINNING = '1970-01-01T00:00:00.000Z';
/** How many rows behind an unreadable one are tried one by one, before the steps grow. */
const NEAR = 10_000;
const PAGE = 100;

type Row = Record<string, unknown>;

/** Whether the file itself has suffered. Whoever is wrong about it loses nothing: all that can be read is taken over. */
export function isDamage(error: unknown): boolean {
  // What was stored as JSON is JSON no more.
  if (error instanceof SyntaxError) return true;
  return /^(Z_(DATA|BUF)_ERROR|SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|DATA|CORRUPTFS)))/.test(
    String((error as Row)?.['code']),
  );
}

/** Where an account's damaged files are kept: beside its folder, which is begun anew. */
export const damagedFolder = (folder: string) => `${folder}.damaged`;

/** One renaming: a power cut leaves the folder here or there, its log beside its file. */
export function putAside(folder: string): void {
  rmSync(damagedFolder(folder), { recursive: true, force: true });
  renameSync(folder, damagedFolder(folder));
}

/** Takes over what can still be read of the files that were put aside, if there are any. What is missing comes again. */
export function takeOver(folder: string, into: Database): void {
  const file = attempt(
    () => new SQLite(path.join(damagedFolder(folder), FILE_NAME), { readonly: true, fileMustExist: true }),
  );
  if (!file) return;
  try {
    const isWhole = copy(file, into, 'documents', isDocument);
    copy(file, into, 'files');
    copy(file, into, 'outbox_files');
    copy(file, into, 'confirmed', ({ entry }) => !!attempt(() => JSON.parse(String(inflateRawSync(entry as Buffer)))));
    copy(file, into, 'history', ({ state }) => !!attempt(() => JSON.parse(String(state))));
    const writes = attempt(() => file.prepare('SELECT * FROM outbox_writes WHERE entry = ?'));
    const addWrite = insertInto(into, 'outbox_writes');
    // A commit stands or falls as a whole.
    copy(file, into, 'outbox', ({ seq }) => {
      const whole = attempt(() => (writes?.all(seq) as Row[]).filter(({ fields }) => JSON.parse(String(fields)))) ?? [];
      whole.forEach(addWrite);
      return whole.length > 0;
    });
    const addStamp = insertInto(into, 'collections');
    for (const { name, synced_at } of attempt(() => file.prepare('SELECT * FROM collections').all() as Row[]) ?? [])
      addStamp({ name, synced_at: isWhole ? synced_at : BEGINNING });
  } finally {
    file.close();
  }
}

/** Copies the accepted rows of a table; tells whether these are all. */
function copy(file: Database, into: Database, table: string, isAccepted: (row: Row) => boolean = () => true): boolean {
  const select = attempt(() =>
    file.prepare(`SELECT rowid AS row, * FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT ?`),
  );
  const add = insertInto(into, table);
  let isWhole = !!select;
  let failures = 0;
  for (let place = 0; select && place < Number.MAX_SAFE_INTEGER;) {
    const rows = attempt(() => select.all(place, failures ? 1 : PAGE) as Row[]);
    if (rows) {
      const accepted = rows.filter(isAccepted);
      accepted.forEach(add);
      isWhole &&= accepted.length === rows.length;
      if (!rows.length) break;
      place = Number(rows.at(-1)!['row']);
      failures = 0;
    } else {
      isWhole = false;
      // The first failure only says that it is one of the next rows.
      if (failures++) place += Math.max(1, 2 ** (failures - NEAR));
    }
  }
  return isWhole;
}

function insertInto(into: Database, table: string): (row: Row) => void {
  const names = (into.pragma(`table_info(${table})`) as { name: string }[]).map(({ name }) => name);
  const values = names.map(name => `@${name}`);
  const insert = into.prepare(`INSERT OR IGNORE INTO ${table} (${names.join()}) VALUES (${values.join()})`);
  return row => void insert.run(row);
}

function isDocument({ id, body }: Row): boolean {
  return attempt(() => (JSON.parse(String(body)) as Row)['_id'] === id) ?? false;
}

function attempt<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
