/*
 * Prints a sheet of barcode labels through a test print queue and reads the codes and texts back
 * from the printed pages. A second test checks that a code which cannot be printed as bars is
 * refused by name. Both use the same fonts and the same layout of three columns.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { barcodeSheet } from '../../app/printouts/barcode/barcode-sheet';
import { PrintQueue } from '../support';

/**
 * The path is relative, so the tests must be started from the folder that holds node_modules.
 */
const face = (folder: string, name: string) =>
  readFileSync(`node_modules/@expo-google-fonts/${folder}/400Regular/${name}_400Regular.ttf`);
const fonts = { thai: face('noto-sans-thai-looped', 'NotoSansThaiLooped'), signs: face('noto-sans', 'NotoSans') };
const layout = { column: 3, width: 128, height: 34 };

it('lays seven labels on three-column paper, and every one is read back', async () => {
  const queue = await PrintQueue.open('labels');
  // The last digit is just a counter. An EAN-13 with these twelve digits would end in 8, so none
  // of the seven passes that check, and still each must be printed as given.
  const codes = Array.from({ length: 7 }, (_, index) => `885123456789${index}`);
  const labels = codes.map(barcode => ({
    barcode,
    paper: { displayName: { fontSize: 40 }, pricePerUnit: { fontSize: 72 }, footerFontSize: 32 },
    item: {
      displayName: 'น้ำเชื่อมวิตามินบี 50 µg',
      unitName: 'ขวด',
      pricePerUnit: 88.8,
      expiredDate: '25/7/34',
      lotNo: 'L1',
    },
    itemContents: { displayName: true, unitName: true, pricePerUnit: true, expired_date: true, lot_no: true },
  }));
  const input = Buffer.from(await (await barcodeSheet(labels, 1, layout, fonts)).arrayBuffer());
  // The paper has the measures of the layout, and scaling is off so that the bars keep their size.
  const options = ['-o', 'media=Custom.128x34mm', '-o', 'print-scaling=none'];
  execFileSync('lp', ['-d', 'labels', ...options], { input, env: { ...process.env, ...queue.env } });

  // Seven labels in three columns fill two rows and start a third, and each row is a page: 3, 3
  // and 1. Codes are sorted because the order of reading does not matter.
  const [sheet] = await queue.take();
  expect(sheet.pages).toBe(3);
  expect([1, 2, 3].map(page => sheet.codes(page).sort())).toEqual([
    codes.slice(0, 3),
    codes.slice(3, 6),
    codes.slice(6),
  ]);
  // Splitting at a text that occurs seven times gives eight parts, so this finds each text once
  // per label.
  for (const text of ['วิตามินบี 50 µg', '88.80.-', 'EXP:25/7/34']) expect(sheet.text().split(text)).toHaveLength(8);
});

it('refuses a code that no scanner could read', async () => {
  await expect(barcodeSheet([{ barcode: 'ยาธาตุ' }], 1, layout, fonts)).rejects.toThrow('ยาธาตุ');
});
