/*
 * Drives TradeDocumentServices against one test shop whose cloud all the tests share, so what one
 * test leaves behind is there for the next. They stay apart by kind, by branch and by order: the
 * test on doubled documents expects exactly two purchase orders, so it has to run before the
 * two-till test adds another. Storing, paging, retries, competing tills and a broken line are
 * covered in turn.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { openTestShop, type TestShop } from '../../testing';
import {
  DOCUMENT_KINDS,
  DocumentRefusal,
  TradeDocumentServices,
  documentModel,
  linkTo,
  type DocumentKind,
  type DocumentQuery,
} from '.';

let shop: TestShop;
let documents: TradeDocumentServices;
const DAY = '2026-05-04T03:00:00.000Z';

/**
 * Without an _id among the fields the model's id is empty, and create then makes one.
 */
const draft = <Kind extends DocumentKind>(kind: Kind, fields: object = {}) =>
  documentModel(kind, {
    documentNo: '260504-AAAA',
    date: DAY,
    branch: { _id: MAIN_BRANCH },
    grandTotal: 107,
    ...fields,
  });

beforeAll(async () => {
  shop = await openTestShop();
  documents = shop.get(TradeDocumentServices);
});
afterAll(() => shop.close());

it.each(Object.keys(DOCUMENT_KINDS) as DocumentKind[])('stores, edits and deletes a %s', async kind => {
  const { _id } = await documents.create(kind, draft(kind, { to: { name: 'Clinic', taxId: '1' } }));
  // The number 'other' must not arrive: an edit doesn't write documentNo.
  await documents.update(kind, _id, draft(kind, { documentNo: 'other', remark: 'urgent', to: { name: 'Ward' } }));
  const stored = await documents.get(kind, _id);
  expect(stored).toMatchObject({ documentNo: '260504-AAAA', remark: 'urgent', grandTotal: 107, to: { name: 'Ward' } });
  // The party is replaced as a whole, so the former tax id must not linger beside the new name.
  expect(stored.to?.taxId).toBeFalsy();
  // The key is what follows the first colon, except for the kind with an idPrefix, whose whole id
  // is the key.
  const key = kind === 'purchaseReturnOrder' ? _id : _id.slice(_id.indexOf(':') + 1);
  expect(await shop.dbCloud.getDataOnCloud(DOCUMENT_KINDS[kind].collection, key)).toBeDefined();
  await documents.delete(kind, _id);
  expect((await documents.get(kind, _id))._id).toBeFalsy();
  await expect(documents.update(kind, _id, stored)).rejects.toMatchObject({ reason: 'gone' });
});

it('turns the pages of one date, and searches before it cuts them', async () => {
  const branch = { _id: 'contacts:north' };
  await documents.perform(async deed => {
    for (let index = 0; index < 40; index++) {
      const to = { _id: index % 10 ? 'customers:other' : 'customers:aB1', name: 'x' };
      deed.create('quotation', draft('quotation', { branch, to, documentNo: `260504-N${index}` }));
    }
  });
  const all = async (query: DocumentQuery) => {
    const found: Awaited<ReturnType<typeof documents.list<'quotation'>>> = [];
    // Asks for pages of 3 until one comes back empty: 40 documents take 14 pages and an empty one.
    // As all share one date, going on after the date instead of the last document would skip the
    // rest.
    for (let more = true; more;) {
      const page = await documents.list('quotation', { ...query, branchId: branch._id, limit: 3, after: found.at(-1) });
      found.push(...page);
      more = page.length > 0;
    }
    // Cuts off "260504-", which is seven characters, and leaves "N39".
    return found.map(({ documentNo }) => documentNo?.slice(7));
  };
  expect(new Set(await all({ date: { start: DAY, end: DAY } })).size).toBe(40);
  expect(await all({ find: 'n39' })).toEqual(['N39']);
  // Every tenth document, from 0 to 30, belongs to customers:aB1. The id that matches nothing does
  // no harm, and a search by parties turns the order round.
  expect(await all({ find: 'customers:aB1,customers:none' })).toEqual(['N30', 'N20', 'N10', 'N0']);
});

it("keeps a second try from doubling a document, and another till's of the same moment from being overwritten", async () => {
  const mine = draft('purchaseOrder', { _id: `purchase_orders:${DAY}`, documentNo: '260504-MINE' });
  await documents.create('purchaseOrder', mine);
  // The same id and number rewrite the stored document. The next call has the same id but another
  // number, so it gets a new id.
  await documents.create('purchaseOrder', mine);
  await documents.create('purchaseOrder', draft('purchaseOrder', { _id: mine._id, documentNo: '260504-THEIRS' }));
  const stored = await documents.list('purchaseOrder', {});
  expect(stored.map(({ documentNo }) => documentNo)).toEqual(['260504-MINE', '260504-THEIRS']);
});

it('does a deed once when two tills have read the same document, and locks it then', async () => {
  const other = (await shop.openTill()).get(TradeDocumentServices);
  const order = await documents.create('purchaseOrder', draft('purchaseOrder'));
  let readers = 0;
  const receive = (at: TradeDocumentServices) =>
    at.perform(async deed => {
      const stored = await deed.require('purchaseOrder', order._id);
      // This check must stand before the count. The slower till plans again after its conflict and
      // is refused here; if it counted first, readers would be 3 and the wait for exactly 2 would
      // run into its timeout.
      if (stored.goodsReceipt?._id) throw new DocumentRefusal('locked', stored);
      readers++;
      // Holds both tills until each has read the order without a receipt, so that their commits
      // really compete.
      await vi.waitUntil(() => readers === 2, 20_000);
      deed.change(order._id, { goodsReceipt: linkTo(deed.create('goodsReceipt', draft('goodsReceipt'))) });
    });
  const outcomes = await Promise.allSettled([receive(documents), receive(other)]);
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([{ reason: { reason: 'locked' } }]);
  // The loser had planned a goods receipt too, but it was dropped together with the deed that
  // failed.
  expect(await documents.list('goodsReceipt', {})).toHaveLength(1);
  // The copy passed in predates the receipt; the lock is judged by what is stored.
  await expect(documents.update('purchaseOrder', order._id, order)).rejects.toMatchObject({ reason: 'locked' });
  await expect(documents.delete('purchaseOrder', order._id)).rejects.toMatchObject({ reason: 'locked' });
});

it('never says "done" when the line breaks, and does the deed whole once it is back', async () => {
  const deed = documents.perform(async deed => {
    deed.create('deliveryNote', draft('deliveryNote'));
    deed.create('billingNote', draft('billingNote'));
    // The line goes down after the writes are collected but before perform commits them.
    await shop.goOffline();
  });
  await expect(deed).rejects.toMatchObject({ reason: 'unconfirmed' });
  await shop.goOnline();
  expect(await documents.list('deliveryNote', {})).toHaveLength(1);
  // The note was stored without an itemType; reading it back derives 'item', since it has no
  // lines.
  expect(await documents.list('billingNote', { receiptStatus: false })).toMatchObject([{ itemType: 'item' }]);
  expect(await documents.list('billingNote', { receiptStatus: true })).toEqual([]);
});
