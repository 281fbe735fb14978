/*
 * Runs the program's main part inside the test's own process, with a real browser behind it, and
 * checks the window that shows a customer the sale on a second screen. One folder, server, shell
 * and app are set up once and shared by the tests. The windows load PAGE, which records what it
 * hears; a test speaks through one with say, the app reacts, and heard or pageOf waits for the
 * outcome. Before each test the displays, the account and the closed customer window are put back,
 * so a test may change them freely.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { AppLogger } from '../../host/app-logger';
import { AppStore } from '../../host/app-store';
import { MainApp } from '../../host/main-app';
import { PageServer } from '../../host/pages/page-server';
import { BrowserShell, findBrowser, type Display } from '../../host/shell';
import { until } from '../support/until';
import { leadWindows, pressClose } from '../support/windows';

/** A page that keeps what it hears, and says what the test wants it to say. */
const PAGE = `<!doctype html><html><head><title>Page</title></head><body><script>
  const id = document.querySelector('meta[name="savanto-window"]').content;
  document.title = id;
  const socket = new WebSocket('ws://' + location.host + '/channel?window=' + id);
  globalThis.heard = [];
  globalThis.say = (channel, data) => socket.send(JSON.stringify({ kind: 'message', channel, data }));
  socket.onmessage = ({ data }) => {
    heard.push(JSON.parse(data));
    // Silent for long, it would be taken for a page that hangs.
    if (heard.at(-1).channel === 'app-alive') socket.send(data);
  };
</script></body></html>`;

/** The test's one screen, taken for two that stand side by side whenever the browser tells of it. */
const half = (left: number): Display => {
  // One rectangle serves as both bounds and work area. half(0) spans 0 to 800 and is the primary
  // screen; half(800) spans 800 to 1600 and is not.
  const bounds = { left, top: 0, width: 800, height: 900 };
  return { bounds, workArea: bounds, isPrimary: left === 0 };
};

/**
 * Read at each call of displays(), so a test plugs or unplugs a screen by assigning another array.
 */
let displays = [half(0), half(800)];

class TwoDisplays extends BrowserShell {
  override async displays(): Promise<Display[]> {
    // The browser is still asked, and an empty answer stays empty; the halves replace the list
    // only once it names a screen.
    return (await super.displays()).length ? displays : [];
  }
}

const folder = mkdtempSync(path.join(tmpdir(), 'savanto-display-'));
const store = new AppStore('', 'main', folder);
let server: PageServer;
let shell: TwoDisplays;
let app: MainApp;
let windows: Browser;
let main: Page;

/**
 * Waits for the window, because it opens some time after the message that asks for it.
 */
const pageOf = async (id: string) =>
  (await windows.waitForTarget(target => target.url().includes(`window=${id}`))).asPage();
/**
 * Looks at this moment only, so a wait for closing has to wrap it in until.
 */
const isOpen = (id: string) => windows.targets().some(target => target.url().includes(`window=${id}`));
const say = (page: Page, channel: string, data?: unknown) =>
  page.evaluate((channel, data) => (globalThis as unknown as Talking).say(channel, data), channel, data);
/** The last message on the channel, as soon as the page has one. */
const heard = (page: Page, channel: string) => {
  // Runs inside the page, where nothing of this module exists; that is why the channel is passed
  // in again.
  const last = (channel: string) =>
    (globalThis as unknown as Talking).heard.filter(frame => frame.channel === channel).at(-1)?.data;
  // A page that is just reloading makes evaluate fail, which counts here as no message yet. A
  // message heard earlier satisfies this at once, so it cannot tell a new one from an old one.
  return until(() => page.evaluate(last, channel).catch(() => undefined), channel);
};

interface Talking {
  say(channel: string, data: unknown): void;
  heard: { channel: string; data: unknown }[];
}

beforeAll(async () => {
  const root = path.join(folder, 'pages');
  mkdirSync(root);
  // The page has to be on disk before the first window asks for it.
  writeFileSync(path.join(root, 'index.html'), PAGE);
  server = new PageServer({ root, services: [] });
  await server.listen();
  const profile = path.join(folder, 'browser');
  const { port, pass } = server;
  shell = new TwoDisplays({ program: findBrowser()!, profile, port, pass, debugPort: '0' }, server);
  app = new MainApp({
    shell,
    server,
    store,
    logger: new AppLogger(folder),
    appPath: `${folder}/`,
    production: true,
    print: () => Promise.resolve(),
    warmPrinting: () => Promise.resolve(),
    backups: () => Promise.resolve(),
    printers: { list: () => Promise.resolve([]), print: () => Promise.resolve() },
    // The app lives in the test's process, so its exit must not end that process.
    exit: () => Promise.resolve(),
  });
  app.init();
  windows = await leadWindows(profile);
  main = await pageOf('main_app');
  // The tests send through this page's socket, and hearing init shows that it is open.
  await heard(main, 'init');
});

afterAll(async () => {
  // The question marks let the clean-up run even when beforeAll failed half way and left some of
  // these unset.
  await windows?.disconnect();
  await shell?.close();
  await server?.close();
  // Goes last, because the browser's profile lies in this folder. The retries cover files that are
  // still held for a moment after the browser has closed.
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
});

beforeEach(async () => {
  displays = [half(0), half(800)];
  app.customerDisplay.closeCustomerDisplay();
  // Without this wait, pageOf in the next test could find the old window on its way out.
  await until(() => !isOpen('customer_display'), 'the display to close');
  await say(main, 'init', { userUID: 'shop-1' });
});

async function message(): Promise<string> {
  const target = await windows.waitForTarget(target => target.url().includes('/host/message-'));
  const text = await (await target.asPage()).evaluate(() => document.body.innerText);
  await pressClose('^แจ้งเตือน$');
  // Waits for this very target to go, or a second call soon after, as in the last test, could read
  // the same notice again.
  await until(() => !windows.targets().includes(target), 'the notice to go');
  return text;
}

it('covers the second display, and is the same window when opened again', async () => {
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  const display = await pageOf('customer_display');
  expect(await heard(display, 'init')).toEqual({
    userUID: 'shop-1',
    name: 'customer_display',
    stageName: 'customer_display',
    options: { database: false, auth: false, staff: false, sidebar: false },
  });
  const session = await display.createCDPSession();
  // Without a target id, the browser answers for the window of the page that the session belongs
  // to.
  const bounds = async () => (await session.send('Browser.getWindowForTarget')).bounds;
  const becomes = (state: string) => until(async () => (await bounds()).windowState === state, state);
  await becomes('fullscreen');

  // Unplugged, it must not cover the sale on the other one.
  displays = [half(0)];
  await becomes('minimized');
  displays = [half(0), half(800)];
  await becomes('fullscreen');

  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  await becomes('fullscreen');
  expect(windows.targets().filter(target => target.url().includes('customer_display'))).toHaveLength(1);

  await say(main, 'app-menu', { id: 'toggleCustomerDisplay' });
  await until(async () => {
    const { windowState, left = 0, top = 0, width = 0 } = await bounds();
    // The second display begins at 800 and is 800 wide. The slack in top and width leaves room for
    // a window frame.
    return windowState === 'normal' && left >= 800 && top < 50 && width < 850;
  }, 'its ordinary size on the second display');
});

it('hears what the sale screen tells it, and is heard there, as long as it is open', async () => {
  const line = { subWindow: 'customer_display', module: 'item', action: 'add', data: { displayName: 'ยา' } };
  // Sent while no display is open. Were it kept and delivered later, heard could return it in
  // place of line, and the comparison below would fail.
  await say(main, 'ipc-customer_display-request', { ...line, action: 'too early' });
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  const display = await pageOf('customer_display');
  await heard(display, 'init');
  await say(main, 'ipc-customer_display-request', line);
  expect(await heard(display, 'ipc-customer_display-request')).toEqual(line);
  await say(display, 'ipc-main_app-request', { subWindow: 'main_app', action: 'cart' });
  expect(await heard(main, 'ipc-main_app-request')).toEqual({ subWindow: 'main_app', action: 'cart' });

  await pressClose('^customer_display$');
  await until(() => !isOpen('customer_display'), 'the display to close');
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  // Waits until the window exists, or the check after the reload could pass before it had even
  // opened.
  await pageOf('customer_display');

  // The sale screen starts anew and with it the display.
  await main.reload();
  await until(() => !isOpen('customer_display'), 'the display to close');
  // The reload emptied the page's list of messages, so this init can only be a new one.
  expect(await heard(main, 'init')).toEqual({ isMainWindow: true, appPath: `${folder}/` });
});

it('needs a second display and an account', async () => {
  displays = [half(0)];
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  expect(await message()).toContain('ไม่พบหน้าจอสำหรับลูกค้า');
  await say(main, 'main-user-logout');
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  expect(await message()).toContain('โปรดเข้าสู่ระบบ');
  expect(isOpen('customer_display')).toBe(false);

  displays = [half(0), half(800)];
  await say(main, 'init', { userUID: 'shop-1' });
  await say(main, 'app-menu', { id: 'openCustomerDisplay' });
  await pageOf('customer_display');
});
