import type { Database } from 'better-sqlite3';
import { randomBytes } from 'node:crypto';
import type { FieldMap } from '../../contracts/cloud';
import type { StoredDocument } from '../../contracts/database';
import { Files } from './files';
import { Lists } from './lists';
import type { View } from './views';

export interface Stored {
  seq: number;
  rev: string;
  /** 1 when the cloud has every field, or will get it from the outbox. */
  sent: 0 | 1;
  doc: StoredDocument;
}

/** The table of documents, with everything that changes along with it: revisions, files, views and search lines. */
export class Documents {
  readonly files: Files;
  readonly lists: Lists;
  private readonly select;
  private readonly insert;
  private readonly replace;
  private readonly mark;
  private readonly remove;
  /** Revisions differ between two starts too: a page may still hold one from before. */
  private readonly tag = randomBytes(6).toString('hex');
  private revisions = 0;

  constructor(db: Database, views?: Record<string, View>) {
    this.files = new Files(db);
    this.lists = new Lists(db, views);
    this.select = db.prepare('SELECT seq, rev, sent, body FROM documents WHERE id = ?');
    this.insert = db.prepare('INSERT INTO documents (id, rev, sent, body) VALUES (?, ?, ?, ?)');
    this.replace = db.prepare('UPDATE documents SET rev = ?, sent = ?, body = ? WHERE seq = ?');
    this.mark = db.prepare('UPDATE documents SET sent = ? WHERE seq = ?');
    this.remove = db.prepare('DELETE FROM documents WHERE seq = ?');
  }

  text(id: string): string | undefined {
    return (this.select.get(id) as { body: string } | undefined)?.body;
  }

  get(id: string): Stored | undefined {
    const row = this.select.get(id) as (Omit<Stored, 'doc'> & { body: string }) | undefined;
    return row && { seq: row.seq, rev: row.rev, sent: row.sent, doc: JSON.parse(row.body) as StoredDocument };
  }

  /** Stores the fields as the document's next revision. */
  store(id: string, before: Stored | undefined, fields: FieldMap, sent: boolean): StoredDocument {
    const rev = this.nextRevision(before);
    const hasFiles = fields['_attachments'] ?? before?.doc._attachments;
    const doc = whole(id, rev, fields, hasFiles ? this.files.stubs(id) : undefined);
    const body = JSON.stringify(doc);
    const seq = before?.seq ?? Number(this.insert.run(id, rev, sent ? 1 : 0, body).lastInsertRowid);
    if (before) this.replace.run(rev, sent ? 1 : 0, body, seq);
    this.lists.changed(seq, before?.doc, doc);
    return doc;
  }

  /** Changes what is not the page's business (stamps, fetched files) under the same revision. */
  amend(id: string, stored: Stored, fields: FieldMap = stored.doc): StoredDocument {
    const doc = whole(id, stored.rev, fields, this.files.stubs(id));
    this.replace.run(stored.rev, stored.sent, JSON.stringify(doc), stored.seq);
    return doc;
  }

  markSent({ seq }: Stored, isSent: boolean): void {
    this.mark.run(isSent ? 1 : 0, seq);
  }

  /** Answers the revision that the removal has. */
  erase(id: string, stored: Stored): string {
    this.remove.run(stored.seq);
    this.lists.changed(stored.seq, stored.doc, undefined);
    this.files.removeAll(id);
    return this.nextRevision(stored);
  }

  private nextRevision(before: Stored | undefined): string {
    return `${parseInt(before?.rev ?? '0', 10) + 1}-${this.tag}${(++this.revisions).toString(36)}`;
  }
}

/** What the cloud gets of a document: neither revisions, attachments and page-only fields, nor the server's stamp. */
export function cloudFields(doc: FieldMap): FieldMap {
  return Object.fromEntries(
    Object.entries(doc).filter(
      ([name, value]) =>
        value !== undefined &&
        name !== '$syncedAt' &&
        (!name.startsWith('_') || name === '_id' || (name === '_deleted' && value === true)),
    ),
  );
}

function whole(
  id: string,
  rev: string,
  { _id, _rev, _attachments, ...fields }: FieldMap,
  stubs: StoredDocument['_attachments'],
): StoredDocument {
  return { _id: id, _rev: rev, ...fields, ...(stubs && { _attachments: stubs }) };
}
