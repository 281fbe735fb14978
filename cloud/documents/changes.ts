import { randomBytes } from 'node:crypto';
import type { CloudQuery, FieldMap } from '../../contracts/cloud';
import { readRecord, type Records } from '../store/document-store';

/** Collections of the server's own begin with this sign: no client reads or writes them. */
export const OWN = '$';

const SYNC = { collection: `${OWN}account`, key: 'sync' };
/** An entry under the mark of every step that was ever made. */
const STEPS = `${OWN}steps`;

interface SyncState {
  /** The last stamp given out. */
  stamp: string;
  /** The mark of that step. */
  mark?: string;
  /** Collection name to the stamp of its last write. */
  collections: Record<string, string>;
}

interface Draft {
  data: object | undefined;
  isChanged: boolean;
}

/** The account's sync status map; empty for an account that has never written. */
export async function readStatus(records: Records): Promise<Record<string, string>> {
  return (await syncState(records)).collections;
}

export async function readMark(records: Records): Promise<string> {
  return (await syncState(records)).mark ?? '';
}

export async function knowsMark(records: Records, mark: string): Promise<boolean> {
  return !!(await records.get(STEPS, mark));
}

/** Of the last step before this stamp; empty when there was none. */
export async function lastStampBefore(records: Records, stamp: string): Promise<string> {
  const [step] = await records.find({
    collection: STEPS,
    where: [['$syncedAt', '<', stamp]],
    orderBy: [['$syncedAt', 'desc']],
    limit: 1,
  });
  return step ? readRecord<{ $syncedAt: string }>(step).$syncedAt : '';
}

/**
 * One step of an account's history: whatever it writes carries the same stamp, later than every stamp before it, even
 * when the computer's clock was set back. A till that has seen one stamp finds everything written since behind it.
 */
export class Changes {
  /** What was written, by collection. */
  readonly touched = new Map<string, Set<string>>();
  /** Records that are being rewritten, by collection and key. */
  private readonly drafts = new Map<string, Map<string, Draft>>();

  private constructor(
    private readonly records: Records,
    private readonly state: SyncState,
    readonly stamp: string,
  ) {}

  static async begin(records: Records, now: Date, after = ''): Promise<Changes> {
    const state = await syncState(records);
    return new Changes(records, state, later(later(now.toISOString(), state.stamp), after));
  }

  /** Makes it a step of the history though it writes nothing. */
  note(): void {
    this.touch(SYNC.collection, SYNC.key);
  }

  async get<Data extends object = FieldMap>(collection: string, key: string): Promise<Data | undefined> {
    await this.storeDrafts(collection);
    return this.records.get<Data>(collection, key);
  }

  async find<Data = FieldMap>(query: CloudQuery): Promise<{ key: string; data: Data }[]> {
    await this.storeDrafts(query.collection);
    const found = await this.records.find(query);
    return found.map(record => ({ key: record.key, data: readRecord<Data>(record) }));
  }

  /** Answers the record as it now stands, with its stamps. */
  async put<Data extends object>(collection: string, key: string, data: Data): Promise<Data> {
    await this.storeDrafts(collection);
    this.touch(collection, key);
    const stamps = collection.startsWith(OWN)
      ? {}
      : { _deleted: (data as FieldMap)['_deleted'] === true, $syncedAt: this.stamp };
    const stored = { ...data, ...stamps };
    await this.records.put(collection, key, stored);
    return stored;
  }

  /**
   * For a record that one step may change many times: it is read once and written once. `change` answers nothing to
   * leave it as it is.
   */
  async rewrite<Data extends object>(
    collection: string,
    key: string,
    change: (before: Data | undefined) => Data | undefined,
  ): Promise<void> {
    const drafts = this.drafts.get(collection) ?? new Map<string, Draft>();
    this.drafts.set(collection, drafts);
    const before = drafts.get(key) ?? { data: await this.records.get(collection, key), isChanged: false };
    const data = change(before.data as Data | undefined);
    drafts.set(key, data ? { data, isChanged: true } : before);
  }

  async remove(collection: string, key: string): Promise<void> {
    await this.storeDrafts(collection);
    this.touch(collection, key);
    await this.records.remove(collection, key);
  }

  /** The stamp as a record's time of change, later than the one it bears: tills keep the later version. */
  updatedAt(record?: { $updatedAt?: unknown }): string {
    const before = record?.$updatedAt;
    return typeof before === 'string' && !Number.isNaN(Date.parse(before)) ? later(this.stamp, before) : this.stamp;
  }

  async finish(): Promise<void> {
    for (const collection of this.drafts.keys()) await this.storeDrafts(collection);
    if (!this.touched.size) return;
    const collections = { ...this.state.collections };
    for (const collection of this.touched.keys()) if (!collection.startsWith(OWN)) collections[collection] = this.stamp;
    // A server that was put back may give out the same stamp again, but never the same mark.
    const mark = `${this.stamp}/${randomBytes(6).toString('hex')}`;
    await this.records.put(STEPS, mark, { $syncedAt: this.stamp });
    await this.records.put(SYNC.collection, SYNC.key, { stamp: this.stamp, mark, collections } satisfies SyncState);
  }

  private async storeDrafts(collection: string): Promise<void> {
    const drafts = this.drafts.get(collection);
    this.drafts.delete(collection);
    for (const [key, { data, isChanged }] of drafts ?? []) if (data && isChanged) await this.put(collection, key, data);
  }

  private touch(collection: string, key: string): void {
    const keys = this.touched.get(collection);
    if (keys) keys.add(key);
    else this.touched.set(collection, new Set([key]));
  }
}

async function syncState(records: Records): Promise<SyncState> {
  return (await records.get<SyncState>(SYNC.collection, SYNC.key)) ?? { stamp: '', collections: {} };
}

function later(time: string, than: string): string {
  return time > than ? time : new Date(Date.parse(than) + 1).toISOString();
}
