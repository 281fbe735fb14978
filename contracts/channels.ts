/**
 * The named channels between the pages and the host, both ways. A message has no answer of its own: the host
 * replies on a named channel with `{ action, message }`, and the next reply there belongs to the oldest request.
 * `undefined` stands for a channel without a payload.
 */
export interface PageToHost {
  init: { userUID?: string; deviceId?: string; [field: string]: unknown };
  'main-init-api': { apiToken?: string; token?: string };
  'main-user-logout': undefined;
  'app-language': { code: string };
  'main-confirm-before-close': { isConfirmBeforeClose: boolean; options?: ConfirmBeforeCloseOptions };
  'main-close': undefined;
  'main-close-sub-windows': { name: string };
  'main-close-all-sub-windows': Record<string, never>;
  /** Somebody has taken over the counter: what was closed for the choice of staff may open again. */
  'main-hand-over': undefined;
  'main-backup': undefined;
  'main-download-backup': undefined;
  'main-ready-to-backup-extract': undefined;
  'renderer-db-closed': unknown;
  'app-dev-tools': undefined;
  'app-alert': { message: string; type?: MessageBoxType; title?: string };
  'app-external-window': { url: string };
  'app-port': { action: 'get' };
  'app-cash-drawer': { action: 'open'; portName?: string; byUSB?: boolean; command?: string };
  'app-get-printers': undefined;
  'app-print': PrintRequest;
  /** The pages ask for the sign-in, or have opened the account's database: this version works. */
  'main-first-page': undefined;
  'app-checking-for-update': undefined;
  'app-update': undefined;
  'finished-splash-screen': undefined;
  'show-splash-screen': undefined;
  'hide-splash-screen': undefined;
  /** A click in the menu bar, which the page draws for the host. */
  'app-menu': { id: string };
  /** The main page's sign of life: a page that stops answering can't be asked to close. */
  'app-alive': undefined;
  /** Pages may say these two; the host has no use for them. */
  'app-log': { action: 'log'; message: unknown };
  'sub-window': SubWindowRequest;
}

export interface HostToPage {
  init: MainWindowInit | SubWindowInit;
  'main-confirm-before-close': undefined;
  'app-before-quit': undefined;
  'main-uploaded-backup': { action: 'backup-completed' | 'backup-failed'; message: string | null };
  'main-downloading-backup': {
    action: 'download-progress';
    message: { currentBytes?: number; totalBytes?: number };
  };
  'main-downloaded-backup':
    | {
        action:
          'backup-file-downloaded' | 'backup-file-not-exists' | 'unknown-user-uid-or-token' | 'backup-file-extracted';
      }
    /** The line or the disk has failed: another try may succeed. */
    | { action: 'backup-file-download-error'; message: string }
    | { action: 'backup-file-extract-error'; message: string };
  'app-port': { action: 'got'; message: SerialPortEntry[] } | { action: 'error'; message: unknown };
  'app-cash-drawer': { action: 'opened'; message?: unknown } | { action: 'error'; message?: unknown };
  'app-printer':
    | { action: 'got-printers'; message: PrinterEntry[] }
    | { action: 'printed'; message?: unknown }
    | { action: 'print-error'; message?: unknown };
  'app-updater':
    | {
        action: 'checking-for-update' | 'update-available' | 'update-not-available' | 'update-downloaded';
        message: string;
      }
    | { action: 'download-progress'; message: UpdateProgress }
    | { action: 'error'; message: unknown };
  'app-menu': MenuTemplate;
  'app-alive': undefined;
}

/** The relay between windows: the host passes the message to the window that `subWindow` names. */
export type RelayChannel = `ipc-${string}-request`;

export interface RelayMessage {
  subWindow?: string;
  module?: string;
  action?: string;
  data?: unknown;
  [field: string]: unknown;
}

export type PageChannels = PageToHost & Record<RelayChannel, RelayMessage>;
export type HostChannels = HostToPage & Record<RelayChannel, RelayMessage>;

export interface MainWindowInit {
  isMainWindow: true;
  /** The application data folder; ends in "/". */
  appPath: string;
}

/** What an auxiliary window is to start, and with what; the account's own fields come with it. */
export interface SubWindowInit {
  isMainWindow?: undefined;
  name: string;
  stageName: string;
  parentName?: string;
  userUID?: string;
  token?: unknown;
  user?: unknown;
  branch?: unknown;
  data?: unknown;
  options?: SubWindowOptions;
  [field: string]: unknown;
}

export interface SubWindowOptions {
  database?: boolean;
  auth?: boolean;
  staff?: boolean;
  sidebar?: boolean;
}

export interface SubWindowRequest {
  parentName?: string;
  name: string;
  vars: { token?: unknown; user?: unknown; branch?: unknown; data?: unknown };
  $event?: { x: number; y: number };
}

export type MessageBoxType = 'none' | 'info' | 'error' | 'question' | 'warning';

export interface ConfirmBeforeCloseOptions {
  type?: MessageBoxType;
  buttons?: string[];
  title?: string;
  message?: string;
}

export interface PrintRequest {
  action: 'to-print' | 'ready-to-print';
  /** For `html` a style block and markup; otherwise a data address or Base64 text. */
  data: string;
  printerName?: string;
  type?: string;
  orientation?: string;
  silent?: boolean;
  /** Paper size in millimetres. A height of -1 means one page as long as its content. */
  width?: number;
  height?: number;
  fileName?: string;
  copies?: number;
}

export interface PrinterEntry {
  name: string;
  displayName: string;
  description: string;
  status: number;
  isDefault: boolean;
  options: Record<string, string>;
}

export interface SerialPortEntry {
  path: string;
  manufacturer?: string;
  serialNumber?: string;
  pnpId?: string;
  locationId?: string;
  vendorId?: string;
  productId?: string;
}

export interface UpdateProgress {
  transferred: number;
  total: number;
  bytesPerSecond: number;
  percent: number;
}

export interface MenuItem {
  id: string;
  label: string;
  type?: 'separator' | 'checkbox';
  checked?: boolean;
  accelerator?: string;
  /** A standard edit command, which the page carries out on the field that has the focus. */
  command?: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';
}

export type MenuTemplate = { label: string; items: MenuItem[] }[];

/** So long the start waits for `main-uploaded-backup`. A backup that takes longer goes on beside the sales. */
export const BACKUP_PATIENCE = 10_000;
export const BACKUP_FAILED = 'เกิดข้อผิดพลาดระหว่างการสำรองข้อมูล โปรดติดต่อทีมผู้ดูแลระบบ';
