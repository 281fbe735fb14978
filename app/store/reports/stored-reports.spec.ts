/*
 * Tests stored reports with sale prices as the example kind, from splitting rows into pages to
 * listing, failure and deletion. A made-up generator supplies as many rows as a test needs, and
 * the reports go either straight through the service or through the store's actions. Each test
 * opens its own store, so no report is left over from another.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { SalePriceReport } from '../../core/reports';
import { Requests } from '../frame';
import { REPORT_FAMILIES } from './report-family';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { StoredReports, type ReportGenerator, type ReportProgress } from '../../services/reports';
import { SalePriceReportServices } from '../../services/reports/sale-price';

const KIND = 'salePrice';
/**
 * The pin is there to show that it is not stored: the head read back must hold just the id and
 * name.
 */
const REQUEST = {
  name: 'Prices',
  user: { _id: 'contacts:1', name: 'Malee', pin: 'secret' },
  branch: { _id: MAIN_BRANCH },
};
const { actions } = REPORT_FAMILIES[KIND];

const numbered = (length: number) => Array.from({ length }, (_, no) => ({ no }));
const giving = (count: number): ReportGenerator => ({
  kind: KIND,
  generate: () => Promise.resolve({ rows: numbered(count), fields: { numItems: count } }),
});

let test: TestStore;
let reports: StoredReports;
const slice = () => test.state().salePriceReport;
const make = (generator: ReportGenerator) =>
  test.shop.get(Requests).ask(actions.create({ generator, request: REQUEST }), actions.created);

beforeEach(async () => {
  test = await openTestStore();
  reports = test.shop.get(StoredReports);
});
// Real time is restored here too, so a test that fails with the date faked doesn't hand it to the
// next.
afterEach(async () => {
  vi.useRealTimers();
  await test.close();
});

// A page takes 1000 rows: 1001 rows need a second page and 9001 a tenth, while an empty report
// still has one.
it.each([
  [0, 1],
  [1000, 1],
  [1001, 2],
  [9001, 10],
])('stores %i rows in %i pages, which another till reads in order', async (count, pages) => {
  const entry = (await reports.create(giving(count), REQUEST))!;
  // A second till has made nothing itself, so what it reads must have come from storage.
  const other = (await test.shop.openTill()).get(StoredReports);
  const report = (await other.get(KIND, entry._id))!;
  expect(report.entry.list).toHaveLength(pages);
  expect(report.head).toBeInstanceOf(SalePriceReport);
  expect(report.head).toMatchObject({
    _id: `sale_price_reports:${entry.requestedAt}`,
    name: 'Prices',
    numItems: count,
  });
  // With a single page `list[1]` is undefined, and the head must then name no next page.
  expect(report.head.nextItemPageId).toBe(entry.list[1]);
  expect(report.head.user).toEqual({ _id: 'contacts:1', name: 'Malee' });
  expect(await other.rows(KIND, report)).toEqual(numbered(count));
});

it('gives no rows rather than some when a page is missing', async () => {
  const entry = (await reports.create(giving(2500), REQUEST))!;
  const { dbCloud } = test.shop;
  // Taken out behind the service's back, so the entry still names the page. The 2500 rows filled
  // three, and the read has to reject instead of returning the rest.
  await dbCloud.deleteDocs([dbCloud.getDocRef('sale_price_reports', `${entry.requestedAt}:1`)]);
  await expect(reports.rows(KIND, (await reports.get(KIND, entry._id))!)).rejects.toThrow('missing');
});

// 9001 rows make ten pages. Cutting at the second 'storing' step loses the report, while cutting
// at the tenth leaves it waiting, and it is listed once the line is back.
it.each([
  ['among its pages', 1, 'line_broke', 0],
  ['before its head', 9, 'waiting', 1],
])('lists only a whole report when the line breaks %s', async (_, writesBefore, reason, listed) => {
  let writes = 0;
  // Other stages stop at the first test and aren't counted; `writes++` compares before adding, so
  // 1 means the second step.
  const cutting = ({ stage }: ReportProgress) =>
    stage === 'storing' && writes++ === writesBefore && test.shop.network.cut();
  await expect(reports.create(giving(9001), REQUEST, cutting)).rejects.toMatchObject({ reason });
  await test.shop.goOffline().then(test.shop.goOnline);
  const entries = await reports.list(KIND);
  expect(entries).toHaveLength(listed);
  for (const { _id } of entries) expect(await reports.rows(KIND, (await reports.get(KIND, _id))!)).toHaveLength(9001);
});

it('tells nothing to report from a failed read, and serves the next request after either', async () => {
  const prices = test.shop.get(SalePriceReportServices);
  const nothing = await make(prices);
  // The shop has no products yet, so the answer carries neither entry nor refusal, just its type.
  expect(nothing.ok && nothing.answer).toEqual({ type: actions.created.type });

  // Not awaited yet, because `progress` can be seen only while the report is being made.
  const failing = make({ kind: KIND, generate: () => Promise.reject(new Error('unreadable')) });
  expect(slice().progress).toBeDefined();
  expect(await failing).toEqual({ ok: false, code: '[127.001]' });
  expect(slice().progress).toBeUndefined();
  expect(await reports.list(KIND)).toEqual([]);

  const product = (name: string) => ({ _id: `items:${name}`, type: 'item', name, units: [{ _id: name, name: 'box' }] });
  await test.shop.db.commit(['ขิง', 'Zinc', 'เกลือแร่', 'aspirin'].map(product));
  await make(prices);
  const [{ _id }] = await reports.list(KIND);
  const rows = await reports.rows<{ displayName: string }>(KIND, (await reports.get(KIND, _id))!);
  // เกลือแร่ comes before ขิง because Thai sorts by the consonant ก and not by the vowel written
  // before it; aspirin before Zinc shows that case doesn't count.
  expect(rows.map(({ displayName }) => displayName)).toEqual(['เกลือแร่', 'ขิง', 'aspirin', 'Zinc']);
});

it('lists a branch’s reports page by page, the newest first, without the deleted', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  for (let no = 0; no < 19; no++) {
    // One second apart, so that each report gets its own `requestedAt`, which its id and the order
    // of the list depend on.
    vi.setSystemTime(Date.now() + 1000);
    await reports.create(giving(1), { name: String(no), branch: { _id: no === 7 ? 'contacts:second' : MAIN_BRANCH } });
  }
  const [newest] = await reports.list(KIND);
  await test.ask(actions.delete({ id: newest._id }), actions.deleted);
  expect(await reports.get(KIND, newest._id)).toBeUndefined();
  // Of 19 reports, number 7 belongs to the second branch and number 18 is deleted. The 17 left
  // fill the first page and part of a second, so `hasMore` turns false.
  for (const hasMore of [true, false]) {
    await test.ask(actions.requestList({ branchId: MAIN_BRANCH }), actions.requestedList);
    expect(slice().hasMore).toBe(hasMore);
  }
  expect(
    slice()
      .entries.map(({ name }) => name)
      .join(),
  ).toBe('17,16,15,14,13,12,11,10,9,8,6,5,4,3,2,1,0');
});
