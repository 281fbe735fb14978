/*
 * Follows goods from a purchase order through the goods receipt into stock and on to the register
 * of purchases. A new shop with one product is opened before each test and kept in the shared
 * variables that the helpers read. `received` stores a document, `add` books its lines, `booked`
 * counts the records stored for them and `boxesHere` tells what a till itself reckons to have.
 * Several tests set two tills, an edit or a broken connection against one booking, which must
 * happen once and whole or not at all.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Condition, FieldMap } from '../../../contracts/cloud';
import { MAIN_BRANCH, type ItemRecord } from '../../../contracts/rules';
import type { DocumentLine, GoodsReceipt } from '../../core/documents';
import { ErrorReporter, Logger } from '../../core/logger';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { TradeDocumentServices, documentModel } from '../documents';
import { InventoryServices } from '../products';
import { StockInventoryServices, StockOperations } from '../stock';
import { GoodsReceiptServices, stockLines, type LotEntry } from '.';

const MAIN = { _id: MAIN_BRANCH, name: 'ร้านค้า' };
const USER = { _id: 'users:somchai', name: 'สมชาย' };
const SUPPLIER = { _id: 'contacts:siam', name: 'สยามเภสัช' };
const DAY = '2026-05-04T06:00:00.000Z';
const ADDED = '2026-06-02T06:00:00.000Z';
const BLANK: LotEntry = { isRegistered: false, lotNo: '', manufacturedDate: '', expiredDate: '' };

let shop: TestShop;
let documents: TradeDocumentServices;
let service: GoodsReceiptServices;
let item: ItemRecord & { _id: string };

/**
 * Fills the shared variables anew, so a test that calls it again must close the shop it already
 * has first.
 */
async function open(guest = false) {
  shop = await openTestShop({ guest });
  documents = shop.get(TradeDocumentServices);
  service = shop.get(GoodsReceiptServices);
  const items = shop.get(InventoryServices);
  const name = 'Amoxicillin';
  const { _id } = await items.createItem({ name, displayName: name, defaultUnitName: 'เม็ด', manufacturer: 'GPO' });
  await items.addUnit({ _id }, { name: 'กล่อง', contains: 10, pricePerUnit: 18, min: 10 });
  // Read back after the unit was added, because `box` looks for that unit in `item.units`.
  item = await items.getItem(_id);
}

beforeEach(async () => {
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  await open();
});
afterEach(() => shop.close());

/**
 * A function and not a constant, since `item` is replaced each time a shop is opened.
 */
const box = () => item.units!.find(({ name }) => name === 'กล่อง')!;
/**
 * `more` is spread last, so it can replace the product, the unit or the price as well as add
 * fields.
 */
const line = (quantity: number, more: DocumentLine = {}): DocumentLine => ({
  ...{ _id: item._id, displayName: 'Amoxicillin', unit: box(), quantity, pricePerUnit: 12 },
  ...more,
});
const draft = <Kind extends 'goodsReceipt' | 'purchaseOrder'>(kind: Kind, items: DocumentLine[]) =>
  documentModel(kind, { documentNo: '260504-AAAA', date: DAY, branch: MAIN, from: SUPPLIER, grandTotal: 96, items });
const received = (...items: DocumentLine[]) => documents.create('goodsReceipt', draft('goodsReceipt', items));

/**
 * Entries belong to lines by position, and a line without one gets `BLANK`. The lines are made
 * from the document as passed in, not as stored, so an outdated copy can be sent too. The goods
 * enter on `ADDED`, a month after the document's own date.
 */
function add(document: GoodsReceipt, entries: Partial<LotEntry>[] = [], till: TestTill = shop) {
  const lines = stockLines(
    document,
    document.items.map((_, index) => ({ ...BLANK, ...entries[index] })),
  );
  return till.get(GoodsReceiptServices).addToInventory(document, USER, MAIN, lines, ADDED);
}

const stored = async (collection: string, ...where: Condition[]) =>
  (await shop.dbCloud.getDataListOnCloud<FieldMap>(collection, where)).data;
const boxesHere = async (till: TestTill = shop) =>
  (await till.get(StockInventoryServices).getSumQuantityInUnit(item._id, MAIN._id, box()._id, 'กล่อง')).sumQTYInUnit;
/**
 * Each line that brings goods makes one record of each kind, so the three counts must agree. One
 * that lags behind would mean a booking done in part.
 */
const booked = async () => ({
  lots: (await stored('inventory_stocks', ['goodsReceipt.documentNo', '!=', null])).length,
  histories: (await stored('item_histories', ['historyType', '==', 'stock:goods_receipt'])).length,
  movements: (await stored('inventory_movements', ['movementType', '==', 'goods_receipt_receive'])).length,
});
const NOTHING = { lots: 0, histories: 0, movements: 0 };

it('issues one goods receipt from an order, and frees the order when that one is cancelled', async () => {
  const sums = { totalBeforeDiscount: 96, totalAfterDiscount: 90, taxableValue: 70, nonTaxableValue: 20 };
  const order = await documents.create('purchaseOrder', Object.assign(draft('purchaseOrder', [line(8)]), sums));
  const other = (await shop.openTill()).get(GoodsReceiptServices);
  // `allSettled` waits for both tills, though one must be refused. Either may win, so the check is
  // for exactly one refusal and not for whose it is.
  const tries = await Promise.allSettled(
    [service, other].map(one => one.createGoodsReceiptByPurchaseOrder(order, USER)),
  );
  expect(tries.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: { reason: 'locked' } }]);
  const [issued, ...more] = await documents.list('goodsReceipt', {});
  expect(more).toEqual([]);
  expect(issued).toMatchObject({ purchaseOrder: { _id: order._id }, from: SUPPLIER, user: USER, grandTotal: 96 });
  expect(issued).toMatchObject(sums);
  expect(issued.items).toMatchObject([{ _id: item._id, quantity: 8, pricePerUnit: 12 }]);
  expect(await documents.get('purchaseOrder', order._id)).toMatchObject({
    goodsReceipt: { _id: issued._id, documentNo: issued.documentNo, createdAt: issued.date },
    keywords: `${String(order.keywords)}:${issued.documentNo!.toLowerCase()}`,
  });

  // This receipt names the order, but the order names the issued one. Deleting it must leave the
  // order's link alone, because only the receipt that the order itself points to may free it.
  const stray = Object.assign(draft('goodsReceipt', []), { purchaseOrder: { _id: order._id } });
  await service.deleteGoodsReceipt((await documents.create('goodsReceipt', stray))._id);
  expect((await documents.get('purchaseOrder', order._id)).goodsReceipt?._id).toBe(issued._id);
  await service.deleteGoodsReceipt(issued._id);
  const freed = await documents.get('purchaseOrder', order._id);
  expect([freed.goodsReceipt, freed.status]).toEqual([{}, 'idle']);
  expect(await documents.list('goodsReceipt', {})).toEqual([]);
});

it('adds two lots of one unit with a running sum, takes it off the list of goods that run out, and locks the document', async () => {
  // Four boxes are fewer than the unit's `min` of 10, so the unit gets onto the list. The 12 boxes
  // after the adding take it off again.
  await shop.get(StockOperations).add(item, box(), MAIN, { addedQuantity: 4, date: DAY });
  const short = () => stored('out_of_stocks', ['unitName', '==', 'กล่อง']);
  await vi.waitFor(async () => expect(await short()).toHaveLength(1), 20_000);
  // The line with quantity 0 must make no lot. The price of 0 must stay a cost of 0 and not turn
  // into an empty one.
  const document = await received(line(5, { lotNo: 'typed' }), line(0), line(3, { pricePerUnit: 0 }));
  const { updateHistories } = await add(document, [{ lotNo: 'A1', expiredDate: '2099-01-01T00:00:00.000Z' }]);

  // Both lines are of the same unit, so the second sum builds on the first: 4 + 5 = 9, then 9 + 3
  // = 12.
  expect(updateHistories.map(({ sumInStock }) => sumInStock)).toEqual([9, 12]);
  expect(await boxesHere()).toBe(12);
  const goodsReceipt = { _id: document._id, documentNo: '260504-AAAA', from: SUPPLIER };
  const remark = 'ใบรับสินค้า สยามเภสัช "260504-AAAA", วันที่นำเข้า 02/06/26';
  expect(await stored('inventory_stocks', ['date', '==', ADDED])).toMatchObject([
    { quantity: 5, costPerUnit: 12, lotNo: 'A1', expiredDate: '2099-01-01T00:00:00.000Z', goodsReceipt, remark },
    { quantity: 3, costPerUnit: 0, lotNo: '' },
  ]);
  const moved = await stored('inventory_movements', ['referenceId', '==', document._id]);
  // Movements count in the base unit, and a box holds 10: 5 boxes make 50 and 3 make 30.
  expect(moved.map(({ baseQuantity }) => baseQuantity).sort()).toEqual([30, 50]);
  await vi.waitFor(async () => expect(await short()).toEqual([]), 20_000);

  const added = await documents.get('goodsReceipt', document._id);
  expect(added).toMatchObject({ status: 'added', addedAt: ADDED });
  // What was typed in the document stays on the line, and what was told at the adding goes into
  // `stock`. The lot takes its number from the latter.
  expect(added.items[0]).toMatchObject({ lotNo: 'typed', stock: { lotNo: 'A1' } });
  // Functions, so that each deed starts only when its turn comes and its refusal is awaited at
  // once.
  for (const deed of [
    () => add(document),
    () => documents.update('goodsReceipt', document._id, document),
    () => service.deleteGoodsReceipt(document._id),
  ])
    await expect(deed()).rejects.toMatchObject({ reason: 'locked' });
});

it('leaves a lot that this till changes afterwards in step with the server’s', async () => {
  const [lot] = (await add(await received(line(5)))).updateStocks;
  // The 2 is the new quantity, not a difference: the lot goes from 5 boxes to 2.
  await shop.get(StockOperations).adjust(item, box(), MAIN, lot, 2);
  await shop.dbCloud.sync('inventory_stocks', []);
  expect(await stored('inventory_stocks', ['_id', '==', lot._id])).toMatchObject([{ quantity: 2 }]);
  expect(await boxesHere()).toBe(2);
});

it('adds once when two tills press at the same moment', async () => {
  const document = await received(line(5), line(3));
  const other = await shop.openTill();
  // The second till needs the product and its unit before it can book lines of them.
  await other.dbCloud.sync('items', []);
  const tries = await Promise.allSettled([add(document), add(document, [], other)]);
  expect(tries.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: { reason: 'locked' } }]);
  // Two lines give two of each, where a double booking would give four. Both tills must then come
  // to 5 + 3 = 8 boxes.
  expect(await booked()).toEqual({ lots: 2, histories: 2, movements: 2 });
  for (const till of [shop, other]) await till.dbCloud.sync('inventory_stocks', []);
  expect([await boxesHere(), await boxesHere(other)]).toEqual([8, 8]);
});

it('takes 600 lines whole', async () => {
  await add(await received(...Array.from({ length: 600 }, () => line(1))));
  expect(await booked()).toEqual({ lots: 600, histories: 600, movements: 600 });
  expect(await boxesHere()).toBe(600);
}, 60_000);

it('adds nothing when the lines were edited meanwhile, or a product or unit is gone', async () => {
  const edited = await received(line(5));
  // `edited` still says 5 boxes while the stored document now says 50. The lines are compared
  // before anything is booked, so the outdated copy is refused.
  await documents.update('goodsReceipt', edited._id, draft('goodsReceipt', [line(50)]));
  await expect(add(edited)).rejects.toMatchObject({ reason: 'changed' });
  // A unit is sought by its id and then by its name, so the second fault has to differ from the
  // product's units in both.
  const gone: [DocumentLine, string][] = [
    [{ _id: 'items:gone' }, 'not_found_item'],
    [{ unit: { _id: 'gone', name: 'ลัง' } }, 'not_found_unit'],
  ];
  for (const [fault, code] of gone)
    await expect(add(await received(line(1), line(1, fault)))).rejects.toMatchObject({ code });
  expect(await booked()).toEqual(NOTHING);
  expect(await stored('goods_receipts', ['status', '==', 'added'])).toEqual([]);
});

it('reports an adding or a register entry that went wrong, but no refusal', async () => {
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  const reports = vi.spyOn(ErrorReporter, 'report');
  const document = await received(line(5));
  // Fails one commit only. The receipt isn't marked by it, so the same document can be added on
  // the next call.
  vi.spyOn(shop.dbCloud, 'commitConfirmed').mockRejectedValueOnce({ status: 500 });
  await expect(add(document)).rejects.toEqual({ status: 500 });
  await add(document);
  await expect(add(document)).rejects.toMatchObject({ reason: 'locked' });
  await expect(service.generateReportFromGoodsReceipt(['goods_receipts:none'])).rejects.toEqual({ ok: false });
  // Four calls are made and two are reported. The locked refusal between them leaves no code,
  // because it is an answer to the user's deed and not a fault.
  expect(reports.mock.calls.map(([{ code }]) => code)).toEqual(['[121.004]', '[155.002]']);
});

it('counts the goods once the line is back that broke in the middle of the adding', async () => {
  const document = await received(line(5));
  // Taken and bound before the spy replaces the method. Calling it by way of `shop.dbCloud` inside
  // the mock would reach the spy instead.
  const commit = shop.dbCloud.commitConfirmed.bind(shop.dbCloud);
  vi.spyOn(shop.dbCloud, 'commitConfirmed').mockImplementationOnce(async writes => {
    await shop.goOffline();
    return commit(writes);
  });
  // The till can't tell whether the server took the commit, so it counts no goods yet. The service
  // goes on looking in the background without being awaited, hence the wait for 5 boxes once the
  // line is back.
  await expect(add(document)).rejects.toMatchObject({ reason: 'unconfirmed' });
  expect(await boxesHere()).toBe(0);
  await shop.goOnline();
  await vi.waitFor(async () => expect(await boxesHere()).toBe(5), 20_000);
  expect(await booked()).toEqual({ lots: 1, histories: 1, movements: 1 });
}, 60_000);

it('keeps the demo’s lots on its computer', async () => {
  // Closes the shop that `beforeEach` opened, since `open` puts another in its variable and
  // `afterEach` closes just that one.
  await shop.close();
  await open(true);
  const { goodsReceipt } = await add(await received(line(5)));
  expect(await boxesHere()).toBe(5);
  expect((await booked()).lots).toBe(0);
  expect(await service.generateReportFromGoodsReceipt([goodsReceipt._id])).toBe(true);
});

it('enters the ticked lines into the month’s register of purchases, in place of those entered before', async () => {
  const registered = { reports: ['report9', 'report11'] };
  const document = await received(line(5, { ...registered, lotNo: 'typed' }), line(3, registered), line(2));
  const lines = async (timeFormat: string) =>
    (await stored('reports', ['type', '==', 'report9'], ['timeFormat', '==', timeFormat])).flatMap(r => r['items']);
  await service.generateReportFromGoodsReceipt([document._id]);
  // Nothing is in stock yet, so the document's own date decides the month: May. The third line
  // isn't ticked and stays out.
  expect(await lines('202605')).toMatchObject([{ date: DAY, lotNo: 'typed' }, { quantity: 3 }]);

  // The entries replace the ticks of the document: the line of 3 boxes loses its place and the
  // line of 2 gains one. The date of adding now counts, so the lines move from May to June.
  await add(document, [{ isRegistered: true, lotNo: 'A1' }, {}, { isRegistered: true }]);
  // Run twice to show that entering again replaces the lines: there must be two afterwards, not
  // four.
  for (let time = 0; time < 2; time++) expect(await service.generateReportFromGoodsReceipt([document._id])).toBe(true);
  const goodsReceipt = { documentNo: '260504-AAAA' };
  expect(await lines('202605')).toEqual([]);
  expect(await lines('202606')).toMatchObject([
    {
      ...{ date: ADDED, from: SUPPLIER, displayName: 'Amoxicillin', unit: { name: 'กล่อง' }, goodsReceipt },
      ...{ lotNo: 'A1', quantity: 5, manufacturer: 'GPO' },
      stock: { addedQuantity: 5, date: ADDED, goodsReceipt: { ...goodsReceipt, from: SUPPLIER } },
    },
    { quantity: 2 },
  ]);
  expect(await stored('report_list', ['timeFormat', '==', '202606'])).toMatchObject([{ reportType: 'report9' }]);

  const plain = await received(line(1));
  await service.generateReportFromGoodsReceipt([plain._id]);
  // A receipt with no ticked line is still marked as looked through, which is what `isInRegister`
  // goes by.
  expect((await documents.get('goodsReceipt', plain._id)).reportUpdatedAt).toBeTruthy();
  await expect(service.generateReportFromGoodsReceipt(['goods_receipts:none'])).rejects.toEqual({ ok: false });
});
