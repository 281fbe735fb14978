import type { CloudCommit, CloudCommitAnswer, CloudDocument, CloudWrite } from '../../contracts/cloud';
import type { RangeOptions, StoredDocument } from '../../contracts/database';
import type { Confirmed, HeldRecord, Rollback } from '../../contracts/history';

/**
 * One account's database as the host's cloud service uses it. Calls reject once the database has been closed
 * (sign-out, restore); a new store is announced when it opens again.
 */
export interface AccountStore {
  readonly account: string;
  /** False for the demo account, whose documents stay on this computer. */
  readonly syncs: boolean;
  readonly isOpen: boolean;
  readonly outbox: Outbox;
  readonly history: KeptHistory;
  read<Doc = StoredDocument>(range: RangeOptions): Promise<Doc[]>;
  /**
   * Writes what a pull brought, without an outbox entry. Local changes that still wait are laid on top, a document
   * that comes out as it was keeps its revision, and a record older than what is here is passed over. Attachments are
   * kept, but for those that the cloud has anew or no longer has.
   */
  writePulled(collection: string, records: CloudDocument[]): Promise<PulledDocuments>;
  /**
   * Keeps the cloud's file with its document, under the document's present revision. Where a change of the same file
   * still waits here, that one counts. False when there is none in the end.
   */
  keepFile(id: string, name: string, contentType: string, data: Uint8Array): Promise<boolean>;
  /** Remembers that the cloud has no such file, outside the document, until the document changes in the cloud. */
  markNoFile(id: string, name: string): Promise<void>;
}

export interface PulledDocuments {
  /** The documents that were written, with their new revisions; removed ones as they were, with `_deleted`. */
  written: StoredDocument[];
  /** Ids among them that were not here before, and those that are now removed. */
  created: string[];
  deleted: string[];
  /** Attachments that the cloud has and this computer hasn't. */
  files: { id: string; name: string }[];
}

/** What waits for the cloud. It survives a restart. */
export interface Outbox {
  /** Puts cloud writes behind everything that waits, and tells the id under which the server knows them. */
  append(writes: CloudWrite[]): Promise<string>;
  /** The oldest commits, in the order in which they were written. They stay until `done` or `setAside`. */
  next(limit: number): Promise<CloudCommit[]>;
  /** The server has the commit: it leaves, and its stamps become the documents' `$syncedAt`, without a new revision. */
  done(id: string, stamps?: CloudCommitAnswer['stamps']): Promise<void>;
  /** A refused commit no longer blocks the others; it is kept with its reason. */
  setAside(id: string, reason: string): Promise<void>;
  /** Takes a commit out for good, for a caller who hears of the refusal himself. */
  remove(id: string): Promise<void>;
  refused(): Promise<{ id: string; reason: string; writes: CloudWrite[] }[]>;
  /** Everything of a collection that the cloud doesn't have yet, oldest first. */
  waiting(collection: string): Promise<CloudWrite[]>;

  /** Has the cloud remove the file of an attachment. */
  removeCloudFile(id: string, name: string): Promise<void>;
  /** The first file that waits behind this place; 0 is the beginning. Files keep no order with the commits. */
  nextFile(after: number): Promise<WaitingFile | undefined>;
  /** The storage has followed and the file's record tells the other tills of it, or it has refused to, for good. */
  fileDone(place: number, isRefused?: boolean): Promise<void>;

  /** Commits and files. */
  size(): Promise<number>;
  /** Called after something was added, until the returned function is called. */
  onAppended(listener: () => void): () => void;
}

/** What a till needs to notice that the server has lost something, and to send it again. */
export interface KeptHistory {
  state(): Promise<HistoryState>;
  /** Of the given fields. This and `keep` don't wait for the disk: they get there with whatever is written next. */
  change(changes: HistoryState): Promise<void>;
  /** A server that knows the mark has these entries. The oldest ones go as new ones come. */
  keep(mark: string, entries: Confirmed[]): Promise<void>;
  /** The kept entries behind a place, in the order in which they were confirmed; 0 is the beginning. */
  marks(after: number, limit: number): Promise<Omit<KeptEntry, 'entry'>[]>;
  /** The first of these entries, as many as one request should carry. */
  entries(places: number[]): Promise<KeptEntry[]>;
  confirmAgain(places: number[], mark: string): Promise<void>;
  /**
   * The records that were stamped after `since`, portion by portion: each names the place behind which the next one
   * begins. Pictures that were taken here for them go up again.
   */
  held(since: string, after: number): Promise<HeldPortion>;
  /** The server has what this till holds. Pulls begin at `since` again, and people are to be told. */
  caughtUp(mark: string, since: string, untold: Rollback): Promise<void>;
}

export interface HistoryState {
  /** The latest mark that the server has told. */
  mark?: string;
  /** The mark of the last entry that is no longer kept. */
  forgotten?: string;
  /** While the server is being sent what it has lost after the stamp `since`. */
  resending?: { since: string; rollback: Rollback };
  untold?: Rollback;
}

export interface KeptEntry {
  place: number;
  mark: string;
  entry: Confirmed;
}

export interface HeldPortion {
  records: Omit<HeldRecord, 'isAllThereIs'>[];
  place?: number;
}

/** An attachment to be stored as the file `collection`/`key`/`name` or, without content, to be removed there. */
export interface WaitingFile {
  place: number;
  collection: string;
  key: string;
  name: string;
  content?: { type: string; data: Uint8Array };
}
