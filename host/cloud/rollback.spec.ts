/*
 * Sets tills to work against a cloud server whose data folder can be copied and later put back,
 * and checks that what the tills hold makes the books whole again. A test copies the folder, lets
 * the tills sell, cancel or edit further, puts the copy back and brings the tills together with
 * catchUp. What it expects is either a snapshot taken by books before the loss or counts of
 * receipts, report lines and stock. The copy must be taken before putBack, which deletes the data
 * folder and fills it from the copy. Servers and shops are entered in one shared list as they
 * open, and are closed from it after each test.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { CloudLink } from '../../app/core/cloud';
import { PosItem } from '../../app/core/documents';
import { fillModel } from '../../app/core/records';
import { TradeDocumentServices, documentModel } from '../../app/services/documents';
import { ReceiptServices, Settlement } from '../../app/services/sale';
import { ReceiptCopies } from '../../app/services/sale/receipt-copies';
import { SalesDocumentServices } from '../../app/services/sales-documents';
import { openTestShop, type TestTill } from '../../app/testing';
import { BusyShop } from '../../app/testing/busy-shop';
import { BOX, branch, paid, sell, stockInCloud, stockOf, stocked, type Product } from '../../app/testing/counter';
import { compareBooks } from '../../app/testing/shop-books';
import { createCloudServer, type CloudServer } from '../../cloud';
import { copyFolder } from '../../cloud/store/folder-copy';
import { Till } from '../../cloud/testing/till';
import type { FieldMap } from '../../contracts/cloud';
import { ROUTES, fileAddress } from '../../contracts/cloud-api';
import { FIRST_PULL } from '../../contracts/database';
import { KEPT_DAYS } from '../../contracts/history';
import { copyFile, prepareCopy } from '../database/copies';
import { FILE_NAME } from '../database/rescue';

// This has to stay well above the waits inside the tests: catchUp alone may wait up to 60 s for
// one till, and a test that timed out first would hide which wait had failed.
vi.setConfig({ testTimeout: 120_000 });

const DAY = 24 * 60 * 60_000;
const BUYER = { _id: 'customers:1', name: 'สมชาย' };
const REGISTERED = { reports: ['report11'] };
const date = '2026-05-04T03:00:00.000Z';
const issuer = { branch, user: { _id: 'contacts:owner', name: 'สมศรี' } };
/**
 * The collections that books compares. Stock lots, histories and reports are among them, so a sale
 * that is booked twice shows even where its receipt is there only once.
 */
const BOOKS = [
  ...['receipts', 'inventory_stocks', 'item_histories', 'customer_histories', 'inventory_movements'],
  ...['reports', 'report_list', 'watch_list', 'items', 'quotations', 'delivery_notes', 'billing_notes'],
];
/** When the server did its part. */
const SERVER_TIMES = ['$syncedAt', '$updatedAt', 'inventoryUpdatedAt', 'reportUpdatedAt'];

const open: { close(): Promise<void> }[] = [];
afterEach(async () => {
  // Taking all entries out with splice leaves the list empty for the next test. The reverse order
  // closes a shop before the server that it talks to, since the server was entered first.
  for (const one of open.splice(0).reverse()) await one.close();
});

/** A server whose folder can be copied and put back, and whose clock can be set. */
async function startServer() {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-rollback-'));
  const [dataFolder, copy] = [path.join(folder, 'data'), path.join(folder, 'copy')];
  const clock = { ahead: 0 };
  // The offset is read at each call, so a test that sets clock.ahead moves the time of the running
  // server at once, without a restart.
  const now = () => new Date(Date.now() + clock.ahead);
  let running = await createCloudServer({ dataFolder, now });
  // The close of this object looks up the running variable when it is called. After restart or
  // putBack it therefore ends the server of that moment, not the first one, which is closed
  // already.
  const server: CloudServer = { ...running, close: () => running.close() };
  // The folder goes only after the server has closed, as the server still has its data in there
  // until then.
  open.push({ close: () => server.close().then(() => rmSync(folder, { recursive: true })) });
  return {
    server,
    clock,
    copy: () => copyFolder(dataFolder, copy),
    async restart() {
      await running.close();
      // The same port is asked for again, so that the tills find the new server at the address
      // they know. The data folder stays as it was, which makes this the harmless counterpart of
      // putBack.
      running = await createCloudServer({ dataFolder, now, port: server.port });
    },
    async putBack() {
      // The server must have ended before its folder is exchanged; otherwise it would go on
      // working with files that are being deleted and replaced beneath it.
      await running.close();
      rmSync(dataFolder, { recursive: true });
      // The copy is copied back, not moved, so the same state can be put back a second time within
      // one test.
      cpSync(copy, dataFolder, { recursive: true });
      running = await createCloudServer({ dataFolder, now, port: server.port });
    },
  };
}

async function twoTills() {
  const { server, ...keeper } = await startServer();
  const shop = await openTestShop({ server });
  // Entered after the server, which startServer has put into the list itself, so that the shop is
  // closed first.
  open.push(shop);
  return { ...keeper, shop, first: shop as TestTill, second: await shop.openTill() };
}

/** Reads and settles as a till does when it starts, or has its server back. */
async function catchUp(...tills: TestTill[]) {
  // Three passes over the tills, not one pass with three steps: all are connected before the first
  // settles, and all have settled before the first reads. A till read earlier would miss what the
  // settlement of a later one changes. The call is repeated until it no longer fails, for at most
  // 60 s.
  for (const { dbCloud } of tills) await vi.waitFor(() => dbCloud.getDatabaseSyncStatus(), 60_000);
  for (const till of tills) await till.get(Settlement).settle();
  for (const { db, dbCloud } of tills)
    for (const collection of ['items', 'customers', 'inventory_stocks']) {
      // A till that has never read the collection gets the empty string, which sorts before any
      // stamp, so the condition below brings all its records.
      const stamp = (await db.getAppDatabase(collection))?.$syncedAt ?? '';
      const { syncedAt } = await dbCloud.sync(collection, [['$syncedAt', '>', stamp]]);
      // The stamp is kept only when the server named one. It is the lower bound of the next
      // catchUp, which then asks just for later changes.
      if (syncedAt) await db.updateAppCollection(collection, syncedAt);
    }
}

async function sellSome(tills: TestTill[], item: Product, count: number): Promise<string[]> {
  const ids = [];
  // The tills take turns, beginning with the first given: 50 sales by two tills are 25 each. Each
  // sale is one piece and is awaited before the next, so the order of the ids returned is the
  // order of selling.
  for (let sale = 0; sale < count; sale++) ids.push(await sell(tills[sale % tills.length]!, paid([[item, 1]], BUYER)));
  return ids;
}

async function inCloud({ dbCloud }: TestTill, collection: string): Promise<FieldMap[]> {
  return (await dbCloud.getDataListOnCloud<FieldMap>(collection, [])).data;
}

async function books(till: TestTill): Promise<Record<string, FieldMap[]>> {
  // Needs a till that is online, since the records are read from the server and not from the
  // till's own database.
  const all = Object.fromEntries(await Promise.all(BOOKS.map(async name => [name, await inCloud(till, name)])));
  // The replacer is called for nested keys too, and a property for which it answers undefined is
  // left out. Times that the server sets anew when it gets a record again thus don't count as
  // differences, at whatever depth they stand.
  return JSON.parse(JSON.stringify(all, (name, value: unknown) => (SERVER_TIMES.includes(name) ? undefined : value)));
}

async function lotsInCloud(till: TestTill) {
  // Removed lots are left out, but those sold out stay with quantity 0, as in the expected [0, 28]
  // of the first test.
  return (await inCloud(till, 'inventory_stocks')).filter(lot => !lot['_deleted']).map(lot => lot['quantity']);
}

async function cancel(till: TestTill, id: string) {
  const services = till.get(ReceiptServices);
  // The receipt is read anew before it is cancelled, so a till can cancel a sale that another one
  // made. Only the first value of the stream is taken.
  await services.cancel(await firstValueFrom(services.getReceiptByOnline(id)), 'canceled_and_return');
}

async function edit({ db }: TestTill, id: string, fields: FieldMap) {
  // The current revision is read first because the update names it. The fields given replace those
  // of the same name as a whole, and the rest of the record goes along unchanged.
  const doc = await db.one<FieldMap & { _rev: string }>(id);
  await db.update(id, doc._rev, { ...doc, ...fields });
}

/** A delivery note over five boxes. */
async function noteFor(item: Product, quoting: TestTill, issuing = quoting) {
  // One till makes the quotation and another may issue the delivery note from it, so the two deeds
  // can lie in the histories of different tills. Left out, the second is the same as the first.
  const quotation = documentModel('quotation', { date, to: BUYER, ...issuer });
  quotation.generateDocumentNo(date);
  quotation.addItem(fillModel(new PosItem(), { ...item, pricePerUnit: 100 }), 5, { unit: BOX }, true);
  quotation.calculate();
  const quoted = await quoting.get(TradeDocumentServices).create('quotation', quotation);
  return (await issuing.get(SalesDocumentServices).issueDeliveryNote(quoted, date, issuer.user)).deliveryNote;
}

/**
 * Answers null while there is nothing to tell, and otherwise the counts of the last recovery until
 * rollbackTold is called for the account.
 */
const newsOf = (till: TestTill) => till.get(CloudLink).call('rollback', till.account);

it('has all 72 sales after it was put back to the 20th of 70, and each till has sold one more', async () => {
  const { first, second, copy, putBack } = await twoTills();
  const item = await stocked(first, [30, 70], REGISTERED);
  await catchUp(first, second);
  await sellSome([first, second], item, 20);
  await copy();
  await sellSome([first, second], item, 50);
  await catchUp(first, second);
  const before = await books(first);
  expect(await newsOf(first)).toBeNull();

  await putBack();
  // These two are sold after the loss and wait on their tills. They reach the server as ordinary
  // waiting writes, so the news below counts 25 sales for each till and not 26.
  for (const till of [first, second]) await sell(till, paid([[item, 1]], BUYER), 'offline');
  await catchUp(first, second);

  const after = await books(first);
  expect(after['receipts']).toHaveLength(72);
  for (const name of ['receipts', 'item_histories', 'customer_histories', 'inventory_movements']) {
    // Together with the length below this says that the old records are back unaltered and that
    // exactly the two late sales have been added, with none booked twice.
    expect(after[name]).toEqual(expect.arrayContaining(before[name]!));
    expect(after[name]).toHaveLength(before[name]!.length + 2);
  }
  const lines = (all: typeof after) => all['reports']!.flatMap(({ items }) => items as FieldMap[]);
  expect(lines(after)).toHaveLength(72);
  // The order counts as well: the first 70 report lines are those of before, and the late sales
  // come behind them.
  expect(lines(after).slice(0, 70)).toEqual(lines(before));
  // The lots of 30 and 70 make 100 pieces, and 72 are sold. The first lot is used up, which leaves
  // 0 and 28.
  expect([await lotsInCloud(first), await stockOf(first, item), await stockOf(second, item)]).toEqual([
    [0, 28],
    28,
    28,
  ]);

  for (const till of [first, second])
    expect(await newsOf(till)).toEqual({ copiedAt: expect.any(String), sales: 25, refused: 0, isIncomplete: false });
  // Once the news has been acknowledged it must not appear again.
  await first.get(CloudLink).call('rollbackTold', first.account);
  expect(await newsOf(first)).toBeNull();
});

it.each([
  ['the maker of the goods first', 0, 0],
  ['the maker of the goods last', 1, 0],
  ['with the server’s clock a day behind', 1, -DAY],
])('comes to the same books whichever till is back first: %s', async (_, early, ahead) => {
  const { first, second, copy, putBack, clock } = await twoTills();
  // The customer is in the copy with an older value, while the item below is made after the copy
  // and is missing from it altogether. So both cases are covered: a record to be brought up to
  // date and one to be created.
  await first.db.add('customers', { ...BUYER, allergy: 'none' });
  await catchUp(first, second);
  await copy();
  const item = await stocked(first, [3, 4], REGISTERED);
  await catchUp(first, second);
  const [sale] = await sellSome([first, second], item, 9);
  await cancel(second, sale!);
  for (const [till, allergy] of [
    [second, 'aspirin'],
    [first, 'aspirin, penicillin'],
  ] as const) {
    await edit(till, BUYER._id, { allergy });
    await edit(till, item._id, { name: allergy });
    // Both tills read between the edits, so the second edit is made on top of the first. The value
    // that must survive is the later one, also when the till that made the earlier edit is back
    // first.
    await catchUp(first, second);
  }
  const before = await books(first);

  const [one, other] = early ? [second, first] : [first, second];
  // Twice: its keeper may well try the same copy again.
  for (let time = 0; time < 2; time++) {
    // With the other till away, the checks that follow show what the first to return achieves and
    // keeps by itself.
    await other.goOffline();
    clock.ahead = ahead;
    await putBack();
    // In the second round the till doesn't get the server's answers at first and must send again
    // what may already have been booked. The books must still come out the same.
    one.network.losesAnswers = time > 0;
    await catchUp(one);
    // Nothing older or half has taken the place of what it had.
    expect(await one.db.one(BUYER._id)).toMatchObject({ name: BUYER.name, allergy: 'aspirin, penicillin' });
    expect(await one.db.one(item._id)).toMatchObject({ units: item.units, name: 'aspirin, penicillin' });
    one.network.losesAnswers = false;
    await other.goOnline();
    await catchUp(first, second);
    expect(await books(first)).toEqual(before);
    // Seven pieces came in and nine were sold, which gives -2; the cancelled sale brings one back,
    // so -1. Stock below zero must be rebuilt as well.
    expect([await stockOf(first, item), await stockOf(second, item)]).toEqual([-1, -1]);
  }
});

it.each([0, 1])('has a chain of documents again that two tills have made by turns (%i is back first)', async early => {
  const { first, second, copy, putBack } = await twoTills();
  const item = await stocked(first, [9], REGISTERED);
  await catchUp(first, second);
  await copy();
  // The four documents are made by first, second, first and second in turn. Each builds on one
  // that the other till made, so whichever is back first holds only every other link as a deed of
  // its own.
  const deliveryNote = await noteFor(item, first, second);
  const { billingNote } = await first.get(SalesDocumentServices).deliver(deliveryNote, { date }, issuer);
  await catchUp(first, second);
  await second.get(SalesDocumentServices).issueReceipt(billingNote, new Date(date), issuer.user);
  await catchUp(first, second);
  const before = await books(first);
  for (const name of ['quotations', 'delivery_notes', 'billing_notes', 'receipts'])
    expect(before[name]).toHaveLength(1);

  const late = early ? first : second;
  await late.goOffline();
  await putBack();
  await catchUp(early ? second : first);
  await late.goOnline();
  expect(await books(first)).toEqual(before);
});

it('notices though a till that knew nothing has sold since, and returns goods once that were returned twice', async () => {
  const { first, second, copy, putBack } = await twoTills();
  const item = await stocked(first, [5, 20]);
  const [sale] = await sellSome([first], item, 1);
  await catchUp(first, second);
  // This till leaves before the copy is taken and hears nothing of what follows, so to its
  // knowledge the server that is put back has lost nothing.
  await second.goOffline();
  await copy();
  await sellSome([first], item, 4);
  await cancel(first, sale!);
  await catchUp(first);
  await first.goOffline();

  await putBack();
  await second.goOnline();
  // The server moves on before the till with the lost sales returns. That till must still notice
  // the loss, although the server has newer changes than the copy had.
  await sellSome([second], item, 3);
  await cancel(second, sale!);
  await first.goOnline();
  await catchUp(first, second);

  // The four lost sales are accepted, but the return is refused because the other till has made it
  // in the meantime. The other till itself has lost nothing and gets no news.
  expect([await newsOf(first), await newsOf(second)]).toMatchObject([{ sales: 4, refused: 1 }, null]);
  // 25 pieces, less one sale before the copy, four that were lost and three made after it, plus
  // one returned once: 18. A second return would give 19.
  expect([await stockInCloud(first, item), await stockOf(first, item), await stockOf(second, item)]).toEqual([
    18, 18, 18,
  ]);
  expect(Math.min(...((await lotsInCloud(first)) as number[]))).toBe(0);
});

it.each(['paid', 'delivered and paid'])('books a note once that was %s on both sides of the loss', async twice => {
  const { first, second, copy, putBack } = await twoTills();
  const item = await stocked(first, [30], REGISTERED);
  await catchUp(first, second);
  const note = await noteFor(item, first);
  const deliver = async (till: TestTill) => {
    const { billingNote } = await till.get(SalesDocumentServices).deliver(note, { date }, issuer);
    // The stock is settled some time after the delivery, so this waits until the five boxes are
    // off the lot, 30 - 5 = 25. Going on sooner could take the copy or go offline in the middle of
    // it.
    await vi.waitFor(async () => expect(await lotsInCloud(till)).toEqual([25]), 20_000);
    return billingNote;
  };
  // In the first case the delivery lies before the copy and only the payment is made on both
  // sides. In the second, finish makes the delivery too, so both deeds are done twice.
  const billed = twice === 'paid' ? await deliver(first) : undefined;
  const finish = async (till: TestTill) => {
    await till.get(SalesDocumentServices).issueReceipt(billed ?? (await deliver(till)), new Date(date), issuer.user);
    await catchUp(till);
  };
  await catchUp(first, second);
  await second.goOffline();
  await copy();
  await finish(first);
  await first.goOffline();

  await putBack();
  await second.goOnline();
  await finish(second);
  const before = await books(second);
  await first.goOnline();
  await catchUp(first, second);

  const after = await books(second);
  const kept = (records: FieldMap[] = []) => records.filter(record => !record['_deleted']);
  expect(kept(after['receipts'])).toHaveLength(1);
  expect([await lotsInCloud(first), await stockOf(first, item)]).toEqual([[25], 25]);
  // The books are compared with those made by the second till after the loss: what the first till
  // sends later must change none of them. Removed records are passed over on both sides.
  for (const name of BOOKS) expect(kept(after[name]), name).toEqual(kept(before[name]));
  await first.get(ReceiptCopies).refresh();
  // The semicolon is the character after the colon, so this range holds exactly the ids that begin
  // with "receipts:". The refused receipt must not stay behind on the till.
  expect((await first.db.instance!.allDocs({ startkey: 'receipts:', endkey: 'receipts;' })).rows).toEqual([]);
  // One refusal when just the payment was repeated, two when the delivery was as well. A receipt
  // that is refused is not counted as a sale.
  expect(await newsOf(first)).toMatchObject({ sales: 0, refused: billed ? 1 : 2 });
});

it('shows the server’s stock on a till that had read the sales of one that is gone', async () => {
  const { first, second, copy, putBack } = await twoTills();
  const item = await stocked(first, [30]);
  await catchUp(first, second);
  await copy();
  await sell(first, paid([[item, 10]], BUYER));
  await catchUp(first, second);
  expect(await stockOf(second, item)).toBe(20);
  await first.goOffline();

  await putBack();
  await catchUp(second);
  // The sale of ten was a deed of the till that is away. This one had only read its result, so it
  // must fall back to the server's 30 instead of showing 20 or sending its own figure.
  expect([await stockInCloud(second, item), await stockOf(second, item)]).toEqual([30, 30]);
  await first.goOnline();
  await catchUp(first, second);
  expect([await stockInCloud(second, item), await stockOf(second, item)]).toEqual([20, 20]);
});

it('gives its receipts, stock and pictures to a copy that is older than what it has kept, and says so', async () => {
  const { first, copy, putBack, clock } = await twoTills();
  const item = await stocked(first, [30], REGISTERED);
  await catchUp(first);
  await copy();
  await sellSome([first], item, 5);
  await edit(first, item._id, { _attachments: { picture: { content_type: 'image/png', data: btoa('picture') } } });
  // The picture must have left the outbox before the loss. Were it still waiting, it would reach
  // the server as an ordinary upload and the last check would prove nothing.
  await vi.waitFor(async () => expect(await first.store.outbox.size()).toBe(0), 20_000);
  await catchUp(first);
  // The server's time passes the span for which history is kept, so that entries of the first five
  // sales are dropped before the copy comes back.
  clock.ahead = (KEPT_DAYS + 1) * DAY;
  await catchUp(first);
  await first.get(CloudLink).call('idToken', first.account, true);
  await sellSome([first], item, 3);
  await catchUp(first);
  expect(await first.store.history.marks(0, 100)).toHaveLength(6);

  await putBack();
  await catchUp(first);
  // Only the three sales whose entries are still there are counted. The older five come from the
  // records that the till holds, so all eight receipts are back, but the recovery is marked as
  // incomplete.
  expect(await newsOf(first)).toMatchObject({ sales: 3, isIncomplete: true });
  const { receipts, reports } = await books(first);
  expect([receipts!.length, reports!.flatMap(({ items }) => items).length]).toEqual([8, 8]);
  expect([await stockInCloud(first, item), await stockOf(first, item)]).toEqual([22, 22]);
  const picture = fileAddress('items', item._id.slice('items:'.length), 'picture');
  const stored = await vi.waitFor(() => first.host.request(first.account, picture), 20_000);
  expect(String(await stored.bytes())).toBe('picture');
});

it('raises no alarm after a restart, a clock that was set back, or a new sign-in', async () => {
  const { shop, first, second, restart, clock } = await twoTills();
  const item = await stocked(first, [30]);
  await catchUp(first, second);
  await sellSome([first, second], item, 2);
  // The server then gives stamps a day older than those the tills have seen. Nothing is lost, so
  // this must not be taken for a server that was put back.
  clock.ahead = -DAY;
  await restart();
  await catchUp(first);
  await first.get(CloudLink).call('signIn', shop.credentials);
  await catchUp(first, second);
  await sellSome([first, second], item, 2);
  await catchUp(first, second);
  expect([await newsOf(first), await newsOf(second), await stockOf(first, item)]).toEqual([null, null, 26]);
});

it('takes neither an impossible stamp nor a settlement of what is no settled lot', async () => {
  const till = await Till.register((await startServer()).server);
  const resend = async (after: string, entries: object[] = []) =>
    (await till.send('POST', ROUTES.resend, { after, entries })).status;
  const now = new Date().toISOString();
  const deed = { kind: 'deed', id: '1', at: now, writes: [], made: [] };
  const settled = { _id: 'inventory_stocks:pending:1', stockType: 'pending', status: 'done', useStocks: [] };
  // In order: a stamp far ahead of the server's clock, one that is no date, a settled lot whose id
  // is not a pending one, one without its type and status, and lastly a well-formed entry, which
  // shows that the refusals are not due to the rest of the deed.
  expect([
    await resend('2999-01-01T00:00:00.000Z'),
    await resend('2020-99-99T00:00:00.000Z'),
    await resend(now, [{ ...deed, settled: { ...settled, _id: 'inventory_stocks:1' } }]),
    await resend(now, [{ ...deed, settled: { _id: settled._id } }]),
    await resend(now, [{ ...deed, settled }]),
  ]).toEqual([503, 400, 400, 400, 200]);
});

it('goes on reading the server while its own disk is full', async () => {
  const { first, second } = await twoTills();
  // Each attempt of this till to note something in its history fails from here on, and reading
  // from the server must not depend on it.
  vi.spyOn(first.store.history, 'change').mockRejectedValue(new Error('database or disk is full'));
  await second.db.add('customers', BUYER);
  await catchUp(second);
  expect(await inCloud(first, 'customers')).toMatchObject([BUYER]);
});

it('tells a till that signed in after the copy to sign in again, and has all its sales then', async () => {
  const { shop, first, copy, putBack } = await twoTills();
  const item = await stocked(first, [30], REGISTERED);
  await catchUp(first);
  await copy();
  const late = await shop.openTill();
  await catchUp(late);
  await sellSome([late], item, 3);
  await catchUp(first, late);
  const link = late.get(CloudLink);
  // The listener is set before the server is put back, as the event could otherwise come before
  // anybody waits for it.
  const ended = new Promise(done => link.on('session-ended', done));

  await putBack();
  await sell(late, paid([[item, 1]], BUYER), 'offline');
  await ended;
  expect(await link.session()).toMatchObject({ user: { uid: late.account }, online: false, isEnded: true });
  // A till whose session has ended can still sell; this sale and the one before wait until
  // somebody signs in again.
  await sell(late, paid([[item, 1]], BUYER), 'offline');
  await link.call('signIn', shop.credentials);
  await catchUp(first, late);
  // Three confirmed sales were lost and are counted. The two that waited are sent besides, which
  // makes five receipts and leaves 25 of 30.
  expect(await newsOf(late)).toMatchObject({ sales: 3, refused: 0 });
  expect(await inCloud(first, 'receipts')).toHaveLength(5);
  expect([await stockInCloud(first, item), await stockOf(first, item), await stockOf(late, item)]).toEqual([
    25, 25, 25,
  ]);
});

it.each([
  ['is gone', false, 4],
  ['comes back too', true, 5],
])('has the sales of a till’s backup once when the till itself %s', async (_, isBack, sales) => {
  const { shop, first, second, copy, putBack } = await twoTills();
  const restored = await shop.openTill();
  const item = await stocked(first, [30], REGISTERED);
  await catchUp(first, second);
  await copy();
  await sellSome([first], item, 3);
  await catchUp(first);
  await first.db.updateAppCollection(FIRST_PULL, new Date().toISOString());
  // An unread notice with striking numbers is put in before the backup is made. The restored till
  // must report its own 3 sales and no refusals, so nothing of this may come through with the
  // copy.
  await first.store.history.change({ untold: { copiedAt: '', sales: 9, refused: 9, isIncomplete: true } });
  // One sale waits in the backup, and one is made after it.
  first.network.breaksOff = ROUTES.commit;
  await sell(first, paid([[item, 1]], BUYER), 'offline');
  await restored.db.close();
  const folder = restored.database.folder(restored.account);
  rmSync(folder, { recursive: true });
  mkdirSync(folder);
  copyFile(path.join(first.database.folder(first.account), FILE_NAME), path.join(folder, FILE_NAME));
  prepareCopy(path.join(folder, FILE_NAME));
  first.network.breaksOff = undefined;
  // The waiting sale now reaches the server from here as well, and is lost again with putBack. It
  // exists twice, waiting in the backup and confirmed on this till, and must be booked once.
  await catchUp(first);
  // This sale is made after the backup, so only the till itself can bring it back: four sales
  // without it, five with it.
  await sellSome([first], item, 1);
  await first.goOffline();

  await putBack();
  // The backup is opened only now, so the first server it meets is the one that was put back.
  await restored.db.initialDatabase(restored.account, 'savanto', {}, restored.dbCloud, true);
  await catchUp(restored, second);
  if (isBack) await first.goOnline();
  await catchUp(restored, second);
  expect(await newsOf(restored)).toMatchObject({ sales: 3, refused: 0, isIncomplete: false });
  const { receipts, reports } = await books(second);
  expect([receipts!.length, reports!.flatMap(({ items }) => items).length]).toEqual([sales, sales]);
  const left = 30 - sales;
  expect([await stockInCloud(second, item), await stockOf(restored, item)]).toEqual([left, left]);
});

it.each([1, 2])('keeps the books of a busy shop right, whose tills come back as they please (%i)', async seed => {
  const { server, copy, putBack } = await startServer();
  const busy = await BusyShop.open(seed, { server });
  open.push(busy);
  for (let step = 0; step < 40; step++) {
    // The copy holds the first ten steps; the thirty after it are what the tills have to bring
    // back.
    if (step === 10) await copy();
    await busy.step();
  }
  await putBack();
  await busy.comeTogether();
  // An empty list means that no difference was found. The story of the steps is given as the
  // message, so that a failure shows what led to it.
  expect(await compareBooks(busy), busy.story.join('\n')).toEqual([]);
});
