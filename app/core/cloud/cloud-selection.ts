/*
 * Gives pages objects for reading, querying, watching and writing cloud records, all working
 * through one `CloudAccess`. A `Selection` collects a query and a `Reference` names one record;
 * both answer with `Snapshot` objects, while writes are gathered in a `Batch` and sent in one
 * call. Values are converted by `cloud-values` on the way out and again on the way in. The access
 * is handed on to each object made from another, so a snapshot's reference works for the same
 * account as the query that found it.
 */
import type { CloudDocument, CloudQuery, CloudWrite, FieldMap, Operator } from '../../../contracts/cloud';
import type { FieldChoice } from '../../../contracts/field-choice';
import type { WatchTarget, WatchedState } from '../../../contracts/gateway';
import type { CloudBatch, CloudList, CloudReference, CloudSelection, CloudSnapshot } from './cloud-database-api';
import { fromCloud, toCloud, toFields } from './cloud-values';

/** What references and selections ask of the database they belong to. */
export interface CloudAccess {
  /**
   * Null is turned by `Reference` into a snapshot whose `exists` is false.
   */
  get(collection: string, key: string): Promise<CloudDocument | null>;
  query(query: CloudQuery): Promise<CloudDocument[]>;
  commit(writes: CloudWrite[]): Promise<true>;
  watch(target: WatchTarget, next: (state: WatchedState) => void, failed?: (error: unknown) => void): () => void;
}

export class Snapshot<Doc> implements CloudSnapshot<Doc> {
  readonly ref: CloudReference;
  private read: Doc | undefined;

  constructor(
    access: CloudAccess,
    collection: string,
    readonly key: string,
    private readonly fields: FieldMap | undefined,
  ) {
    this.ref = new Reference(access, collection, key);
  }

  get exists(): boolean {
    return this.fields !== undefined;
  }

  data(): Doc | undefined {
    // Converted at the first call and then kept: later calls get the same object, including
    // whatever a caller has changed in it.
    return (this.read ??= fromCloud(this.fields) as Doc | undefined);
  }
}

export class Reference implements CloudReference {
  constructor(
    private readonly access: CloudAccess,
    readonly collection: string,
    readonly key: string,
  ) {}

  get ref(): CloudReference {
    return this;
  }

  async get<Doc = FieldMap>(): Promise<CloudSnapshot<Doc>> {
    return this.snapshot(await this.access.get(this.collection, this.key));
  }

  set(fields: object, options?: { merge?: boolean }): Promise<true> {
    // A single write goes through a batch too, so that it loses the same fields as the writes of a
    // larger one.
    return new Batch(this.access).set(this, fields, options).commit();
  }

  update(fields: object): Promise<true> {
    return new Batch(this.access).update(this, fields).commit();
  }

  watch<Doc = FieldMap>(next: (snapshot: CloudSnapshot<Doc>) => void, failed?: (error: unknown) => void): () => void {
    // A state without a `document` is passed on as a record that doesn't exist.
    return this.access.watch(
      { document: { collection: this.collection, key: this.key } },
      state => next(this.snapshot('document' in state ? state.document : null)),
      failed,
    );
  }

  private snapshot<Doc>(document: CloudDocument | null): CloudSnapshot<Doc> {
    return new Snapshot<Doc>(this.access, this.collection, this.key, document?.data);
  }
}

/**
 * A query under construction. Refining gives a new selection and leaves the old one as it was, so
 * several queries can branch from one base.
 */
export class Selection<Doc = FieldMap> implements CloudSelection<Doc> {
  constructor(
    private readonly access: CloudAccess,
    readonly query: CloudQuery,
  ) {}

  where(field: string, operator: Operator, value: unknown): Selection<Doc> {
    // Conditions add up. An undefined value is sent as null, which keeps the condition at three
    // parts.
    return this.with({ where: [...(this.query.where ?? []), [field, operator, toCloud(value) ?? null]] });
  }

  orderBy(field: string, direction: 'asc' | 'desc' = 'asc'): Selection<Doc> {
    return this.with({ orderBy: [...(this.query.orderBy ?? []), [field, direction]] });
  }

  startAfter(from: unknown): Selection<Doc> {
    // Only a `Snapshot` counts as a document, and just its key is sent; anything else is taken as
    // a value of the first ordering.
    return this.with({ startAfter: from instanceof Snapshot ? { key: from.key } : { value: toCloud(from) ?? null } });
  }

  limit(count: number): Selection<Doc> {
    return this.with({ limit: count });
  }

  only(fields: FieldChoice): Selection<Doc> {
    return this.with({ only: fields });
  }

  doc(key: string): CloudReference {
    return new Reference(this.access, this.query.collection, key);
  }

  async get(): Promise<CloudList<Doc>> {
    return this.list(await this.access.query(this.query));
  }

  watch(next: (list: CloudList<Doc>) => void, failed?: (error: unknown) => void): () => void {
    // Belongs to this one watch and starts empty, so the first call reports all records as
    // changed.
    let known = new Map<string, string>();
    return this.access.watch(
      { query: this.query },
      state => {
        const documents = 'documents' in state ? state.documents : [];
        const before = known;
        // A record counts as changed when its stamp differs from the last call's. After a:1, b:1,
        // a list of a:1, b:2, c:2 gives b and c. A record that has left the list isn't in
        // `changes`; it is just missing from `docs`.
        known = new Map(documents.map(({ key, data }) => [key, String(data['$syncedAt'])]));
        next(this.list(documents, key => before.get(key) !== known.get(key)));
      },
      failed,
    );
  }

  /**
   * Without `isChanged`, as after a plain `get`, all records count as changed. The entries of
   * `data` are the same objects that the snapshots return.
   */
  list(documents: CloudDocument[], isChanged: (key: string) => boolean = () => true): CloudList<Doc> {
    const docs = documents.map(({ key, data }) => new Snapshot<Doc>(this.access, this.query.collection, key, data));
    return {
      docs,
      size: docs.length,
      changes: docs.filter(({ key }) => isChanged(key)),
      data: docs.map(doc => doc.data() as Doc),
    };
  }

  private with(part: Partial<CloudQuery>): Selection<Doc> {
    // The part replaces the field of the same name: `limit(10).limit(5)` asks for 5. That is why
    // `where` and `orderBy` copy the earlier entries into their new list.
    return new Selection<Doc>(this.access, { ...this.query, ...part });
  }
}

export class Batch implements CloudBatch {
  readonly writes: CloudWrite[] = [];

  constructor(private readonly access: CloudAccess) {}

  set(ref: CloudReference, fields: object, options?: { merge?: boolean }): Batch {
    return this.write(ref, options?.merge ? 'merge' : 'set', fields);
  }

  update(ref: CloudReference, fields: object): Batch {
    return this.write(ref, 'update', fields);
  }

  delete(ref: CloudReference): Batch {
    return this.write(ref, 'delete', {});
  }

  commit(): Promise<true> {
    // The list isn't emptied, so a second commit sends the same writes again.
    return this.access.commit(this.writes);
  }

  /**
   * Only the reference's collection and key are used; the account is that of the batch's own
   * access. An update with `_rev`, `_files` and `name` queues just `name`. The deletion touches
   * the copy made by `toFields`, not the caller's record.
   */
  private write({ collection, key }: CloudReference, kind: CloudWrite['kind'], fields: object): Batch {
    // Taken as they are now: callers go on changing the records that they have handed in.
    const { _rev, _attachments, ...taken } = toFields(fields);
    // A part of a record says nothing about its files.
    if (kind !== 'set') delete taken['_files'];
    this.writes.push({ collection, key, kind, fields: taken });
    return this;
  }
}
