/*
 * Checks the wording of a label for several choices of contents, then whether a code is accepted
 * and gets bars. One full item serves all the wording rows, and fields that a row leaves out are
 * not compared.
 */
import { expect, it } from 'vitest';
import { type BarcodeContents, type BarcodeItem, type DetailLines, barcodeDrawing, detailLines } from './barcode-label';

const item: BarcodeItem = {
  displayName: 'Amoxicillin trihydrate 500 cap',
  unitName: 'แผง',
  smallestUnitName: 'เม็ด',
  unit: { contains: 12 },
  pricePerUnit: 88.8,
  sku: 'A1',
  weight: 500,
  weightUnit: 'mg',
  manufacturedDate: '5/1/34',
  expiredDate: '25/7/34',
  lotNo: 'L1',
};

// The name has 30 letters, so its first line ends after the 24th, inside "500". With a unit name
// shown, the remaining six letters are dropped.
it.each<[BarcodeContents, Partial<DetailLines>]>([
  [
    { displayName: true, pricePerUnit: true },
    { name: ['Amoxicillin trihydrate 5', '00 cap'], unit: '', price: '88.80.-' },
  ],
  [
    { displayName: true, unitName: true },
    { name: ['Amoxicillin trihydrate 5'], unit: '(แผง)', price: '' },
  ],
  [
    { sku: true, weight: true, unitName: true },
    { name: [], unit: 'A1 (500mg*12เม็ด)' },
  ],
  [{ manufactured_date: true, expired_date: true, lot_no: true }, { dates: ['5/1/34(L1)', 'EXP:25/7/34'] }],
  [{ manufactured_date: true }, { dates: ['MFD:5/1/34'] }],
])('writes the details %j', (shown, lines) => expect(detailLines(item, shown)).toMatchObject(lines));

it.each([
  ['8851234567893', true, true],
  ['', true, false],
  ['ยาธาตุ', false, false],
])('draws the code %j', (barcode, isValid, hasBars) => {
  const drawing = barcodeDrawing({ barcode }, 40, 30, text => text.length / 2);
  // Validity and bars are compared apart, because an empty code is valid yet draws nothing.
  expect([drawing.isValid, !!drawing.code]).toEqual([isValid, hasBars]);
});
