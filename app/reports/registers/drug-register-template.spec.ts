/*
 * Checks what both register layouts print, partly on the described table and partly on the text of
 * a drawn PDF. Small builders make lines and registers with just the fields the templates read.
 * The table tests cover cell texts, numbering and blank rows; the PDF tests cover signatures and
 * the split into sheets.
 */
import { expect, it } from 'vitest';
import type { RegisterLine } from '../../../contracts/rules';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import { contentOf } from '../../documents';
import type { DrugRegisterReport } from '../../services/registers';
import { DrugRegisterByDateTemplate } from './drug-register-by-date-template';
import { DrugRegisterByProductTemplate } from './drug-register-by-product-template';

/**
 * Months count from 0, so this is 4 May, printed as 04/05/2026. It is noon in local time, well
 * away from a change of day.
 */
const DAY = new Date(2026, 4, 4, 12).toISOString();

/**
 * Given fields replace whole values: `unit: {}` removes the unit's name as well. The spaces around
 * the address are there to be trimmed.
 */
const line = (fields: Partial<RegisterLine> = {}): RegisterLine => ({
  ...{ date: DAY, from: { name: 'ร้านยา' }, to: { name: 'สมชาย', address: ' 12 ถนนสุขุมวิท ', postalCode: '10110' } },
  ...{ displayName: 'Tramadol', unit: { name: 'แผง' }, lotNo: 'A', quantity: 2, manufacturer: '', stock: null },
  ...{ status: '', ...fields },
});
const lines = (count: number, fields?: Partial<RegisterLine>) => Array.from({ length: count }, () => line(fields));
const register = (type: string, items: RegisterLine[]) =>
  ({ type, items, place: { name: 'ร้านยา' } }) as DrugRegisterReport;
const byDate = (type: string, items: RegisterLine[]) =>
  new DrugRegisterByDateTemplate(register(type, items)).describe();
/**
 * Cells are joined in column order, so the expected text also fixes which columns a form has.
 */
const rows = (type: string, items: RegisterLine[]) =>
  byDate(type, items).table!.body.map(row => Object.values(row).map(contentOf).join('|'));

// The second case covers the fallbacks: an empty lot number gives way to the stock's, and a
// quantity of 0 and an unreadable date are left blank.
it.each<[string, Partial<RegisterLine>, string]>([
  [
    'report9',
    { purchaseOrder: { documentNo: 'P1' }, goodsReceipt: { documentNo: 'G1' } },
    '1|04/05/2026|ร้านยา|สมชาย|Tramadol (แผง)|A|2|||PO: P1\nGR: G1',
  ],
  ['report10', { lotNo: '', stock: { lotNo: 'S' }, quantity: 0, date: 'x' }, '1||ร้านยา|สมชาย|Tramadol (แผง)|S||||'],
  ['report11', { unit: {}, to: undefined }, '1|04/05/2026|ร้านยา||Tramadol|A|2||'],
  ['report12', {}, '1|04/05/2026|||สมชาย|12 ถนนสุขุมวิท 10110|Tramadol (แผง)|2||'],
  ['report13', {}, '1|04/05/2026|สมชาย|12 ถนนสุขุมวิท 10110|Tramadol (แผง)|2|||'],
])('writes a line of %s', (type, fields, row) => expect(rows(type, [line(fields)])[0]).toBe(row));

// Rows are filled up to multiples of 15, so 16 lines need 30 rows, the last 14 without a number.
it.each([
  [0, 0],
  [15, 15],
  [16, 30],
])('numbers %d lines without the cancelled ones, on %d rows', (count, length) => {
  // A cancelled line stands before each sold one, so counting it would show in every number.
  const items = lines(count).flatMap(sold => [line({ status: 'deleted' }), sold]);
  const numbers = Array.from({ length }, (_, index) => (index < count ? index + 1 : ''));
  expect(byDate('report10', items).table!.body.map(({ no }) => contentOf(no))).toEqual(numbers);
});

it('has every page of form 13 signed', async () => {
  const pdf = await drawnPdf([byDate('report13', lines(16))]);
  // Two signature rows of 64 dots on each of two pages make 4.
  expect([pdf.pages, pdf.text().match(/\.{64}/g)?.length]).toEqual([2, 4]);
});

it('gives each lot its own sheets, with its particulars and its own numbers', async () => {
  const goodsReceipt = { documentNo: 'G1', from: { name: 'Siam' } };
  const known = { manufacturer: 'GPO', stock: { lotNo: 'A', addedQuantity: 40, date: DAY, goodsReceipt } };
  // Twenty lines share the known lot, with a line without stock in second place. Grouping has to
  // gather the twenty over two sheets, numbered to 15 and then 20, and start again at 1 for the
  // other.
  const items = [line(known), line({ lotNo: '' }), ...lines(19, known)];
  const templates = DrugRegisterByProductTemplate.forEachProduct(register('report11', items));
  // Each page ends in a form feed, so the split leaves an empty last piece to be cut off.
  const pages = (await drawnPdf(templates.map(template => template.describe()))).text().split('\f').slice(0, -1);
  expect(pages.map(page => [/Page \d of \d/.exec(page)?.[0], page.match(/\d+(?= +04\/05\/2026)/g)?.at(-1)])).toEqual([
    ['Page 1 of 2', '15'],
    ['Page 2 of 2', '20'],
    ['Page 1 of 1', '1'],
  ]);
  expect(pages[1]).toMatch(/GPO .*: A .*\.{16} .*Siam .*: 40 .*04\/05\/2026 .*G1/s);
  // Without particulars all seven are dots, in the lengths that the template lists.
  expect(pages[2].match(/\.{2,}/g)?.map(({ length }) => length)).toEqual([40, 24, 16, 40, 16, 24, 24]);
});
