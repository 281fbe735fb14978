/*
 * Kills tills and servers as processes of their own and checks what is left on disk and in the
 * cloud. The programs are bundled once before the tests. A Till forks the built program and talks
 * to it by messages: do sends an action, the child reports events, and hears looks for the answer
 * in the list of all events so far. The data folder goes by the till's name, so a second Till of
 * the same name takes over what the killed one left behind.
 */
import { build } from 'esbuild';
import { execFileSync, fork, type ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { TestNetwork } from '../../app/testing';
import { createCloudServer } from '../../cloud';
import type { CloudDocument } from '../../contracts/cloud';
import type { CloudSession } from '../../contracts/gateway';

// Below node_modules, so that the built files find the packages they leave outside.
const built = fileURLToPath(new URL(`../../node_modules/.cache/savanto-cloud-${process.pid}`, import.meta.url));
const folder = mkdtempSync(path.join(tmpdir(), 'savanto-'));
const tills = new Set<Till>();

beforeAll(async () => {
  mkdirSync(built, { recursive: true });
  // The nearest package.json decides how Node reads a .js file, and this one makes it take the
  // bundles for ES modules.
  writeFileSync(path.join(built, 'package.json'), '{"type":"module"}');
  // Each key is the path of a built file without its ending. The Till constructor counts on
  // till.js and server.js.
  const entryPoints = {
    till: 'host/cloud/testing/till.ts',
    'database/worker': 'host/database/worker.ts',
    server: 'cloud/index.ts',
  };
  const absWorkingDir = fileURLToPath(new URL('../..', import.meta.url));
  await build({
    absWorkingDir,
    entryPoints,
    outdir: built,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
});
afterAll(() => {
  // The processes end first, so that none is left to write into the folders while they are
  // removed.
  for (const till of tills) till.process.kill('SIGKILL');
  for (const made of [built, folder]) rmSync(made, { recursive: true, force: true });
});

/** A till in a process of its own. */
class Till {
  readonly process: ChildProcess;
  /**
   * Grows and is never emptied, so an event that came before anyone asked is still found.
   */
  readonly events: { event: string; data: unknown }[] = [];

  constructor(name: string, server = '') {
    const program = path.join(built, 'till.js');
    // An empty server text makes the till start its own. Without the empty execArgv the child
    // would inherit the flags of the test process.
    this.process = fork(program, [path.join(folder, name), server, path.join(built, 'server.js')], { execArgv: [] });
    this.process.on('message', message => this.events.push(message as Till['events'][0]));
    tills.add(this);
  }

  async do<Answer>(action: string, ...args: unknown[]): Promise<Answer> {
    // Answers carry the action's name alone, so a search from the start would find the answer to
    // an earlier call of the same action. Calls of one action therefore have to follow one
    // another.
    const before = this.events.length;
    await this.hears(['started']);
    this.process.send({ action, args });
    const { event, data } = await this.hears([`${action} done`, `${action} failed`], before);
    if (event === `${action} failed`) throw new Error(String(data));
    return data as Answer;
  }

  hears(events: string[], after = 0): Promise<Till['events'][0]> {
    return vi.waitFor(
      () => {
        const found = this.events.find(({ event }, index) => index >= after && events.includes(event));
        // Throwing means "not yet" to waitFor, which tries again every 5 ms and passes on the last
        // error after 20 seconds.
        if (!found) throw new Error(`No "${events[0]}" among ${JSON.stringify(this.events.slice(-3))}`);
        return found;
      },
      { timeout: 20_000, interval: 5 },
    );
  }

  async kill(): Promise<void> {
    // Listens before the kill, so that the exit can't be missed.
    const ended = new Promise(done => this.process.once('exit', done));
    this.process.kill('SIGKILL');
    await ended;
  }
}

function runningProcesses(): { pid: number; parent: number }[] {
  // The equals signs leave out the header line. A process in state Z has ended but is still listed
  // until its parent collects it, so it is dropped below.
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid=,stat=']).toString().trim().split('\n');
  const fields = lines.map(line => line.trim().split(/\s+/));
  return fields
    .filter(([, , state]) => !state!.startsWith('Z'))
    .map(([pid, parent]) => ({ pid: Number(pid), parent: Number(parent) }));
}

const childOf = (parent: number) => runningProcesses().find(running => running.parent === parent)?.pid;

it('sends 200 records once that were written without a network by a till that was then killed', async () => {
  const server = await createCloudServer({ dataFolder: path.join(folder, 'server') });
  const network = await TestNetwork.to(server.address);
  const first = new Till('killed', network.address);
  const credentials = { email: 'owner@shop.test', password: 'opensesame' };
  const { uid } = await first.do<{ uid: string }>('call', 'signUp', credentials);
  await first.do('open', uid);
  network.cut();
  await first.do('write', uid, 200);
  await first.kill();

  const file = path.join(folder, 'killed', 'sign-in');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'utf8')).not.toMatch(/owner|refresh/);

  const second = new Till('killed', network.address);
  const session = await second.do<CloudSession>('call', 'session');
  expect(session).toMatchObject({ user: { uid }, online: false });
  await second.do('open', uid);
  network.restore();
  // May search from the first event, since this till has had no network until now.
  await second.hears(['online']);
  const query = (collection: string) => second.do<CloudDocument[]>('call', 'query', uid, { collection });
  expect(await query('receipts')).toHaveLength(200);
  // A receipt sent twice would still be one under its key. The counter adds 1 per write, so a
  // commit applied twice would take it past 200.
  expect(await query('watch_list')).toMatchObject([{ data: { size: 200 } }]);
  await second.do('end');
  await network.close();
  await server.close();
});

it('runs a server of its own, which starts again when it dies and ends with the till', async () => {
  const till = new Till('alone');
  // On a slow computer the first page is let in before the server has started.
  await expect
    .poll(() => till.do<CloudSession>('call', 'session'), { timeout: 20_000 })
    .toEqual({ user: null, online: true });
  const { uid } = await till.do<{ uid: string }>('call', 'signInAnonymously');
  await till.do('open', uid);
  await till.do('write', uid, 1);

  const server = childOf(till.process.pid!)!;
  process.kill(server, 'SIGKILL');
  await till.hears(['log The cloud server ended (killed) and starts again.']);
  const query = () => till.do<CloudDocument[]>('call', 'query', uid, { collection: 'receipts' });
  expect(await vi.waitFor(query, 10_000)).toMatchObject([{ data: { total: 1 } }]);

  const successor = childOf(till.process.pid!)!;
  expect(successor).not.toBe(server);
  await till.kill();
  // SIGKILL leaves the till no moment to stop its server, which has to end without being told.
  await vi.waitFor(() => expect(runningProcesses().some(({ pid }) => pid === successor)).toBe(false), 5_000);
});
