/*
 * Keeps one window for each name and hands its page the starting values once the page reports that
 * it is ready. The map is the shared state: a new window is entered before it is started, and its
 * entry goes as soon as it closes, which frees the name for a new window.
 */
import type { SubWindowInit, SubWindowOptions } from '../../contracts/channels';
import type { Display } from '../shell';
import { WebWindow, type Desk } from './web-window';

export interface SubWindowValues {
  token?: unknown;
  user?: unknown;
  branch?: unknown;
  data?: unknown;
  options?: SubWindowOptions;
}

const SIZE = { width: 1280, height: 720 };

/** The last of several displays is the one that the customer sees. */
export function customerScreen(displays: readonly Display[]): Display | undefined {
  // One display gives undefined; of three, the third is taken.
  return displays.length > 1 ? displays.at(-1) : undefined;
}

/** The windows beside the main one, by their names; each runs the pages on the route of its name. */
export class SubWindows {
  private readonly windows = new Map<string, WebWindow>();

  constructor(
    private readonly desk: Desk,
    /** What the host knows of the signed-in account. */
    private readonly account: () => Record<string, unknown>,
  ) {}

  get(name: string): WebWindow | undefined {
    return this.windows.get(name);
  }

  createOrPopupSubWindow(name: string, values: SubWindowValues, parentName?: string): WebWindow {
    // A window that is already open only comes forward; the new values don't reach it.
    const open = this.windows.get(name);
    if (open) {
      void open.show();
      return open;
    }
    const window = new WebWindow(name, this.desk, name);
    this.windows.set(name, window);
    const forget = () => {
      // A late event from an old window must not remove a newer one that has taken its name.
      if (this.windows.get(name) === window) this.windows.delete(name);
    };
    window.init({
      // Runs at every load, so a reloaded page gets the same values again, with the account as it
      // is by then.
      ready: () => this.desk.server.link.send(name, 'init', this.initOf(name, values, parentName)),
      closing: () => {
        forget();
        void window.destroy();
      },
      closed: forget,
    });
    window.center(SIZE.width, SIZE.height);
    return window;
  }

  close(name: string): void {
    const window = this.windows.get(name);
    this.windows.delete(name);
    void window?.destroy();
  }

  closeAllSubWindows(): void {
    for (const name of [...this.windows.keys()]) this.close(name);
  }

  private initOf(name: string, values: SubWindowValues, parentName?: string): SubWindowInit {
    const { token, user, branch, data, options } = values;
    // Fields after the spread win over the account's of the same name, even when undefined.
    return { ...this.account(), name, stageName: name, parentName, token, user, branch, data, options };
  }
}
