/*
 * Draws price tags and barcode labels with the app's own printout code, without a till, and reads
 * the finished PDFs back. Sample goods become tags or labels, a grid places them, and `written`
 * turns the sheet into a file from which `Pdf` takes page sizes, text and codes. The long product
 * name and the full set of parts crowd the labels, so the codes are tested where room is scarce.
 */
import '@angular/compiler';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { barcodeSheet } from '../../app/printouts/barcode/barcode-sheet';
import type { Measure, Sheet } from '../../app/printouts/sheets/drawing';
import { writeSheet } from '../../app/printouts/sheets/sheet-writer';
import { BarcodePapers } from '../../app/stock/tags/barcode-papers';
import { priceTagDrawing } from '../../app/stock/tags/price-tag-drawing';
import { PriceTagSheetPapers, PriceTagSizes, SAME_AS_TAG, tagGrid } from '../../app/stock/tags/price-tag-papers';
import { barcodeItems, priceTagItems } from '../../app/stock/tags/shelf-goods';
import { Pdf } from '../support';

/**
 * The path is relative, so the tests have to run from the folder that holds node_modules.
 */
const face = (folder: string, name: string, weight = '400Regular') =>
  readFileSync(`node_modules/@expo-google-fonts/${folder}/${weight}/${name}_${weight}.ttf`);
const fonts = {
  regular: face('noto-sans-thai-looped', 'NotoSansThaiLooped'),
  bold: face('noto-sans-thai-looped', 'NotoSansThaiLooped', '700Bold'),
  signs: face('noto-sans', 'NotoSans'),
};
const folder = mkdtempSync(path.join(tmpdir(), 'savanto-sheets-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * The tests share one folder, so each sheet needs a name of its own or it would overwrite another.
 */
async function written(name: string, sheet: Sheet): Promise<Pdf> {
  const file = path.join(folder, `${name}.pdf`);
  writeFileSync(file, Buffer.from(await (await writeSheet(sheet, fonts)).arrayBuffer()));
  return new Pdf(file);
}

/**
 * Eleven fixed digits and a number from 10 to 25 give sixteen different codes of thirteen digits,
 * one more than an A4 sheet of tags holds.
 */
const codes = Array.from({ length: 16 }, (_, index) => `88512345678${10 + index}`);
const units = codes.map(barcode => ({
  name: 'น้ำเชื่อมวิตามินบีรวมสำหรับเด็ก 50 µg สูตรไม่มีน้ำตาล กลิ่นส้ม ชนิดรับประทาน ขนาดครอบครัว',
  unit: { name: 'กล่อง', contains: 10, barcode, sku: 'VB-050', shelf: 'A12', rows: 3 },
  smallestUnit: { name: 'ขวด', weight: 60, weightUnit: 'ml' },
  pricePerUnit: 1000.5,
  lot: { lotNo: 'L2407', manufacturedDate: '2024-07-25T05:00:00.000Z', expiredDate: '2034-07-25T05:00:00.000Z' },
}));
/**
 * Answers true for whichever part is asked about, so a part added later is printed here too.
 */
const ALL_PARTS = new Proxy({}, { get: () => true });

function tagSheet(sizeName: string, paper = PriceTagSheetPapers[4]): Sheet {
  const size = PriceTagSizes.find(({ name }) => name === sizeName)!;
  // Each tag becomes a function, because it can be laid out only once the writer supplies the
  // measure of its fonts.
  const draw = priceTagItems(units, new Date(2026, 0, 2)).map(
    tag => (measure: Measure) => priceTagDrawing(tag, size, ALL_PARTS, measure),
  );
  return { ...tagGrid(size, paper), copies: 1, labels: draw };
}

it('fills an A4 sheet with fifteen price tags, every code of which is read back', async () => {
  const sheet = await written('a4', tagSheet('80x35mm'));
  expect([sheet.pages, Math.round(sheet.width), Math.round(sheet.height)]).toEqual([2, 297, 210]);
  expect([sheet.codes(1).sort(), sheet.codes(2)]).toEqual([codes.slice(0, 15), codes.slice(15)]);
  // Splitting gives one piece more than there are matches, so 17 pieces mean that each of the 16
  // tags shows the text.
  for (const text of ['1,000', '/60mlx10', 'EXP:25/7/34', 'L2407']) expect(sheet.text().split(text)).toHaveLength(17);
});

it('gives the smallest tag a page of its own size', async () => {
  const sheet = await written('own', tagSheet('50x35mm', SAME_AS_TAG));
  // Sixteen tags make sixteen pages, each as wide as the tag.
  expect([sheet.pages, Math.round(sheet.width), sheet.codes(1)]).toEqual([16, 50, [codes[0]]]);
});

it.each(BarcodePapers.flatMap(paper => [1, 3].map(column => ({ paper, column }))))(
  'prints thirteen digits legibly on $paper.name in $column columns',
  async ({ paper, column }) => {
    const labels = barcodeItems(units.slice(0, 4)).map(item => ({
      barcode: item.barcode,
      paper,
      item,
      itemContents: ALL_PARTS,
    }));
    // Labels stand 4 apart: three columns take three widths and two gaps, 8 in all.
    const layout = { column, width: paper._width * column + 4 * (column - 1), height: paper._height + 4 };
    const sheet = await written(`${paper.width}-${column}`, barcodeSheet(labels, 1, layout));
    // A page holds one row, so four labels need 4 pages in one column and 2 pages in three.
    expect(sheet.pages).toBe(Math.ceil(4 / column));
    expect(sheet.codes(1).sort()).toEqual(codes.slice(0, column));
    expect(sheet.text().split('1000.50.-')).toHaveLength(5);
  },
);

it('keeps the bars on the narrowest labels, however many stand in a row', () => {
  // The width is 8 * 32 + 7 * 4 = 284. The last label starts at 7 * 36 = 252 and ends at 284, so
  // the row fits exactly. No labels are needed, as the places follow from the layout.
  const { cell, places } = barcodeSheet([], 1, { column: 8, width: 8 * 32 + 7 * 4, height: 29 });
  expect([cell.width, places[0].x, places[7].x]).toEqual([32, 0, 7 * 36]);
});

it('refuses a code that no scanner could read', async () => {
  const sheet = barcodeSheet([{ barcode: 'ยาธาตุ' }], 1, { column: 3, width: 128, height: 34 });
  // Building the sheet does not fail; writing it does, with the code in the message.
  await expect(written('refused', sheet)).rejects.toThrow('ยาธาตุ');
});
