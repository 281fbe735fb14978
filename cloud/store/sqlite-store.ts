import { mkdirSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import type { CloudQuery, FieldMap } from '../../contracts/cloud';
import { Refusal } from '../refusal';
import type { DocumentStore, FoundRecord, Records } from './document-store';
import { INDEXES, indexFields, select, selectStart, type PageStart } from './selection';

/** Files kept open at the same time; the one unused longest is closed first. */
const MOST_OPEN = 200;

/** One SQLite file for each account. */
export class SqliteStore implements DocumentStore {
  private readonly open = new Map<string, AccountFile>();

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  transaction<Result>(account: string, work: (records: Records) => Promise<Result>): Promise<Result> {
    return this.file(account).transaction(work);
  }

  async close(): Promise<void> {
    await Promise.all([...this.open.values()].map(file => file.close()));
    this.open.clear();
  }

  private file(account: string): AccountFile {
    if (!/^[a-z0-9]+$/.test(account)) throw new Error('An account id holds a-z and 0-9 only.');
    const file = this.open.get(account) ?? new AccountFile(path.join(this.folder, `${account}.sqlite`));
    this.open.delete(account);
    this.open.set(account, file);
    if (this.open.size > MOST_OPEN)
      for (const [name, other] of this.open)
        if (other.idle) {
          void other.close();
          this.open.delete(name);
          break;
        }
    return file;
  }
}

class AccountFile implements Records {
  private readonly db: Database.Database;
  private readonly statements = new Map<string, Database.Statement<unknown[], unknown>>();
  private waiting = 0;
  private last: Promise<unknown> = Promise.resolve();

  constructor(name: string) {
    this.db = new Database(name);
    this.db.pragma('journal_mode = WAL');
    // An answered write is on disk, whatever happens to the machine.
    this.db.pragma('synchronous = FULL');
    this.db.exec(
      'CREATE TABLE IF NOT EXISTS documents (collection TEXT NOT NULL, key TEXT NOT NULL, data TEXT NOT NULL, PRIMARY KEY (collection, key)) STRICT',
    );
    for (const fields of INDEXES)
      this.db.exec(
        `CREATE INDEX IF NOT EXISTS "by ${fields.join(' and ')}" ON documents (collection, ${indexFields(fields)})`,
      );
  }

  get idle(): boolean {
    return this.waiting === 0;
  }

  transaction<Result>(work: (records: Records) => Promise<Result>): Promise<Result> {
    this.waiting++;
    const result = this.last.then(async () => {
      this.db.exec('BEGIN');
      try {
        const answer = await work(this);
        this.db.exec('COMMIT');
        return answer;
      } catch (error) {
        if (this.db.inTransaction) this.db.exec('ROLLBACK');
        throw error;
      } finally {
        this.waiting--;
      }
    });
    this.last = result.catch(() => undefined);
    return result;
  }

  async close(): Promise<void> {
    await this.last;
    this.db.close();
  }

  async get<Data extends object = FieldMap>(collection: string, key: string): Promise<Data | undefined> {
    const found = this.prepare('SELECT data FROM documents WHERE collection = ? AND key = ?').get(collection, key);
    return found ? (JSON.parse((found as { data: string }).data) as Data) : undefined;
  }

  async put(collection: string, key: string, data: object): Promise<void> {
    this.prepare(
      'INSERT INTO documents VALUES (?, ?, ?) ON CONFLICT (collection, key) DO UPDATE SET data = excluded.data',
    ).run(collection, key, JSON.stringify(data));
  }

  async remove(collection: string, key: string): Promise<void> {
    this.prepare('DELETE FROM documents WHERE collection = ? AND key = ?').run(collection, key);
  }

  async find(query: CloudQuery): Promise<FoundRecord[]> {
    const from = query.startAfter && 'key' in query.startAfter ? this.start(query, query.startAfter.key) : undefined;
    const { sql, values } = select(query, from);
    return this.prepare(sql).all(...values) as FoundRecord[];
  }

  private start(query: CloudQuery, key: string): PageStart {
    const { sql, values } = selectStart(query, key);
    const found = this.prepare(sql)
      .raw()
      .get(...values) as [string, ...PageStart['values']] | undefined;
    if (!found) throw new Refusal(400, 'documents/invalid-query', 'The document to start after does not exist.');
    return { key: found[0], values: found.slice(1) };
  }

  private prepare(sql: string): Database.Statement<unknown[], unknown> {
    const known = this.statements.get(sql);
    if (known) return known;
    // Few different questions are asked; a client that asks ever new ones must not fill the memory.
    if (this.statements.size > 500) this.statements.clear();
    const statement = this.db.prepare<unknown[], unknown>(sql);
    this.statements.set(sql, statement);
    return statement;
  }
}
