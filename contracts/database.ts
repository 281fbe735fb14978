import type { CloudWrite, FieldMap } from './cloud';

/** Stamped like a collection, once all of them have come. Until then allergies or stock may be missing unnoticed. */
export const FIRST_PULL = 'first_pull';

/** A document of the account's local database. Its id is the collection, a colon and a key. */
export interface StoredDocument {
  _id: string;
  _rev?: string;
  _deleted?: boolean;
  _attachments?: Record<string, Attachment>;
  [field: string]: unknown;
}

/** The calls of the `database` service: each names the account first, so that none reaches another one's data. */
export interface DatabaseCalls {
  open(account: string, options: { sync: boolean }): void;
  close(account: string): void;
  destroy(account: string): void;
  isFresh(account: string): boolean;
  get(account: string, id: string): StoredDocument;
  allDocs(account: string, options: RangeOptions): Listing;
  /**
   * Of each document whose id begins with one of the prefixes, in id order, the values of these fields; null for none.
   * Documents that have 0 in the field `unlessZero` are left out.
   */
  pick(account: string, prefixes: string[], fields: readonly string[], unlessZero?: string): unknown[][];
  query(account: string, view: string, options: ViewOptions): Listing;
  find(account: string, search: TextSearch): { docs: StoredDocument[] };
  write(account: string, docs: NewDocument[], options: WriteOptions): WriteResult[];
  getAttachment(account: string, id: string, name: string): Attachment;
  putAttachment(account: string, id: string, name: string, rev: string | undefined, file: Attachment): WriteResult;
  removeAttachment(account: string, id: string, name: string, rev: string): WriteResult;
  /** Remembers, outside the document, that there is no such file. */
  markNoFile(account: string, id: string, name: string): void;
  collectionStamp(account: string, collection: string): string | null;
  setCollectionStamp(account: string, collection: string, time: string): void;
}

/** Rows on their way to a page: what follows from the document or its id is left out of long answers. */
export interface Listing {
  rows: (Pick<Row, 'id'> & Partial<Row>)[];
}

export function rowsOf<Doc>({ rows }: Listing): Rows<Doc> {
  return { rows: rows.map(({ id, key = id, value = null, ...rest }) => ({ id, key, value, ...rest }) as Row<Doc>) };
}

/** What the service tells the pages that have the account open. */
export interface DatabaseEvents {
  /** An attachment has reached the cloud's file storage. */
  uploaded: { account: string; id: string; name: string };
}

export interface TextSearch {
  fields: string[];
  text: string;
  /** A collection, or the ids between two bounds. */
  collection?: string;
  startkey?: string;
  endkey?: string;
  skip?: number;
  limit?: number;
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
  /** Exactly these, in this order; missing ones are left out. */
  keys?: string[];
  /** Everything whose id begins with one of these, in id order: the prices and lots of several products at once. */
  prefixes?: string[];
  limit?: number;
  skip?: number;
  descending?: boolean;
  include_docs?: boolean;
}

export interface ViewOptions extends RangeOptions {
  /** Only the rows whose keys contain all of these. */
  contains?: readonly string[];
  reduce?: boolean;
  group?: boolean;
  group_level?: number;
  stale?: 'ok' | 'update_after';
}

export interface Row<Doc = StoredDocument> {
  id: string;
  key: string;
  /** What the view gives, or the count. Null when the documents are asked for, as they hold it all. */
  value: unknown;
  doc?: Doc;
}

export interface Rows<Doc = StoredDocument> {
  rows: Row<Doc>[];
}

export type WriteResult =
  | {
      ok: true;
      id: string;
      rev: string;
      /** Set by the database on a write with `sync`. */
      stamps?: { $createdAt?: string; $updatedAt?: string };
      /** Names of the attachments that now wait to be uploaded. */
      uploads?: string[];
    }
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
