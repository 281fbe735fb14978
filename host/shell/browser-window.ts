/*
 * Leads one window through the browser's debugging protocol. Opening starts in the constructor,
 * and later requests queue behind it in one chain of promises, so callers need not wait for the
 * window. Meanwhile the page's events tell a navigation from a press of the close button, bring
 * failed pages back and report the end to the listener. Destroying goes past the queue.
 */
import type { BrowserDriver, BrowserPage, WindowState } from './browser-driver';
import { centered } from './browser-driver';
import { MANNERS } from './manners';
import type { Bounds, ShellWindow, ShellWindowListener } from './shell';

/** Between two tries to load a page that has failed or crashed. */
const RETRY_PAUSE = 1_000;

/** A navigation asks the page as well whether it may go: the question follows at once. */
const NAVIGATION_ASKS_WITHIN = 1_000;

/** A window of the browser that asks its listener before it closes. */
export class BrowserWindow implements ShellWindow {
  /**
   * Holds undefined when the window could not be opened; actions then do nothing.
   */
  private readonly opened: Promise<BrowserPage | undefined>;
  /**
   * The end of the queue: each new action is chained to it and takes its place.
   */
  private turn: Promise<unknown>;
  /**
   * When the latest navigation began, in milliseconds, or 0 when none is under way.
   */
  private navigationAt = 0;
  private isDestroyed = false;
  private isAlerting = false;

  constructor(
    private readonly driver: BrowserDriver,
    address: string,
    private readonly listener: ShellWindowListener,
    /** A small document of the host's own may do more than the pages. */
    prepare?: (page: BrowserPage) => Promise<void>,
  ) {
    this.opened = driver.open(address).then(
      async page => {
        // The listeners stand before prepare runs, and queued actions wait for both.
        await this.follow(page);
        await prepare?.(page);
        return page;
      },
      (error: unknown) => {
        console.error('A window could not be opened', error);
        listener.closed();
        return undefined;
      },
    );
    this.turn = this.opened;
  }

  hasDialog(): boolean {
    // The print dialog is looked for in the whole browser, so while one is open this holds for
    // every window.
    return this.isAlerting || this.driver.isPrinting;
  }

  show(): Promise<void> {
    return this.act(async page => {
      const { windowState } = await this.driver.bounds(page);
      // Only a minimised window is changed; a maximised or full-screen one comes to the front as
      // it is.
      if (windowState === 'minimized') await this.driver.setState(page, 'normal');
      await page.session.send('Page.bringToFront');
    });
  }

  hide(): Promise<void> {
    return this.setState('minimized');
  }

  maximize(): Promise<void> {
    return this.setState('maximized');
  }

  setBounds(bounds: Bounds): Promise<void> {
    return this.act(page => this.driver.setBounds(page, bounds));
  }

  center(width: number, height: number): Promise<void> {
    return this.act(async page => {
      const place = centered({ width, height }, await this.driver.displays());
      await this.driver.setBounds(page, place);
      // The bounds include the window's frame, but the size asked for is that of the contents, so
      // it is set once more. For 400 by 200 on a work area of 1366 by 768 at 0, 0 the place is
      // left 483, top 284.
      await this.driver.setContentsSize(page, place.width, place.height);
    });
  }

  setFullScreen(full: boolean): Promise<void> {
    return this.setState(full ? 'fullscreen' : 'normal');
  }

  async isFullScreen(): Promise<boolean> {
    let state: WindowState | undefined;
    // Queued like the rest, so it sees the effect of an earlier setFullScreen. For a window that
    // has gone the state stays undefined and the answer is false.
    await this.act(async page => {
      state = (await this.driver.bounds(page)).windowState;
    });
    return state === 'fullscreen';
  }

  reload(): Promise<void> {
    return this.act(async page => {
      await page.session.send('Page.reload');
    });
  }

  openDevTools(): Promise<void> {
    return this.act(page => this.driver.openDevTools(page));
  }

  async destroy(): Promise<void> {
    // Set before the first wait, so that actions still in the queue are skipped when their turn
    // comes.
    this.isDestroyed = true;
    const page = await this.opened;
    if (!page) return;
    const { targetInfo } = await page.session.send('Target.getTargetInfo').catch(() => ({ targetInfo: undefined }));
    // This way the page is not asked.
    if (targetInfo)
      await page.session.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => undefined);
  }

  private setState(state: WindowState): Promise<void> {
    return this.act(page => this.driver.setState(page, state));
  }

  /** In the order asked; what can't be done to a window that has gone is no fault. */
  private act(action: (page: BrowserPage) => Promise<void>): Promise<void> {
    const done = this.turn.then(async () => {
      const page = await this.opened;
      if (!page || this.isDestroyed) return;
      // Caught here, so that one failed action does not stop those queued behind it.
      await action(page).catch((error: unknown) => {
        if (!this.isDestroyed) console.warn('A window did not follow', error);
      });
    });
    this.turn = done;
    return done;
  }

  private async follow({ session, gone }: BrowserPage): Promise<void> {
    // This also comes after destroy, so the listener hears of the end whoever caused it.
    void gone.then(() => this.listener.closed());
    session.on('Page.frameRequestedNavigation', ({ disposition }) => {
      if (disposition === 'currentTab') this.navigationAt = Date.now();
    });
    session.on('Page.frameStartedNavigating', ({ navigationType }) => {
      // A move within the document, as to an anchor, unloads nothing and so brings no question.
      if (!/sameDocument/i.test(navigationType)) this.navigationAt = Date.now();
    });
    session.on('Page.navigatedWithinDocument', () => (this.navigationAt = 0));
    session.on('Page.frameNavigated', ({ frame }) => {
      // A frame inside the page must not end the navigation of the page itself.
      if (frame.parentId) return;
      this.navigationAt = 0;
      // The browser shows an error page of its own in place of an address it could not load.
      if (frame.unreachableUrl) this.tryAgain();
      else this.teachManners(session);
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') {
        this.isAlerting = true;
        return;
      }
      // A question 300 ms after a navigation began is accepted and the page goes. With
      // navigationAt at 0 the difference is far above the limit: the window stays, and the
      // listener decides.
      const accept = Date.now() - this.navigationAt < NAVIGATION_ASKS_WITHIN;
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
      if (!accept) this.listener.closing();
    });
    session.on('Page.javascriptDialogClosed', () => (this.isAlerting = false));
    session.on('Inspector.targetCrashed', () => this.tryAgain());
    // Enabled only after the handlers are in place, so that no event is missed.
    await Promise.all([session.send('Page.enable'), session.send('Inspector.enable')]);
    // The first document may have loaded before the handlers stood; later ones are taught in
    // frameNavigated, since a new document loses what was run in the old.
    this.teachManners(session);
  }

  private teachManners(session: BrowserPage['session']): void {
    session.send('Runtime.evaluate', { expression: MANNERS, userGesture: true }).catch(() => undefined);
  }

  private tryAgain(): void {
    console.error('A page has failed and is loaded again');
    // A reload that fails brings another error page and so another try, about once a second until
    // the page loads or the window is destroyed.
    setTimeout(() => void this.reload(), RETRY_PAUSE);
  }
}
