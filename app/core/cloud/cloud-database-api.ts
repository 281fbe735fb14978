import type { CloudWrite, Condition, FieldMap, Operator } from '../../../contracts/cloud';
import type { FieldChoice } from '../../../contracts/field-choice';
import type { StoredDocument } from '../../../contracts/database';
import type { LocalDatabaseApi } from '../database/local-database-api';

export interface CloudSnapshot<Doc = FieldMap> {
  readonly exists: boolean;
  readonly key: string;
  readonly ref: CloudReference;
  data(): Doc | undefined;
}

/** One cloud record. Writes resolve when the server has them or, offline, when they wait safely in the outbox. */
export interface CloudReference {
  readonly collection: string;
  readonly key: string;
  /** The reference itself, so that a snapshot and a reference are asked the same way. */
  readonly ref: CloudReference;
  get<Doc = FieldMap>(): Promise<CloudSnapshot<Doc>>;
  set(fields: object, options?: { merge?: boolean }): Promise<true>;
  /** Fails with a text containing "No document to update" when the record doesn't exist. */
  update(fields: object): Promise<true>;
  /** Calls at once with the present state, then after every change, until the returned function is called. */
  watch<Doc = FieldMap>(next: (snapshot: CloudSnapshot<Doc>) => void, failed?: (error: unknown) => void): () => void;
}

export interface CloudSelection<Doc = FieldMap> {
  where(field: string, operator: Operator, value: unknown): CloudSelection<Doc>;
  orderBy(field: string, direction?: 'asc' | 'desc'): CloudSelection<Doc>;
  /** After a value of the first ordering or, exactly, after a document. */
  startAfter(from: unknown): CloudSelection<Doc>;
  limit(count: number): CloudSelection<Doc>;
  /** For reading many heavy records: the server leaves their other fields out. */
  only(fields: FieldChoice): CloudSelection<Doc>;
  get(): Promise<CloudList<Doc>>;
  watch(next: (list: CloudList<Doc>) => void, failed?: (error: unknown) => void): () => void;
}

export interface CloudList<Doc = FieldMap> {
  data: Doc[];
  docs: CloudSnapshot<Doc>[];
  size: number;
  /** Of a watched list: the records that are new in it or have changed since the last call. */
  changes: CloudSnapshot<Doc>[];
}

/** Writes committed together, however many. */
export interface CloudBatch {
  readonly writes: CloudWrite[];
  set(ref: CloudReference, fields: object, options?: { merge?: boolean }): CloudBatch;
  update(ref: CloudReference, fields: object): CloudBatch;
  delete(ref: CloudReference): CloudBatch;
  commit(): Promise<true>;
}

export interface CloudRoot {
  collection<Doc = FieldMap>(name: string): CloudSelection<Doc> & { doc(key: string): CloudReference };
}

export interface CloudSyncResult {
  /** Missing when the copy failed; empty when there was nothing to copy. */
  bulkDocsResult?: { data: StoredDocument[] };
  dataToUpdate: StoredDocument[];
  downloadURLs?: { _id: string; name: string; url: string }[];
  /** Every record found, in the order asked for, whether it needed writing or not. */
  response: { docs: CloudSnapshot[] };
  /**
   * The collection's stamp on the server, read before the records were. Store this as the local collection stamp,
   * never a time of this computer: with a wrong clock the next pull would miss what others wrote.
   */
  syncedAt?: string;
}

/** The account's copy in the cloud. Every operation rejects on failure. */
export interface CloudDatabaseApi {
  readonly accountRoot: CloudRoot;
  /** Begins to work for the account. What a page calls before this, or for another account, is refused. */
  initialDatabase(account: string, local?: LocalDatabaseApi): Promise<void>;
  add(collection: string, key: string, doc: object): Promise<true>;
  update(collection: string, key: string, fields: object, merge?: boolean): Promise<true>;
  getDocRef(collection: string, key: string): CloudReference;
  deleteDocs(refs: CloudReference[]): Promise<true>;
  batch(): CloudBatch;
  /** The same for writes at hand. Rejects with `status` 409 when a record is not as they expect it. */
  commit(writes: CloudWrite[]): Promise<true>;
  /**
   * For writes that only the server can decide on: waits for its answer. False when the line broke first; they then
   * wait in the outbox, and are taken or refused as a whole once it is back.
   */
  commitConfirmed(writes: CloudWrite[]): Promise<boolean>;
  getDataListOnCloud<Doc = FieldMap>(
    collection: string,
    conditions: Condition[],
    refine?: (selection: CloudSelection<Doc>) => CloudSelection<Doc>,
    ...hints: unknown[]
  ): Promise<CloudList<Doc>>;
  getDataOnCloud<Doc = FieldMap>(collection: string, key: string): Promise<Doc | undefined>;
  sync(
    collection: string,
    conditions: Condition[],
    refine?: (selection: CloudSelection) => CloudSelection,
  ): Promise<CloudSyncResult>;
  pull(
    collection: string,
    records: (CloudSnapshot | object)[],
  ): Promise<CloudSyncResult & { newLocalData: StoredDocument[]; deletedLocalData: StoredDocument[] }>;
  push(collection: string, entries: { localDat: object }[]): Promise<true>;
  uploadDatabaseFromLocalToServer(collection: string, docs: object[]): Promise<true>;
  getDatabaseSyncStatus(account?: string): Promise<Record<string, string> | undefined>;
  updateDatabaseSyncStatus(status: Record<string, string>): Promise<void>;
  resetDatabaseSyncStatus(): void;
  downloadAssets(collection: string, files: NonNullable<CloudSyncResult['downloadURLs']>): Promise<void>;
  downloadStorage(collection: string, key: string, name: string): Promise<string>;
  storeAttachment(
    id: string,
    name: string,
    rev: string | undefined,
    url: string,
    type: string,
  ): Promise<{ ok: boolean }>;
  deleteAttachment(path: string): Promise<void>;
  /** Waits, however long it takes, until the server has all that waits here. False when it can't be sent now. */
  sendOutbox(): Promise<boolean>;
  backupCheck(): Promise<boolean>;
  backupStampDate(): Promise<void>;
  unwatchNumberOfConnection(): void;
  destroy(): Promise<void>;
}
