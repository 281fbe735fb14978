/*
 * Puts the desktop's requests into effect through one BrowserDriver, which all windows share. A
 * message box is a window too: its page is published under a path of its own, opened, measured and
 * shown, and the number it sends back settles the promise. Addresses for the user's own browser go
 * to a program of the operating system instead.
 */
import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { BrowserDriver, type DriverOptions } from './browser-driver';
import { BrowserWindow } from './browser-window';
import { cancelIdOf, messageBoxPage } from './message-box';
import type { Display, MessageBox, Shell, ShellWindow, ShellWindowListener } from './shell';

/** Holds the documents of small windows while they are open, and answers their paths. */
export interface DocumentHolder {
  /**
   * Returns the path under which the document is opened, and which withdraw takes back.
   */
  publish(name: string, html: string): string;
  withdraw(documentPath: string): void;
}

/** The desktop as the browser found on the computer offers it. */
export class BrowserShell implements Shell {
  readonly hasWindows = true;
  private readonly driver: BrowserDriver;

  constructor(
    options: Omit<DriverOptions, 'openExternal'>,
    private readonly documents: DocumentHolder,
  ) {
    this.driver = new BrowserDriver({ ...options, openExternal });
  }

  open(address: string, listener: ShellWindowListener): ShellWindow {
    return new BrowserWindow(this.driver, address, listener);
  }

  displays(): Promise<Display[]> {
    return this.driver.displays();
  }

  messageBox(box: MessageBox, signal?: AbortSignal): Promise<number> {
    const address = this.documents.publish(`message-${randomUUID()}`, messageBoxPage(box));
    return new Promise(done => {
      // Runs more than once: destroying the window brings "closed", which cancels again. The
      // promise keeps its first answer, but withdraw must bear a repeated path.
      const settle = (answer: number) => {
        done(answer);
        this.documents.withdraw(address);
        void window.destroy();
      };
      const cancel = () => settle(cancelIdOf(box));
      signal?.addEventListener('abort', cancel, { once: true });
      const window = new BrowserWindow(this.driver, address, { closing: cancel, closed: cancel }, async page => {
        // The page answers with text, so "1" becomes button 1.
        page.session.on('Runtime.bindingCalled', ({ payload }) => settle(Number(payload)));
        await page.session.send('Runtime.enable');
        await page.session.send('Runtime.addBinding', { name: 'answer' });
        const size = 'JSON.stringify([document.body.offsetWidth, document.body.offsetHeight])';
        const { result } = await page.session.send('Runtime.evaluate', { expression: size });
        const [width, height] = JSON.parse(String(result.value)) as [number, number];
        // Not awaited: center queues behind the window's opening, which includes this very
        // function, so waiting here would never end.
        void window.center(width, height).then(() => window.show());
      });
    });
  }

  openExternal = openExternal;

  close(): Promise<void> {
    return this.driver.close();
  }
}

const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['open'],
  // Not through the command line's own "start", which would read parts of the address as commands.
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** Hands an address to the user's own browser. */
function openExternal(address: string): void {
  // On Linux, which has no entry, this gives "xdg-open" and no further arguments; the address
  // comes last in any case.
  const [program, ...args] = OPENERS[process.platform] ?? ['xdg-open'];
  const opener = spawn(program!, [...args, address], { stdio: 'ignore', detached: true });
  // Without a listener, a missing program would raise an uncaught error in the host.
  opener.on('error', error => console.warn('The address could not be opened', error.message));
  opener.unref();
}
