/*
 * Stores the writes meant for the cloud until they are sent, in two tables: one row per commit and
 * one per write, joined by the commit's `seq`. `append` adds commits, `next` hands out the oldest,
 * and `remove` deletes one for good. `setAside` keeps a commit with the reason for its refusal,
 * after which it no longer counts as waiting. No method opens a transaction, so a commit and its
 * writes stand together only if the caller provides one.
 */
import type { Database } from 'better-sqlite3';
import { randomUUID } from 'node:crypto';
import { LARGEST_COMMIT, type CloudCommit, type CloudWrite } from '../../contracts/cloud';

/**
 * As stored: `fields` is JSON text until `parsed` reads it.
 */
type WriteRow = Omit<CloudWrite, 'fields'> & { fields: string };

/** The outbox's tables. An entry is a commit. */
export class OutboxTables {
  private readonly addEntry;
  private readonly addWrite;
  private readonly writesOf;
  private readonly seqOf;

  constructor(private readonly db: Database) {
    this.addEntry = db.prepare('INSERT INTO outbox (id) VALUES (?)');
    this.addWrite = db.prepare('INSERT INTO outbox_writes VALUES (?, ?, ?, ?, ?, ?)');
    this.seqOf = db.prepare('SELECT seq FROM outbox WHERE id = ?').pluck();
    this.writesOf = db.prepare(
      'SELECT collection, key, kind, fields FROM outbox_writes WHERE entry = ? ORDER BY position',
    );
  }

  /** The writes of one call are one commit; answers its id. */
  append(writes: CloudWrite[]): string {
    // Writes cut into several commits are answered with the id of the first. An empty list still
    // adds one commit, without writes.
    const [id] = asCommits(writes).map(commit => this.add(commit));
    return id!;
  }

  /**
   * Reading takes nothing away: the same commits come again until they are removed or set aside.
   */
  next(limit: number): CloudCommit[] {
    const waiting = this.db.prepare('SELECT seq, id FROM outbox WHERE refused IS NULL ORDER BY seq LIMIT ?').raw();
    return (waiting.all(limit) as [number, string][]).map(([seq, id]) => ({
      id,
      writes: this.read(seq),
    }));
  }

  remove(id: string): void {
    // Looked up first, since the row that links id and `seq` is deleted below.
    const seq = this.seqOf.get(id);
    this.db.prepare('DELETE FROM outbox_writes WHERE entry = ?').run(seq);
    this.db.prepare('DELETE FROM outbox WHERE seq = ?').run(seq);
  }

  /** Answers what the entry was to write. */
  setAside(id: string, reason: string): CloudWrite[] {
    this.db.prepare('UPDATE outbox SET refused = ? WHERE id = ?').run(reason, id);
    return this.read(this.seqOf.get(id) as number);
  }

  refused(): { id: string; reason: string; writes: CloudWrite[] }[] {
    const rows = this.db.prepare('SELECT seq, id, refused FROM outbox WHERE refused IS NOT NULL ORDER BY seq').raw();
    return (rows.all() as [number, string, string][]).map(([seq, id, reason]) => ({
      id,
      reason,
      writes: this.read(seq),
    }));
  }

  /**
   * In the order the writes were made, because they are applied one upon the other to a record
   * that arrives from the cloud.
   */
  waiting(collection: string): CloudWrite[] {
    const rows = this.db.prepare(
      `SELECT w.collection, w.key, w.kind, w.fields FROM outbox_writes w JOIN outbox o ON o.seq = w.entry
       WHERE w.collection = ? AND o.refused IS NULL ORDER BY w.entry, w.position`,
    );
    return parsed(rows.all(collection) as WriteRow[]);
  }

  waitingFor(collection: string, key: string): CloudWrite[] {
    const rows = this.db.prepare(
      `SELECT w.collection, w.key, w.kind, w.fields FROM outbox_writes w JOIN outbox o ON o.seq = w.entry
       WHERE w.collection = ? AND w.key = ? AND o.refused IS NULL`,
    );
    return parsed(rows.all(collection, key) as WriteRow[]);
  }

  /** Whether a write to the collection waits, or was set aside. */
  holds(collection: string): boolean {
    return !!this.db.prepare('SELECT 1 FROM outbox_writes WHERE collection = ? LIMIT 1').get(collection);
  }

  size(): number {
    return this.db.prepare('SELECT COUNT(*) FROM outbox WHERE refused IS NULL').pluck().get() as number;
  }

  private read(entry: number): CloudWrite[] {
    return parsed(this.writesOf.all(entry) as WriteRow[]);
  }

  private add(writes: CloudWrite[]): string {
    const id = randomUUID();
    const entry = this.addEntry.run(id).lastInsertRowid;
    // The values go in by place, so their order must be that of the table's columns. `position`
    // brings the writes back in their order.
    writes.forEach(({ collection, key, kind, fields }, position) =>
      this.addWrite.run(entry, position, collection, key, kind, JSON.stringify(fields)),
    );
    return id;
  }
}

/** What no request can carry goes in parts, one behind the other: refused as a whole, it would never leave this till. */
function asCommits(writes: CloudWrite[]): CloudWrite[][] {
  const commits: CloudWrite[][] = [[]];
  let room = LARGEST_COMMIT;
  for (const write of writes) {
    const size = Buffer.byteLength(JSON.stringify(write)) + 1;
    // A new commit begins only if the current one holds something, so a write larger than the
    // limit goes alone and leaves no empty commit before it. With a limit of 100, sizes 60, 30 and
    // 20 become 60 and 30, then 20.
    if (size > room && room < LARGEST_COMMIT) {
      commits.push([]);
      room = LARGEST_COMMIT;
    }
    commits.at(-1)!.push(write);
    room -= size;
  }
  return commits;
}

/**
 * Text that is not JSON throws a SyntaxError, which `isDamage` counts as damage to the file.
 */
function parsed(rows: WriteRow[]): CloudWrite[] {
  return rows.map(row => ({ ...row, fields: JSON.parse(row.fields) as CloudWrite['fields'] }));
}
