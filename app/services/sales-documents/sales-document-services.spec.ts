/*
 * Runs the way from quotation to receipt and back against a test shop, with a second till on the
 * same server. The helpers build on one another: `quote` stores a quotation, `noteOf` issues its
 * delivery note, `billOf` bills that, and `merge` joins billing notes. The shop is shared by
 * nearly all tests, so they stock products of their own and search by their ids. Stock is settled
 * after `deliver` has answered, so tests that depend on it poll first. Expected refusals are
 * checked by their `reason` or `type`.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { Condition } from '../../../contracts/cloud';
import { MAIN_BRANCH, keyOf } from '../../../contracts/rules';
import { PosItem, type BillingNote, type DeliveryNote } from '../../core/documents';
import { fillModel } from '../../core/records';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { BOX, branch, lotOf, stockInCloud, stockOf, stocked, type Product } from '../../testing/counter';
import { DOCUMENT_KINDS, TradeDocumentServices, documentModel } from '../documents';
import { InventoryMovementService } from '../movements';
import { ReceiptServices } from '../sale';
import { InventoryStatementService } from '../stock-card';
import { SalesDocumentServices } from '.';
import { DeliveredStock } from './delivered-stock';

const DAY = '2026-05-04T03:00:00.000Z';
const issuer = { branch, user: { _id: 'contacts:owner', name: 'สมศรี' } };
const clinic = { _id: 'customers:clinic', name: 'คลินิก' };

let shop: TestShop;
let other: TestTill;
let documents: TradeDocumentServices;
let sales: SalesDocumentServices;

beforeAll(async () => {
  shop = await openTestShop();
  other = await shop.openTill();
  documents = shop.get(TradeDocumentServices);
  sales = shop.get(SalesDocumentServices);
});
afterAll(() => shop.close());

/**
 * With everything left out, `quote` makes one line of 5 at 21.4 with VAT included, which comes to
 * 107.
 */
interface Terms {
  vat?: 'included' | 'on top' | 'none';
  discount?: number;
  /** Quantity and price of each line. */
  lines?: [number, number][];
}

async function quote(item: Product, { vat = 'included', discount = 0, lines = [[5, 21.4]] }: Terms = {}, till = shop) {
  const quotation = documentModel('quotation', { date: DAY, refNo: 'A', refNo2: 'B', to: clinic, ...issuer });
  quotation.generateDocumentNo(DAY);
  quotation.setVAT(vat !== 'none', vat === 'included');
  // Discount and VAT are picked by position and changed in place, so this relies on their being
  // the first two bill prices and has to come before `calculate`.
  const [off, tax] = quotation.setBillPrices(till.get(ReceiptServices).getBillPrices(), true);
  // The value acts as a percentage: 10 turns a total of 107 into 96.3.
  off.value = discount;
  Object.assign(tax, { enabled: vat !== 'none', isInclude: vat === 'included' });
  for (const [index, [quantity, pricePerUnit]] of lines.entries()) {
    // Of several lines, all but the last are marked as child items.
    const line = fillModel(new PosItem(), { ...item, pricePerUnit, childItem: index < lines.length - 1 });
    quotation.addItem(line, quantity, { unit: { ...BOX, sumQuantity: 999 } }, true);
  }
  quotation.calculate();
  return till.get(TradeDocumentServices).create('quotation', quotation);
}

const noteOf = async (item: Product, terms?: Terms) =>
  (await sales.issueDeliveryNote(await quote(item, terms), DAY, issuer.user)).deliveryNote;
const bill = (note: DeliveryNote, at = sales) => at.deliver(note, { date: DAY }, issuer);
const billOf = async (item: Product, terms?: Terms) => (await bill(await noteOf(item, terms))).billingNote;
/**
 * The header's customer has to be that of the notes, or `merge` refuses them as changed.
 */
const merge = (notes: BillingNote[], at = sales) =>
  at.merge(notes, { date: DAY, to: clinic, billPrices: shop.get(ReceiptServices).getBillPrices() }, issuer);

/**
 * Asks through the other till, so it still sees the server while `shop` is offline.
 */
const inCloud = async (collection: string, ...conditions: Condition[]) =>
  (await other.dbCloud.getDataListOnCloud(collection, [['_deleted', '==', false], ...conditions])).data;

/** The server has taken the goods from the lots, and this till has heard of it. */
const settled = (item: Product, quantity: number) =>
  vi.waitFor(async () => {
    // The expected array has one element, so a second stock record of this item would fail the
    // check too.
    expect(await inCloud('inventory_stocks', ['itemId', '==', item._id])).toMatchObject([{ quantity }]);
    expect(await stockOf(shop, item)).toBe(quantity);
  }, 20_000);

// The last row: 2 × 100 + 1 × 50 = 250, less 10 percent is 225, and 7 percent VAT on top makes
// 240.75.
it.each<[Terms, number]>([
  [{ vat: 'included' }, 107],
  [{ vat: 'none' }, 107],
  [
    {
      vat: 'on top',
      discount: 10,
      lines: [
        [2, 100],
        [1, 50],
      ],
    },
    240.75,
  ],
])('asks for the quoted total at every step: %j', async (terms, total) => {
  const { quotation, deliveryNote } = await sales.issueDeliveryNote(await quote(await stocked(shop, [9]), terms), DAY);
  // These header fields win over those of the delivery note, even the empty `refNo2`.
  const { list } = await sales.deliverAll([deliveryNote], { date: DAY, refNo: 'X', refNo2: '', from: branch }, issuer);
  const { billingNote, receipt } = await sales.issueReceipt(list[0].billingNote, new Date(DAY), issuer.user);
  for (const { grandTotal } of [quotation, deliveryNote, billingNote, receipt])
    expect(grandTotal).toBeCloseTo(total, 6);
  // `begin` puts the source's number in `refNo` and joins the source's own references, A and B, in
  // `refNo2`.
  expect(deliveryNote).toMatchObject({ refNo: quotation.documentNo, refNo2: 'A, B', from: branch, shipTo: clinic });
  // `refNo2` is X alone: the header's empty second reference is filtered out before joining.
  expect(billingNote).toMatchObject({ refNo: deliveryNote.documentNo, refNo2: 'X', receipt: { _id: receipt._id } });
  // Read from the till's own database, where `issueReceipt` puts a copy. Change is 0 because the
  // cash paid equals the grand total.
  expect(await shop.db.one(receipt._id)).toMatchObject({
    status: 'paid',
    paidAt: DAY,
    change: 0,
    quotation: { _id: quotation._id },
    deliveryNote: { _id: deliveryNote._id },
    billingNote: { _id: billingNote._id },
  });
});

it('takes the goods once, however often their note is billed', async () => {
  const item = await stocked(shop, [12]);
  const note = await noteOf(item);
  // Issuing the delivery note has moved nothing; the 5 leave when it is billed.
  expect(await stockInCloud(shop, item)).toBe(12);
  const first = await bill(note);
  await settled(item, 7);
  // The note has a billing note now, which has to be deleted first.
  await expect(sales.deleteDeliveryNote(note._id)).rejects.toMatchObject({ reason: 'locked' });

  await sales.deleteBillingNote(first.billingNote._id);
  const freed = await documents.get('deliveryNote', note._id);
  expect(freed.billingNote).toBeNull();
  // 6 pieces instead of the 5 that have left: the goods of a delivered note can't be altered,
  // while the new remark below is accepted.
  const more = await noteOf(item, { lines: [[6, 21.4]] });
  await expect(documents.update('deliveryNote', note._id, more)).rejects.toMatchObject({ reason: 'delivered' });
  await documents.update('deliveryNote', note._id, Object.assign(freed, { remark: 'billed anew' }));
  // `deliveredAt` has survived the deletion, so `deliver` takes no lots this time and the stock
  // stays at 7.
  const { billingNote } = await bill(freed);
  await sales.issueReceipt(billingNote, new Date(DAY));
  expect(await stockInCloud(shop, item)).toBe(7);
  // One movement after two billings: the second wrote none.
  expect(await inCloud('inventory_movements', ['referenceId', '==', note._id])).toMatchObject([
    { movementType: 'delivery_note_out', quantity: -5, branchId: MAIN_BRANCH },
  ]);
  const { docs } = await shop.get(InventoryMovementService).getMovementsByDateRange({ itemId: item._id });
  const card = shop.get(InventoryStatementService).getStatement(docs.map(movement => movement.data()!));
  expect(card).toMatchObject([{ quantity: -5, refNo: note.documentNo }]);
  expect(await inCloud('item_histories', ['itemId', '==', item._id])).toMatchObject([
    { historyType: 'delivery_note:delivery', sumInStock: 7, remark: expect.stringContaining(note.documentNo!) },
  ]);
  // Still a single record, which now names the second billing note, since both billings write to
  // the same id.
  expect(await inCloud('customer_histories', ['deliveryNote._id', '==', note._id])).toMatchObject([
    { billingNote: { _id: billingNote._id } },
  ]);
});

it("takes a quotation's goods once, also when its delivered note is deleted and issued anew", async () => {
  const item = await stocked(shop, [12]);
  const quotation = await quote(item);
  const first = await bill((await sales.issueDeliveryNote(quotation, DAY)).deliveryNote);
  await settled(item, 7);
  await sales.deleteBillingNote(first.billingNote._id);
  // The billing note had to go first, or this would be refused as locked. The deletion hands
  // `deliveredAt` and `lotIds` to the quotation, which passes them on to its next delivery note.
  await sales.deleteDeliveryNote(first.deliveryNote._id);

  // Stores another quotation with the given lines and writes its content over the first one.
  const edit = async (lines: Terms['lines']) =>
    documents.update('quotation', quotation._id, await quote(item, { lines }));
  await expect(edit([[6, 21.4]])).rejects.toMatchObject({ reason: 'delivered' });
  // A new price is accepted after delivery, as the quantity stays at 5.
  const second = await bill((await sales.issueDeliveryNote(await edit([[5, 20]]), DAY)).deliveryNote);
  const { receipt } = await sales.issueReceipt(second.billingNote, new Date(DAY));
  expect(await stockInCloud(shop, item)).toBe(7);
  // The lot is known although this second note took nothing: its ids came along through the
  // quotation.
  expect(await shop.db.one(receipt._id)).toMatchObject({ items: [{ useStocks: [{ lotNo: 'L1', quantity: 5 }] }] });
  // Customer and delivery time are unchanged, so the record was overwritten: 5 × 20 = 100, under
  // the new note.
  expect(await inCloud('customer_histories', ['createdAt', '==', first.deliveryNote.deliveredAt])).toMatchObject([
    { grandTotal: expect.closeTo(100), deliveryNote: { _id: second.deliveryNote._id } },
  ]);
});

describe('a delivered medicine', () => {
  // Lots of 3 and 9: a sale of 5 empties L1 and takes 2 from L2.
  const medicine = () => stocked(shop, [3, 9], { reports: ['report11'], manufacturer: 'GPO' });
  // Entries of the register are gathered from all its records and then narrowed to this product,
  // as other tests write there too.
  const registered = async ({ _id }: Product) =>
    (await inCloud('reports', ['type', '==', 'report11']))
      .flatMap(({ items }) => items as { itemId: string }[])
      .filter(({ itemId }) => itemId === _id);
  const bothLots = [
    { lotNo: 'L1', quantity: 3, costPerUnit: 70 },
    { lotNo: 'L2', quantity: 2, costPerUnit: 70 },
  ];

  it('is in the register with its receipt, which knows the lots that were taken and the one that was typed', async () => {
    const item = await medicine();
    const note = await billOf(item);
    // With no pending stock left, the lots are settled before the receipt is made; the next test
    // covers the opposite order.
    await vi.waitFor(
      async () => expect(await inCloud('inventory_stocks', ['stockType', '==', 'pending'])).toEqual([]),
      20_000,
    );
    // The typed lot number stays on the receipt's line, while `useStocks` and the register name
    // the lots really used.
    note.items[0].lotNo = 'TYPED';
    const { receipt } = await sales.issueReceipt(await documents.update('billingNote', note._id, note), new Date(DAY));
    expect(await shop.db.one(receipt._id)).toMatchObject({
      $syncedAt: expect.any(String),
      items: [{ lotNo: 'TYPED', stockStatus: 'done', useStocks: bothLots }],
    });
    expect(await registered(item)).toMatchObject([
      { quantity: 3, lotNo: 'L1', manufacturer: 'GPO', to: clinic, status: '' },
      { quantity: 2, lotNo: 'L2', manufacturer: 'GPO', to: clinic, status: '' },
    ]);
  });

  it('is there from inside a merged note too, and gets its lots when they are settled after the payment', async () => {
    const item = await medicine();
    const stock = shop.get(DeliveredStock);
    // Keeps the goods unsettled, so that the receipt is issued before its lots are known.
    const settle = vi.spyOn(stock, 'settle').mockResolvedValue();
    const notes = [await billOf(item), await billOf(item, { lines: [[1, 10]] })];
    // `deliver` doesn't return the lots it took; the recorded calls are where the test gets them
    // for settling later.
    const lots = settle.mock.calls.flatMap(([some]) => some);
    settle.mockRestore();
    const { receipt } = await sales.issueReceipt((await merge(notes)).billingNote, new Date(DAY));
    // One entry for each line, 5 and 1, until the lots are known. Settling splits the 5 into 3 and
    // 2, which makes three entries.
    expect(await registered(item)).toMatchObject([{ quantity: 5 }, { quantity: 1 }]);

    await stock.settle(lots);
    expect(await inCloud('receipts', ['_id', '==', receipt._id])).toMatchObject([
      { items: [{ items: [{ useStocks: bothLots }] }, { items: [{ useStocks: [{ lotNo: 'L2', quantity: 1 }] }] }] },
    ]);
    expect(await registered(item)).toMatchObject([{ lotNo: 'L1' }, { lotNo: 'L2' }, { lotNo: 'L2' }]);
    // The entries stay in the register and are only marked as deleted.
    await shop.get(ReceiptServices).deleteReceipt(receipt);
    expect(await registered(item)).toMatchObject(Array(3).fill({ status: 'deleted' }));
  });
});

it.each<[Terms['vat'], boolean]>([
  ['none', false],
  ['on top', true],
])('makes a tax invoice of a merged note only when there is VAT in it: %s', async (vat, hasVAT) => {
  const item = await stocked(shop, [12]);
  // The first note has no VAT in either case, so the second alone decides: one note with VAT is
  // enough.
  const { billingNote } = await merge([await billOf(item, { vat: 'none' }), await billOf(item, { vat })]);
  expect((await sales.issueReceipt(billingNote, new Date(DAY))).receipt.hasVAT).toBe(hasVAT);
});

it('frees a billing note with its receipt, returns no goods, and never lets two receipts stand for it', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [12]);
  const note = await billOf(item);
  await settled(item, 7);
  // Reads the billing note afresh each time, as `note` itself is not updated by the deeds.
  const linked = async ({ _id } = note) => (await documents.get('billingNote', _id)).receipt?._id;
  const { receipt } = await sales.issueReceipt(note, new Date(DAY));
  // Even a cancellation that asks for a return leaves the stock at 7, because the goods left with
  // the delivery, not with the receipt.
  await receipts.cancel(receipt, 'canceled_and_return');
  expect([await linked(), await stockInCloud(shop, item)]).toEqual([undefined, 7]);
  await receipts.restore(receipt);
  expect([await linked(), await stockInCloud(shop, item)]).toEqual([receipt._id, 7]);

  await receipts.cancel(receipt, 'canceled_and_no_return');
  // Writes straight to the cloud, past the checks of `documents.update`, to change the note behind
  // the receipt's back.
  const edit = (fields: object) => shop.dbCloud.update('billing_notes', keyOf(note._id), fields, true);
  for (const changed of [{ grandTotal: 99 }, { to: { _id: 'customers:other' } }]) {
    await edit(changed);
    await expect(receipts.restore(receipt)).rejects.toMatchObject({ type: 'billing_note_changed' });
    // Puts both fields back, so the next round tests one change alone and `issueReceipt` below
    // finds the terms the user saw.
    await edit({ grandTotal: note.grandTotal, to: clinic });
  }
  const second = await sales.issueReceipt(note, new Date(DAY));
  // The note has a new receipt by now; restoring the old one would give it two.
  await expect(receipts.restore(receipt)).rejects.toMatchObject({ type: 'billing_note_closed' });
  expect(await linked()).toBe(second.receipt._id);

  const { billingNote: merged } = await merge([await billOf(item, { lines: [[1, 10]] })]);
  const overMerged = (await sales.issueReceipt(merged, new Date(DAY))).receipt;
  await receipts.deleteReceipt(overMerged);
  expect(await linked(merged)).toBeUndefined();
  expect(await inCloud('receipts', ['billingNote._id', '==', merged._id])).toEqual([]);
  // The till's own copy is gone as well, not just the one in the cloud.
  await expect(shop.db.one(overMerged._id)).rejects.toMatchObject({ status: 404 });
});

it('frees a quotation when its delivery note is deleted, and refuses what has changed since it was seen', async () => {
  const item = await stocked(shop, [12]);
  const quotation = await quote(item);
  const { deliveryNote } = await sales.issueDeliveryNote(quotation, DAY);
  await expect(sales.issueDeliveryNote(quotation, DAY)).rejects.toMatchObject({ reason: 'locked' });
  await sales.deleteDeliveryNote(deliveryNote._id);
  // The copy in hand still looks open; the refusal comes from reading what is stored.
  await expect(bill(deliveryNote)).rejects.toMatchObject({ reason: 'gone' });
  const edited = await documents.update('quotation', quotation._id, await quote(item, { lines: [[6, 21.4]] }));
  // `quotation` still says 5 pieces where the stored one says 6, so their terms differ. The edit
  // itself was allowed because nothing had been delivered.
  await expect(sales.issueDeliveryNote(quotation, DAY)).rejects.toMatchObject({ reason: 'changed' });
  await sales.issueDeliveryNote(edited, DAY);
});

it('bills twenty notes while another till bills the same: each once', async () => {
  const item = await stocked(shop, [200]);
  const notes: DeliveryNote[] = [];
  while (notes.length < 20) notes.push(await noteOf(item));
  const tills = [sales, other.get(SalesDocumentServices)];
  // Both tills go through the same list in the same order, so they compete for each note.
  const outcomes = await Promise.all(tills.map(till => till.deliverAll(notes, { date: DAY }, issuer)));
  expect(outcomes.flatMap(({ list }) => list)).toHaveLength(20);
  // Each note is lost by one till, and in every case because the other had billed it, not for want
  // of a connection.
  expect(outcomes.flatMap(({ failed }) => failed.map(({ refusal }) => refusal?.reason))).toEqual(
    Array(20).fill('locked'),
  );
  for (const { _id } of notes) expect(await inCloud('billing_notes', ['deliveryNote._id', '==', _id])).toHaveLength(1);
  // 20 notes of 5 take 100 from 200; double taking would leave less.
  expect(await stockInCloud(shop, item)).toBe(100);
}, 60_000);

it('merges all notes or none, and brings back those that still exist', async () => {
  const item = await stocked(shop, [99]);
  const notes = [await billOf(item, { discount: 10 }), await billOf(item, { vat: 'on top' }), await billOf(item)];
  const paid = await billOf(item);
  await sales.issueReceipt(paid, new Date(DAY));
  // The paid note spoils the whole deed: the three open ones before it in the list are not
  // cancelled.
  await expect(merge([...notes, paid])).rejects.toMatchObject({ reason: 'locked', document: { _id: paid._id } });
  const stored = () => Promise.all(notes.map(({ _id }) => documents.get('billingNote', _id)));
  expect((await stored()).map(({ status }) => status)).toEqual([undefined, undefined, undefined]);

  const { billingNote: merged } = await merge(notes);
  // 107 less 10 percent, 107 plus 7 percent VAT, and 107 as it is.
  expect(merged.grandTotal).toBeCloseTo(96.3 + 114.49 + 107, 6);
  // The subtotal and the prices of the foot have to add up to the same grand total.
  const foot = merged.billPrices.reduce((sum, { price }) => sum + (price ?? 0), merged.subtotal ?? 0);
  expect(foot).toBeCloseTo(merged.grandTotal!, 6);
  await expect(sales.issueReceipt(notes[0], new Date(DAY))).rejects.toMatchObject({ reason: 'canceled' });
  await expect(documents.update('billingNote', notes[0]._id, notes[0])).rejects.toMatchObject({ reason: 'canceled' });

  // Deleting a note that lies in a merged one doesn't free its delivery note: the merged note
  // takes its place there, so it can't be billed again.
  await sales.deleteBillingNote(notes[1]._id);
  const delivery = () => documents.get('deliveryNote', notes[1].deliveryNote!._id!);
  expect((await delivery()).billingNote).toMatchObject({ _id: merged._id });
  await expect(bill(await delivery())).rejects.toMatchObject({ reason: 'locked' });
  await sales.deleteBillingNote(merged._id);
  expect((await delivery()).billingNote).toBeNull();
  const back = { status: 'pending', canceledAt: null, mergedInto: null };
  // The first and third are open again; the second no longer exists, which `documents.get` answers
  // with an empty `_id`. Its delivery note was freed instead.
  expect(await stored()).toMatchObject([back, { _id: '' }, back]);
});

describe('a line that breaks just before the commit', () => {
  const everything = () =>
    Promise.all(
      [...Object.values(DOCUMENT_KINDS).map(({ collection }) => collection), 'receipts', 'inventory_movements'].map(
        collection => inCloud(collection),
      ),
    );

  /** Nothing of the deed is to be seen until the line is back. */
  async function cut(deed: () => Promise<unknown>): Promise<void> {
    const before = await everything();
    // Bound before the spy is set, so that the replacement below reaches the real commit and not
    // itself.
    const commit = shop.dbCloud.commitConfirmed.bind(shop.dbCloud);
    // Applies to the next commit only. The deed has read and prepared everything by then, and
    // loses the line just as it is to be written.
    vi.spyOn(shop.dbCloud, 'commitConfirmed').mockImplementationOnce(async writes => {
      await shop.goOffline();
      return commit(writes);
    });
    await expect(deed()).rejects.toMatchObject({ reason: 'unconfirmed' });
    // Compares whole collections of documents, receipts and movements, so a part of the deed
    // written alone would show up.
    expect(await everything()).toEqual(before);
  }

  it('leaves each deed undone, and then done whole', async () => {
    const item = await stocked(shop, [12]);
    const quotation = await quote(item);
    await cut(() => sales.issueDeliveryNote(quotation, DAY));
    await shop.goOnline();
    // The deed rejected and returned nothing, so the new note is found through the link in its
    // quotation; the same is done for the later steps.
    const note = await documents.get(
      'deliveryNote',
      (await documents.get('quotation', quotation._id)).deliveryNote!._id!,
    );

    await cut(() => bill(note));
    // The till's own stock is untouched while the delivery is unconfirmed.
    expect(await stockOf(shop, item)).toBe(12);
    await shop.goOnline();
    // After a commit left unconfirmed, `deliver` calls `settleIfTaken`, so the goods are still
    // settled once the deed has gone through.
    await settled(item, 7);
    const billed = await documents.get(
      'billingNote',
      (await documents.get('deliveryNote', note._id)).billingNote!._id!,
    );

    const undone = await billOf(await stocked(shop, [12]));
    // Lets the settlement of this delivery finish before the line is cut again.
    await vi.waitFor(
      async () =>
        expect(await inCloud('inventory_stocks', ['deliveryNote._id', '==', undone.deliveryNote?._id])).toEqual([]),
      20_000,
    );
    await cut(() => sales.deleteBillingNote(undone._id));
    await shop.goOnline();
    expect((await documents.get('billingNote', undone._id))._id).toBe('');
    expect((await documents.get('deliveryNote', undone.deliveryNote!._id!)).billingNote).toBeNull();

    await cut(() => merge([billed]));
    await shop.goOnline();
    expect((await documents.get('billingNote', billed._id)).status).toBe('canceled');
    // The merged note's number is unknown here. It is found by the number of the note inside it,
    // and `itemType` sets it apart from that note.
    const [record] = await inCloud(
      'billing_notes',
      ['keywords', 'contains', billed.documentNo],
      ['itemType', '==', 'document'],
    );

    await cut(() => sales.issueReceipt(documentModel('billingNote', record), new Date(DAY)));
    await shop.goOnline();
    const { receipt } = await documents.get('billingNote', String(record['_id']));
    expect(await inCloud('receipts', ['_id', '==', receipt?._id])).toMatchObject([{ itemType: 'document' }]);
  }, 60_000);

  it('drops the deed whole when another till has billed the note meanwhile', async () => {
    const item = await stocked(shop, [12]);
    const note = await noteOf(item);
    // This till's billing is left waiting when the other till bills the same note.
    await cut(() => bill(note));
    await bill(note, other.get(SalesDocumentServices));
    await shop.goOnline();
    // The waiting deed brings neither a second billing note nor a second removal: 12 − 5 = 7.
    expect(await inCloud('billing_notes', ['deliveryNote._id', '==', note._id])).toHaveLength(1);
    expect(await stockInCloud(shop, item)).toBe(7);
  }, 60_000);
});

it("takes the demo's goods from the lots on its own computer", async () => {
  // A guest on the same server, with services of its own; the quotation has to be made through
  // `demo` as well.
  const demo = await openTestShop({ guest: true, server: shop.server });
  try {
    const item = await stocked(demo, [12]);
    const own = demo.get(SalesDocumentServices);
    await bill((await own.issueDeliveryNote(await quote(item, {}, demo), DAY)).deliveryNote, own);
    // Looks at the lot in the demo's local database, where the 5 pieces are taken from the 12.
    await vi.waitFor(async () => expect(await demo.db.one(lotOf(item, 12)._id)).toMatchObject({ quantity: 7 }), 20_000);
    expect(await stockOf(demo, item)).toBe(7);
  } finally {
    await demo.close();
  }
});
