import type { MessageBoxType } from '../../contracts/channels';

export interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Display {
  bounds: Bounds;
  /** Without the system's own bars. */
  workArea: Bounds;
  isPrimary: boolean;
}

export interface MessageBox {
  type: MessageBoxType;
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** The button that Enter presses, and the one that stands for Escape and the close button. */
  defaultId?: number;
  cancelId?: number;
}

export interface ShellWindowListener {
  /** The user wants to close the window. It stays until it is destroyed. */
  closing(): void;
  /** The window is gone. */
  closed(): void;
}

/** One window on the screen. What is asked of a window that has gone does nothing. */
export interface ShellWindow {
  /** A dialog of the browser's own stands before the page, which is silent until the user has answered it. */
  hasDialog(): boolean;
  show(): Promise<void>;
  hide(): Promise<void>;
  maximize(): Promise<void>;
  setBounds(bounds: Bounds): Promise<void>;
  /** Gives the page this much room, in the middle of the main display. */
  center(width: number, height: number): Promise<void>;
  setFullScreen(full: boolean): Promise<void>;
  isFullScreen(): Promise<boolean>;
  reload(): Promise<void>;
  openDevTools(): Promise<void>;
  destroy(): Promise<void>;
}

/** What the host needs of the computer's desktop. */
export interface Shell {
  /** False when nobody sees windows of ours: pages are opened by hand in a browser. */
  readonly hasWindows: boolean;
  open(address: string, listener: ShellWindowListener): ShellWindow;
  displays(): Promise<Display[]>;
  /** The index of the button that was pressed. When the signal takes the question back, that of `cancelId`. */
  messageBox(box: MessageBox, signal?: AbortSignal): Promise<number>;
  openExternal(address: string): void;
  close(): Promise<void>;
}
