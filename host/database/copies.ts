import SQLite, { type Database } from 'better-sqlite3';
import { FIRST_PULL } from '../../contracts/database';
import { afterAll } from './keys';
import { isDamage } from './rescue';

/** What was found in a copy of an account's file. */
export type Finding = { receipts: number; fault?: undefined } | { fault: string };

/** Copies the file as it stands at this moment, while the shop goes on writing to it. */
export function copyFile(file: string, copy: string): void {
  const source = new SQLite(file, { readonly: true, fileMustExist: true });
  try {
    if (!isPulled(source)) throw new Error('The database has never held the whole shop.');
    source.prepare('VACUUM INTO ?').run(copy);
  } finally {
    source.close();
  }
}

/**
 * Checks a copy and makes it fit for another computer, as one file. The outbox stays with its ids: the server applies
 * each once, whichever computer sends it. Throws only when the fault lies with this computer.
 */
export function prepareCopy(copy: string): Finding {
  const db = new SQLite(copy, { fileMustExist: true });
  try {
    const verdict = String(db.pragma('integrity_check(1)', { simple: true }));
    if (verdict !== 'ok') return { fault: verdict };
    const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all();
    if (!['documents', 'collections', 'outbox'].every(table => tables.includes(table)))
      return { fault: 'This is no shop’s database.' };
    db.pragma('journal_mode = DELETE');
    db.pragma('secure_delete = ON');
    // What belongs to one computer: who works there, for which branch, and whether it charges VAT.
    db.prepare('DELETE FROM documents WHERE id BETWEEN ? AND ?').run('local:', afterAll('local:'));
    // Nobody sells with the allergies and the stock of the day of the backup.
    db.prepare('DELETE FROM collections WHERE name = ?').run(FIRST_PULL);
    // The day's backup is made before the message is shown: it is for the people at that till, on that day.
    if (tables.includes('history')) db.exec("UPDATE history SET state = json_remove(state, '$.untold')");
    const count = db.prepare('SELECT COUNT(*) FROM documents WHERE id BETWEEN ? AND ?').pluck();
    return { receipts: count.get('receipts:', afterAll('receipts:')) as number };
  } catch (error) {
    // The plain error is that of a statement that doesn't fit these tables.
    if (isDamage(error) || (error as { code?: string }).code === 'SQLITE_ERROR')
      return { fault: (error as Error).message };
    throw error;
  } finally {
    db.close();
  }
}

const isPulled = (db: Database) => !!db.prepare('SELECT 1 FROM collections WHERE name = ?').get(FIRST_PULL);
