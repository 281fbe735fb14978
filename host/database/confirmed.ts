import type { Database } from 'better-sqlite3';
import { deflateRawSync, inflateRawSync } from 'node:zlib';
import type { FieldMap } from '../../contracts/cloud';
import { KEPT_DAYS, stampOf, type Confirmed } from '../../contracts/history';
import type { HistoryState, KeptEntry } from './account-store';

const DAY = 24 * 60 * 60_000;
/** Old entries that go with each new one: a server whose clock has leapt ahead doesn't take them all at once. */
const FORGOTTEN_AT_ONCE = 4;
/** Bytes after which a portion of entries ends. */
const PORTION_SIZE = 4 * 1024 * 1024;

/** What the server has confirmed lately, and how far this till has heard of its history. */
export class ConfirmedTables {
  private readonly add;
  private readonly oldest;
  private readonly drop;
  private readonly read;
  private readonly write;

  constructor(private readonly db: Database) {
    this.add = db.prepare('INSERT INTO confirmed (mark, entry) VALUES (?, ?)');
    this.oldest = db.prepare<[number], Omit<KeptEntry, 'entry'>>(
      'SELECT seq AS place, mark FROM confirmed ORDER BY seq LIMIT ?',
    );
    this.drop = db.prepare('DELETE FROM confirmed WHERE seq = ?');
    this.read = db.prepare<[], string>('SELECT state FROM history').pluck();
    this.write = db.prepare('INSERT OR REPLACE INTO history VALUES (1, ?)');
  }

  state(): HistoryState {
    return JSON.parse(this.read.get() ?? '{}') as HistoryState;
  }

  change(changes: HistoryState): void {
    this.write.run(JSON.stringify({ ...this.state(), ...changes }));
  }

  keep(mark: string, entries: Confirmed[]): void {
    for (const entry of entries) this.add.run(mark, deflateRawSync(JSON.stringify(entry), { level: 1 }));
    // By the server's clock, as everything here.
    const limit = new Date(Date.parse(stampOf(mark)) - KEPT_DAYS * DAY).toISOString();
    const old = this.oldest.all(FORGOTTEN_AT_ONCE * entries.length).filter(entry => entry.mark < limit);
    for (const { place } of old) this.drop.run(place);
    if (old.length) this.change({ forgotten: old.at(-1)!.mark });
  }

  marks(after: number, limit: number): Omit<KeptEntry, 'entry'>[] {
    return this.db
      .prepare<unknown[], KeptEntry>('SELECT seq AS place, mark FROM confirmed WHERE seq > ? ORDER BY seq LIMIT ?')
      .all(after, limit);
  }

  /** The first of these entries, as many as one request should carry. */
  entries(places: number[]): KeptEntry[] {
    const one = this.db.prepare<[number], { mark: string; entry: Buffer }>('SELECT * FROM confirmed WHERE seq = ?');
    const entries: KeptEntry[] = [];
    let size = 0;
    for (const place of places) {
      const { mark, entry } = one.get(place)!;
      const text = inflateRawSync(entry);
      entries.push({ place, mark, entry: JSON.parse(text.toString()) as Confirmed });
      if ((size += text.length) > PORTION_SIZE) break;
    }
    return entries;
  }

  confirmAgain(places: number[], mark: string): void {
    const update = this.db.prepare('UPDATE confirmed SET mark = ? WHERE seq = ?');
    for (const place of places) update.run(mark, place);
  }

  /** Of so many documents behind a place, those that the server had stamped later; and the last place, if any. */
  stampedAfter(stamp: string, after: number, limit: number): { docs: FieldMap[]; place?: number } {
    const rows = this.db
      .prepare<unknown[], [number, string | null]>(
        `SELECT seq, iif(sent AND body ->> '$."$syncedAt"' > ?, body, NULL) FROM documents
         WHERE seq > ? ORDER BY seq LIMIT ?`,
      )
      .raw()
      .all(stamp, after, limit);
    return { docs: rows.flatMap(([, body]) => (body ? [JSON.parse(body) as FieldMap] : [])), place: rows.at(-1)?.[0] };
  }
}
