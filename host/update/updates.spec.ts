/*
 * Runs updates end to end with real keys, archives, HTTP and child processes; only npm is played
 * by a shell script. Before each test a new home folder gets a server, a key pair and a checkout
 * at 1.0.0, and the helpers read these shared variables, so they work only inside a test. Most
 * tests publish a release, let an updater install it and run a starter. They judge by the events
 * sent, the folders left and the line that each host appends to `starts`.
 */
import { createHash, createPrivateKey } from 'node:crypto';
import { once } from 'node:events';
import * as fs from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { newFolder, startServer } from '../../cloud/testing/till';
import { AutoUpdater, type UpdaterEvent } from './auto-updater';
import { Feed } from './feed';
import { signManifest } from './manifest';
import { makeKeyPair, publish } from './publish';
import { Releases } from './releases';
import { Starter, type StarterOptions } from './starter';
import { writeProgram, type SmallProgram } from './testing/programs';
import { Versions } from './versions';

let home: string;
let feedAddress: string;
let publicKey: string;
let versions: Versions;

const at = (...names: string[]) => path.join(home, ...names);
const onFeed = (name = '') => at('server/updates', name);
/**
 * A file that nobody has written yet counts as no lines, so that polling can begin before the host
 * has started.
 */
const linesOf = (file: string) => (fs.existsSync(file) ? fs.readFileSync(file, 'utf8').trim().split('\n') : []);
/**
 * Lists whatever lies beside the versions too, such as current.json or a shared set of packages.
 */
const kept = () => (fs.existsSync(at('data/versions')) ? fs.readdirSync(at('data/versions')).sort() : []);

const WORKS = `process.send('first-page');`;
const CRASHES = `process.exit(1);`;
/**
 * Notes "hangs" only once its SIGTERM listener is in place, so a test that has seen the note can
 * send the signal. When told to end it reports a first page, which the starter must ignore as too
 * late, and notes "told" after that word has gone out. The interval keeps it alive until it is
 * killed.
 */
const HANGS = `
  const { appendFileSync } = await import('node:fs');
  process.on('SIGTERM', () => process.send('first-page', () => appendFileSync(process.argv[2], 'told\\n')));
  appendFileSync(process.argv[2], 'hangs\\n');
  setInterval(() => {}, 1000);`;

/** Its host notes each start, with what it was told of a dropped version. */
function program(folder: string, { host = WORKS, ...rest }: SmallProgram): string {
  // An expression for the host to evaluate: it gives "1.1.0", or "1.1.0 after 1.2.0" when the
  // starter names a dropped version.
  const note = `${JSON.stringify(rest.version)} + (process.env.SAVANTO_DROPPED ? ' after ' + process.env.SAVANTO_DROPPED : '')`;
  const notes = `(await import('node:fs')).appendFileSync(${JSON.stringify(at('starts'))}, ${note} + '\\n');`;
  // The note comes before the host's own code, so that even one that crashes at once is counted.
  return writeProgram(folder, { ...rest, host: notes + host });
}

const release = (what: SmallProgram, key = 'key') => publish(program(newFolder(), what), onFeed(), at(key));

/**
 * The default feed is made at each call, and so takes the address and key of the current test.
 */
function updaterOf(running = '1.0.0', feed = new Feed(feedAddress, publicKey)) {
  const events: UpdaterEvent[] = [];
  const quitAndInstall = vi.fn();
  const releases = new Releases(feed, versions, running);
  const updater = new AutoUpdater({
    releases,
    send: event => events.push(event),
    quitAndInstall,
    log: () => undefined,
  });
  return { updater, events, quitAndInstall };
}

/**
 * Stops short of the restart, as quitAndInstall is a mock here: the new version runs when the test
 * calls start().
 */
async function install(what: SmallProgram, running?: string): Promise<void> {
  await release(what);
  const { updater, events } = updaterOf(running);
  await updater.downloadUpdate();
  expect(events.at(-1)?.action).toBe('update-downloaded');
}

const starterOf = (options?: Partial<StarterOptions>) =>
  new Starter({ versions, args: [], log: () => undefined, ...options });

/** The versions that one start of the program runs. */
async function start(options?: Partial<StarterOptions>): Promise<string[]> {
  // Clears the notes of earlier starts, so that the result tells of this one alone.
  fs.rmSync(at('starts'), { force: true });
  await starterOf(options).run();
  return linesOf(at('starts'));
}

beforeEach(async () => {
  home = newFolder();
  // The server's data folder is the one that onFeed() points into: what publish() writes there is
  // served at once.
  feedAddress = `${(await startServer({ dataFolder: at('server') })).address}/updates`;
  publicKey = makeKeyPair(at('key'));
  versions = new Versions(at('data'), program(at('checkout'), { version: '1.0.0' }));
  // A mark for the checkout's own packages. Where a test finds "driver" the release is linked to
  // them, and where it finds "fresh" npm has run.
  fs.mkdirSync(at('checkout/node_modules/driver'), { recursive: true });
  // In the place of npm: it notes its call, and empties `node_modules` as the real one does.
  fs.mkdirSync(at('bin'));
  // The call is noted before the script can fail, so failed runs count as well. The file
  // `no-registry` makes it fail. The last mkdir has no -p: it relies on a `node_modules` that was
  // made before npm is called.
  const npm = `#!/bin/sh\necho "$1" >> ${at('npm-calls')}\n[ -e ${at('no-registry')} ] && exit 1\nrm -rf node_modules/*\nmkdir node_modules/fresh`;
  fs.writeFileSync(at('bin/npm'), npm, { mode: 0o755 });
  vi.stubEnv('PATH', [at('bin'), process.env['PATH']].join(path.delimiter));
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe('the updater', () => {
  it('offers a release every half hour, and downloads it once, when asked', async () => {
    const { size } = await release({ version: '1.10.0' });
    // Only the interval is faked; the requests and the feed's own timeout need real time.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    // As text "1.10.0" would sort before "1.9.0", so an offer here shows that versions are
    // compared by number.
    const { updater, events, quitAndInstall } = updaterOf('1.9.0');
    updater.startCheckForUpdates();
    // Each check sends two events. One millisecond before the half hour there are still 0, then 2;
    // the last millisecond makes them 2, then 4. Stopping and starting between the rounds shows
    // that the timer can be set anew.
    for (const count of [2, 4]) {
      vi.advanceTimersByTime(1_799_999);
      expect(events).toHaveLength(count - 2);
      vi.advanceTimersByTime(1);
      await expect.poll(() => events, { interval: 1 }).toHaveLength(count);
      updater.stopCheckForUpdates();
      updater.startCheckForUpdates();
    }
    // Empties the list for the download below, and looks at the second round only.
    expect(events.splice(0).slice(2)).toEqual([
      { action: 'checking-for-update', message: 'Checking for update...' },
      { action: 'update-available', message: '1.10.0' },
    ]);
    expect(kept()).toEqual([]);

    // The first call marks the download as begun before it first waits, so the other two return at
    // once: one restart is asked for, and no offer is sent over the progress.
    await Promise.all([updater.downloadUpdate(), updater.downloadUpdate(), updater.checkForUpdates()]);
    expect(events.slice(-2)).toMatchObject([
      { action: 'download-progress', message: { transferred: size, total: size, percent: 100 } },
      { action: 'update-downloaded' },
    ]);
    expect(events.map(({ action }) => action)).not.toContain('update-available');
    expect(quitAndInstall).toHaveBeenCalledOnce();
    expect(await start()).toEqual(['1.10.0']);
  });

  // In latin1 every byte is one character and comes back as the same byte, so an archive can be
  // edited as text without harm to the rest.
  const edit = (file: string, change: (text: string) => string) =>
    fs.writeFileSync(onFeed(file), change(fs.readFileSync(onFeed(file), 'latin1')), 'latin1');

  /** Rightly signed, but not made by the release command. */
  async function handMade(files: Record<string, string>, version = '1.1.0'): Promise<void> {
    const zip = new ZipFile();
    for (const [name, text] of Object.entries(files)) zip.addBuffer(Buffer.from(text), name);
    zip.end();
    // yazl refuses names that climb, so they are put in afterwards. "xx/" and "../" are both three
    // bytes long, which keeps the offsets inside the archive right. Hash and size are taken from
    // the changed bytes.
    const archive = Buffer.from((await buffer(zip.outputStream)).toString('latin1').replaceAll('xx/', '../'), 'latin1');
    const sha256 = createHash('sha256').update(archive).digest('hex');
    const key = createPrivateKey(fs.readFileSync(at('key')));
    fs.writeFileSync(onFeed('savanto-1.1.0.zip'), archive);
    edit('latest.json', () => signManifest({ version, sha256, size: archive.length, leastNode: '20.0.0' }, key));
  }

  // The feed is emptied first, because publish() would refuse an equal or lower version, or
  // another key, beside the release that is there.
  const anew = (what: SmallProgram, key?: string) => {
    fs.rmSync(onFeed(), { recursive: true });
    return release(what, key);
  };
  const [OFFERED, NONE] = ['update-available', 'update-not-available'];

  // Each row has its name, what spoils the feed, the last event of a check, and the error of a
  // download. What is wrong with the index shows at the check, as when 20,000 spaces exceed its
  // 16,384 bytes; what is wrong with the archive leaves the offer standing until the download.
  it.each<[string, () => unknown, string, RegExp]>([
    ['an empty feed', () => fs.rmSync(onFeed(), { recursive: true }), NONE, /not available/],
    ['the same version', () => anew({ version: '1.0.0' }), NONE, /not available/],
    ['an older version', () => anew({ version: '0.20.0' }), NONE, /not available/],
    ["a stranger's key", () => makeKeyPair(at('other')) && anew({ version: '1.1.0' }, 'other'), 'error', /signature/],
    ['a raised version', () => edit('latest.json', text => text.replace('1.1.0', '9.1.0')), 'error', /signature/],
    ['no signature', () => edit('latest.json', text => text.replace('signature', 'x')), 'error', /signature/],
    ['an endless index', () => edit('latest.json', text => text + ' '.repeat(20_000)), 'error', /larger/],
    ['a version that is a path', () => handMade({}, '../<b>2</b>'), 'error', /manifest/],
    ['a newer Node.js', () => anew({ version: '1.1.0', node: '>=999.1' }), 'error', /Node.js 999.1.0/],
    ['a changed archive', () => edit('savanto-1.1.0.zip', text => text.replace('index', 'Index')), OFFERED, /signed/],
    ['a cut archive', () => edit('savanto-1.1.0.zip', text => text.slice(0, -1)), OFFERED, /signed/],
    ['a longer archive', () => edit('savanto-1.1.0.zip', text => `${text}x`), OFFERED, /larger/],
    ['a missing archive', () => fs.rmSync(onFeed('savanto-1.1.0.zip')), OFFERED, /has no/],
    ['an archive that climbs', () => handMade({ 'dist/app/xx/xx/xx/xx/evil': '' }), OFFERED, /relative path/],
    ['an archive with packages', () => handMade({ 'node_modules/driver/a': '' }), OFFERED, /doesn't belong/],
    ['an archive of another version', () => handMade({ 'package.json': '{"version":"1.0.1"}' }), OFFERED, /hold/],
  ])('installs nothing from %s', async (_, spoil, offer, reason) => {
    // Every row begins with a good release, so that the spoiling alone can be the cause.
    await release({ version: '1.1.0' });
    await spoil();
    const { updater, events, quitAndInstall } = updaterOf();
    await updater.checkForUpdates();
    expect(events.at(-1)?.action).toBe(offer);
    // Asked for even where nothing was offered: the download looks at the feed again and must
    // refuse by itself.
    await updater.downloadUpdate();
    expect(events.at(-1)).toEqual({ action: 'error', message: expect.stringMatching(reason) });
    expect(quitAndInstall).not.toHaveBeenCalled();
    expect(kept()).toEqual([]);
  });

  // Each answer sends two bytes and never completes. In the first row the socket is destroyed once
  // they are out, so the line breaks in the middle of an archive.
  it.each<[string, RequestListener, boolean?]>([
    ['is cut', (_, response) => response.write('PK', () => response.destroy())],
    ['falls silent', (_, response) => response.write('PK')],
    ['is still busy when the program ends', (_, response) => response.write('PK'), true],
  ])('leaves nothing behind when the line %s', async (_, sendArchive, ends) => {
    await release({ version: '1.1.0' });
    const line = createServer((request, response) => {
      // The index is served properly, so that the trouble begins with the archive.
      if (request.url === '/latest.json') return void response.end(fs.readFileSync(onFeed('latest.json')));
      sendArchive(request, response);
      // The updater is declared further down, but no request comes before it has been made.
      if (ends) updater.close();
    }).listen(0, '127.0.0.1');
    // An answer that was never ended would otherwise hold its connection, and the server, open.
    onTestFinished(() => void line.close().closeAllConnections());
    await once(line, 'listening');
    // Half a second ends the silent line soon. With ten minutes only close() can be what ended the
    // download. The slash at the end is there for the feed to strip.
    const feed = new Feed(`http://127.0.0.1:${(line.address() as AddressInfo).port}/`, publicKey, ends ? 600_000 : 500);
    const { updater, events } = updaterOf('1.0.0', feed);
    await updater.downloadUpdate();
    expect([events.at(-1)?.action, kept()]).toEqual(['error', []]);
  });
});

/** Lets the trial's minute pass once the host hangs, and its time to end once it has been told to. */
async function outwait(): Promise<void> {
  // By this note the host listens for SIGTERM and the trial's timers are set, so the clock may
  // jump.
  await expect.poll(() => linesOf(at('signs'))).toEqual(['hangs']);
  vi.advanceTimersByTime(60_000);
  await expect.poll(() => linesOf(at('signs'))).toEqual(['hangs', 'told']);
  // With the minute before it this makes 70 seconds, when SIGKILL is due. The late page has been
  // sent by then and must not have saved the version.
  vi.advanceTimersByTime(10_000);
}

describe('the starter', () => {
  it.each([
    ['crashes', CRASHES, undefined],
    ['ends without a page', '', undefined],
    ['hangs, even when told to end', HANGS, outwait],
  ])('drops a version that %s for the one before, and never takes it again', async (_, host, meanwhile) => {
    await install({ version: '1.1.0' });
    // This start proves 1.1.0, which gives the starter a version to fall back on.
    await start();
    await install({ version: '1.2.0', host }, '1.1.0');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // Real timers return even after a failure, as the downloads below depend on them.
    const [started] = await Promise.all([start({ args: [at('signs')] }), meanwhile?.()]).finally(vi.useRealTimers);
    expect(started).toEqual(['1.2.0', '1.1.0 after 1.2.0']);
    expect(await start()).toEqual(['1.1.0']);
    // Polled, because the starter doesn't wait for its dropping and cleaning before it returns.
    await expect.poll(kept).toEqual(['1.1.0', 'current.json']);

    const { updater, events } = updaterOf('1.1.0');
    await updater.checkForUpdates();
    await updater.downloadUpdate();
    // The first event only says that a check began. The feed still has 1.2.0, yet it is neither
    // offered nor installed on demand.
    expect(events.slice(1).map(({ action }) => action)).toEqual(['update-not-available', 'error']);
    // Only the exact version is barred: the next one up gets its own trial.
    await install({ version: '1.2.1' }, '1.1.0');
    expect(await start()).toEqual(['1.2.1']);
  });

  it('holds neither a second start nor a computer that is switched off against a new version', async () => {
    // Without an argument the host stays up and never reports a page; with one it acts as the
    // second start that finds the folder taken.
    const host = `process.argv[2] ? process.send('already-running') : setInterval(() => {}, 1000);`;
    await install({ version: '1.1.0', host });
    const starter = starterOf();
    const ended = starter.run();
    // stop() can only signal a host that has been forked, so the first one must be seen running.
    await expect.poll(() => linesOf(at('starts'))).toEqual(['1.1.0']);
    expect(await start({ args: ['second'] })).toEqual(['1.1.0']);
    starter.stop('SIGTERM');
    await ended;
    // Neither ending led to a start of the checkout, and 1.1.0 still has its trial before it.
    expect([linesOf(at('starts')), versions.isOnTrial('1.1.0')]).toEqual([['1.1.0'], true]);
  });

  it('leaves a proven version aside only as long as it fails', async () => {
    // Crashes when it is given an argument, and works without one, so the same version can be made
    // to fail later.
    await install({ version: '1.1.0', host: `if (process.argv[2]) ${CRASHES} ${WORKS}` });
    await start();
    // Having passed its trial, 1.1.0 is only set aside in this starter's memory; the next start
    // has a new starter and tries it again.
    expect(await start({ args: ['fail'] })).toEqual(['1.1.0', '1.0.0']);
    expect(await start()).toEqual(['1.1.0']);
  });

  it('keeps two versions, and none once the checkout has caught up', async () => {
    for (const minor of [1, 2, 3]) {
      await install({ version: `1.${minor}.0` }, `1.${minor - 1}.0`);
      await start();
    }
    // The cleaning after the first page of 1.3.0 has removed 1.1.0.
    await expect.poll(kept).toEqual(['1.2.0', '1.3.0', 'current.json']);
    // Only the checkout's host ends with 7, so the exit code tells which 1.3.0 has run. Setting
    // exitCode instead of calling exit() lets the word to the starter go out first.
    program(at('checkout'), { version: '1.3.0', host: `${WORKS} process.exitCode = 7;` });
    expect(await starterOf().run()).toBe(7);
    await expect.poll(kept).toEqual(['current.json']);
    // The removed versions were linked to these packages: deleting a version must take the link
    // and not what it leads to.
    expect(fs.readdirSync(at('checkout/node_modules'))).toEqual(['driver']);
  });

  it('starts the checkout when the pointer is damaged', async () => {
    await install({ version: '1.1.0' });
    // JSON that breaks off. The release's folder is still there, but the start must neither fail
    // nor use it.
    fs.writeFileSync(at('data/versions/current.json'), '{"curr');
    expect(await start()).toEqual(['1.0.0']);
  });
});

describe("a release's packages", () => {
  // Reads through the link, and so shows the set that the version really uses.
  const packagesOf = (version: string) => fs.readdirSync(at('data/versions', version, 'node_modules'));
  const OTHERS = { 'node_modules/driver': { version: '2.0.0' } };

  it("are the checkout's until the lock files differ in what the program needs", async () => {
    await install({ version: '1.1.0', packages: { 'node_modules/linter': { version: '2.0.0', dev: true } } });
    // The linter is for developers only, so the sets count as equal and npm isn't called.
    expect([packagesOf('1.1.0'), linesOf(at('npm-calls'))]).toEqual([['driver'], []]);
    // Now the checkout needs a driver that 1.1.0 doesn't, so the next start must give the release
    // a set of its own. The old link has to be replaced first, or the checkout's driver would be
    // lost.
    program(at('checkout'), { version: '1.0.1', packages: OTHERS });
    expect(await start()).toEqual(['1.1.0']);
    expect([packagesOf('1.1.0'), fs.readdirSync(at('checkout/node_modules'))]).toEqual([['fresh'], ['driver']]);
  });

  it('are installed once, before the program ends, and go with their last release', async () => {
    await release({ version: '1.1.0', packages: OTHERS });
    fs.writeFileSync(at('no-registry'), '');
    const { updater, events } = updaterOf();
    await updater.downloadUpdate();
    // The packages are installed within the download, so their failure reaches the page while the
    // old version is still running.
    expect([events.at(-1)?.action, kept()]).toEqual(['error', []]);
    fs.rmSync(at('no-registry'));
    await updater.downloadUpdate();
    await start();
    await install({ version: '1.2.0', packages: OTHERS }, '1.1.0');
    // The two calls are the failed one and its repetition: 1.2.0 needs the same packages and finds
    // them in place.
    expect([await start(), packagesOf('1.2.0'), linesOf(at('npm-calls'))]).toEqual([
      ['1.2.0'],
      ['fresh'],
      ['ci', 'ci'],
    ]);

    // Neither of these needs the other driver, so once 1.2.0 is gone no version uses the shared
    // set, and it must be missing from the list below.
    await install({ version: '1.3.0' }, '1.2.0');
    await install({ version: '1.4.0' }, '1.3.0');
    await start();
    await expect.poll(kept).toEqual(['1.3.0', '1.4.0', 'current.json']);
  });
});

it('publishes neither a version twice nor with another key, and makes no key over another', async () => {
  await release({ version: '1.1.0' });
  makeKeyPair(at('other'));
  await expect(release({ version: '1.1.0' })).rejects.toThrow('Raise the version');
  await expect(release({ version: '1.2.0-beta' })).rejects.toThrow('three numbers');
  // The number 1.2.0 is high enough here, so only the key can be the reason.
  await expect(release({ version: '1.2.0' }, 'other')).rejects.toThrow('not signed with this key');
  expect(() => makeKeyPair(at('key'))).toThrow('EEXIST');
});

it("gets nothing but releases from the server's feed", async () => {
  await release({ version: '1.1.0' });
  // The file does exist in the feed's folder, so its 404 comes from its name and not from its
  // absence.
  fs.copyFileSync(at('key'), onFeed('key.pem'));
  // Slashes are written as %2F because fetch would resolve a plain "../" itself, and the server
  // would never see it.
  const names = ['latest.json', 'savanto-1.1.0.zip', 'key.pem', '..%2Fsigning-key', 'savanto-%2F..%2F..%2Fx.zip'];
  const answers = await Promise.all(names.map(name => fetch(`${feedAddress}/${name}`)));
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 404, 404, 404]);
});
