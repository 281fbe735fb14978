/*
 * Runs the receipt services against one test shop, opened once and filled with 30 receipts over
 * the hours 0 to 9 of 2026-05-01. The tests share that data and depend on their order: listing and
 * paging expect the untouched set, while a later test cancels one receipt and deletes another.
 * Several expectations compare document numbers joined into one string, so they check the order as
 * well as the content.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH, type StoredReceipt } from '../../../contracts/rules';
import { openTestShop, type TestShop } from '../../testing';
import { ReceiptReport, ReceiptServices } from '.';

let shop: TestShop;
let receipts: ReceiptServices;
/**
 * Cuts off the seven characters of `260501-`, so that `260501-N3` reads as `N3`.
 */
const names = (list: { documentNo?: string }[]) => list.map(({ documentNo }) => documentNo?.slice(7)).join(' ');
const time = (hour: number) => `2026-05-0${1 + Math.floor(hour / 24)}T${String(hour % 24).padStart(2, '0')}:00:00.000Z`;

beforeAll(async () => {
  shop = await openTestShop();
  receipts = shop.get(ReceiptServices);
  // Three are paid in each hour; every second one has a buyer.
  const stored = Array.from({ length: 30 }, (_, index) => {
    const paidAt = time(Math.floor(index / 3));
    return {
      _id: `receipts:${MAIN_BRANCH}:${paidAt}:${index}`,
      type: 'receipt',
      itemType: 'item',
      documentNo: `260501-${index === 28 ? 'XYZ' : `N${index}`}`,
      keywords: `260501-n${index}:ยาแก้ไอ`,
      items: [],
      status: 'paid',
      paidAt,
      date: paidAt,
      grandTotal: 10 * index,
      branch: index === 1 ? {} : { _id: MAIN_BRANCH },
      ...(index % 2 && { to: { _id: 'customers:aB1', name: 'สมชาย' } }),
    };
  });
  await shop.db.commit(stored);
});
afterAll(() => shop.close());

it('lists and searches the receipts of this computer', async () => {
  const range = { start: new Date(time(1)), end: new Date(time(2)) };
  const list = (...args: Parameters<ReceiptServices['getReceipts']>) => firstValueFrom(receipts.getReceipts(...args));
  expect(names(await list(MAIN_BRANCH, null, range))).toBe('N3 N4 N5 N6 N7 N8');
  expect(names(await list(MAIN_BRANCH, null, range, {}, true))).toBe('N8 N7 N6 N5 N4 N3');
  // Receipt 1 has no branch id, and the plain list demands the exact branch: 29 of 30. The search
  // below takes a missing branch for the main one and finds all 30.
  expect(await list()).toHaveLength(29);
  expect(await list(MAIN_BRANCH, 'ยาแก้ไอ')).toHaveLength(30);
  expect(names(await list(MAIN_BRANCH, 'ยาแก้ไอ', range))).toBe('N8 N7 N6 N5 N4 N3');
  // Only the number can match here, as the keywords of receipt 28 hold `n28`; its total is 10 *
  // 28.
  expect((await list(MAIN_BRANCH, 'xyz'))[0]).toMatchObject({ grandTotal: 280, documentNo: '260501-XYZ' });
  expect(await firstValueFrom(receipts.countReceipts(range))).toBe(6);
});

it('turns the pages of the cloud without missing or repeating a receipt', async () => {
  const found: StoredReceipt[] = [];
  // Pages of four cut through the three receipts that share a time, so the last id is handed on
  // and not its `paidAt`. After seven full pages and one of two, an empty page ends the loop.
  for (let startkey: string | undefined; ; startkey = found.at(-1)?._id) {
    const page = receipts.getReceiptsByOnline(MAIN_BRANCH, null, null, { limit: 4, startkey });
    const { data } = await firstValueFrom(page);
    if (!data.length) break;
    found.push(...data);
  }
  expect(new Set(found.map(({ _id }) => _id)).size).toBe(30);
  expect(found).toHaveLength(30);
});

it('finds a part of a number behind many others, and customers whatever the case of their ids', async () => {
  const find = async (text: string, options = {}) =>
    names((await firstValueFrom(receipts.getReceiptsByOnline(MAIN_BRANCH, text, null, options))).data);
  // The only match is receipt 28: the limit of 2 must not be used up by the 28 before it.
  expect(await find('yz', { limit: 2 })).toBe('XYZ');
  expect(await find('260501-n1', { limit: 3 })).toBe('N1 N10 N11');
  expect(await find('CUSTOMERS:aB1', { limit: 3 })).toBe('N29 N27 N25');
  expect(await find('customers:aB1, CUSTOMERS:other', { limit: 1 })).toBe('N29');
  // Case is ignored in the prefix only; the id behind it must match exactly.
  expect(await find('CUSTOMERS:AB1')).toBe('');
});

it('cancels and deletes receipts here and in the cloud', async () => {
  // These are N0 and N2: N1 has no branch and isn't listed.
  const [first, second] = await firstValueFrom(receipts.getReceipts(MAIN_BRANCH));
  const both = async (id: string) => [
    await shop.db.one(id).catch(() => undefined),
    await firstValueFrom(receipts.getReceiptByOnline(id)),
  ];
  await receipts.cancelReceipt(first!._id);
  for (const copy of await both(first!._id)) expect(copy).toMatchObject({ status: 'canceled_and_no_return' });
  await receipts.deleteReceipt(second!);
  expect(await both(second!._id)).toMatchObject([undefined, { _deleted: true }]);
});

it('asks for days in windows of five, and for those that are over only once', async () => {
  const report = shop.get(ReceiptReport);
  const chunks = report.buildDateChunks('2026-05-01', '2026-05-12', 5).map(({ start, end }) => [start, end].join());
  expect(chunks).toEqual(['2026-05-01,2026-05-05', '2026-05-06,2026-05-10', '2026-05-11,2026-05-12']);
  const range = { startDate: new Date(time(0)), endDate: new Date('2026-05-12T00:00:00.000Z') };
  const all = await report.getReceipts(range);
  expect(all.receipts.length).toBeGreaterThan(25);
  const asked = shop.network.messages;
  expect((await report.getReceipts(range)).receipts).toEqual(all.receipts);
  // The first window holds receipts and is over, so its answer is kept; the two empty windows are
  // asked for again.
  expect(shop.network.messages - asked).toBe(2);
});
