import { EventEmitter } from 'node:events';
import type { CloudCommit, CloudCommitAnswer, CloudQuery, CloudWrite, FieldMap } from '../../contracts/cloud';
import { applyWrite, sameValue } from '../../contracts/record-changes';
import { Refusal } from '../refusal';
import type { DocumentStore, ListAnswer, Records } from '../store/document-store';
import { Changes, OWN, readStatus } from './changes';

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

/** What is kept of a commit, to know it again and repeat its answer. */
interface Applied {
  stamp: string;
  /** Places of the writes that changed nothing. */
  idle?: number[];
}

/** Records that stayed as they were keep their stamps: a till that took the new one would never read them again. */
function stampsOf(writes: CloudWrite[], { stamp, idle }: Applied): CloudCommitAnswer['stamps'] {
  const unchanged = new Set(idle);
  return writes
    .filter((_, place) => !unchanged.has(place))
    .map(({ collection, key }) => ({ collection, key, $syncedAt: stamp }));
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

  /** Writes that stand or fall together, stamped by the server's clock. */
  async change<Result>(account: string, work: (changes: Changes) => Promise<Result>): Promise<Result> {
    const step = async (records: Records) => {
      const changes = await Changes.begin(records, this.now());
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
      const known = await changes.get<Applied>(`${OWN}commits`, id);
      if (known) return { stamps: stampsOf(writes, known) };
      const applied: Applied = { stamp: changes.stamp };
      for (const [place, write] of writes.entries())
        if (!(await this.apply(changes, write))) (applied.idle ??= []).push(place);
      await changes.put(`${OWN}commits`, id, applied);
      return { stamps: stampsOf(writes, applied) };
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

  /** False when the record stays as it was. */
  private async apply(changes: Changes, write: CloudWrite): Promise<boolean> {
    const { key } = write;
    const collection = checked(write.collection);
    const before = await changes.get(collection, key);
    if (write.kind === 'update' && !before)
      throw new Refusal(404, 'documents/not-found', `No document to update: ${collection}/${key}`);
    if (write.kind === 'expect') {
      if (Object.entries(write.fields).every(([name, value]) => sameValue(before?.[name] ?? null, value))) return false;
      throw new Refusal(409, 'documents/changed', `Changed since it was read: ${collection}/${key}`);
    }
    const written = applyWrite(before, write);
    const rule = this.rules.get(collection);
    const after = rule ? await rule(changes, key, before, written) : written;
    if (after === before) return false;
    if (after) await changes.put(collection, key, after);
    else await changes.remove(collection, key);
    return true;
  }
}

function checked(collection: string): string {
  if (typeof collection !== 'string' || !collection || collection.startsWith(OWN))
    throw new Refusal(400, 'documents/invalid-collection', `${JSON.stringify(collection)} is no collection.`);
  return collection;
}
