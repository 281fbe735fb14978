/*
 * Keeps an account's records as JSON texts in one SQLite file, and answers reads, writes and
 * queries on it. Transactions run one after the other on the single connection, each with its own
 * workload and room, which `get`, `put` and the other methods take from the instance. Queries are
 * turned into SQL by the selection helpers and run through a store of prepared statements; `list`
 * joins the rows into the bytes of an answer.
 */
import Database from 'better-sqlite3';
import type { CloudQuery, FieldMap } from '../../contracts/cloud';
import { narrowed } from '../../contracts/field-choice';
import { Refusal } from '../refusal';
import { PUT, columnValues, prepareTable } from './columns';
import type { FoundRecord, ListAnswer, Records } from './document-store';
import { isTooDeep } from './nesting';
import { restOfPage, select, selectStart, type PageStart } from './selection';
import { Workload } from './workload';

/** Listed records, as bytes: long lists are costly to join as texts and to encode. */
const DOCUMENT = `CAST('{"key":' || json_quote(key) || ',"data":' || data || '}' AS BLOB)`;
const BARE_RECORD = 'CAST(data AS BLOB)';
const FOUND = 'key, data AS json';
/**
 * Free pages are taken off, so the room of removed records counts as available again once whole
 * pages are empty.
 */
const SIZE =
  'SELECT (page_count - freelist_count) * page_size FROM pragma_page_count, pragma_freelist_count, pragma_page_size';

export class AccountFile implements Records {
  private readonly db: Database.Database;
  private readonly statements = new Map<string, Database.Statement<unknown[], unknown>>();
  private waiting = 0;
  private last: Promise<unknown> = Promise.resolve();
  /** Of the transaction that runs. */
  private workload = new Workload();
  private room = Infinity;

  constructor(name: string) {
    this.db = new Database(name);
    this.db.pragma('journal_mode = WAL');
    // An answered write is on disk, whatever happens to the machine.
    this.db.pragma('synchronous = FULL');
    // Kilobytes. Many files are open at a time, and the system keeps their pages at hand too.
    this.db.pragma('cache_size = -4000');
    // In one transaction, so that a failure halfway leaves the table as it was.
    this.db.transaction(() => prepareTable(this.db))();
  }

  /**
   * Counts queued work as well as running work: `waiting` rises at the call and falls when the
   * work has ended.
   */
  get idle(): boolean {
    return this.waiting === 0;
  }

  /**
   * Chained to the call before it, since one connection cannot hold two transactions at once. For
   * the same reason `work` must not await another `transaction` of this file: that one would wait
   * for `work` to end.
   */
  transaction<Result>(work: (records: Records) => Promise<Result>, room = Infinity): Promise<Result> {
    this.waiting++;
    const result = this.last.then(async () => {
      try {
        this.workload = new Workload();
        this.room = room;
        this.db.exec('BEGIN');
        const answer = await work(this);
        this.db.exec('COMMIT');
        return answer;
      } catch (error) {
        // SQLite ends the transaction by itself on some errors, such as a full disk; a ROLLBACK
        // would then fail and hide the first error.
        if (this.db.inTransaction) this.db.exec('ROLLBACK');
        throw error;
      } finally {
        this.waiting--;
      }
    });
    // The queue goes on after a failure, which only the caller sees, through `result`.
    this.last = result.catch(() => undefined);
    return result;
  }

  async close(): Promise<void> {
    await this.last;
    this.db.close();
  }

  async get<Data extends object = FieldMap>(collection: string, key: string): Promise<Data | undefined> {
    await this.workload.turn();
    const statement = this.prepare('SELECT data FROM documents WHERE collection = ? AND key = ?');
    const json = statement.pluck().get(collection, key) as string | undefined;
    if (json === undefined) return undefined;
    this.workload.read(collection, key, json.length);
    return JSON.parse(json) as Data;
  }

  async put(collection: string, key: string, data: object): Promise<void> {
    await this.workload.turn();
    if (isTooDeep(data))
      throw new Refusal(400, 'documents/invalid-record', `The record ${collection}/${key} is nested too deeply.`);
    this.prepare(PUT).run(collection, key, JSON.stringify(data), ...columnValues(data));
    // Measured after the write, as only then the new size is known; the refusal makes
    // `transaction` roll the record back when it leaves `work`.
    if (this.room < Infinity && (this.prepare(SIZE).pluck().get() as number) > this.room)
      throw new Refusal(413, 'documents/no-room', 'The account has no room for more records.');
  }

  async remove(collection: string, key: string): Promise<void> {
    await this.workload.turn();
    this.prepare('DELETE FROM documents WHERE collection = ? AND key = ?').run(collection, key);
  }

  async clear(): Promise<void> {
    this.db.exec('DELETE FROM documents');
  }

  async find(query: CloudQuery): Promise<FoundRecord[]> {
    await this.workload.turn();
    return this.rows<FoundRecord>(FOUND, query);
  }

  /**
   * `start` has to open a JSON object up to the list's value: `{"records":` becomes
   * `{"records":[...]}`. Without `only`, SQLite puts each record together and nothing is parsed
   * here.
   */
  list(query: CloudQuery, { start, bare }: ListAnswer): Uint8Array<ArrayBuffer> {
    const { only } = query;
    const records = only
      ? this.rows<FoundRecord>(FOUND, query).map(({ key, json }) => {
          const data = narrowed(JSON.parse(json) as FieldMap, only);
          return Buffer.from(JSON.stringify(bare ? data : { key, data }));
        })
      : this.rows<Uint8Array>(bare ? BARE_RECORD : DOCUMENT, query, true);
    // The first record goes without a comma, and no records give `[]`. `flatMap` opens arrays
    // only, so a record's bytes stay one part.
    const parts = [Buffer.from(`${start}[`), ...records.flatMap((record, index) => (index ? [COMMA, record] : record))];
    parts.push(Buffer.from(']}'));
    const text = new Uint8Array(parts.reduce((size, part) => size + part.length, 0));
    let end = 0;
    for (const part of parts) {
      text.set(part, end);
      end += part.length;
    }
    return text;
  }

  private rows<Row>(columns: string, query: CloudQuery, isOneColumn = false): Row[] {
    const start = this.start(query);
    const { sql, values } = select(columns, query, start);
    // Statements are used again and keep their mode, so `pluck` is set either way each time.
    const rows = this.prepare(sql)
      .pluck(isOneColumn)
      .all(...values) as Row[];
    // A page may take several statements: depending on how many rows came, `restOfPage` names a
    // further query, whose rows follow these.
    const rest = restOfPage(query, start, rows.length);
    return rest ? rows.concat(this.rows<Row>(columns, rest, isOneColumn)) : rows;
  }

  /** The record to start after, when the query names one. */
  private start(query: CloudQuery): PageStart | undefined {
    const statement = selectStart(query);
    if (!statement) return undefined;
    // As an array, the key comes first and the values to start after follow it.
    const found = this.prepare(statement.sql)
      .raw()
      .get(...statement.values) as [string, ...PageStart['values']] | undefined;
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

const COMMA = Buffer.from(',');
