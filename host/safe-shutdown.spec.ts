/*
 * Plays the forced quit through: a MainApp on a listening PageServer, a WebSocket in the part of
 * the main page, and a shell that records questions instead of showing them. The test moves the
 * intervals by hand while the page is silent, then speaks, then is silent again. Messages cross a
 * real socket, so their effects are awaited with waitFor, while a question raised by the clock is
 * read at once.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { AppLogger } from './app-logger';
import { AppStore } from './app-store';
import { MainApp } from './main-app';
import { PageServer } from './pages/page-server';
import { WindowlessShell, type MessageBox } from './shell';

/** A desktop on which the test answers the questions. */
class AskingShell extends WindowlessShell {
  readonly questions: { message: string; answer(button: number): void }[] = [];

  override messageBox({ message }: MessageBox, signal?: AbortSignal): Promise<number> {
    return new Promise(answer => {
      const question = { message, answer };
      this.questions.push(question);
      // An abort takes the question off the list but leaves its promise pending, so the caller's
      // await does not return.
      signal?.addEventListener('abort', () => this.questions.splice(this.questions.indexOf(question), 1));
    });
  }
}

const folder = mkdtempSync(path.join(tmpdir(), 'savanto-closing-'));
const exit = vi.fn(() => Promise.resolve());
let server: PageServer;
let shell: AskingShell;
let page: WebSocket;

const say = (channel: string) => page.send(JSON.stringify({ kind: 'message', channel }));

beforeEach(async () => {
  // Only intervals are faked: setTimeout stays real for whatever else the server and the socket
  // wait for.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  server = new PageServer({ root: folder, services: [] });
  await server.listen();
  shell = new AskingShell(address => address);
  new MainApp({
    shell,
    server,
    store: new AppStore('', 'main', folder),
    logger: new AppLogger(folder),
    appPath: `${folder}/`,
    production: true,
    print: () => Promise.resolve(),
    warmPrinting: () => Promise.resolve(),
    backups: () => Promise.resolve(),
    printers: { list: () => Promise.resolve([]), print: () => Promise.resolve() },
    exit,
  }).init();
  const headers = { host: 'savanto.localhost', origin: 'http://savanto.localhost' };
  const cookie = `${server.pass.name}=${server.pass.value}`;
  page = new WebSocket(`ws://127.0.0.1:${server.port}/channel?window=main_app`, { headers: { ...headers, cookie } });
  await once(page, 'message');
});

afterEach(async () => {
  vi.useRealTimers();
  await server.close();
  rmSync(folder, { recursive: true });
});

it('offers the forced quit after ten seconds of silence, and takes it back when the page answers again', async () => {
  vi.advanceTimersByTime(10_000);
  expect(shell.questions).toEqual([]);
  vi.advanceTimersByTime(2_000);
  expect(shell.questions).toMatchObject([{ message: 'โปรแกรมไม่ตอบสนอง' }]);
  say('app-alive');
  await vi.waitFor(() => expect(shell.questions).toEqual([]));

  vi.advanceTimersByTime(14_000);
  expect(exit).not.toHaveBeenCalled();
  // Button 0 quits. Without a second question nothing would be answered, and the wait below would
  // fail.
  shell.questions[0]?.answer(0);
  await vi.waitFor(() => expect(exit).toHaveBeenCalledOnce());
});
