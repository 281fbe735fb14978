import type { Database, Statement } from 'better-sqlite3';
import {
  type CloudCommit,
  type CloudCommitAnswer,
  type CloudDocument,
  type CloudIncrement,
  type CloudWrite,
  type FieldMap,
  increment,
} from '../../contracts/cloud';
import type {
  Attachment,
  NewDocument,
  RangeOptions,
  StoredDocument,
  TextSearch,
  ViewOptions,
  WriteOptions,
  WriteResult,
} from '../../contracts/database';
import type { Confirmed, Rollback } from '../../contracts/history';
import { applyWrite, changedFields, sameValue } from '../../contracts/record-changes';
import { toNumber, withoutNoise } from '../../contracts/rules';
import type { HeldPortion, HistoryState, PulledDocuments, WaitingFile } from './account-store';
import { ConfirmedTables } from './confirmed';
import { DatabaseError } from './database-error';
import { cloudFields, Documents, type Stored } from './documents';
import { afterAll, collectionOf, keyOf, ownPrefixes, rangeOf } from './keys';
import { fileMark } from './file-marks';
import { OutboxTables } from './outbox';
import { PulledRecords } from './pulled-records';
import { openFile } from './schema';
import type { View } from './views';
import { WaitingFiles } from './waiting-files';

type Refusal = Extract<WriteResult, { error: string }>;

/** What a call of `write` puts into the outbox. */
interface Outgoing {
  writes: CloudWrite[];
  files: { id: string; name: string }[];
}

/**
 * Amounts that the server and other tills change too. The cloud is told the difference: whoever writes a lot never
 * undoes a sale that was taken from it meanwhile.
 */
const COUNTED: Record<string, string> = { inventory_stocks: 'quantity' };

/** The cloud's word alone: a page that read the document before they came knows nothing of them. */
const CLOUD_FIELDS = ['$syncedAt', '_files'];

/** What is answered for a file that is to go in the cloud too: nobody need ask there. */
const NO_FILE = { type: 'text/plain', data: Buffer.alloc(0) };

/** Collections without which a shop has not begun: a database that holds none of them is new. */
const BEGUN = ['contacts', 'items', 'receipts', 'customers'];

/** Documents that are looked through at a time: a sale waits behind them. */
const HELD_AT_ONCE = 500;

/** One account's documents on this computer. All calls answer at once; reads answer JSON text. */
export class AccountDatabase {
  /** Called after a transaction that put something into the outbox. */
  appended: () => void = () => {};
  private readonly db: Database;
  private readonly documents: Documents;
  private readonly outbox: OutboxTables;
  private readonly waitingFiles: WaitingFiles;
  private readonly pulled: PulledRecords;
  private readonly confirmed: ConfirmedTables;

  constructor(
    folder: string,
    /** False for the demo account: its documents never enter the outbox. */
    public syncs: boolean,
    views?: Record<string, View>,
  ) {
    this.db = openFile(folder);
    try {
      this.documents = new Documents(this.db, views);
      this.outbox = new OutboxTables(this.db);
      this.waitingFiles = new WaitingFiles(this.db, this.documents.files);
      this.pulled = new PulledRecords(this.documents, this.outbox, this.waitingFiles);
      this.confirmed = new ConfirmedTables(this.db);
    } catch (error) {
      this.db.close();
      throw error;
    }
  }

  close(): void {
    this.db.close();
  }

  /**
   * True until the account's data has come from the cloud or has been begun here. A backup takes a fresh database's
   * place, and after damage the outbox may be all that is left of a sale.
   */
  isFresh(): boolean {
    if (this.db.prepare('SELECT 1 FROM collections LIMIT 1').get()) return false;
    if ([...BEGUN, ...Object.keys(COUNTED)].some(collection => this.outbox.holds(collection))) return false;
    const any = this.db.prepare('SELECT 1 FROM documents WHERE id BETWEEN ? AND ? LIMIT 1');
    return !BEGUN.some(collection => any.get(`${collection}:`, afterAll(`${collection}:`)));
  }

  get(id: string): string {
    const body = this.documents.text(id);
    if (body === undefined) throw missing(id);
    return body;
  }

  allDocs(options: RangeOptions): string {
    const { from, to, descending } = rangeOf(options);
    const { limit = -1, skip = 0, keys, prefixes, include_docs } = options;
    const range = this.db
      .prepare(
        `SELECT id, ${include_docs ? 'body' : 'rev'} FROM documents WHERE id BETWEEN ? AND ?
         ORDER BY id ${descending ? 'DESC' : 'ASC'} LIMIT ? OFFSET ?`,
      )
      .raw() as Statement<unknown[], [string, string]>;
    let rows: [string, string][];
    if (keys || prefixes) {
      const ranges = keys?.map(id => [id, id]) ?? ownPrefixes(prefixes!).map(prefix => [prefix, afterAll(prefix)]);
      const all = (descending ? ranges.reverse() : ranges).flatMap(([first, last]) => range.all(first, last, -1, 0));
      rows = all.slice(skip, limit < 0 ? undefined : skip + limit);
    } else rows = range.all(from, to, limit, skip);
    if (!include_docs) return JSON.stringify({ rows: rows.map(([id, rev]) => ({ id, key: id, value: { rev } })) });
    // Added piece by piece, a long answer is copied only once: when it is sent.
    let listed = '';
    for (const [id, body] of rows) listed += `${listed && ','}{"id":${JSON.stringify(id)},"doc":${body}}`;
    return `{"rows":[${listed}]}`;
  }

  pick(prefixes: string[], fields: readonly string[], unlessZero?: string): string {
    const pathOf = (field: string) => `$."${field}"`;
    const values = fields.map(() => 'body -> ?').join(', ');
    const [condition, ...tested] = unlessZero ? ['AND body ->> ? IS NOT 0', pathOf(unlessZero)] : [''];
    const range = this.db
      .prepare(`SELECT json_array(${values}) FROM documents WHERE id BETWEEN ? AND ? ${condition} ORDER BY id`)
      .pluck();
    const paths = fields.map(pathOf);
    return `[${ownPrefixes(prefixes)
      .flatMap(prefix => range.all(...paths, prefix, afterAll(prefix), ...tested))
      .join(',')}]`;
  }

  query(view: string, options: ViewOptions): string {
    return this.documents.lists.query(view, options);
  }

  find(search: TextSearch): string {
    return `{"docs":[${this.documents.lists.find(search).join(',')}]}`;
  }

  write(docs: NewDocument[], { sync = false, atomic = false, cloud = [] }: WriteOptions = {}): WriteResult[] {
    const outgoing: Outgoing = { writes: [], files: [] };
    const now = new Date().toISOString();
    const results = this.transaction(() => {
      const written = docs.map(doc => this.writeOne(doc, sync, now, outgoing));
      const refused = written.filter((result): result is Refusal => !result.ok);
      if (atomic && refused.length)
        throw new DatabaseError(refused[0]!.error === 'invalid' ? 400 : 409, refused[0]!.message, refused);
      outgoing.writes.push(...cloud);
      if (outgoing.writes.length) this.append(outgoing.writes);
      for (const { id, name } of outgoing.files) this.waitingFiles.append(id, name, false);
      return written;
    });
    if (outgoing.writes.length || outgoing.files.length) this.appended();
    return results;
  }

  getAttachment(id: string, name: string): Attachment {
    const file = this.documents.files.get(id, name) ?? (this.waitingFiles.isRemoved(id, name) ? NO_FILE : undefined);
    if (!file) throw new DatabaseError(404, `"${id}" has no attachment "${name}".`);
    return { content_type: file.type, data: file.data.toString('base64'), length: file.data.length };
  }

  /** Attaches to the document, which gets a new revision; a missing document is made. */
  putAttachment(id: string, name: string, rev: string | undefined, file: Attachment): WriteResult {
    const doc = this.documents.get(id)?.doc ?? { _id: id };
    return this.write([{ ...doc, _rev: rev, _attachments: { ...doc._attachments, [name]: file } }])[0]!;
  }

  removeAttachment(id: string, name: string, rev: string): WriteResult {
    return this.transaction(() => {
      const stored = this.documents.get(id);
      if (!stored) throw missing(id);
      if (stored.rev !== rev) return conflict(id);
      this.documents.files.remove(id, name);
      const { [name]: _, ..._attachments } = stored.doc._attachments ?? {};
      return this.write([{ ...stored.doc, _attachments }])[0]!;
    });
  }

  keepFile(id: string, name: string, contentType: string, data: Uint8Array): boolean {
    return this.transaction(() => {
      if (this.waitingFiles.has(id, name)) return this.documents.files.get(id, name) !== undefined;
      this.documents.files.store(id, name, 'fetched', contentType, data);
      const stored = this.documents.get(id);
      if (stored) this.documents.amend(id, stored);
      return true;
    });
  }

  markNoFile(id: string, name: string): void {
    this.transaction(() => {
      const { files } = this.documents;
      if (!files.get(id, name)) files.store(id, name, 'none', 'text/plain', new Uint8Array());
    });
  }

  collectionStamp(name: string): string | null {
    const stamp = this.db.prepare('SELECT synced_at FROM collections WHERE name = ?').pluck().get(name);
    return (stamp as string | undefined) ?? null;
  }

  setCollectionStamp(name: string, time: string): void {
    this.db.prepare('INSERT OR REPLACE INTO collections VALUES (?, ?)').run(name, time);
  }

  writePulled(collection: string, records: CloudDocument[]): PulledDocuments {
    return this.transaction(() => this.pulled.write(collection, records));
  }

  appendWrites(writes: CloudWrite[]): string {
    const id = this.transaction(() => this.append(writes));
    this.appended();
    return id;
  }

  next(limit: number): CloudCommit[] {
    return this.outbox.next(limit);
  }

  done(id: string, stamps: CloudCommitAnswer['stamps'] = []): void {
    this.transaction(() => {
      for (const { collection, key, $syncedAt } of stamps) {
        const stored = this.documents.get(`${collection}:${key}`);
        if (stored) this.documents.amend(stored.doc._id, stored, { ...stored.doc, $syncedAt });
      }
      this.outbox.remove(id);
    });
  }

  removeEntry(id: string): void {
    this.transaction(() => this.outbox.remove(id));
  }

  setAside(id: string, reason: string): void {
    this.transaction(() => {
      for (const { collection, key, kind } of this.outbox.setAside(id, reason)) {
        const stored = kind === 'set' ? this.documents.get(`${collection}:${key}`) : undefined;
        // The cloud has no such record: the next change brings all of it along, or other tills would get a part.
        if (stored) this.documents.markSent(stored, false);
      }
    });
  }

  removeCloudFile(id: string, name: string): void {
    this.waitingFiles.append(id, name, true);
    this.appended();
  }

  nextFile(after: number): WaitingFile | undefined {
    return this.transaction(() => this.waitingFiles.next(after));
  }

  /** Answers the file when it now lies in the cloud. */
  fileDone(place: number, isRefused = false): { id: string; name: string } | undefined {
    const file = this.transaction(() => {
      const file = this.waitingFiles.remove(place);
      if (file && !isRefused) this.tellOfFile(file.id, fileMark(file.name, file.data));
      return file;
    });
    this.appended();
    return file?.data && !isRefused ? { id: file.id, name: file.name } : undefined;
  }

  refused() {
    return this.outbox.refused();
  }

  waiting(collection: string): CloudWrite[] {
    return this.outbox.waiting(collection);
  }

  outboxSize(): number {
    return this.outbox.size() + this.waitingFiles.size();
  }

  historyState(): HistoryState {
    return this.confirmed.state();
  }

  changeHistory(changes: HistoryState): void {
    this.withoutWaiting(() => this.confirmed.change(changes));
  }

  keepConfirmed(mark: string, entries: Confirmed[]): void {
    this.withoutWaiting(() => this.confirmed.keep(mark, entries));
  }

  confirmedMarks(after: number, limit: number) {
    return this.confirmed.marks(after, limit);
  }

  confirmedEntries(places: number[]) {
    return this.confirmed.entries(places);
  }

  confirmAgain(places: number[], mark: string): void {
    this.transaction(() => this.confirmed.confirmAgain(places, mark));
  }

  held(since: string, after: number): HeldPortion {
    const { docs, place } = this.confirmed.stampedAfter(since, after, HELD_AT_ONCE);
    return { records: this.transaction(() => docs.flatMap(doc => this.asHeld(doc))), place };
  }

  caughtUp(mark: string, since: string, untold: Rollback): void {
    this.transaction(() => {
      this.db.prepare('UPDATE collections SET synced_at = min(synced_at, ?)').run(since);
      this.confirmed.change({ mark, untold, resending: undefined });
    });
  }

  /** A document as the server once had it: what still waits here will be added there, and must not count twice. */
  private asHeld(doc: FieldMap): HeldPortion['records'] {
    const id = String(doc['_id']);
    const [collection, key] = [collectionOf(id), keyOf(id)];
    const waiting = this.outbox.waitingFor(collection, key);
    if (!collection || waiting.some(({ kind }) => kind === 'set')) return [];
    const data = cloudFields(doc);
    const counted = COUNTED[collection];
    if (counted)
      for (const { fields } of waiting) {
        const added = (fields[counted] as CloudIncrement | undefined)?.$increment;
        if (added) data[counted] = withoutNoise(toNumber(data[counted]) - added);
      }
    for (const name of this.documents.files.writtenHere(id))
      if (!this.waitingFiles.has(id, name)) this.waitingFiles.append(id, name, false);
    return [{ kind: 'held', collection, key, at: String(doc['$syncedAt']), data }];
  }

  private writeOne(doc: NewDocument, sync: boolean, now: string, outgoing: Outgoing): WriteResult {
    const id = doc._id;
    if (typeof id !== 'string' || !id)
      return { id: String(id), error: 'invalid', message: 'A document needs an id to be stored.' };
    const before = this.documents.get(id);
    if (before?.rev !== (doc._rev || undefined)) return conflict(id);
    const sends = sync && this.syncs && !id.startsWith('local:') && collectionOf(id) !== '';
    const target = { collection: collectionOf(id), key: keyOf(id) };

    if (doc['_deleted'] === true) {
      if (!before) return { id, error: 'missing', message: `There is no document "${id}".` };
      // What is in a lot that goes is taken out: the cloud may know of more in it, or less.
      const counted = COUNTED[target.collection];
      const taken = counted && { [counted]: increment(0 - toNumber(before.doc[counted])) };
      if (sends)
        outgoing.writes.push({ ...target, kind: 'merge', fields: { ...taken, _deleted: true, $updatedAt: now } });
      return { ok: true, id, rev: this.documents.erase(id, before) };
    }

    const stamps = sync ? newStamps(before?.doc, doc, now) : {};
    const fields: FieldMap = { ...doc, ...stamps, _id: id };
    for (const name of CLOUD_FIELDS) if (before?.doc[name]) fields[name] = before.doc[name];
    const hasFiles = doc._attachments ?? before?.doc._attachments;
    const uploads = hasFiles ? this.documents.files.follow(id, doc._attachments) : [];
    const sent = sends || (before?.sent === 1 && sameValue(cloudFields(before.doc), cloudFields(fields)));
    const { _rev } = this.documents.store(id, before, fields, sent);
    const result = { ok: true, id, rev: _rev!, ...(sync && { stamps }) } as const;
    if (!sends) return result;
    outgoing.writes.push(...changesFor(before, fields).map(write => ({ ...target, ...write })));
    outgoing.files.push(...uploads.map(name => ({ id, name })));
    return uploads.length ? { ...result, uploads } : result;
  }

  /** Puts writes into the outbox and notes the documents that are whole in the cloud with them. */
  private append(writes: CloudWrite[]): string {
    for (const { collection, key, kind, fields } of writes) {
      const stored = kind === 'set' || kind === 'merge' ? this.documents.get(`${collection}:${key}`) : undefined;
      if (!stored || stored.sent) continue;
      const record = Object.entries(cloudFields(stored.doc));
      if (record.every(([name, value]) => name === '_id' || sameValue(value, fields[name])))
        this.documents.markSent(stored, true);
    }
    return this.outbox.append(writes);
  }

  /** The other tills hear of the file with its record. */
  private tellOfFile(id: string, mark: FieldMap): void {
    const stored = this.documents.get(id);
    if (!stored?.sent) return;
    const write = { collection: collectionOf(id), key: keyOf(id), kind: 'update', fields: mark } as const;
    this.documents.amend(id, stored, applyWrite(stored.doc, write));
    this.outbox.append([write]);
  }

  /** The log keeps its order, so this is on disk before anything that follows from it; no sale waits for it. */
  private withoutWaiting(work: () => void): void {
    this.db.pragma('synchronous = NORMAL');
    try {
      this.transaction(work);
    } finally {
      this.db.pragma('synchronous = FULL');
    }
  }

  private transaction<Result>(work: () => Result): Result {
    return this.db.inTransaction ? work() : this.db.transaction(work).immediate();
  }
}

const missing = (id: string) => new DatabaseError(404, `There is no document "${id}".`);

const conflict = (id: string): Refusal => ({
  id,
  error: 'conflict',
  message: `"${id}" has changed since it was read.`,
});

/** The least that brings the cloud's record to the same state; nothing when it is there already. */
function changesFor(before: Stored | undefined, fields: FieldMap): Pick<CloudWrite, 'kind' | 'fields'>[] {
  const now = cloudFields(fields);
  if (!before) return [{ kind: 'set', fields: now }];
  const was = cloudFields(before.doc);
  // The cloud may lack what was written here without it: then it gets the whole record.
  const changes = before.sent ? changedFields(was, now) : now;
  if (!changes) return [];
  const counted = COUNTED[collectionOf(before.doc._id)];
  if (!counted || changes[counted] === undefined) return [{ kind: 'merge', fields: changes }];
  const change = increment(withoutNoise(toNumber(now[counted]) - toNumber(was[counted])));
  const told = { kind: 'merge', fields: { ...changes, [counted]: change } } as const;
  return before.sent ? [told] : [{ kind: 'create', fields: was }, told];
}

/** A caller that sets the stamps himself keeps them. */
function newStamps(before: StoredDocument | undefined, doc: NewDocument, now: string) {
  const stamps: { $createdAt?: string; $updatedAt?: string } = {};
  if (!before && !doc['$createdAt']) stamps.$createdAt = now;
  if (!doc['$updatedAt'] || doc['$updatedAt'] === before?.['$updatedAt']) stamps.$updatedAt = now;
  return stamps;
}
