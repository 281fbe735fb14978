import type { CloudCommit, CloudCommitAnswer, CloudDocument, CloudQuery, FieldMap } from './cloud';
import type { Deed } from './history';

/**
 * What the cloud server answers to, over HTTP. Bodies and answers are JSON, except for files.
 * Every route but `health` and the ones that sign somebody in wants "Authorization: Bearer ..." with an
 * identity token; the routes below `/api` take the access token of `user/init` as well. The token decides
 * the account: no path or body names one.
 */
export const ROUTES = {
  /** GET. The product's server answers: that is what "online" means. */
  health: '/health',
  /** GET, without a token. The files of the update feed follow after a slash. */
  updates: '/updates',
  /** POST. A new account signs in at once. */
  signUp: '/accounts/sign-up',
  signIn: '/accounts/sign-in',
  anonymous: '/accounts/anonymous',
  /** Turns the signed-in demo account into a registered one; its id and its tokens stay, its records go. */
  link: '/accounts/link',
  checkPassword: '/accounts/check-password',
  resetPassword: '/accounts/reset-password',
  refresh: '/accounts/refresh',
  signOut: '/accounts/sign-out',
  /** Display name and picture of the account. */
  profile: '/accounts/profile',
  /** POST. The three ways to the records; `status` (GET) tells each collection's sync stamp. */
  commit: '/documents/commit',
  get: '/documents/get',
  query: '/documents/query',
  status: '/documents/status',
  /** POST. For a server that was put back from an older copy: which marks it has lost, and what tills held of them. */
  lost: '/history/lost',
  resend: '/history/resend',
  /** WebSocket: live documents and live queries, one connection for each client. */
  live: '/live',
  /** PUT, GET, DELETE with the address made by `fileAddress`. */
  files: '/files',
  /**
   * POST a zip archive as the form's one file, "backup", with a `BackupLabel` as the query. GET with a `BackupWish`;
   * 404 says that there is none.
   */
  backup: '/database/backup',
  /** POST. The REST API of the pages: "user/init", "pos/pay" ... follow this prefix. */
  api: '/api/',
} as const;

/**
 * Every refusal has this body. Sign-in codes begin with "auth/"; an expired or refused token is a 403 with the
 * code "auth/token-refused", never a 401.
 */
export interface CloudFailure {
  code: string;
  message: string;
}

/** The code of the server's own 503: its disk is full, busy or failing, and nothing of the request was done. */
export const SERVER_UNWELL = 'server/unwell';

/**
 * Whether a refused write will be refused for ever (set it aside), or may go through later: with a new token (403),
 * after a pause (408, 429) or when the server is well again (500 and above).
 */
export function isFinalRefusal(status: number): boolean {
  return status >= 400 && status < 500 && status !== 403 && status !== 408 && status !== 429;
}

/**
 * The message of a server that was started with `fork('dist/cloud/index.js', ['--data', FOLDER])`, sent once it
 * answers. Such a server ends by itself when the channel to its parent closes.
 */
export interface CloudServerReady {
  port: number;
}

/** Who sends a backup, or asks for one. */
export interface BackupOwner {
  /** The installation; a computer that has lost its data folder is another one. */
  till: string;
  /** Stays the same on one computer, but two may share it. */
  computer: string;
}

export interface BackupLabel extends BackupOwner {
  /** How many the database holds. */
  receipts: number;
  /** Of the archive, in hexadecimal digits. */
  sha256: string;
}

export interface BackupWish extends BackupOwner {
  /** So many of the most suitable backups were damaged. */
  skip: number;
}

export interface BackupAnswer {
  /** True when the server has stored the backup. */
  backupStatus?: boolean;
  message?: string;
}

export interface Health {
  ok: true;
  /** The server's clock. */
  time: string;
}

export interface Credentials {
  email: string;
  password: string;
}

export interface CloudAccount {
  /** a-z and 0-9 only. */
  uid: string;
  isAnonymous: boolean;
  email: string | null;
  displayName: string;
  photoURL: string;
}

export interface CloudTokens {
  idToken: string;
  /** ISO time after which `idToken` is refused. */
  expiresAt: string;
  /** Good until the session signs out or the account's password changes; `refresh` answers the same one again. */
  refreshToken: string;
}

/** Answer of `signUp`, `signIn`, `anonymous` and `refresh`. */
export interface SignedIn extends CloudTokens {
  account: CloudAccount;
}

/** `link` and `profile` answer the account as it stands now. */
export interface AccountAnswer {
  account: CloudAccount;
}

export interface RefreshRequest {
  refreshToken: string;
}

export interface ResetRequest {
  email: string;
}

export interface ProfileRequest {
  displayName?: string;
  photoURL?: string;
}

/** Answer of `checkPassword`, `resetPassword` and `signOut`; a wrong password is a refusal. */
export interface Done {
  ok: true;
}

export type CommitRequest = CloudCommit;
/** The first answer is repeated when the same commit arrives again. */
export type CommitAnswer = CloudCommitAnswer;

export interface GetRequest {
  collection: string;
  key: string;
}

export interface GetAnswer {
  document: CloudDocument | null;
}

export type QueryRequest = CloudQuery;

export interface QueryAnswer {
  documents: CloudDocument[];
}

/** Collection name to the server's stamp of its last write. Present, though empty, from the account's first moment. */
export interface StatusAnswer {
  status: Record<string, string>;
}

/**
 * Over the WebSocket, one JSON text for each frame. The client chooses the ids. The present state comes at once, then
 * again after each change. The server closes with 4403 when the session has ended or the token is refused; a client
 * whose connection is lost connects again, with a fresh token, and repeats its watches.
 */
export type LiveRequest =
  | { kind: 'watch'; id: number; document: GetRequest }
  | { kind: 'watch'; id: number; query: CloudQuery }
  | { kind: 'unwatch'; id: number };

export type LiveAnswer =
  | { kind: 'document'; id: number; document: CloudDocument | null }
  | { kind: 'list'; id: number; documents: CloudDocument[] }
  | ({ kind: 'refused'; id: number } & CloudFailure);

export const LIVE_TOKEN_REFUSED = 4403;
/** The connection showed a mark that the server doesn't know. */
export const LIVE_SERVER_BEHIND = 4412;

/**
 * Address of a stored file, such as `items`, the item's key and "picture.jpg". Keys may hold colons, slashes and
 * Thai. The content type travels in its header; a missing file is a 404 with the code "storage/object-not-found".
 */
export function fileAddress(collection: string, key: string, name: string): string {
  return `${ROUTES.files}?path=${encodeURIComponent(`${collection}/${key}/${name}`)}`;
}

export interface FileAnswer {
  ok: true;
  path: string;
  size: number;
}

/** The REST API of the pages: path below `/api/`, body and answer. */
export interface RestApi {
  'user/init': { body: { token: string }; answer: { success: true; access_token: string } };
  'pos/pay': { body: PayRequest; answer: PayAnswer };
  'inventory/pending': { body: PendingStocksRequest; answer: PendingStocksAnswer };
  'inventory/stocks': { body: StockReportRequest; answer: { ok: true } };
  'inventory/history': { body: { branchId: string; itemHistoryIds: string[] }; answer: { ok: true } };
  receipts: { body: { branch: string; date: string | string[] }; answer: { ok: true } };
  /** Receipts that are yet to arrive are entered then; `ok` is false when an id is none of a receipt. */
  'reports/generate/receipt': { body: { ids: string[] }; answer: { ok: boolean } };
  /** `ok` is false when an id is none of a stored goods receipt. */
  'reports/generate/goods_receipt': { body: { ids: string[] }; answer: { ok: boolean } };
  'dashboard/receipts': {
    /** Days of the shop, "YYYY-MM-DD", both included. */
    body: { start: string; end: string; branch: string | null };
    answer: { success: true; data: FieldMap[] };
  };
}

export interface PayRequest {
  branchId: string;
  pendingStocks: FieldMap[];
  ids: string[] | null;
  items?: FieldMap[];
  actions?: string;
}

/** What the server has done to the stock. The host keeps it, should the server lose it; pages never see it. */
export interface WithDeeds {
  deeds?: Deed[];
}

export interface PayAnswer extends WithDeeds {
  generateFromReceipt: { ok: boolean };
  inventoryPending: PendingStocksAnswer;
}

export interface PendingStocksRequest {
  branchId: string;
  pendingStocks: FieldMap[];
}

/** The settled pending lots ("done") and every lot they changed, as they stand now; the same again on a repeat. */
export interface PendingStocksAnswer extends WithDeeds {
  ok: boolean;
  data: FieldMap[];
}

export interface StockReportRequest {
  branchId: string;
  items: FieldMap[];
  actions?: string;
}
