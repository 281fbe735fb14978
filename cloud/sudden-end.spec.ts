/*
 * Runs the server as a process of its own, because a sudden end can't be tried on one that shares
 * the test's process. `beforeAll` bundles the program once, and `start` forks it on a data folder,
 * so a test can kill it and start it again on the same data. One test checks commits across such
 * kills; the other runs the program's copy command beside a server that is being written to.
 */
import { build } from 'esbuild';
import { execFile, fork, type ChildProcess } from 'node:child_process';
import { chmodSync, existsSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { increment } from '../contracts/cloud';
import {
  ROUTES,
  fileAddress,
  type CloudServerReady,
  type CommitAnswer,
  type QueryAnswer,
} from '../contracts/cloud-api';
import type { CloudServer } from './server';
import { Till, newFolder } from './testing/till';

// Below node_modules, so that the built program finds the packages it leaves outside.
const program = fileURLToPath(new URL(`../node_modules/.cache/savanto-cloud-end-${process.pid}.mjs`, import.meta.url));
let running: ChildProcess | undefined;

beforeAll(async () => {
  const entry = fileURLToPath(new URL('index.ts', import.meta.url));
  const options = { bundle: true, platform: 'node', format: 'esm', packages: 'external' } as const;
  await build({ ...options, entryPoints: [entry], outfile: program });
});
afterAll(() => {
  running?.kill('SIGKILL');
  rmSync(program, { force: true });
});

async function start(dataFolder: string): Promise<CloudServer> {
  // The empty `execArgv` keeps the test runner's own Node flags from the child. The port is known
  // only from the child's first message, so `start` waits for it.
  const server = (running = fork(program, ['--data', dataFolder], { execArgv: [], silent: true }));
  const { port } = await new Promise<CloudServerReady>(ready => server.once('message', ready as () => void));
  const ended = new Promise<void>(done => server.once('exit', () => done()));
  // SIGKILL can't be caught, so the server gets no chance to finish or flush anything. Waiting for
  // the exit keeps the next process from opening the folder while this one still holds it.
  const close = async () => {
    server.kill('SIGKILL');
    await ended;
  };
  return { port, address: `http://127.0.0.1:${port}`, close };
}

it('has every answered commit after it was killed, applies each once, and its stamps go on rising', async () => {
  const folder = newFolder();
  let server = await start(folder);
  const { session } = await Till.open(server);
  const commit = async (number: number) => {
    const counter = { collection: 'watch_list', key: 'size', kind: 'merge', fields: { size: increment(1) } };
    const record = { collection: 'x', key: String(number), kind: 'set', fields: { number } };
    // The id depends on the number alone, so sending a number again repeats the same commit, which
    // must not raise the counter twice.
    const body = { id: `commit ${number}`, writes: [counter, record] };
    const answer = await new Till(server, session).send<CommitAnswer>('POST', ROUTES.commit, body);
    return answer.body.stamps[1]!.$syncedAt;
  };
  const numbers = Array.from({ length: 90 }, (_, index) => index);
  const answered = new Map<number, string>();

  // Each round sends up to 30 unanswered commits and kills the server at the tenth answer, so
  // three rounds at most bring 30 answers. Stamps are compared as text, and the empty `latest` of
  // the first round sorts before any of them.
  for (let latest = ''; answered.size < 30; latest = [...answered.values()].sort().at(-1)!) {
    const open = numbers.filter(number => !answered.has(number)).slice(0, 30);
    const stamps: string[] = [];
    const send = async (number: number) => {
      stamps.push(await commit(number));
      answered.set(number, stamps.at(-1)!);
      if (stamps.length === 10) await server.close();
    };
    // The kill makes requests still under way fail, though their commits may already be stored.
    // Those numbers stay unanswered and are sent again.
    await Promise.allSettled(open.map(send));
    expect(stamps.length).toBeGreaterThanOrEqual(10);
    expect(stamps.every(stamp => stamp > latest)).toBe(true);
    server = await start(folder);
  }
  const before = new Map(answered);
  // Sends all 90 again, answered or not: a commit that was answered before must return its first
  // stamp.
  for (const number of numbers) answered.set(number, await commit(number));

  for (const [number, stamp] of before) expect(answered.get(number)).toBe(stamp);
  expect(new Set(answered.values()).size).toBe(numbers.length);
  const till = new Till(server, session);
  expect(await till.get('watch_list:size')).toMatchObject({ size: numbers.length });
  const { body } = await till.send<QueryAnswer>('POST', ROUTES.query, {
    collection: 'x',
    orderBy: [['number', 'asc']],
  });
  expect(body.documents.map(({ data }) => [data['number'], data['$syncedAt']])).toEqual(
    numbers.map(number => [number, answered.get(number)]),
  );
  expect((await till.send('POST', ROUTES.query, { collection: 'x', where: [['a', 'like', 1]] })).status).toBe(400);
  await server.close();
});

it('is copied whole while tills write to it: records of one moment, their files, and the key to the tokens', async () => {
  const [folder, copy] = [newFolder(), path.join(newFolder(), 'copy')];
  const server = await start(folder);
  const till = await Till.register(server);
  const headers = { authorization: `Bearer ${till.session.idToken}` };
  const picture = fileAddress('items', '1', 'picture');
  const write = async (key: string) => {
    // Both writes go in one commit, so at any moment `counts:all` equals the number of sales. A
    // copy that mixed two moments could show a difference.
    const writes = [
      { collection: 'sales', key, kind: 'set', fields: {} },
      { collection: 'counts', key: 'all', kind: 'merge', fields: { size: increment(1) } },
    ];
    await till.send('POST', ROUTES.commit, { id: key, writes });
    if (key.endsWith('0')) await fetch(server.address + picture, { method: 'PUT', headers, body: `picture ${key}` });
  };
  await write('0');
  rmSync(path.join(folder, 'backups'), { recursive: true, force: true });
  // The backups now lie behind a link, which the copy has to follow, while `elsewhere` leads
  // nowhere and may cause no more than a note. The `.part` file must not come along.
  symlinkSync(newFolder(), path.join(folder, 'backups'), 'junction');
  symlinkSync(path.join(newFolder(), 'unplugged'), path.join(folder, 'elsewhere'), 'junction');
  chmodSync(path.join(folder, 'signing-key'), 0o400);
  for (const name of ['whole.zip', 'arriving.part']) writeFileSync(path.join(folder, 'backups', name), name);

  const copying = () => promisify(execFile)(process.execPath, [program, '--data', folder, '--copy-to', copy]);
  let isCopied = false;
  const copied = copying().finally(() => (isCopied = true));
  // Writes one commit after another until the copy has ended, well or badly, since `finally` sets
  // the flag in both cases.
  for (let number = 1; !isCopied; number++) await write(String(number));
  expect((await copied).stderr.trim()).toBe('The folder lacks elsewhere, and so does the copy.');
  await expect(copying()).rejects.toMatchObject({ code: 1, stderr: expect.stringContaining('exists already') });
  await server.close();

  expect([readdirSync(path.join(copy, 'backups')), existsSync(`${copy}.part`)]).toEqual([['whole.zip'], false]);
  // The session was issued by the first server, so reading with it here shows that the copy
  // accepts the old tokens.
  const back = new Till(await start(copy), till.session);
  const read = async (collection: string) =>
    (await back.send<QueryAnswer>('POST', ROUTES.query, { collection })).body.documents;
  expect((await read('counts'))[0]?.data['size']).toBe((await read('sales')).length);
  expect(await (await fetch(back.server.address + picture, { headers })).text()).toMatch(/^picture \d*0$/);
  await back.server.close();
}, 30_000);
