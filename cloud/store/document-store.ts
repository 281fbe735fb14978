import type { CloudQuery, FieldMap } from '../../contracts/cloud';

/**
 * Where the accounts' records lie. Nothing outside this folder knows how, so that a server for very many shops can
 * keep them elsewhere.
 */
export interface DocumentStore {
  /**
   * Runs the work alone on the account's records. What it writes is on disk when the promise resolves; when the work
   * fails, nothing of it is. Wait for nothing but the records inside it: the account stands still meanwhile.
   * Other accounts go on. A write that takes the account beyond `room` bytes is refused.
   */
  transaction<Result>(account: string, work: (records: Records) => Promise<Result>, room?: number): Promise<Result>;
  /** For an account that nobody will ask for again. */
  remove(account: string): Promise<void>;
  /**
   * Finds records for a client. It sees every write that was answered before, and however long it takes, others go on
   * meanwhile.
   */
  search(account: string, query: CloudQuery, answer: ListAnswer): Promise<Buffer>;
  close(): Promise<void>;
}

export interface Records {
  get<Data extends object = FieldMap>(collection: string, key: string): Promise<Data | undefined>;
  put(collection: string, key: string, data: object): Promise<void>;
  remove(collection: string, key: string): Promise<void>;
  /** Removes every record of the account. */
  clear(): Promise<void>;
  find(query: CloudQuery): Promise<FoundRecord[]>;
}

/** The JSON text of an object that ends with the found list. Long lists are written once and go out as they are. */
export interface ListAnswer {
  /** The object's text up to the list. */
  start: string;
  /** The list holds the records alone, not `CloudDocument`s. */
  bare?: boolean;
}

/** A record as it was stored. */
export interface FoundRecord {
  key: string;
  json: string;
}

export const readRecord = <Data = FieldMap>(found: FoundRecord): Data => JSON.parse(found.json) as Data;
