import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readlinkSync, unlinkSync } from 'node:fs';
import { hostname } from 'node:os';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, ConnectionTransport } from 'puppeteer-core';

export interface BrowserOptions {
  program: string;
  /** Serves one browser at a time. */
  profile: string;
  args: readonly string[];
  /** Set before the browser asks for its first page, or soon after. */
  cookie?: { url: string; name: string; value: string };
}

const STARTING_PATIENCE = 15_000;
const STARTING_PAUSE = 300;
const CLOSING_PATIENCE = 3_000;

/** A browser that this process leads through a pipe, and that ends with it. */
export class BrowserProcess {
  /** Rejects when the browser can't be started. */
  readonly started: Promise<Browser>;
  private child: ChildProcess | undefined;
  private browser: Browser | undefined;
  private isClosing = false;

  constructor(private readonly options: BrowserOptions) {
    this.started = this.start();
  }

  /** The browser, as long as it runs. */
  get connected(): Browser | undefined {
    return this.browser?.connected ? this.browser : undefined;
  }

  /** Done when the process has ended: until then its profile is taken. */
  async close(): Promise<void> {
    this.isClosing = true;
    const { child, browser } = this;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = once(child, 'exit');
    const timer = setTimeout(() => child.kill('SIGKILL'), CLOSING_PATIENCE);
    if (browser) await browser.close().catch(() => undefined);
    else child.kill();
    await ended;
    clearTimeout(timer);
  }

  private async start(): Promise<Browser> {
    unlockRenamed(this.options.profile);
    const end = Date.now() + STARTING_PATIENCE;
    while (!this.isClosing && Date.now() < end) {
      this.browser = await this.startOnce();
      if (this.browser) return this.browser;
      // The browser of a killed program may still be there: it takes the new one's window, and ends with it.
      await pause(STARTING_PAUSE);
    }
    throw new Error('The browser ends at its start.');
  }

  /** Answers nothing when the browser has ended at once. */
  private async startOnce(): Promise<Browser | undefined> {
    const { program, profile, args, cookie } = this.options;
    const child = spawn(program, ['--remote-debugging-pipe', `--user-data-dir=${profile}`, ...rootNeeds(), ...args], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Ctrl+C in a terminal is meant for this process, which then closes its windows in order.
      detached: process.platform !== 'win32',
    });
    this.child = child;
    const ended = once(child, 'exit').then(() => undefined);
    const transport = new PipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable);
    if (cookie) transport.send(JSON.stringify(setCookie(cookie)));
    // The library is read while the browser starts, which takes longer.
    // A watched network would send a copy of every message between page and host down this pipe as well.
    const options = { transport, defaultViewport: null, networkEnabled: false };
    const connected = import('puppeteer-core').then(({ connect }) => connect(options));
    return Promise.race([connected.catch(() => ended), ended]);
  }
}

/** Nobody waits for the answer to this number. */
const setCookie = (cookie: NonNullable<BrowserOptions['cookie']>) => ({
  id: 1_000_000_000,
  method: 'Storage.setCookies',
  params: { cookies: [{ ...cookie, httpOnly: true, sameSite: 'Strict' }] },
});

/**
 * A crash leaves the profile locked under the computer's name. Under a new name the browser would take the old one
 * for another computer, and ask whoever stands at the counter what to do.
 */
function unlockRenamed(profile: string): void {
  const lock = path.join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) unlinkSync(lock);
  } catch {
    // No lock: the ordinary case.
  }
}

/** The browser's own walls need rights that it gives up when it runs as root, as in a container. */
export const rootNeeds = () => (process.getuid?.() === 0 ? ['--no-sandbox'] : []);

/** Messages end with a zero byte. */
class PipeTransport implements ConnectionTransport {
  onmessage?: (message: string) => void;
  onclose?: () => void;
  private pieces: Buffer[] = [];

  constructor(
    private readonly output: Writable,
    private readonly input: Readable,
  ) {
    input.on('data', (data: Buffer) => this.receive(data));
    input.on('close', () => this.onclose?.());
    // The other end has gone: "close" follows.
    for (const stream of [input, output]) stream.on('error', () => undefined);
  }

  send(message: string): void {
    this.output.write(`${message}\0`);
  }

  close(): void {
    this.input.destroy();
    this.output.destroy();
  }

  private receive(data: Buffer): void {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const message = Buffer.concat([...this.pieces, data.subarray(start, end)]).toString('utf8');
      this.pieces = [];
      start = end + 1;
      this.onmessage?.(message);
    }
    if (start < data.length) this.pieces.push(data.subarray(start));
  }
}
