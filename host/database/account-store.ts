import type { CloudCommit, CloudCommitAnswer, CloudDocument, CloudWrite } from '../../contracts/cloud';
import type { StoredDocument } from '../../contracts/database';

/**
 * One account's database as the host's cloud service uses it. Calls reject once the database has been closed
 * (sign-out, backup, restore); a new store is announced when it opens again.
 */
export interface AccountStore {
  readonly account: string;
  /** False for the demo account, whose documents stay on this computer. */
  readonly syncs: boolean;
  readonly isOpen: boolean;
  readonly outbox: Outbox;
  /**
   * Writes what a pull brought, without an outbox entry. Local changes that still wait are laid on top, a document
   * that comes out as it was keeps its revision, and attachments are kept.
   */
  writePulled(collection: string, documents: CloudDocument[], options?: PullOptions): Promise<PulledDocuments>;
  /** Keeps the cloud's file with its document, under the document's present revision. */
  keepFile(id: string, name: string, contentType: string, data: Uint8Array): Promise<void>;
  /** Remembers that the cloud has no such file, outside the document, until the document changes in the cloud. */
  markNoFile(id: string, name: string): Promise<void>;
}

export interface PullOptions {
  /** A document whose local `$updatedAt` is later stays as it is. */
  newerWins?: boolean;
}

export interface PulledDocuments {
  /** The live documents of the pull as they now stand here. */
  documents: StoredDocument[];
  /** Ids of those that were not here before. */
  created: string[];
  /** Ids of those that were here just so already, or later where `newerWins` was asked: nothing was written. */
  unchanged: string[];
  /** Those that the pull removed, as they were. */
  deleted: StoredDocument[];
}

/** What waits for the cloud, in the order in which it was written. It survives a restart. */
export interface Outbox {
  /** Puts cloud writes behind everything that waits, and tells the id under which the server knows them. */
  append(writes: CloudWrite[]): Promise<string>;
  /** The oldest entries. They stay until `done` or `setAside`. */
  next(limit: number): Promise<OutboxEntry[]>;
  /** The server has the entry: it leaves, and its stamps become the documents' `$syncedAt`, without a new revision. */
  done(id: string, stamps?: CloudCommitAnswer['stamps']): Promise<void>;
  /** A refused entry no longer blocks the others; it is kept with its reason. */
  setAside(id: string, reason: string): Promise<void>;
  /** Takes an entry out for good, for a caller who hears of the refusal himself. */
  remove(id: string): Promise<void>;
  refused(): Promise<{ id: string; reason: string; writes: CloudWrite[] }[]>;
  /** Everything of a collection that the cloud doesn't have yet, oldest first. */
  waiting(collection: string): Promise<CloudWrite[]>;
  size(): Promise<number>;
  /** Called after something was added, until the returned function is called. */
  onAppended(listener: () => void): () => void;
}

export type OutboxEntry = OutboxCommit | OutboxFile;

export interface OutboxCommit extends CloudCommit {
  kind: 'commit';
}

/** An attachment to be stored as the file `collection`/`key`/`name`. */
export interface OutboxFile {
  kind: 'file';
  id: string;
  collection: string;
  key: string;
  name: string;
  contentType: string;
  data: Uint8Array;
}
