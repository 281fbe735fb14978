import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { Browser, ConnectionTransport } from 'puppeteer-core';

/** A browser that this process leads through a pipe, and that ends with it. */
export interface BrowserProcess {
  browser: Browser;
  /** Done when the process has ended: until then its profile is taken. */
  close(): Promise<void>;
}

const CLOSING_PATIENCE = 3_000;

export async function startBrowser(program: string, args: readonly string[]): Promise<BrowserProcess> {
  const child = spawn(program, ['--remote-debugging-pipe', ...rootNeeds(), ...args], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Ctrl+C in a terminal is meant for this process, which then closes its windows in order.
    detached: process.platform !== 'win32',
  });
  const ended = new Promise<void>((done, failed) => child.once('exit', () => done()).once('error', failed));
  const transport = new PipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable);
  // The library is read while the browser starts, which takes longer.
  const connected = import('puppeteer-core').then(({ connect }) => connect({ transport, defaultViewport: null }));
  const browser = await Promise.race([
    connected,
    ended.then(() => Promise.reject(new Error('The browser has ended at its start.'))),
  ]);
  return {
    browser,
    async close() {
      const timer = setTimeout(() => child.kill('SIGKILL'), CLOSING_PATIENCE);
      await browser.close().catch(() => undefined);
      await ended;
      clearTimeout(timer);
    },
  };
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
