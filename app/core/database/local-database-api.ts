import type { CloudWrite } from '../../../contracts/cloud';
import type {
  DatabaseHandle,
  NewDocument,
  Rows,
  StoredDocument,
  ViewOptions,
  WriteOptions,
  WriteResult,
} from '../../../contracts/database';

/** The upload of a new attachment; `ref` yields the address of the stored file. */
export type UploadTask = Promise<{ ref: { getDownloadURL(): Promise<string> } }>;

/**
 * The account's documents on this computer, as every service sees them. A refused write (the document has
 * changed since it was read) is a rejection with `status` 409, never a success.
 */
export interface LocalDatabaseApi {
  /** The account whose database is open. */
  readonly userUID: string | undefined;
  readonly instance: DatabaseHandle | undefined;
  readonly cloneInstance: DatabaseHandle | undefined;
  one<Doc = StoredDocument>(id: string): Promise<Doc>;
  get<Doc = StoredDocument>(
    collection: string,
    range?: { startkey?: string; endkey?: string },
    cacheKey?: string,
  ): Promise<Rows<Doc>>;
  add(collection: string, doc: NewDocument, unused?: unknown, sync?: boolean): Promise<{ id: string; rev: string }>;
  update(
    id: string,
    rev: string | undefined,
    doc: NewDocument,
    options?: object,
    sync?: boolean,
    uploaded?: (task: UploadTask) => void,
  ): Promise<{ ok: true; id: string; rev: string }>;
  delete(doc: StoredDocument): Promise<{ ok: true; id: string; rev: string }>;
  deleteById(id: string): Promise<{ ok: true; id: string; rev: string }>;
  bulkDocs(
    collection: string,
    docs: NewDocument[],
    options?: WriteOptions,
  ): Promise<{ data: StoredDocument[]; result: WriteResult[] }>;
  /**
   * Documents of any collections and the cloud writes that belong to them, in one transaction: all of it is on
   * disk, or nothing. Rejects with `status` 409 when one of the documents is refused.
   */
  commit(docs: NewDocument[], cloud?: CloudWrite[], options?: { sync?: boolean }): Promise<StoredDocument[]>;
  /** The documents in whose fields every word of the text is found, in id order; a number skips what is shown. */
  find<Doc = StoredDocument>(
    fields: string[],
    text: string,
    collection: string | [upper: string, lower: string],
    index?: string,
    page?: number | { skip?: number; limit?: number },
  ): Promise<{ docs: Doc[] }>;
  createOrUpdateDesignDoc(view: string, map?: unknown, reduce?: unknown): Promise<void>;
  query<Doc = StoredDocument>(view: string, options?: ViewOptions): Promise<Rows<Doc>>;
  getAppDatabase(collection: string): Promise<{ $syncedAt?: string } | undefined>;
  updateAppCollection(collection: string, time: string): Promise<void>;
  createSyncedAtIndexDesignDoc(): Promise<void>;
  getAttachment(id: string, name: string): Promise<Blob>;
  isFreshDatabase(): Promise<boolean>;
  close(): Promise<void>;
  reconnect(): Promise<void>;
  destroy(): Promise<void>;
  clearInstance(): void;
  viewCleanup(): Promise<void>;
}
