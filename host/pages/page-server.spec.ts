/*
 * Runs a real PageServer on a loopback port over a temporary bundle folder and talks to it by
 * HTTP, raw TCP and WebSocket. A visitor fetches an address with a ticket, the answer sets a
 * cookie, and that cookie opens files and channels. The tests share the server and one stub
 * service, which notes its latest caller and the released windows. The last test expects exactly
 * one release, so it relies on the earlier ones opening no channel.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { RawJson, type Caller, type HostedService } from '../service';
import { PageServer } from './page-server';

const folder = mkdtempSync(path.join(tmpdir(), 'savanto-pages-'));
const released: string[] = [];
let caller: Caller | undefined;

const service: HostedService = {
  name: 'database',
  servedPath: '/files/',
  // Arguments come back as the array they arrive in. RawJson holds finished JSON text, which must
  // reach the page as a value and not as a string.
  async handle(method, args, from) {
    caller = from;
    if (method === 'text') return new RawJson('[1,{"a":"ก"}]');
    if (method === 'refuse') throw Object.assign(new Error('Changed since'), { status: 409 });
    return args;
  },
  serve: (_, response) => void response.end('picture'),
  released: from => released.push(from.window),
  close: () => Promise.resolve(),
};

let server: PageServer;

beforeAll(async () => {
  mkdirSync(path.join(folder, 'app'));
  writeFileSync(
    path.join(folder, 'app/index.html'),
    '<head><base href="/"></head><body><script src="main.js"></script></body>',
  );
  writeFileSync(path.join(folder, 'app/main.js'), 'run()');
  writeFileSync(path.join(folder, 'secret.txt'), 'secret');
  server = new PageServer({ root: path.join(folder, 'app'), services: [service] });
  await server.listen();
});

afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

interface Answer {
  status?: number;
  text: string;
  cookie?: string;
}

/**
 * Redirects aren't followed, so a test sees the 303 itself. Given headers are spread last and can
 * replace the host name.
 */
function get(address: string, headers: Record<string, string> = {}): Promise<Answer> {
  return new Promise((done, failed) => {
    const call = request({ port: server.port, path: address, headers: { host: 'savanto.localhost', ...headers } });
    call.on('error', failed).end();
    call.on('response', response => {
      let text = '';
      response.on('data', data => (text += String(data)));
      const cookie = response.headers['set-cookie']?.[0]?.split(';')[0];
      response.on('end', () => done({ status: response.statusCode, text, cookie }));
    });
  });
}

/** What follows the origin in an address that works once. */
const door = () => server.visitorAddress(server.pagePath('main_app')).replace(/^.*?(?=\/\?)/, '');
const enter = async () => (await get(door())).cookie!;

async function open(cookie: string, origin = 'http://savanto.localhost', host = 'savanto.localhost') {
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/channel?window=main_app`, {
    headers: { cookie, origin, host },
  });
  const frames: unknown[] = [];
  socket.on('message', data => frames.push(JSON.parse(String(data))));
  // A refused handshake comes as an error event, which would be thrown if nobody listened.
  const isOpen = await new Promise(done => socket.on('open', () => done(true)).on('error', () => done(false)));
  return { socket, frames, isOpen };
}

describe('whoever wants to speak to the host', () => {
  it('gets in by an address that works once', async () => {
    const address = door();
    const first = await get(address);
    expect(first.text).toContain('<meta name="savanto-window" content="main_app">');
    expect(first.text).toContain('<base href="/?window=main_app">');
    // The used ticket still gets a page, but it is the plain index without the window's mark.
    expect((await get(address)).text).not.toContain('savanto-window');
    expect((await get('/', { cookie: first.cookie! })).text).toContain('savanto-window');
  });

  it('gets in by the pass that our own browser has, for which a window waits', async () => {
    const cookie = `${server.pass.name}=${server.pass.value}`;
    for (const address of [server.pagePath('main_app'), server.publish('message', 'savanto-window')]) {
      // Without the cookie the server waits 10 ms, then redirects to the same address with time=1.
      expect(await get(address)).toMatchObject({ status: 303, text: '' });
      expect(await get(address, { cookie })).toMatchObject({ text: expect.stringContaining('savanto-window') });
    }
  });

  it.each([
    ['from another web page', { origin: 'http://elsewhere.example' }],
    ['under another host name', { host: 'elsewhere.example', origin: 'http://elsewhere.example' }],
    ['without the secret', { cookie: 'savanto=guessed' }],
  ])('is refused %s', async (_, { cookie, origin, host }: { cookie?: string; origin?: string; host?: string }) => {
    // What a row leaves out takes its valid value, so the refusal comes from what the row names.
    // In the second row origin and host agree, so comparing just these two would not be enough.
    expect((await open(cookie ?? (await enter()), origin, host)).isOpen).toBe(false);
  });

  it('does no harm by hanging up at once', async () => {
    const call = 'GET /channel HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n';
    // Each round sends 100 bytes more, from 0 to 2,900, and resets the connection while the server
    // may still be writing its 403. A socket error without a listener would end the process.
    for (let time = 0; time < 30; time++) {
      const socket = connect(server.port, '127.0.0.1');
      await once(socket, 'connect');
      socket.write(call + '.'.repeat(100 * time), () => socket.resetAndDestroy());
      await once(socket, 'close');
    }
    expect(await get('/main.js')).toMatchObject({ status: 200 });
  });

  it('reads the page bundle and nothing beside it', async () => {
    const cookie = await enter();
    expect(await get('/main.js')).toMatchObject({ status: 200, text: 'run()' });
    // The URL parser folds the first two into /secret.txt, which the bundle lacks. The third keeps
    // its %2f until it is decoded, and then sendFile turns it away for leaving the root. A lone %
    // can't be decoded and gets 400.
    for (const address of ['/../secret.txt', '/%2e%2e/secret.txt', '/..%2fsecret.txt', '/%'])
      expect((await get(address, { cookie })).text).not.toContain('secret');
    expect(await get('/main.js', { host: 'elsewhere.example' })).toMatchObject({ status: 400 });
    expect(await get('/files/a')).toMatchObject({ status: 403 });
    expect(await get('/files/a', { cookie })).toMatchObject({ status: 200, text: 'picture' });
  });
});

it('answers the calls of a page, and lets its service know when the page has gone', async () => {
  const { socket, frames } = await open(await enter());
  const call = (id: number, method: string, ...args: unknown[]) =>
    socket.send(JSON.stringify({ kind: 'call', id, service: 'database', method, args }));
  // This isn't JSON: it must neither get an answer nor end the channel.
  socket.send('no frame at all');
  call(1, 'echo', 'ยา');
  call(2, 'text');
  call(3, 'refuse');
  await expect.poll(() => frames.length).toBe(3);
  caller?.emit('changed', { id: 'items:1' });
  await expect.poll(() => frames.length).toBe(4);
  expect(frames).toEqual([
    { kind: 'answer', id: 1, value: ['ยา'] },
    { kind: 'answer', id: 2, value: [1, { a: 'ก' }] },
    { kind: 'answer', id: 3, error: { name: 'Error', message: 'Changed since', status: 409 } },
    { kind: 'event', service: 'database', name: 'changed', data: { id: 'items:1' } },
  ]);

  // A page that loads anew may be here before the old one has gone.
  const gone: string[] = [];
  server.link.on('gone', windowId => gone.push(windowId));
  // The same window connects again while its first socket is open. The service hears of the
  // release, but 'gone' must wait until the newer channel closes too.
  const next = await open(await enter());
  await expect.poll(() => released).toEqual(['main_app']);
  expect(gone).toEqual([]);
  next.socket.close();
  await expect.poll(() => gone).toEqual(['main_app']);
});
