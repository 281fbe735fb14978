/*
 * Stands in for a desktop by writing to the console: addresses and messages are printed, questions
 * are answered at once, and what is asked of a window resolves without effect.
 */
import { cancelIdOf } from './message-box';
import type { MessageBox, Shell, ShellWindow, ShellWindowListener } from './shell';

const done = () => Promise.resolve();

/** Without a display the pages are opened by hand: the address of each is printed, and works once. */
export class WindowlessShell implements Shell {
  readonly hasWindows = false;

  constructor(private readonly visitorAddress: (address: string) => string) {}

  /**
   * The listener is never called, as there is no window whose closing could be noticed.
   */
  open(address: string, _listener: ShellWindowListener): ShellWindow {
    console.log(`Open this address in a browser, it works once:\n${this.visitorAddress(address)}`);
    return {
      hasDialog: () => false,
      show: done,
      hide: done,
      maximize: done,
      setBounds: done,
      center: done,
      setFullScreen: done,
      isFullScreen: () => Promise.resolve(false),
      reload: done,
      openDevTools: done,
      destroy: done,
    };
  }

  displays(): Promise<[]> {
    return Promise.resolve([]);
  }

  /**
   * Nobody is asked: with two buttons and no `cancelId` the answer is 1. The detail isn't printed.
   */
  messageBox(box: MessageBox): Promise<number> {
    console.log(`${box.title}: ${box.message}`);
    return Promise.resolve(cancelIdOf(box));
  }

  openExternal(address: string): void {
    console.log(`Open this address in a browser: ${address}`);
  }

  close = done;
}
