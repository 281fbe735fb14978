import type { Database } from 'better-sqlite3';
import type { Attachment, StoredDocument } from '../../contracts/database';

export type FileOrigin = 'written' | 'fetched' | 'none';

export interface StoredFile {
  type: string;
  data: Buffer;
}

/** The attachments' tables. A document's text holds only what its attachments are, never their data. */
export class Files {
  private readonly put;
  private readonly one;
  private readonly drop;
  private readonly dropAll;
  private readonly dropAnswers;
  private readonly written;
  private readonly all;

  constructor(db: Database) {
    this.put = db.prepare('INSERT OR REPLACE INTO files (id, name, origin, type, data) VALUES (?, ?, ?, ?, ?)');
    this.one = db.prepare('SELECT type, data FROM files WHERE id = ? AND name = ?');
    this.drop = db.prepare('DELETE FROM files WHERE id = ? AND name = ?');
    this.dropAll = db.prepare('DELETE FROM files WHERE id = ?');
    this.dropAnswers = db.prepare("DELETE FROM files WHERE id = ? AND origin = 'none'");
    this.written = db.prepare("SELECT name FROM files WHERE id = ? AND origin = 'written'").pluck();
    this.all = db
      .prepare("SELECT name, type, length(data) FROM files WHERE id = ? AND origin <> 'none' ORDER BY name")
      .raw();
  }

  get(id: string, name: string): StoredFile | undefined {
    return this.one.get(id, name) as StoredFile | undefined;
  }

  store(id: string, name: string, origin: FileOrigin, type: string, data: Uint8Array): void {
    this.put.run(id, name, origin, type, Buffer.from(data.buffer, data.byteOffset, data.byteLength));
  }

  remove(id: string, name: string): void {
    this.drop.run(id, name);
  }

  removeAll(id: string): void {
    this.dropAll.run(id);
  }

  /** The cloud may have a file now for which it had none. */
  askAgain(id: string): void {
    this.dropAnswers.run(id);
  }

  /**
   * Brings the stored files in line with the attachments of a written document, and answers the names of those that
   * are new. Files that are no longer named go, but for copies of the cloud's files: they may have been
   * fetched while the page that writes had the document open.
   */
  follow(id: string, attachments: StoredDocument['_attachments'] = {}): string[] {
    const fresh: string[] = [];
    for (const [name, { data, content_type }] of Object.entries(attachments)) {
      if (data === undefined) continue;
      const bytes = Buffer.from(data, 'base64');
      const old = this.get(id, name);
      if (old?.data.equals(bytes) && old.type === content_type) continue;
      this.store(id, name, 'written', content_type ?? 'application/octet-stream', bytes);
      if (bytes.length) fresh.push(name);
    }
    for (const name of this.writtenHere(id)) if (!(name in attachments)) this.remove(id, name);
    return fresh;
  }

  /** The names of the document's files that were taken on this computer. */
  writtenHere(id: string): string[] {
    return this.written.all(id) as string[];
  }

  stubs(id: string): Record<string, Attachment> | undefined {
    const rows = this.all.all(id) as [string, string, number][];
    if (!rows.length) return undefined;
    return Object.fromEntries(rows.map(([name, content_type, length]) => [name, { content_type, length, stub: true }]));
  }
}
