/*
 * Runs the start of the pages against the host's real backup code and a test server, and checks
 * what is backed up, what is restored and what happens when either goes wrong. A `Computer` hands
 * the page's channel messages to its `Backups`, emits the replies on the same object, and gathers
 * questions and notices in `told`. Before each test the first computer opens a shop, starts and
 * sells; the tests then mostly open further computers of the same account and compare their
 * receipts and stock with the server's.
 */
import { TranslateService } from '@ngx-translate/core';
import SQLite from 'better-sqlite3';
import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, readFileSync, readdirSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { BACKUP_FAILED, BACKUP_PATIENCE } from '../../../contracts/channels';
import { ROUTES, SERVER_UNWELL } from '../../../contracts/cloud-api';
import { Backups } from '../../../host/backup';
import { CloudError, ServerClient } from '../../../host/cloud/server-client';
import { DeviceInfo } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService, type AskOptions } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { ShopServices } from '../../services/people';
import { ReceiptServices } from '../../services/sale';
import { Settlement } from '../../services/sale/settlement';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { branch, paid, sell, stockInCloud, stockOf, stocked, type Product } from '../../testing/counter';
import { ShopPreparation } from './shop-preparation';

// However slow the computer, a start waits for its backup.
vi.mock('../../../contracts/channels', async original => ({ ...(await original<object>()), BACKUP_PATIENCE: 600_000 }));

/**
 * The channels that the pages send on, with the step of `Backups.serve` that each one starts.
 * `send` drops a message on any other channel.
 */
const STEPS = {
  'main-backup': 'backUp',
  'main-download-backup': 'download',
  'main-ready-to-backup-extract': 'restore',
} as const;
/** Whatever is written to it meets a full disk. */
const FULL = '/dev/full';

/** A till whose pages are joined to the backups of its host. */
class Computer {
  till!: TestTill;
  /** What the host's message boxes and the page's questions and notices have said. */
  readonly told: string[] = [];
  /** The place of the way that the user takes, of those that a question offers. */
  answer: (ways: string[]) => number | undefined = () => undefined;
  private readonly deviceId = randomUUID();
  private readonly replies = new EventEmitter();
  private backups!: Backups;

  readonly providers = [
    { provide: TranslateService, useValue: { instant: (key: string) => key } },
    {
      provide: AlertServices,
      useValue: {
        // `push` returns the new length, which is at least 1, so `&&` always goes on to the
        // answer. `answer` is looked up at each question, so a test can replace it midway.
        choose: async ({ message }: AskOptions, ways: string[]) => this.told.push(message) && this.answer(ways),
      },
    },
    { provide: ToastService, useValue: { danger: (message: string) => this.told.push(message) } },
    {
      provide: DesktopBridge,
      useValue: {
        hostChannel: Object.assign(this.replies, {
          // Nobody waits for the step: its outcome reaches the page only through `reply`, as an
          // event on this same emitter.
          send: (channel: string) => channel in STEPS && void this.ask(STEPS[channel as keyof typeof STEPS]),
        }),
      },
    },
  ];

  on(till: TestTill): this {
    this.till = till;
    this.backups = new Backups({
      ...till,
      cloud: till.host,
      // The listeners of the pages take an event first and the message second, so an object stands
      // in the event's place.
      reply: (channel, reply) => this.replies.emit(channel, { channel }, reply),
      warn: ({ detail = '' }) => this.told.push(detail),
      log: () => undefined,
    });
    return this;
  }

  ask(step: Parameters<Backups['serve']>[0]): Promise<void> {
    return this.backups.serve(step, { userUID: this.till.account, deviceId: this.deviceId });
  }

  start(): Promise<void> {
    // One value for all computers of the test process, so each start sets its own again; otherwise
    // the second computer would go by the first one's id.
    DeviceInfo.uuid = this.deviceId;
    this.till.get(AppServices).appStage.changeStage('online');
    return this.till.get(ShopPreparation).prepare();
  }

  async receipts(): Promise<string[]> {
    return (await this.till.db.get('receipts')).rows.map(({ id }) => id);
  }

  /** A file of its working folder. */
  tmp(name: string): string {
    mkdirSync(path.join(this.till.appPath, 'tmp'), { recursive: true });
    return path.join(this.till.appPath, 'tmp', name);
  }
}

let shop: TestShop;
let first: Computer;
let item: Product;
let sold: string;

/**
 * The order matters: the till is opened with the computer's providers, and only then can its
 * backups be joined to that till.
 */
async function freshComputer(): Promise<Computer> {
  const computer = new Computer();
  return computer.on(await shop.openTill({ providers: computer.providers }));
}

/**
 * The names of the account's backups on the test server. The folder may not be there yet, which
 * counts as no backups.
 */
function onServer(): string[] {
  const folder = path.join(shop.appPath, '../cloud/backups', shop.account);
  return existsSync(folder) ? readdirSync(folder) : [];
}

/** A shop that has sold 3 of its 20 boxes. */
beforeEach(async () => {
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  first = new Computer();
  shop = await openTestShop({ providers: first.providers });
  await first.on(shop).start();
  item = await stocked(shop, [20]);
  sold = await sell(shop, paid([[item, 3]]));
});
afterEach(async () => {
  await shop.close();
  // Also undoes the spies on `performance` and on the prototype of `ServerClient`, which would
  // otherwise reach into the next test.
  vi.restoreAllMocks();
});

it('backs each till up once a day, never a fresh one, and restores it without its member of staff or VAT switch', async () => {
  await shop.get(ShopServices).setCurrentUserAndBranch({ _id: 'contacts:owner' }, branch);
  await shop.db.commit([{ _id: 'local:pos_vat', hasVAT: false }]);
  // The start in `beforeEach` met a fresh database, so it sent nothing.
  expect(onServer()).toEqual([]);
  // This start makes the backup of the day. The one after the next sale falls on the same day and
  // adds none.
  await first.start();
  await sell(shop, paid([[item, 2]]));
  await first.start();
  expect(onServer()).toHaveLength(1);
  // The pattern fits a whole ISO time of 24 characters: 4 for the year, a dash, 18 more and the Z.
  expect(readFileSync(first.tmp('.info'), 'utf8')).toMatch(/^\d{4}-.{18}Z$/);

  const second = await freshComputer();
  await second.ask('backUp');
  expect(second.told).toEqual(['(The database has never held the whole shop.)']);
  await second.start();
  // The backup is older than the second sale, so it brings only the first receipt. The stock comes
  // up to date from the server: 20 - 3 - 2 = 15.
  expect([await second.receipts(), await stockOf(second.till, item)]).toEqual([[sold], 15]);
  const staffOf = ({ get }: TestTill) =>
    Promise.all(
      [get(ShopServices).getCurrentUser(), get(ShopServices).getCurrentBranch()].map(one => firstValueFrom(one)),
    );
  expect(await staffOf(second.till)).toEqual([null, null]);
  expect((await second.till.db.get('local')).rows).toEqual([]);
  // What is left out of the backup must stay in the first till's own database.
  expect(await staffOf(shop)).toMatchObject([{ _id: 'contacts:owner' }, { _id: branch._id }]);
  // Restoring has sent no backup and has left the working folder empty. The second computer's own
  // backup comes with its next start.
  expect([onServer().length, readdirSync(second.tmp(''))]).toEqual([1, []]);
  await second.start();
  expect(onServer()).toHaveLength(2);
});

it.each([
  ['was lost with them', false],
  ['has sent them since', true],
])('brings the unsent sales of a backup home once when the first computer %s', async (_, hasSent) => {
  // Commits break off from here on, so the sale and the change of the lot stay in the outbox and
  // go into the backup unsent.
  shop.network.breaksOff = ROUTES.commit;
  const unsent = await sell(shop, paid([[item, 4]]), 'offline');
  // A quantity travels as a difference: sent twice, or laid over the server's, it would count twice.
  const [lot] = (await shop.db.get('inventory_stocks')).rows.flatMap(({ doc }) => (doc?.['lotNo'] ? doc : []));
  // The second unsent write: 10 more in the lot, so the right stock in the end is 20 - 3 - 4 + 10
  // = 23.
  await shop.db.commit([{ ...lot!, quantity: Number(lot!['quantity']) + 10 }]);
  await first.ask('backUp');
  expect([first.told, await shop.store.outbox.size()]).toEqual([[], 2]);
  // Either the first computer delivers both writes before the second one restores them, or it goes
  // offline and the backup alone can bring them.
  if (hasSent) {
    shop.network.breaksOff = undefined;
    await expect.poll(() => shop.store.outbox.size(), { timeout: 20_000 }).toBe(0);
    await shop.get(Settlement).settle();
  } else await shop.goOffline();

  // While the server answers questions but takes no writes, nothing is pulled and nothing is sold.
  const second = await freshComputer();
  // Taken from the prototype before the spy replaces it there, so that requests to other routes
  // still get through.
  const { send } = ServerClient.prototype;
  const unwell = vi.spyOn(ServerClient.prototype, 'send').mockImplementation(function (this: ServerClient, ...request) {
    return request[0] === ROUTES.commit
      ? Promise.reject(new CloudError(503, SERVER_UNWELL, ''))
      : send.apply(this, request);
  });
  await expect(second.start()).rejects.toMatchObject({ code: '[101.2004]' });
  unwell.mockRestore();
  await second.start();
  await second.till.get(Settlement).settle();
  // Were both differences sent twice, the stock would be 23 - 4 + 10 = 29.
  expect([await stockOf(second.till, item), await stockInCloud(second.till, item)]).toEqual([23, 23]);
  const { data } = await second.till.dbCloud.getDataListOnCloud('receipts', []);
  expect(data.map(({ _id }) => _id).sort()).toEqual([sold, unsent]);
  expect(await second.receipts()).toEqual([sold, unsent]);
});

it('leaves a sale cancelled that a further till finds unsent in the first one’s backup', async () => {
  shop.network.breaksOff = ROUTES.commit;
  const unsent = await sell(shop, paid([[item, 4]]), 'offline');
  await first.ask('backUp');
  shop.network.breaksOff = undefined;
  await expect.poll(() => shop.store.outbox.size(), { timeout: 20_000 }).toBe(0);
  await shop.get(Settlement).settle();
  const receipts = shop.get(ReceiptServices);
  // Cancelled only after the backup was made: the backup holds the sale as unsent and valid, while
  // the server holds the later state.
  await receipts.cancel(await firstValueFrom(receipts.getReceiptByOnline(unsent)), 'canceled_and_return');

  const second = await freshComputer();
  // Only the second start knows the branches, and sends the receipts that it takes for unsent.
  await second.start();
  await second.start();
  await second.till.get(Settlement).settle();
  const inCloud = await firstValueFrom(receipts.getReceiptByOnline(unsent));
  const here = await firstValueFrom(second.till.get(ReceiptServices).getReceipt(unsent));
  expect([inCloud.status, here.status]).toEqual(['canceled_and_return', 'canceled_and_return']);
  // The 4 cancelled boxes are back, so 20 - 3 = 17 remain. If the restored sale counted again, it
  // would be 13.
  expect([await stockOf(second.till, item), await stockInCloud(second.till, item)]).toEqual([17, 17]);
});

it('opens no box over the sales when a backup fails after the start has stopped waiting for it', async () => {
  const { request } = shop.host;
  // Bound before the spy below takes its place; otherwise the mock would call itself without end.
  const now = performance.now.bind(performance);
  vi.spyOn(shop.host, 'request').mockImplementation((account, address, ...rest) => {
    if (!address.startsWith(ROUTES.backup)) return request.call(shop.host, account, address, ...rest);
    // The clock jumps ahead by the whole patience while the request is under way, so the failure
    // comes when the start no longer waits.
    vi.spyOn(performance, 'now').mockImplementation(() => now() + BACKUP_PATIENCE);
    return Promise.reject(new Error('Cut'));
  });
  await first.start();
  // A message box of the host would have added its own entry to `told`, so the exact list shows
  // that none was opened.
  await expect.poll(() => first.told).toEqual([BACKUP_FAILED]);
});

const troubles: [string, (computer: Computer, file: string) => void][] = [
  ['a cut line', ({ till }) => (till.network.breaksOff = ROUTES.backup)],
];
// The device exists on Linux but not on every system. A link to it under the name of the archive
// makes the host's writing fail.
if (existsSync(FULL)) troubles.push(['a full disk', (computer, file) => symlinkSync(FULL, computer.tmp(file))]);

it.each(troubles)('keeps the good backup through %s, and tries again', async (_, cause) => {
  await first.start();
  const good = onServer();
  const second = await freshComputer();
  cause(second, 'downloaded_backup.zip');
  // No answer is set yet, so the question ends in closing the program. The database must stay
  // fresh, or the next start wouldn't ask for the backup again.
  await expect(second.start()).rejects.toMatchObject({ way: 'close' });
  expect(await second.till.db.isFreshDatabase()).toBe(true);
  // `symlinkSync` fails on a name that is taken, so with the full disk this also shows that the
  // failed download removed its file.
  cause(second, 'downloaded_backup.zip');
  // Mends the line while the question is open, then takes the first way, which is to try again.
  second.answer = () => {
    second.till.network.breaksOff = undefined;
    return 0;
  };
  await second.start();
  // One question from each of the two starts. `splice(0)` also empties the list, so the count
  // below begins at zero.
  expect(second.told.splice(0)).toEqual(Array(2).fill(expect.stringContaining('[101.2007]')));
  expect(await second.receipts()).toEqual([sold]);

  // Now the trouble meets the second computer's own backup. The start succeeds all the same, with
  // a single notice.
  cause(second, 'backup.zip');
  await second.start();
  expect([second.told.length, await second.receipts(), await second.till.dbCloud.backupCheck()]).toEqual([
    1,
    [sold],
    true,
  ]);
  await expect.poll(onServer).toEqual(good);
  second.till.network.breaksOff = undefined;
  await second.start();
  expect(onServer()).toHaveLength(2);
});

it('takes no other 404 for "no backup", and offers to start without it when another try fails too', async () => {
  await first.start();
  const good = onServer();
  const second = await freshComputer();
  const { host } = second.till;
  const { request } = host;
  // Leads the backup requests to a route that the server doesn't have, so that its 404 says
  // nothing about whether a backup exists.
  vi.spyOn(host, 'request').mockImplementation((account, address, ...rest) =>
    request.call(host, account, address.replace(ROUTES.backup, `${ROUTES.backup}-moved`), ...rest),
  );
  const offered: string[][] = [];
  // Takes the last way offered: trying again at the first question, where there is no other, and
  // starting without the backup at the second.
  second.answer = ways => offered.push(ways) && ways.length - 1;
  await second.start();
  expect(offered).toEqual([['button.try_again'], ['button.try_again', 'app.start_without_backup']]);
  // Without the backup there are no receipts, but the stock of 17 still comes from the server, and
  // the good backup is untouched.
  expect([await second.receipts(), await stockOf(second.till, item), onServer()]).toEqual([[], 17, good]);
});

function zipOf(files: Record<string, Buffer>): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(content, name, { compressionLevel: 1 });
  // The output stream doesn't end before this call, and `buffer` would wait forever.
  zip.end();
  return buffer(zip.outputStream);
}

/** Puts an archive on the server as the shop's newest. */
async function plant(archive: Buffer): Promise<void> {
  // The body is joined as bytes, because an archive turned into UTF-8 text would be damaged. The
  // boundary must be the one named in the content type.
  const head = '--edge\r\nContent-Disposition: form-data; name="backup"\r\n\r\n';
  const data = Buffer.concat([Buffer.from(head), archive, Buffer.from('\r\n--edge--')]);
  const content = { type: 'multipart/form-data; boundary=edge', data };
  await (await shop.host.request(shop.account, `${ROUTES.backup}?receipts=9`, { content })).json();
}

/**
 * The database is closed while it is read, so that the single file is complete and nobody writes
 * to it meanwhile.
 */
async function databaseFile(): Promise<Buffer> {
  await shop.db.close();
  const file = readFileSync(path.join(shop.database.folder(shop.account), 'records.db'));
  await shop.db.reconnect();
  return file;
}

it('passes over damaged archives, and starts without any only when the user says so', async () => {
  const file = await databaseFile();
  // yazl refuses names that climb out of their folder, so the name is swapped after packing. Both
  // names have 7 characters, which keeps the archive's offsets right, and latin1 carries each byte
  // over unchanged.
  const climbing = await zipOf({ 'records.db': file, 'aa/aa/x': file });
  await plant(Buffer.from(climbing.toString('latin1').replaceAll('aa/aa/x', '../../x'), 'latin1'));
  // Overwrites bytes 8192 to 24575, so the file still begins like a database but is broken further
  // in.
  await plant(await zipOf({ 'records.db': Buffer.from(file).fill(7, 8192, 3 * 8192) }));
  await plant(await zipOf({ 'records.db': Buffer.alloc(0) }));
  await plant(await zipOf({ 'readme.txt': file }));
  // A sound SQLite file whose tables have a single column each: the names of the tables alone must
  // not be enough.
  const foreign = new SQLite().exec(
    'CREATE TABLE documents (a); CREATE TABLE collections (a); CREATE TABLE outbox (a)',
  );
  await plant(await zipOf({ 'records.db': foreign.serialize() }));
  // A ZIP keeps its directory at the end, so the first 2000 bytes are an archive without one.
  await plant((await zipOf({ 'records.db': file })).subarray(0, 2000));

  const second = await freshComputer();
  const before = readdirSync(second.till.appPath);
  await expect(second.start()).rejects.toMatchObject({ way: 'close' });
  // Six damaged archives lead to one question, not to one for each.
  expect(second.told).toEqual([expect.stringContaining('[101.2005]')]);
  expect(await second.till.db.isFreshDatabase()).toBe(true);
  expect(readdirSync(second.till.appPath).filter(name => !before.includes(name))).toEqual(['tmp']);
  expect(readdirSync(second.tmp(''))).toEqual(['downloaded_backup.zip']);
  second.answer = () => 0;
  await second.start();
  expect([await second.receipts(), await stockOf(second.till, item)]).toEqual([[], 17]);

  // One made by hand, behind one that unpacks beyond reason.
  await plant(await zipOf({ 'backup/records.db': file, '__MACOSX/backup/._records.db': Buffer.from('x') }));
  await plant(await zipOf({ 'records.db': file, padding: Buffer.alloc(0) }).then(inflated));
  const third = await freshComputer();
  await third.start();
  expect([third.told, await third.receipts()]).toEqual([[], [sold]]);
});

/** The archive's last file claims to hold 3 GB. */
function inflated(archive: Buffer): Buffer {
  // In a ZIP's directory the unpacked size stands 24 bytes after the start of an entry, as 4
  // little-endian bytes. 3e9 still fits, being below 4294967296. The buffer is changed in place.
  archive.writeUInt32LE(3e9, archive.lastIndexOf('PK\x01\x02') + 24);
  return archive;
}

it('has the account sign in again when the host doesn’t know it', async () => {
  const second = await freshComputer();
  // `account` is read through a getter, so the spy replaces that. Without an account the start
  // must end in `logout`, not in a question about trying again.
  vi.spyOn(second.till.host, 'account', 'get').mockReturnValue(undefined);
  await expect(second.start()).rejects.toMatchObject({ way: 'logout' });
});
