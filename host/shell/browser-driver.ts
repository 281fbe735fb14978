import { spawn, type ChildProcess } from 'node:child_process';
import type { Browser, CDPSession, Target } from 'puppeteer-core';
import { PAGE_HOST } from '../../contracts/deployment';
import { BrowserProcess, rootNeeds } from './browser-process';
import { lastCenter, prepareProfile } from './profile';
import type { Bounds, Display } from './shell';

export interface DriverOptions {
  program: string;
  /** Must be the same folder at every start: it holds the pages' storage. */
  profile: string;
  /** Where the pages' one origin is served this time. */
  port: number;
  /** Opens the pages to this browser. It never stands in an address, which every user of the computer can read. */
  pass: { name: string; value: string };
  /** Lets a developer's tools or a test lead the windows as well; 0 takes any free port. */
  debugPort?: string;
  openExternal(address: string): void;
}

export interface BrowserPage {
  session: CDPSession;
  target: Target;
  /** Resolves when the page's window has gone. */
  gone: Promise<void>;
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** Windows are born small, in the middle of the screen, and then take their places. */
const BIRTH = { width: 320, height: 320 };

/** For windows that pages open by themselves, such as the preview of a document. */
const PAGE_OPENED = { width: 1100, height: 760 };

const OPENING_PATIENCE = 20_000;

/** Starts the browser and opens its windows, without its tabs and address bar. */
export class BrowserDriver {
  private running: BrowserProcess | undefined;
  private turn: Promise<unknown> = Promise.resolve();
  /** The open windows, the main one first. */
  private readonly pages = new Map<Target, CDPSession>();
  private helper: ChildProcess | undefined;
  private isClosed = false;

  constructor(private readonly options: DriverOptions) {
    prepareProfile(options.profile);
  }

  /** The browser's print dialog is open. */
  get isPrinting(): boolean {
    return !!this.running?.connected?.targets().some(target => target.url().startsWith('chrome://print'));
  }

  /** One after the other: which window has come is told by its address. */
  open(address: string): Promise<BrowserPage> {
    const opened = this.turn.then(() => this.openNow(address));
    this.turn = opened.catch(() => undefined);
    return opened;
  }

  async bounds(page: BrowserPage): Promise<Partial<Bounds> & { windowState?: WindowState }> {
    return (await page.session.send('Browser.getWindowForTarget')).bounds;
  }

  async setState(page: BrowserPage, state: WindowState): Promise<void> {
    const { windowId, bounds } = await page.session.send('Browser.getWindowForTarget');
    if (bounds.windowState === state) return;
    // From one special state to another the way leads through the normal one.
    if (bounds.windowState !== 'normal' && state !== 'normal')
      await page.session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    await page.session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
  }

  async setBounds(page: BrowserPage, bounds: Bounds): Promise<void> {
    await this.setState(page, 'normal');
    const { windowId } = await page.session.send('Browser.getWindowForTarget');
    await page.session.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async setContentsSize(page: BrowserPage, width: number, height: number): Promise<void> {
    const { windowId } = await page.session.send('Browser.getWindowForTarget');
    await page.session.send('Browser.setContentsSize', { windowId, width, height });
  }

  /** The browser opens them for itself only, not at the request of a page. */
  async openDevTools({ session, target }: BrowserPage): Promise<void> {
    const { targetInfo } = await session.send('Target.getTargetInfo');
    const browser = await target.browser().target().createCDPSession();
    const tools = await browser.send('Target.openDevTools', { targetId: targetInfo.targetId });
    const { windowId } = await browser.send('Browser.getWindowForTarget', tools);
    await browser.send('Browser.setWindowBounds', { windowId, bounds: centered(PAGE_OPENED, await this.displays()) });
    await browser.detach();
  }

  async displays(): Promise<Display[]> {
    const [anyPage] = this.pages.values();
    const asked = anyPage?.send('Emulation.getScreenInfos');
    const { screenInfos } = (await asked?.catch((error: unknown) => {
      console.warn('The browser does not tell the displays; a newer one does', error);
    })) ?? { screenInfos: [] };
    return screenInfos.map(screen => ({
      bounds: { left: screen.left, top: screen.top, width: screen.width, height: screen.height },
      workArea: {
        left: screen.availLeft,
        top: screen.availTop,
        width: screen.availWidth,
        height: screen.availHeight,
      },
      isPrimary: screen.isPrimary,
    }));
  }

  async close(): Promise<void> {
    this.isClosed = true;
    this.helper?.kill('SIGKILL');
    await this.running?.close();
  }

  private async openNow(address: string): Promise<BrowserPage> {
    if (this.isClosed) throw new Error('The program is closing.');
    if (this.running?.connected) this.joinWindow(address);
    else this.running = this.start(address);
    const browser = await this.running.started;
    // The page may have moved on by now, but it keeps this much of its address.
    const mark = address.replace(/[&#].*/, '');
    const target = await browser.waitForTarget(target => target.url().includes(mark) && !this.pages.has(target), {
      timeout: OPENING_PATIENCE,
    });
    const session = await target.createCDPSession();
    this.pages.set(target, session);
    const gone = new Promise<void>(done => {
      browser.once('disconnected', () => done());
      browser.on('targetdestroyed', destroyed => destroyed === target && done());
    });
    void gone.then(() => this.pages.delete(target));
    return { session, target, gone };
  }

  private start(address: string): BrowserProcess {
    const { program, profile, port, pass, debugPort } = this.options;
    const center = lastCenter(profile);
    const args = [
      ...this.everyTime(address),
      `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${port}`,
      `--window-size=${BIRTH.width},${BIRTH.height}`,
      `--window-position=${center.x - BIRTH.width / 2},${center.y - BIRTH.height / 2}`,
      ...(debugPort ? [`--remote-debugging-port=${debugPort}`] : []),
      '--class=Savanto',
      // The newer display protocol lets no program choose the display for its window.
      ...(process.env['DISPLAY'] ? ['--ozone-platform=x11'] : []),
      '--no-first-run',
      '--no-default-browser-check',
      '--password-store=basic',
      '--disable-sync',
      '--disable-extensions',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-hang-monitor',
      // A minimised or covered till goes on working.
      '--disable-background-timer-throttling',
      '--disable-backgrounding-occluded-windows',
      '--disable-renderer-backgrounding',
      '--disable-features=Translate,MediaRouter,OptimizationHints,OverscrollHistoryNavigation,TouchpadOverscrollHistoryNavigation',
      '--disable-pinch',
      '--autoplay-policy=no-user-gesture-required',
      // Linux has no voices without it. The speech server, if there is one, starts only when a page asks for them.
      '--enable-speech-dispatcher',
    ];
    const running = new BrowserProcess({ program, profile, args, cookie: { url: `http://${PAGE_HOST}/`, ...pass } });
    running.started.then(
      browser => {
        browser.on('targetcreated', target => void this.mindForeign(browser, target));
        void this.allowPasting(browser);
      },
      () => undefined,
    );
    return running;
  }

  /** The menu's "Paste" reads the clipboard in the page. */
  private async allowPasting(browser: Browser): Promise<void> {
    const session = await browser.target().createCDPSession();
    const permission = { name: 'clipboard-read' };
    await session
      .send('Browser.setPermission', { permission, setting: 'granted', origin: `http://${PAGE_HOST}` })
      .catch((error: unknown) => console.warn('Pasting from the menu is not possible', error));
  }

  /**
   * A second start of the browser hands its address to the running one and ends. If that one has just gone, it would
   * stay as a browser of its own that nobody leads, so it gets no more time than a window may take.
   */
  private joinWindow(address: string): void {
    const { program, profile } = this.options;
    const helper = spawn(program, [`--user-data-dir=${profile}`, ...rootNeeds(), ...this.everyTime(address)], {
      stdio: 'ignore',
      timeout: OPENING_PATIENCE,
      killSignal: 'SIGKILL',
    });
    helper.on('error', error => console.error('A window could not be opened', error));
    this.helper = helper;
  }

  private everyTime(address: string): string[] {
    return [
      `--app=http://${PAGE_HOST}${address}`,
      // Without it every window warns of the resolver rule, which is what gives the pages their origin.
      '--test-type',
    ];
  }

  /** Pages of others belong into the user's own browser, empty windows nowhere; what our pages open gets room. */
  private async mindForeign(browser: Browser, target: Target): Promise<void> {
    if (target.type() !== 'page' || target.url().startsWith('chrome://print')) return;
    await this.turn;
    if (this.pages.has(target) || !browser.connected) return;
    const isOthers = /^https?:/.test(target.url()) && new URL(target.url()).hostname !== PAGE_HOST;
    if (isOthers) this.options.openExternal(target.url());
    try {
      const session = await target.createCDPSession();
      if (isOthers || target.url().startsWith('chrome://new')) {
        const { targetInfo } = await session.send('Target.getTargetInfo');
        await session.send('Target.closeTarget', { targetId: targetInfo.targetId });
        return;
      }
      const page = { session, target, gone: Promise.resolve() };
      await this.setBounds(page, centered(PAGE_OPENED, await this.displays()));
      await session.detach();
    } catch {
      // It has closed already.
    }
  }
}

export function centered(size: { width: number; height: number }, displays: readonly Display[]): Bounds {
  const { workArea } = displays.find(display => display.isPrimary) ?? displays[0] ?? { workArea: undefined };
  const area = workArea ?? { left: 0, top: 0, width: 1366, height: 768 };
  const width = Math.min(size.width, area.width);
  const height = Math.min(size.height, area.height);
  return {
    left: Math.round(area.left + (area.width - width) / 2),
    top: Math.round(area.top + (area.height - height) / 2),
    width,
    height,
  };
}
