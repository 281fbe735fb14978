import type { CloudWrite, FieldMap } from './cloud';

/** A document of the account's local database. Its id is the collection, a colon and a key. */
export interface StoredDocument {
  _id: string;
  _rev?: string;
  _deleted?: boolean;
  _attachments?: Record<string, Attachment>;
  [field: string]: unknown;
}

/** What may be written: an id is made for a document without one. */
export type NewDocument = FieldMap & { _id?: string; _rev?: string; _attachments?: Record<string, Attachment> };

export interface Attachment {
  content_type: string;
  /** Base64; absent on a stub. */
  data?: string;
  length?: number;
  stub?: true;
}

export interface RangeOptions {
  startkey?: string;
  endkey?: string;
  keys?: string[];
  limit?: number;
  skip?: number;
  descending?: boolean;
  include_docs?: boolean;
}

export interface ViewOptions extends RangeOptions {
  reduce?: boolean;
  group?: boolean;
  group_level?: number;
  stale?: 'ok' | 'update_after';
}

export interface Row<Doc = StoredDocument> {
  id: string;
  key: string;
  value: unknown;
  doc?: Doc;
}

export interface Rows<Doc = StoredDocument> {
  rows: Row<Doc>[];
}

export type WriteResult =
  | { ok: true; id: string; rev: string }
  | { ok?: undefined; id: string; error: 'conflict' | 'missing' | 'invalid'; message: string };

export interface WriteOptions {
  /** The changed fields also go to the cloud: they enter the outbox in the same transaction. */
  sync?: boolean;
  /** All or nothing: one refused document refuses them all. */
  atomic?: boolean;
  /** Further cloud writes (histories, counters) that stand or fall with the documents. */
  cloud?: CloudWrite[];
}

/** The plain document handle of an open database (`instance` of `LocalDatabase`). */
export interface DatabaseHandle {
  allDocs<Doc = StoredDocument>(options?: RangeOptions): Promise<Rows<Doc>>;
  /** Rejects with `status` 404 when the document is missing. */
  get<Doc = StoredDocument>(id: string): Promise<Doc>;
  /** Rejects with `status` 409 when the document has changed since its `_rev`. */
  put(doc: StoredDocument): Promise<{ ok: true; id: string; rev: string }>;
  bulkDocs(docs: StoredDocument[], options?: WriteOptions): Promise<WriteResult[]>;
  remove(doc: StoredDocument): Promise<{ ok: true; id: string; rev: string }>;
  query<Doc = StoredDocument>(view: string, options?: ViewOptions): Promise<Rows<Doc>>;
  getAttachment(id: string, name: string): Promise<Blob>;
  putAttachment(
    id: string,
    name: string,
    rev: string | undefined,
    data: Blob | string,
    contentType: string,
  ): Promise<{ ok: true; id: string; rev: string }>;
  removeAttachment(id: string, name: string, rev: string): Promise<{ ok: true; id: string; rev: string }>;
}
