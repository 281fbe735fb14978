/*
 * Checks how applyDetails rewrites a cart line in place, and how hasUnitTwice finds a clash of
 * units. Nearly every case starts from a fresh promotedBox, because the function mutates the line
 * it is given, and a shared one would carry changes from test to test.
 */
import { expect, it } from 'vitest';
import type { DocumentLine } from '../../core/documents';
import { applyDetails, hasUnitTwice } from './line-changes';

const [box, strip] = [
  { name: 'กล่อง', contains: 10, barcode: '1' },
  { name: 'แผง', contains: 1, barcode: '2', costPerUnit: 30 },
];

const promotedBox = (): DocumentLine => ({
  ...{ _id: 'items:a', unit: box, barcode: '1', quantity: 1, pricePerUnit: 400, stock: { _id: 'lot' } },
  ...{ promotion: { _id: 'promotions:1' }, discountPrice: 40, content: { dosage: 1, exp: '01/01/2030' } },
});

it('leaves nothing of the former unit on a line', () => {
  const line = promotedBox();
  const price = { pricePerUnit: 25 };
  const stock = { _id: 'other', expiredDate: '2031-03-12T12:00:00' };
  // The strip costs 30 and sells for 25, so isPriceLower turns true. The 40 passed in is wiped
  // because it came with the box's promotion.
  applyDetails(line, { unit: strip, stock, price, prices: [price], quantity: 2, discountPrice: 40 });
  expect(line).toMatchObject({ barcode: '2', pricePerUnit: 25, prices: [price], isPriceLower: true });
  expect(line).toMatchObject({ promotion: null, discountPrice: 0, content: { dosage: 1, exp: '12/03/2031' } });
});

it.each([
  ['takes the promotion of the new unit', promotedBox(), 'strips'],
  ["keeps the cashier's discount in place of it", { ...promotedBox(), promotion: null }, undefined],
])('a change of unit %s', (_, line, applied) => {
  const details = { unit: strip, price: { pricePerUnit: 45 }, quantity: 1, discountPrice: 4.5 };
  // Promotions are looked up by product id and unit name. The second line has no promotion to
  // drop, so its 4.5 survives and blocks the lookup.
  applyDetails(line, details, { 'items:a:แผง': { _id: 'strips' } });
  expect(line.promotion?._id).toBe(applied);
});

it('keeps price, promotion and label when only the quantity is set', () => {
  const line = promotedBox();
  applyDetails(line, { unit: box, stock: { _id: 'lot' }, quantity: 3, discountPrice: 40 });
  expect(line).toMatchObject({ ...promotedBox(), quantity: 3 });
});

it('finds a unit that another line of the product has', () => {
  const lines = [promotedBox(), { _id: 'items:a', unit: strip }, { _id: 'items:b', unit: box }];
  expect([box, strip].map(unit => hasUnitTwice(lines, lines[0], unit))).toEqual([false, true]);
});
