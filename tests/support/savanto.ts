import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, Page, Target } from 'puppeteer-core';
import type { BridgeFrame, HostService } from '../../contracts/bridge';
import type { HostChannels, PageChannels } from '../../contracts/channels';
import { opened } from './opened';
import { until } from './until';
import { forgetWindows, leadWindows } from './windows';

const HOST = path.resolve(import.meta.dirname, '../../dist/host/index.js');
const STARTER = path.resolve(import.meta.dirname, '../../dist/host/start.js');

/** A dialog moves and takes the focus until it has arrived; nothing in the page says so, and nobody is that quick. */
const MARK_ARRIVALS = `for (const kind of ['Modal', 'Popover', 'Alert', 'ActionSheet'])
  for (const [moment, isArriving] of [['Will', true], ['Did', false]])
    addEventListener('ion' + kind + moment + 'Present', ({ target }) => target.toggleAttribute('data-arriving', isArriving), true);`;

interface StartOptions {
  dataFolder?: string;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** Behind the starter, as `npm start` runs it. Only then does it take updates. */
  starter?: boolean;
}

/** The program as a user runs it, in its own windows and with a data folder of its own. */
export class Savanto {
  /** Set when the program has ended. */
  exitCode: number | null | undefined;
  private browser: Browser | undefined;
  private readonly heard = new WeakSet<Target>();
  private readonly expected: RegExp[] = [];
  private errors: string[] = [];
  private isEnding = false;

  private constructor(
    readonly dataFolder: string,
    private readonly process: ChildProcess,
  ) {
    process.once('exit', code => (this.exitCode = code));
  }

  /** Starts the program; with the folder of an earlier run it finds that one's data again. */
  static start(options: StartOptions = {}): Savanto {
    const dataFolder = options.dataFolder ?? mkdtempSync(path.join(tmpdir(), 'savanto-'));
    forgetWindows(path.join(dataFolder, 'browser'));
    const env = {
      ...process.env,
      NODE_ENV: 'production',
      SAVANTO_DATA: dataFolder,
      SAVANTO_DEBUG_PORT: '0',
      ...options.env,
    };
    const program = spawn(process.execPath, [options.starter ? STARTER : HOST, ...(options.args ?? [])], {
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    const savanto = new Savanto(dataFolder, program);
    opened.push(savanto);
    program.stdout.on('data', data => (savanto.output += String(data)));
    program.stderr.on('data', data => (savanto.output += String(data)));
    return savanto;
  }

  /** What the program has printed. */
  output = '';

  /** The page of an open window: "main_app", "customer_display" ... */
  async page(windowId = 'main_app'): Promise<Page> {
    return this.pageAt(`window=${windowId}`);
  }

  /** For a test that makes something fail on purpose. */
  expectErrors(...patterns: RegExp[]): void {
    this.expected.push(...patterns);
  }

  takeErrors(): string[] {
    const errors = this.errors.filter(error => !this.expected.some(pattern => pattern.test(error)));
    this.errors = [];
    return errors;
  }

  /** Calls a service of the host as a page does. */
  async call<Result>(service: HostService, method: string, ...args: unknown[]): Promise<Result> {
    const page = await this.page();
    const answer = await page.evaluate(
      call =>
        new Promise<BridgeFrame & { kind: 'answer' }>((done, failed) => {
          const socket = new WebSocket('ws://savanto.localhost/channel?window=test');
          socket.onerror = () => failed(new Error('The host has refused the channel.'));
          socket.onclose = () => failed(new Error('The channel was closed: it takes one call at a time.'));
          socket.onopen = () => socket.send(JSON.stringify(call));
          socket.onmessage = event => {
            const frame = JSON.parse(String(event.data)) as BridgeFrame;
            if (frame.kind !== 'answer') return;
            socket.close();
            done(frame);
          };
        }),
      { kind: 'call', id: 1, service, method, args },
    );
    if (answer.error) throw new Error(`${method}: ${answer.error.message}`);
    return answer.value as Result;
  }

  /** One of the host's own small windows: "closing" or "message". */
  async smallWindow(kind: 'closing' | 'message'): Promise<Page> {
    return this.pageAt(`/host/${kind}-`);
  }

  /** Reads the question of the message box that is open, and presses one of its buttons. */
  async answerMessage(button: string): Promise<string> {
    const box = await this.smallWindow('message');
    const place = await until(() => box.$(`::-p-text(${button})`), `the button "${button}"`);
    const question = await box.evaluate(() => document.body.innerText);
    // The box goes with the press, before it can be confirmed.
    await place.click().catch(() => undefined);
    await until(async () => !(await this.hasSmallWindow('message')), 'the message box to go');
    return question;
  }

  async hasSmallWindow(kind: 'closing' | 'message'): Promise<boolean> {
    return (await this.windows()).targets().some(target => target.url().includes(`/host/${kind}-`));
  }

  /** Waits until the pages have started and the main window has grown. After a slow start it grows without them. */
  async ready(): Promise<Page> {
    const page = await this.page();
    const hasStarted = () => document.documentElement.classList.contains('started') && innerWidth > 1000;
    await until(() => page.evaluate(hasStarted).catch(() => false), 'the main window', 60_000);
    return page;
  }

  /** Does what closes all windows, and waits until they have gone. */
  async loseWindows(deed: () => Promise<unknown>): Promise<void> {
    const browser = await this.windows();
    forgetWindows(path.join(this.dataFolder, 'browser'));
    await deed();
    await until(() => !browser.connected, 'the windows to go', 120_000);
  }

  /** Speaks to the host as a page does, and waits for the reply when one is named. */
  async say<Reply extends keyof HostChannels>(
    channel: keyof PageChannels,
    data?: unknown,
    reply?: Reply,
    times = 1,
  ): Promise<HostChannels[Reply][]> {
    const page = await this.page();
    return page.evaluate(
      (channel, data, reply, times) =>
        new Promise<never[]>((done, failed) => {
          const socket = new WebSocket('ws://savanto.localhost/channel?window=test');
          const replies: never[] = [];
          const end = () => {
            socket.close();
            done(replies);
          };
          socket.onerror = () => failed(new Error('The host has refused the channel.'));
          socket.onopen = () => {
            for (let i = 0; i < times; i++) socket.send(JSON.stringify({ kind: 'message', channel, data }));
            if (!reply) setTimeout(end, 100);
          };
          socket.onmessage = event => {
            const frame = JSON.parse(String(event.data)) as { channel?: string; data?: never };
            if (frame.channel === reply) replies.push(frame.data as never);
            if (replies.length === times) end();
          };
        }),
      channel as string,
      data,
      reply as string | undefined,
      times,
    );
  }

  log(): string {
    return readFileSync(path.join(this.dataFolder, 'logs/shutdown.log'), 'utf8');
  }

  settings(): Record<string, unknown> {
    return JSON.parse(readFileSync(path.join(this.dataFolder, 'config.json'), 'utf8')) as Record<string, unknown>;
  }

  signal(signal: NodeJS.Signals): void {
    this.isEnding = true;
    this.process.kill(signal);
  }

  ended(): Promise<number> {
    return until(() => (this.exitCode === undefined ? undefined : { code: this.exitCode }), 'the end').then(
      ({ code }) => code ?? -1,
    );
  }

  /** Ends the program however it stands. Its data stay until the test is over. */
  async stop(): Promise<void> {
    await this.browser?.disconnect();
    if (this.exitCode === undefined) this.signal('SIGTERM');
    await until(() => this.exitCode !== undefined, 'the end', 10_000).catch(() => this.process.kill('SIGKILL'));
  }

  async close(): Promise<void> {
    await this.stop();
    // The browser and the server of a killed program go on writing for a moment.
    const isGone = () =>
      rm(this.dataFolder, { recursive: true, force: true }).then(
        () => true,
        () => false,
      );
    await until(isGone, 'the data folder to go');
  }

  private async pageAt(address: string): Promise<Page> {
    const browser = await this.windows();
    const target = await browser.waitForTarget(target => target.url().includes(address), { timeout: 60_000 });
    if (this.heard.has(target)) return target.asPage();
    await this.listenTo(target);
    const page = await target.asPage();
    // A window bears its address before its page has come.
    const hasCome = () => page.evaluate(address => location.href.includes(address), address).catch(() => false);
    await until(hasCome, `the page ${address}`);
    return page;
  }

  /** The browser also repeats what the page has logged before. */
  private async listenTo(target: Target): Promise<void> {
    this.heard.add(target);
    const session = await target.createCDPSession();
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) =>
      this.note(exception?.description ?? text),
    );
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      const words = args.map(({ value, description, preview, subtype }) =>
        preview && subtype !== 'error'
          ? preview.properties.map(field => `${field.name}: ${field.value}`).join(', ')
          : (description ?? String(value)),
      );
      if (type === 'error') this.note(words.join(' '));
    });
    await session.send('Runtime.enable');
    await session.send('Page.enable');
    await session.send('Page.addScriptToEvaluateOnNewDocument', { source: MARK_ARRIVALS, runImmediately: true });
  }

  /** A page whose program is taken from under it may complain. */
  private note(error: string): void {
    if (!this.isEnding && this.exitCode === undefined) this.errors.push(error);
  }

  private async windows(): Promise<Browser> {
    if (!this.browser?.connected) this.browser = await leadWindows(path.join(this.dataFolder, 'browser'));
    return this.browser;
  }
}
