import type { Database } from 'better-sqlite3';
import { randomUUID } from 'node:crypto';
import type { CloudWrite } from '../../contracts/cloud';
import type { OutboxEntry } from './account-store';

/** The most writes that the server takes in one commit. */
const COMMIT_SIZE = 500;

type WriteRow = Omit<CloudWrite, 'fields' | 'kind'> & { kind: CloudWrite['kind'] | 'file'; fields: string };

/** The outbox's tables. An entry is a commit, or the upload of one attachment (its write has the kind "file"). */
export class OutboxTables {
  private readonly addEntry;
  private readonly addWrite;
  private readonly writesOf;

  constructor(private readonly db: Database) {
    this.addEntry = db.prepare('INSERT INTO outbox (id) VALUES (?)');
    this.addWrite = db.prepare('INSERT INTO outbox_writes VALUES (?, ?, ?, ?, ?, ?)');
    this.writesOf = db.prepare(
      'SELECT collection, key, kind, fields FROM outbox_writes WHERE entry = ? ORDER BY position',
    );
  }

  /** Writes of one call stay together as far as the server takes them; answers the first entry's id. */
  append(writes: CloudWrite[]): string {
    const ids: string[] = [];
    for (let start = 0; start < Math.max(writes.length, 1); start += COMMIT_SIZE)
      ids.push(this.add(writes.slice(start, start + COMMIT_SIZE)));
    return ids[0]!;
  }

  appendFile(collection: string, key: string, name: string): void {
    this.add([{ collection, key, kind: 'file', fields: name }]);
  }

  next(limit: number): OutboxEntry[] {
    const page = this.db.prepare('SELECT seq, id FROM outbox WHERE refused IS NULL AND seq > ? ORDER BY seq LIMIT ?');
    const entries: OutboxEntry[] = [];
    let last = 0;
    while (entries.length < limit) {
      const waiting = page.raw().all(last, Math.min(limit - entries.length, COMMIT_SIZE)) as [number, string][];
      if (!waiting.length) break;
      for (const [seq, id] of waiting) {
        const rows = this.writesOf.all(seq) as WriteRow[];
        const entry = rows[0]?.kind === 'file' ? this.file(id, rows[0]) : commit(id, rows);
        if (entry) entries.push(entry);
        // Removed or emptied since: there is nothing left to upload.
        else this.remove(id);
        last = seq;
      }
    }
    return entries;
  }

  /** Answers the attachment when the entry was its upload. */
  remove(id: string): { id: string; name: string } | undefined {
    const seq = this.db.prepare('SELECT seq FROM outbox WHERE id = ?').pluck().get(id) as number | undefined;
    if (seq === undefined) return undefined;
    const [first] = this.writesOf.all(seq) as WriteRow[];
    this.db.prepare('DELETE FROM outbox_writes WHERE entry = ?').run(seq);
    this.db.prepare('DELETE FROM outbox WHERE seq = ?').run(seq);
    return first?.kind === 'file' ? { id: `${first.collection}:${first.key}`, name: first.fields } : undefined;
  }

  setAside(id: string, reason: string): void {
    this.db.prepare('UPDATE outbox SET refused = ? WHERE id = ?').run(reason, id);
  }

  refused(): { id: string; reason: string; writes: CloudWrite[] }[] {
    const rows = this.db.prepare('SELECT seq, id, refused FROM outbox WHERE refused IS NOT NULL ORDER BY seq').raw();
    return (rows.all() as [number, string, string][]).map(([seq, id, reason]) => ({
      id,
      reason,
      writes: parsed(this.writesOf.all(seq) as WriteRow[]),
    }));
  }

  waiting(collection: string): CloudWrite[] {
    const rows = this.db.prepare(
      `SELECT w.collection, w.key, w.kind, w.fields FROM outbox_writes w JOIN outbox o ON o.seq = w.entry
       WHERE w.collection = ? AND o.refused IS NULL ORDER BY w.entry, w.position`,
    );
    return parsed(rows.all(collection) as WriteRow[]);
  }

  size(): number {
    return this.db.prepare('SELECT COUNT(*) FROM outbox WHERE refused IS NULL').pluck().get() as number;
  }

  private add(writes: (CloudWrite | WriteRow)[]): string {
    const id = randomUUID();
    const entry = this.addEntry.run(id).lastInsertRowid;
    writes.forEach(({ collection, key, kind, fields }, position) =>
      this.addWrite.run(entry, position, collection, key, kind, kind === 'file' ? fields : JSON.stringify(fields)),
    );
    return id;
  }

  private file(id: string, { collection, key, fields: name }: WriteRow): OutboxEntry | undefined {
    const row = this.db
      .prepare("SELECT type, data FROM files WHERE id = ? AND name = ? AND origin = 'written'")
      .get(`${collection}:${key}`, name) as { type: string; data: Buffer } | undefined;
    return row?.data.length
      ? { kind: 'file', id, collection, key, name, contentType: row.type, data: row.data }
      : undefined;
  }
}

const commit = (id: string, rows: WriteRow[]): OutboxEntry => ({ kind: 'commit', id, writes: parsed(rows) });

function parsed(rows: WriteRow[]): CloudWrite[] {
  return rows.flatMap(({ kind, fields, ...row }) =>
    kind === 'file' ? [] : [{ ...row, kind, fields: JSON.parse(fields) as CloudWrite['fields'] }],
  );
}
