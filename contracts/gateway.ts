import type { CloudDocument, CloudQuery, CloudWrite, FieldMap } from './cloud';
import type { CloudAccount, Credentials, ProfileRequest } from './cloud-api';
import type { StoredDocument } from './database';
import type { Rollback } from './history';

/**
 * What the host's `cloud` service answers to the pages. The host holds the account's tokens, the connection and
 * the outbox; a page names the account it works for, so that a call left over from a former account is refused
 * instead of reaching the new one.
 */
export interface CloudService {
  /** The present state. From this call on the page also gets the events. */
  session(): CloudSession;

  signIn(credentials: Credentials): CloudAccount;
  signInAnonymously(): CloudAccount;
  /** Creates the account and signs it in. */
  signUp(credentials: Credentials): CloudAccount;
  /** Turns the signed-in demo account into a registered one. Its data goes, here and on the server. */
  link(credentials: Credentials): CloudAccount;
  checkPassword(credentials: Credentials): void;
  resetPassword(email: string): void;
  updateProfile(profile: ProfileRequest): CloudAccount;
  signOut(): void;
  /** Makes sure that the host holds a valid token, a fresh one when forced, and answers the marker for it. */
  idToken(account: string, force: boolean): string;

  get(account: string, collection: string, key: string): CloudDocument | null;
  query(account: string, query: CloudQuery): CloudDocument[];
  /** Collection name to the server's stamp of its last write. */
  status(account: string): Record<string, string>;
  /**
   * Writes that stand or fall together. They go out behind the outbox, or wait there safely. A caller who `insists`
   * waits for the server's answer as long as the line holds, however slow it is.
   */
  commit(account: string, writes: CloudWrite[], insists?: boolean): CommitOutcome;
  /** The states arrive as events under the page's own id, until `unwatch`. */
  watch(account: string, id: number, target: WatchTarget): void;
  unwatch(id: number): void;

  /** Copies the matching records into the local database, after sending what waits. */
  pull(account: string, query: CloudQuery): PullOutcome;
  /** The same for records that the page has at hand already. */
  lay(account: string, collection: string, records: FieldMap[]): PullOutcome;

  /** Rejects with the code "storage/object-not-found" only when the storage says that there is no such file. */
  findFile(account: string, file: FileName): void;
  deleteFile(account: string, file: FileName): void;
  /** Fetches stored files into the attachments of local documents; answers the ids of those that now hold theirs. */
  fetchAttachments(account: string, files: WantedFile[]): string[];

  /** Brings the branches' stock alerts up to date with this computer's products and lots, and rings their bells. */
  examineStock(account: string, branchIds: string[]): StockExamined;

  /** What the people here have yet to hear of a server that was put back from an older copy; it stays until told. */
  rollback(account: string): Rollback | null;
  rollbackTold(account: string): void;

  /** A call of the REST API. */
  request(account: string | undefined, request: RestRequest): unknown;
}

/** What the service reports by itself. */
export interface CloudEvents {
  /** Somebody signed in or out. */
  session: CloudSession;
  /** The server no longer knows this computer's sign-in. */
  'session-ended': undefined;
  /** The product's server answers, or has stopped answering. */
  online: undefined;
  offline: undefined;
  watched: WatchedState;
  /** A waiting write was refused by the server and set aside; the rest goes on. */
  'write-refused': RefusedWrite;
}

export interface CloudSession {
  user: CloudAccount | null;
  online: boolean;
  /** The server no longer knows the sign-in: the shop sells on without it, and the next start asks for the password. */
  isEnded?: true;
}

export type WatchTarget = { document: { collection: string; key: string } } | { query: CloudQuery };

export type WatchedState =
  | { id: number; document: CloudDocument | null }
  | { id: number; documents: CloudDocument[] }
  | { id: number; error: { code?: string; message: string; status?: number } };

export interface CommitOutcome {
  /** False: no network; the writes wait in the outbox and count as written. */
  sent: boolean;
}

export interface RefusedWrite {
  collections: string[];
  count: number;
  code?: string;
  status?: number;
  message: string;
}

export interface PullOutcome {
  /** The documents written locally, with their new revisions. */
  written: StoredDocument[];
  /** Ids among them that were not here before, and those that are now deleted. */
  created: string[];
  deleted: string[];
  /** Files of theirs that this computer does not hold yet. */
  files: WantedFile[];
  /** Keys of all records found, in their order, and the records that needed no writing. */
  keys: string[];
  unchanged: CloudDocument[];
  /** The collection's stamp on the server, read before the records were: the next pull starts there. */
  syncedAt?: string;
}

export interface FileName {
  collection: string;
  key: string;
  name: string;
}

export interface WantedFile {
  _id: string;
  /** The attachment's name on the document. */
  name: string;
  file: FileName;
}

export interface StockExamined {
  /** Without any, nothing is done. */
  hasProducts: boolean;
  /** Writes that failed, by their kind's code. */
  failures: { code: string; message: string; count: number }[];
}

export interface RestRequest {
  method: 'GET' | 'POST';
  /** Below the REST API's base address, such as "pos/pay". */
  path: string;
  body?: unknown;
  /** Wait until everything written before has reached the server: the answer may depend on it. */
  behindOutbox?: boolean;
}

/** What pages and their storage hold in place of a token while the host has a valid one. */
export const TOKEN_MARKER = 'held-by-host';

/** Where pages read a stored file: on their own origin, where the host puts the token on the request. */
export function pageFileAddress({ collection, key, name }: FileName): string {
  return `/files/${[collection, key, name].map(encodeURIComponent).join('/')}`;
}

export function readFileAddress(address: string): FileName | undefined {
  const parts = /^\/files\/([^/?#]+)\/([^/?#]+)\/([^/?#]+)$/.exec(address);
  if (!parts) return undefined;
  try {
    const [collection = '', key = '', name = ''] = parts.slice(1).map(decodeURIComponent);
    return { collection, key, name };
  } catch {
    return undefined;
  }
}
