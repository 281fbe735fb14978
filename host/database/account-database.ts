import type { Database, Statement } from 'better-sqlite3';
import {
  type CloudCommitAnswer,
  type CloudDocument,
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
import { applyWrite, changedFields, sameValue } from '../../contracts/record-changes';
import { toNumber, withoutNoise } from '../../contracts/rules';
import type { OutboxEntry, PulledDocuments, PullOptions } from './account-store';
import { DatabaseError } from './database-error';
import { Documents, type Stored } from './documents';
import { afterAll, collectionOf, keyOf, ownPrefixes, rangeOf } from './keys';
import { OutboxTables } from './outbox';
import { openFile } from './schema';
import type { View } from './views';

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

/** Collections without which a shop has not begun: a database that holds none of them is new. */
const BEGUN = ['contacts', 'items', 'receipts', 'customers'];

/** One account's documents on this computer. All calls answer at once; reads answer JSON text. */
export class AccountDatabase {
  /** Called after a transaction that put something into the outbox. */
  appended: () => void = () => {};
  private readonly db: Database;
  private readonly documents: Documents;
  private readonly outbox: OutboxTables;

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
    } catch (error) {
      this.db.close();
      throw error;
    }
  }

  close(): void {
    this.db.close();
  }

  /** True until the account's data has come from the cloud or has been begun here. */
  isFresh(): boolean {
    if (this.db.prepare('SELECT 1 FROM collections LIMIT 1').get()) return false;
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
    return `{"rows":[${rows.map(([id, body]) => `{"id":${JSON.stringify(id)},"doc":${body}}`).join(',')}]}`;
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
      for (const { id, name } of outgoing.files) this.outbox.appendFile(collectionOf(id), keyOf(id), name);
      return written;
    });
    if (outgoing.writes.length || outgoing.files.length) this.appended();
    return results;
  }

  getAttachment(id: string, name: string): Attachment {
    const file = this.documents.files.get(id, name);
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

  keepFile(id: string, name: string, contentType: string, data: Uint8Array): void {
    this.transaction(() => {
      this.documents.files.store(id, name, 'fetched', contentType, data);
      const stored = this.documents.get(id);
      if (stored) this.documents.amend(id, stored);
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

  writePulled(collection: string, documents: CloudDocument[], options: PullOptions = {}): PulledDocuments {
    return this.transaction(() => {
      const waiting = new Map<string, CloudWrite[]>();
      for (const write of this.outbox.waiting(collection))
        waiting.set(write.key, [...(waiting.get(write.key) ?? []), write]);
      const pulled: PulledDocuments = { documents: [], created: [], unchanged: [], deleted: [] };
      for (const { key, data } of documents)
        this.pullOne(`${collection}:${key}`, data, waiting.get(key) ?? [], options, pulled);
      return pulled;
    });
  }

  appendWrites(writes: CloudWrite[]): string {
    const id = this.transaction(() => this.append(writes));
    this.appended();
    return id;
  }

  next(limit: number): OutboxEntry[] {
    return this.transaction(() => this.outbox.next(limit));
  }

  /** Answers the attachment when the entry was its upload. */
  done(id: string, stamps: CloudCommitAnswer['stamps'] = []): { id: string; name: string } | undefined {
    return this.transaction(() => {
      for (const { collection, key, $syncedAt } of stamps) {
        const stored = this.documents.get(`${collection}:${key}`);
        if (stored) this.documents.amend(stored.doc._id, stored, { ...stored.doc, $syncedAt });
      }
      return this.outbox.remove(id);
    });
  }

  removeEntry(id: string): void {
    this.transaction(() => this.outbox.remove(id));
  }

  setAside(id: string, reason: string): void {
    this.outbox.setAside(id, reason);
  }

  refused() {
    return this.outbox.refused();
  }

  waiting(collection: string): CloudWrite[] {
    return this.outbox.waiting(collection);
  }

  outboxSize(): number {
    return this.outbox.size();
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
      if (sends) outgoing.writes.push({ ...target, kind: 'merge', fields: { _deleted: true, $updatedAt: now } });
      return { ok: true, id, rev: this.documents.erase(id, before) };
    }

    const stamps = sync ? newStamps(before?.doc, doc, now) : {};
    const fields = { ...doc, ...stamps, _id: id };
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

  private pullOne(id: string, data: FieldMap, waiting: CloudWrite[], options: PullOptions, pulled: PulledDocuments) {
    const before = this.documents.get(id);
    if (before && options.newerWins && String(before.doc['$updatedAt'] ?? '') > String(data['$updatedAt'] ?? '')) {
      pulled.unchanged.push(id);
      pulled.documents.push(before.doc);
      return;
    }
    const record = waiting.reduce<FieldMap | undefined>(applyWrite, data);
    if (!record || record['_deleted'] === true) {
      if (!before) return;
      this.documents.erase(id, before);
      pulled.deleted.push(before.doc);
      return;
    }
    this.documents.files.askAgain(id);
    const fields = { ...record, _id: id, $syncedAt: data['$syncedAt'] ?? null };
    if (before && sameValue(cloudFields(before.doc), cloudFields(fields))) {
      pulled.unchanged.push(id);
      pulled.documents.push(this.documents.amend(id, { ...before, sent: 1 }, fields));
      return;
    }
    if (!before) pulled.created.push(id);
    pulled.documents.push(this.documents.store(id, before, fields, true));
  }

  /** Puts writes into the outbox and notes the documents that are whole in the cloud with them. */
  private append(writes: CloudWrite[]): string {
    for (const { collection, key, kind, fields } of writes) {
      const stored = kind === 'set' || kind === 'merge' ? this.documents.get(`${collection}:${key}`) : undefined;
      if (!stored || stored.sent) continue;
      const record = Object.entries(cloudFields(stored.doc));
      if (record.every(([name, value]) => name === '_id' || sameValue(value, fields[name])))
        this.documents.markSent(stored);
    }
    return this.outbox.append(writes);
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

/** What the cloud gets of a document: neither revisions, attachments and page-only fields, nor the server's stamp. */
function cloudFields(doc: FieldMap): FieldMap {
  return Object.fromEntries(
    Object.entries(doc).filter(
      ([name, value]) =>
        value !== undefined &&
        name !== '$syncedAt' &&
        (!name.startsWith('_') || name === '_id' || (name === '_deleted' && value === true)),
    ),
  );
}

/** A caller that sets the stamps himself keeps them. */
function newStamps(before: StoredDocument | undefined, doc: NewDocument, now: string) {
  const stamps: { $createdAt?: string; $updatedAt?: string } = {};
  if (!before && !doc['$createdAt']) stamps.$createdAt = now;
  if (!doc['$updatedAt'] || doc['$updatedAt'] === before?.['$updatedAt']) stamps.$updatedAt = now;
  return stamps;
}
