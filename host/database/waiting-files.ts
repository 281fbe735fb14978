import type { Database } from 'better-sqlite3';
import type { WaitingFile } from './account-store';
import type { Files } from './files';
import { collectionOf, keyOf } from './keys';

interface Entry {
  place: number;
  id: string;
  name: string;
  isRemoved: 0 | 1;
}

/** Attachments that the cloud has to follow. One entry for each: only the last state of a file counts. */
export class WaitingFiles {
  private readonly put;
  private readonly one;
  private readonly first;
  private readonly at;
  private readonly drop;
  private readonly count;

  constructor(
    db: Database,
    private readonly files: Files,
  ) {
    const columns = 'SELECT place, id, name, removed AS isRemoved FROM outbox_files';
    this.put = db.prepare('INSERT OR REPLACE INTO outbox_files (id, name, removed) VALUES (?, ?, ?)');
    this.one = db.prepare(`${columns} WHERE id = ? AND name = ?`);
    this.first = db.prepare(`${columns} WHERE place > ? ORDER BY place LIMIT 1`);
    this.at = db.prepare(`${columns} WHERE place = ?`);
    this.drop = db.prepare('DELETE FROM outbox_files WHERE place = ?');
    this.count = db.prepare('SELECT COUNT(*) FROM outbox_files').pluck();
  }

  append(id: string, name: string, isRemoved: boolean): void {
    this.put.run(id, name, isRemoved ? 1 : 0);
  }

  has(id: string, name: string): boolean {
    return this.one.get(id, name) !== undefined;
  }

  isRemoved(id: string, name: string): boolean {
    return (this.one.get(id, name) as Entry | undefined)?.isRemoved === 1;
  }

  next(after: number): WaitingFile | undefined {
    for (;;) {
      const entry = this.first.get(after) as Entry | undefined;
      if (!entry) return undefined;
      const { place, id, name, isRemoved } = entry;
      const file = { place, collection: collectionOf(id), key: keyOf(id), name };
      if (isRemoved) return file;
      const content = this.files.get(id, name);
      if (content?.data.length) return { ...file, content };
      // Emptied since, or gone with its document: there is nothing left to store.
      this.drop.run(place);
    }
  }

  /** Takes the entry out and answers the file as it is now; nothing when it has changed since and waits again. */
  remove(place: number): { id: string; name: string; data?: Uint8Array } | undefined {
    const entry = this.at.get(place) as Entry | undefined;
    if (!entry) return undefined;
    this.drop.run(place);
    const { id, name, isRemoved } = entry;
    return { id, name, data: isRemoved ? undefined : this.files.get(id, name)?.data };
  }

  size(): number {
    return this.count.get() as number;
  }
}
