/*
 * Draws small sections into PDFs and checks the text and pages read back from them: repeated
 * heads, page numbers, split rows, wrapping and the first page drawn alone. `section` supplies a
 * page with one column, which the tests vary by body, width and overrides.
 */
import { expect, it } from 'vitest';
import { drawnPdf, pdfFonts, savedPdf } from '../../../tests/support/drawn-pdf';
import { A4, type Row, type Section } from './description';
import { drawFirstPage } from './draw-pdf';
import { paperOf, pdfBlob } from './finished-pdfs';

/**
 * `more` replaces whole fields: a `table` given there discards `body` and `width`.
 */
const section = (body: Row[], width = 60, more: Partial<Section> = {}): Section => ({
  paper: A4,
  margins: { top: 10, right: 10, bottom: 15, left: 10 },
  table: { columns: [{ key: 'name', width }], head: [{ name: 'HEAD' }], body },
  pageNumbers: true,
  ...more,
});
/**
 * Each row has two lines with the same number, so a row cut by a page break would leave unequal
 * numbers on a page.
 */
const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ name: `row ${index}\nend ${index}` }));
/**
 * Blank lines go first, so that the slice removes exactly the head and the page number and leaves
 * the cell's own lines.
 */
const lines = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .slice(1, -1);

it('repeats the head, splits and loses no row, and numbers each section by itself', async () => {
  const marks: Section['marks'] = [{ kind: 'text', text: 'STAMP', x: 150, y: 150, on: 'last' }];
  // A form feed ends each page, so the split leaves one empty piece at the end, which is dropped.
  const pages = (await drawnPdf([section(numbered(60), 60, { marks }), section([])])).text().split('\f').slice(0, -1);
  expect(pages.map(page => /Page .*/.exec(page)?.[0])).toEqual([
    'Page 1 of 3',
    'Page 2 of 3',
    'Page 3 of 3',
    'Page 1 of 1',
  ]);
  // "Last" means the last page of the mark's own section, here the third of four.
  expect(pages.map(page => page.includes('STAMP'))).toEqual([false, false, true, false]);
  for (const page of pages) {
    expect(page).toContain('HEAD');
    // On the page without rows both matches are null, which are equal as well.
    expect(page.match(/(?<=row )\d+/g)).toEqual(page.match(/(?<=end )\d+/g));
  }
  expect(pages.join().match(/row \d+/g)).toHaveLength(60);
});

it('carries a row that is taller than a page over to the next', async () => {
  // The neighbours before and after show that the long cell neither loses nor repeats a line and
  // that the table goes on behind it.
  const tall = Array.from({ length: 150 }, (_, index) => `line ${index}`);
  const pdf = await drawnPdf([section([{ name: 'before' }, { name: tall.join('\n') }, { name: 'after' }])]);
  expect(pdf.text().match(/before|line \d+|after/g)).toEqual(['before', ...tall, 'after']);
});

it('wraps the headings of a crowded table before its rows', async () => {
  const name = 'Amoxicillin and clavulanate 625 mg';
  // Neither column has a width, so the two must share 80 mm; the long heading has to give way for
  // the name to stay on one line.
  const table = {
    width: 80,
    columns: [{ key: 'count' }, { key: 'name' }],
    head: [{ count: 'Number of pieces that were sold this month', name: 'Name' }],
    body: [{ count: 1, name }],
  };
  expect((await drawnPdf([section([], 0, { table })])).text()).toContain(name);
});

// Each case gives a title, the text, the column's width in millimetres and the lines expected.
it.each<[string, Row['name'], number, string[]]>([
  ['breaks Thai between words', 'รับประทานหลังอาหาร', 22, ['รับประทานหลัง', 'อาหาร']],
  [
    'keeps what hyphens and at signs join',
    'Tel: 0812345678 E-mail: somchai@shop.co.th',
    30,
    ['Tel: 0812345678', 'E-mail:', 'somchai@shop.co.th'],
  ],
  ['keeps the signs of doses', 'B12 500 µg ½ β ±2 m²', 60, ['B12 500 µg ½ β ±2 m²']],
  ['keeps an amount whole', '12,345,678.00', 14, ['12,345,678.00']],
])('%s', async (_, name, width, expected) => {
  expect(lines((await drawnPdf([section([{ name }], width)])).text())).toEqual(expected);
});

it('gives the first page by itself, and tells the paper of a finished file', async () => {
  const first = await drawFirstPage(section(numbered(600)), pdfFonts);
  expect(savedPdf(first).pages).toBe(1);
  // A page drawn alone shows its number without a count, so a line break must follow "Page 1".
  expect(savedPdf(first).text()).toMatch(/row 0.*Page 1\n/s);
  const { width, height } = await paperOf(pdfBlob(first));
  expect([width, height].map(Math.round)).toEqual([210, 297]);
});
