/*
 * Builds one product with one unit as a catalogue line, as stock alerts and as an order, then
 * checks that the product facts agree and that `PickedLines` treats them as one choice. The
 * fixtures are made once at load and shared; `picking` gives each test its own fresh selection.
 */
import { Injector, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import { expect, it } from 'vitest';
import type { ItemRecord } from '../../../contracts/rules';
import { documentModel } from '../../services/documents';
import type { ItemRow } from '../../services/products';
import { PickedLines, sortedLines, type PickedLine } from './picked-lines';
import { alertLines, documentRows, stockLines } from './picker-rows';

const unit = { _id: 'item_units:1', name: 'ขวด/60' };
const syrup = {
  _id: 'items:1',
  displayName: 'Syrup',
  vatType: 'vat0',
  reports: ['report9'],
  units: [unit],
} as ItemRecord;
/**
 * The alert's own `unitName` differs from the unit's name on purpose: lines must take the name
 * from the unit found by `_id`.
 */
const lot = (stockId: string) => ({
  _id: `expired_date_stocks:${stockId}`,
  itemId: 'items:1',
  unitName: 'ขวด_60',
  unit,
  stockId,
});
const [inStock] = stockLines([syrup as ItemRow], []);
const lots = alertLines('expired', [lot('a'), lot('b')], [syrup], []);
const ordered = { _id: 'items:1', displayName: 'Syrup', vatType: 'vat0', reports: ['report9'], unit, quantity: 3 };
/**
 * Both items would get the same `itemKey`, so the heading holds one line.
 */
const order = documentModel('purchaseOrder', {
  _id: 'purchase_orders:1',
  items: [ordered, { ...ordered, childItem: true }],
});
const [heading, ...orderRows] = documentRows('purchaseOrder', [order], []);

/**
 * The fake store answers any selector with `held`, the lines the document starts with.
 */
function picking(held: PickedLine[] = []): PickedLines {
  const store = { selectSignal: () => signal(held) };
  return Injector.create({ providers: [PickedLines, { provide: Store, useValue: store }] }).get(PickedLines);
}

it.each([
  ['the catalogue', inStock],
  ['a low stock', alertLines('outOfStock', [lot('a')], [syrup], [])[0]],
  ['an expiring lot', lots[0]],
  ['an order', heading.lines[0]],
])('takes product, unit, tax and registers along from %s', (_, line) =>
  expect(line).toMatchObject({ _id: 'items:1', unitName: 'ขวด/60', vatType: 'vat0', reports: ['report9'] }),
);

it('lets a unit be picked from one place, and one lot, at a time', () => {
  const picked = picking();
  const standings = () => [inStock, ...lots, ...orderRows[0].lines].map(line => picked.standingOf(line)).join(' ');
  picked.set([lots[1]], true);
  // Lot b already holds the unit, so both of these are refused and lot b stays the single pick.
  picked.set([inStock, lots[0]], true);
  expect(standings()).toBe('taken taken picked taken');
  expect(picked.lines()).toMatchObject([{ stockId: 'b', isNew: true }]);
  picked.set([lots[1]], false);
  picked.set(heading.lines, true);
  expect(standings()).toBe('taken taken taken picked');
});

it("counts a stored document's lines as the catalogue's, without their further lots", () => {
  const picked = picking(order.items);
  expect(picked.lines()).toHaveLength(1);
  expect(picked.standingOf(inStock)).toBe('picked');
});

it('sorts lines without a barcode last, as they were picked', () => {
  // Barcode '1' belongs to id 3 and '2' to id 1; ids 0 and 2 have none and keep their order.
  const lines = ['', '2', '', '1'].map((barcode, index) => ({ _id: `${index}`, unit: { name: '', barcode } }));
  expect(sortedLines(lines, 'barcode').map(({ _id }) => _id)).toEqual(['3', '1', '0', '2']);
});
