import { EventEmitter } from 'node:events';
import type { CloudCommit, CloudCommitAnswer, CloudQuery, CloudWrite, FieldMap } from '../../contracts/cloud';
import { applyWrite, sameValue } from '../../contracts/record-changes';
import { Refusal } from '../refusal';
import type { DocumentStore, ListAnswer, Records } from '../store/document-store';
import { Changes, OWN, knowsMark, readStatus } from './changes';

/**
 * The server's own part in a client's write: decides what is stored of the new state, or writes further records along
 * with it. A missing state means that there was, or will be, no record; answering `before` leaves all as it is.
 */
export type WriteRule = (
  changes: Changes,
  key: string,
  before: FieldMap | undefined,
  after: FieldMap | undefined,
) => Promise<FieldMap | undefined>;

export interface Change {
  account: string;
  touched: ReadonlyMap<string, ReadonlySet<string>>;
}

export const COMMITS = `${OWN}commits`;
/** When a record was last changed by a commit that relied on what it had read of it. */
export const DECIDED = `${OWN}decided`;

/** What is kept of a commit, to know it again and repeat its answer. */
export interface Applied {
  stamp: string;
  /** Places of the writes that changed nothing. */
  idle?: number[];
  /** Places of those that made a record. */
  made?: number[];
}

/** Records that stayed as they were keep their stamps: a till that took the new one would never read them again. */
function answerTo(writes: CloudWrite[], { stamp, idle, made = [] }: Applied): CloudCommitAnswer {
  const unchanged = new Set(idle);
  const stamps = writes
    .filter((_, place) => !unchanged.has(place))
    .map(({ collection, key }) => ({ collection, key, $syncedAt: stamp }));
  return { stamps, at: stamp, made };
}

/** The records that a commit has read and then changes. */
function decidedBy(writes: CloudWrite[]): Set<string> {
  const idsOf = (some: CloudWrite[]) => some.map(({ collection, key }) => `${collection}:${key}`);
  const read = new Set(idsOf(writes.filter(({ kind }) => kind === 'expect')));
  return new Set(idsOf(writes.filter(({ kind }) => kind !== 'expect')).filter(id => read.has(id)));
}

/** The accounts' records, as clients and the REST API read and write them. */
export class Documents {
  private readonly changed = new EventEmitter<{ change: [Change] }>().setMaxListeners(0);

  constructor(
    private readonly store: DocumentStore,
    private readonly now: () => Date,
    private readonly rules: ReadonlyMap<string, WriteRule>,
    /** Bytes that an account may hold. */
    private readonly roomOf: (account: string) => Promise<number>,
  ) {}

  read<Result>(account: string, work: (records: Records) => Promise<Result>): Promise<Result> {
    return this.store.transaction(account, work);
  }

  /** Writes that stand or fall together, stamped by the server's clock, and in any case later than `after`. */
  async change<Result>(account: string, work: (changes: Changes) => Promise<Result>, after?: string): Promise<Result> {
    const step = async (records: Records) => {
      const changes = await Changes.begin(records, this.now(), after);
      const result = await work(changes);
      await changes.finish();
      return { result, touched: changes.touched };
    };
    const { result, touched } = await this.store.transaction(account, step, await this.roomOf(account));
    if (touched.size) this.changed.emit('change', { account, touched });
    return result;
  }

  /** Calls after every change of any account, until the returned function is called. */
  onChange(listener: (change: Change) => void): () => void {
    this.changed.on('change', listener);
    return () => this.changed.off('change', listener);
  }

  /** Applies a client's commit, once only: when it arrives again, the first answer is repeated. */
  commit(account: string, { id, writes }: CloudCommit): Promise<CloudCommitAnswer> {
    return this.change(account, async changes => {
      const known = await changes.get<Applied>(COMMITS, id);
      if (known) return answerTo(writes, known);
      const applied: Applied = { stamp: changes.stamp };
      for (const [place, write] of writes.entries()) {
        const outcome = await this.apply(changes, write);
        if (outcome !== 'changed') (applied[outcome] ??= []).push(place);
      }
      for (const record of decidedBy(writes)) await changes.put(DECIDED, record, { stamp: changes.stamp });
      await changes.put(COMMITS, id, applied);
      return answerTo(writes, applied);
    });
  }

  get(account: string, collection: string, key: string): Promise<FieldMap | undefined> {
    return this.read(account, async records => records.get(checked(collection), key));
  }

  async search(account: string, query: CloudQuery, answer: ListAnswer): Promise<Buffer> {
    return this.store.search(account, { ...query, collection: checked(query.collection) }, answer);
  }

  status(account: string): Promise<Record<string, string>> {
    return this.read(account, readStatus);
  }

  /** Whether the step with this mark is part of the account's history. */
  knows(account: string, mark: string): Promise<boolean> {
    return this.read(account, records => knowsMark(records, mark));
  }

  private async apply(changes: Changes, write: CloudWrite): Promise<'idle' | 'made' | 'changed'> {
    const { key } = write;
    const collection = checked(write.collection);
    const before = await changes.get(collection, key);
    if (write.kind === 'update' && !before)
      throw new Refusal(404, 'documents/not-found', `No document to update: ${collection}/${key}`);
    if (write.kind === 'expect') {
      if (Object.entries(write.fields).every(([name, value]) => sameValue(before?.[name] ?? null, value)))
        return 'idle';
      throw new Refusal(409, 'documents/changed', `Changed since it was read: ${collection}/${key}`);
    }
    const written = applyWrite(before, write);
    const rule = this.rules.get(collection);
    const after = rule ? await rule(changes, key, before, written) : written;
    if (after === before) return 'idle';
    if (after) await changes.put(collection, key, after);
    else await changes.remove(collection, key);
    return before ? 'changed' : 'made';
  }
}

export function checked(collection: string): string {
  if (typeof collection !== 'string' || !collection || collection.startsWith(OWN))
    throw new Refusal(400, 'documents/invalid-collection', `${JSON.stringify(collection)} is no collection.`);
  return collection;
}
