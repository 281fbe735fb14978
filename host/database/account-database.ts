import type { Database, Statement } from 'better-sqlite3';
import { randomBytes } from 'node:crypto';
import type { CloudCommitAnswer, CloudDocument, CloudWrite, FieldMap } from '../../contracts/cloud';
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
import type { PulledDocuments, PullOptions } from './account-store';
import { DatabaseError } from './database-error';
import { Files } from './files';
import { afterAll, collectionOf, keyOf, rangeOf } from './keys';
import { Lists } from './lists';
import { OutboxTables } from './outbox';
import { openFile } from './schema';
import type { View } from './views';

interface Stored {
  seq: number;
  rev: string;
  sent: 0 | 1;
  body: string;
}

type Refusal = Extract<WriteResult, { error: string }>;

/** Collections without which a shop has not begun: a database that holds none of them is new. */
const BEGUN = ['contacts', 'items', 'receipts', 'customers'];

/** One account's documents on this computer. All calls answer at once; ranges answer JSON text. */
export class AccountDatabase {
  /** Called after a transaction that put something into the outbox. */
  appended: () => void = () => {};
  private readonly db: Database;
  private readonly lists: Lists;
  private readonly files: Files;
  private readonly outbox: OutboxTables;
  private readonly select;
  private readonly insert;
  private readonly replace;
  private readonly remove;
  private revisions = 0;
  private readonly revisionTag = randomBytes(6).toString('hex');

  constructor(
    folder: string,
    /** False for the demo account: its documents never enter the outbox. */
    public syncs: boolean,
    views?: Record<string, View>,
  ) {
    this.db = openFile(folder);
    try {
      this.lists = new Lists(this.db, views);
      this.files = new Files(this.db);
      this.outbox = new OutboxTables(this.db);
      this.select = this.db.prepare('SELECT seq, rev, sent, body FROM documents WHERE id = ?');
      this.insert = this.db.prepare('INSERT INTO documents (id, rev, sent, body) VALUES (?, ?, ?, ?)');
      this.replace = this.db.prepare('UPDATE documents SET rev = ?, sent = ?, body = ? WHERE seq = ?');
      this.remove = this.db.prepare('DELETE FROM documents WHERE seq = ?');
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
    const stored = this.stored(id);
    if (!stored) throw new DatabaseError(404, `There is no document "${id}".`);
    return stored.body;
  }

  allDocs(options: RangeOptions): string {
    const { from, to, descending } = rangeOf(options);
    const what = options.include_docs ? 'id, body' : 'id, rev';
    const limit = options.limit ?? -1;
    const skip = options.skip ?? 0;
    const range = this.db
      .prepare(
        `SELECT ${what} FROM documents WHERE id BETWEEN ? AND ?
         ORDER BY id ${descending ? 'DESC' : 'ASC'} LIMIT ? OFFSET ?`,
      )
      .raw() as Statement<unknown[], [string, string]>;
    let rows: [string, string][];
    if (options.keys || options.prefixes) {
      const ranges = options.keys?.map(id => [id, id]) ?? ownPrefixes(options.prefixes!).map(id => [id, afterAll(id)]);
      const all = (descending ? ranges.reverse() : ranges).flatMap(([first, last]) => range.all(first, last, -1, 0));
      rows = all.slice(skip, limit < 0 ? undefined : skip + limit);
    } else rows = range.all(from, to, limit, skip);
    if (options.include_docs) {
      const texts = rows.map(([id, body]) => `{"id":${JSON.stringify(id)},"doc":${body}}`);
      return `{"rows":[${texts.join(',')}]}`;
    }
    return JSON.stringify({ rows: rows.map(([id, rev]) => ({ id, key: id, value: { rev } })) });
  }

  query(view: string, options: ViewOptions): string {
    return this.lists.query(view, options);
  }

  find(search: TextSearch): string {
    return `{"docs":[${this.lists.find(search).join(',')}]}`;
  }

  write(docs: NewDocument[], options: WriteOptions = {}): WriteResult[] {
    const cloud: CloudWrite[] = [];
    const files: [id: string, name: string][] = [];
    const now = new Date().toISOString();
    const results = this.transaction(() => {
      const written = docs.map(doc => this.writeOne(doc, options.sync === true, now, cloud, files));
      const refused = written.filter((result): result is Refusal => !result.ok);
      if (options.atomic && refused.length)
        throw new DatabaseError(refused[0]!.error === 'invalid' ? 400 : 409, refused[0]!.message, refused);
      cloud.push(...(options.cloud ?? []));
      if (cloud.length) this.append(cloud);
      for (const [id, name] of files) this.outbox.appendFile(collectionOf(id), keyOf(id), name);
      return written;
    });
    if (cloud.length || files.length) this.appended();
    return results;
  }

  getAttachment(id: string, name: string): Attachment {
    const file = this.files.get(id, name);
    if (!file) throw new DatabaseError(404, `"${id}" has no attachment "${name}".`);
    return { content_type: file.type, data: file.data.toString('base64'), length: file.data.length };
  }

  /** Attaches to the document, which gets a new revision; a missing document is made. */
  putAttachment(id: string, name: string, rev: string | undefined, file: Attachment): WriteResult {
    const stored = this.stored(id);
    const doc: StoredDocument = stored ? parse(stored.body) : { _id: id };
    return this.write([{ ...doc, _rev: rev, _attachments: { ...doc._attachments, [name]: file } }])[0]!;
  }

  removeAttachment(id: string, name: string, rev: string): WriteResult {
    return this.transaction(() => {
      const doc = parse(this.get(id));
      if (doc._rev !== rev) return conflict(id);
      this.files.remove(id, name);
      const { [name]: _, ...others } = doc._attachments ?? {};
      return this.write([{ ...doc, _attachments: others }])[0]!;
    });
  }

  keepFile(id: string, name: string, contentType: string, data: Uint8Array): void {
    this.transaction(() => {
      this.files.store(id, name, 'fetched', contentType, data);
      const stored = this.stored(id);
      if (stored) this.rewrite(id, stored, parse(stored.body));
    });
  }

  markNoFile(id: string, name: string): void {
    this.transaction(() => {
      if (!this.files.get(id, name)) this.files.store(id, name, 'none', 'text/plain', new Uint8Array());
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

  next(limit: number) {
    return this.transaction(() => this.outbox.next(limit));
  }

  /** Answers the attachment when the entry was its upload. */
  done(id: string, stamps: CloudCommitAnswer['stamps'] = []): { id: string; name: string } | undefined {
    return this.transaction(() => {
      const file = this.outbox.remove(id);
      for (const { collection, key, $syncedAt } of stamps) {
        const stored = this.stored(`${collection}:${key}`);
        if (stored) this.rewrite(`${collection}:${key}`, stored, { ...parse(stored.body), $syncedAt });
      }
      return file;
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

  private writeOne(
    doc: NewDocument,
    sync: boolean,
    now: string,
    cloud: CloudWrite[],
    files: [string, string][],
  ): WriteResult {
    const id = doc._id;
    if (typeof id !== 'string' || !id)
      return { id: String(id), error: 'invalid', message: 'A document needs an id to be stored.' };
    const stored = this.stored(id);
    if (stored?.rev !== (doc._rev || undefined)) return conflict(id);
    const before = stored && parse(stored.body);
    const sends = sync && this.syncs && !id.startsWith('local:') && collectionOf(id) !== '';

    if (doc['_deleted'] === true) {
      if (!stored || !before) return { id, error: 'missing', message: `There is no document "${id}".` };
      this.erase(id, stored, before);
      const fields = { _deleted: true, $updatedAt: now };
      if (sends) cloud.push({ collection: collectionOf(id), key: keyOf(id), kind: 'merge', fields });
      return { ok: true, id, rev: this.nextRevision(stored.rev) };
    }

    const stamps = sync ? newStamps(before, doc, now) : {};
    const after = { ...doc, ...stamps, _id: id } as StoredDocument;
    const fresh = doc._attachments || before?._attachments ? this.files.follow(id, doc._attachments) : [];
    const sent = sends || (stored?.sent === 1 && sameValue(outgoing(before!), outgoing(after)));
    const { _rev: rev } = this.store(id, stored, before, after, sent);
    if (sends) {
      const write = { collection: collectionOf(id), key: keyOf(id) };
      if (!before) cloud.push({ ...write, kind: 'set', fields: outgoing(after) });
      else {
        // The cloud may lack what was written here without it: then it gets the whole record.
        const fields = stored?.sent ? changedFields(outgoing(before), outgoing(after)) : outgoing(after);
        if (fields) cloud.push({ ...write, kind: 'merge', fields });
      }
      for (const name of fresh) files.push([id, name]);
    }
    return { ok: true, id, rev, ...(sync && { stamps }), ...(sends && fresh.length && { uploads: fresh }) };
  }

  private pullOne(id: string, data: FieldMap, waiting: CloudWrite[], options: PullOptions, pulled: PulledDocuments) {
    const stored = this.stored(id);
    const before = stored && parse(stored.body);
    if (before && options.newerWins && String(before['$updatedAt'] ?? '') > String(data['$updatedAt'] ?? '')) {
      pulled.unchanged.push(id);
      pulled.documents.push(before);
      return;
    }
    const record = waiting.reduce<FieldMap | undefined>(applyWrite, data);
    if (!record || record['_deleted'] === true) {
      if (!stored || !before) return;
      this.erase(id, stored, before);
      pulled.deleted.push(before);
      return;
    }
    this.files.askAgain(id);
    const after = { ...record, _id: id, $syncedAt: data['$syncedAt'] ?? null } as StoredDocument;
    if (stored && before && sameValue(outgoing(before), outgoing(after))) {
      pulled.unchanged.push(id);
      pulled.documents.push(this.rewrite(id, stored, after, 1));
      return;
    }
    if (!stored) pulled.created.push(id);
    pulled.documents.push(this.store(id, stored, before, after, true));
  }

  /** Puts writes into the outbox and notes the documents that are whole in the cloud with them. */
  private append(writes: CloudWrite[]): string {
    for (const { collection, key, kind, fields } of writes) {
      const stored = kind === 'set' || kind === 'merge' ? this.stored(`${collection}:${key}`) : undefined;
      if (!stored || stored.sent) continue;
      const record = Object.entries(outgoing(parse(stored.body)));
      if (record.every(([name, value]) => name === '_id' || sameValue(value, fields[name])))
        this.replace.run(stored.rev, 1, stored.body, stored.seq);
    }
    return this.outbox.append(writes);
  }

  private store(
    id: string,
    stored: Stored | undefined,
    before: StoredDocument | undefined,
    doc: StoredDocument,
    sent: boolean,
  ) {
    const rev = this.nextRevision(stored?.rev);
    const after = this.body(id, rev, doc);
    const body = JSON.stringify(after);
    const seq = stored?.seq ?? Number(this.insert.run(id, rev, sent ? 1 : 0, body).lastInsertRowid);
    if (stored) this.replace.run(rev, sent ? 1 : 0, body, seq);
    this.lists.changed(seq, before, after);
    return after;
  }

  /** Changes what is not the page's business (stamps, fetched files) under the same revision. */
  private rewrite(id: string, stored: Stored, doc: StoredDocument, sent = stored.sent): StoredDocument {
    const body = this.body(id, stored.rev, doc);
    this.replace.run(stored.rev, sent, JSON.stringify(body), stored.seq);
    return body;
  }

  private erase(id: string, stored: Stored, before: StoredDocument): void {
    this.remove.run(stored.seq);
    this.lists.changed(stored.seq, before, undefined);
    this.files.removeAll(id);
  }

  private body(id: string, rev: string, { _id, _rev, _attachments, ...fields }: StoredDocument) {
    const stubs = this.files.stubs(id);
    return { _id: id, _rev: rev, ...fields, ...(stubs && { _attachments: stubs }) } satisfies StoredDocument;
  }

  private stored(id: string): Stored | undefined {
    return this.select.get(id) as Stored | undefined;
  }

  private nextRevision(old = '0'): string {
    return `${parseInt(old, 10) + 1}-${this.revisionTag}${(++this.revisions).toString(36)}`;
  }

  private transaction<Result>(work: () => Result): Result {
    return this.db.inTransaction ? work() : this.db.transaction(work).immediate();
  }
}

const parse = (body: string) => JSON.parse(body) as StoredDocument;

const conflict = (id: string): Refusal => ({
  id,
  error: 'conflict',
  message: `"${id}" has changed since it was read.`,
});

/** What the cloud gets of a document: neither revisions, attachments and page-only fields, nor the server's stamp. */
function outgoing(doc: StoredDocument): FieldMap {
  return Object.fromEntries(
    Object.entries(doc).filter(
      ([name, value]) =>
        value !== undefined &&
        name !== '$syncedAt' &&
        (!name.startsWith('_') || name === '_id' || (name === '_deleted' && value === true)),
    ),
  );
}

/** In id order, without those that begin with another one: what they lead to is read once. */
function ownPrefixes(prefixes: string[]): string[] {
  const own: string[] = [];
  for (const prefix of [...prefixes].sort()) if (!own.length || !prefix.startsWith(own.at(-1)!)) own.push(prefix);
  return own;
}

/** A caller that sets the stamps himself keeps them. */
function newStamps(before: StoredDocument | undefined, doc: NewDocument, now: string) {
  const stamps: { $createdAt?: string; $updatedAt?: string } = {};
  if (!before && !doc['$createdAt']) stamps.$createdAt = now;
  if (!doc['$updatedAt'] || doc['$updatedAt'] === before?.['$updatedAt']) stamps.$updatedAt = now;
  return stamps;
}
