/*
 * Pins down the functions behind the tile grid: which tiles a page of products gives, how they
 * break into rows, how the arrow keys move the mark, and which price a tile shows. Tiles are
 * compared by their row keys, and marks by their index in the list.
 */
import { expect, it } from 'vitest';
import type { ItemPromotion } from '../../../contracts/rules';
import { PosItem } from '../../core/documents';
import type { ItemRow } from '../../services/products';
import { getItemPOSMaxColumns, movedMark, newPlaces, NO_TILE, tilePrice, tileRows } from './tiles';

const product = (_id: string, fields: Partial<ItemRow> = {}) =>
  ({ _id, units: [{ name: 'box' }], ...fields }) as ItemRow;
const keys = (places: { rowKey: string }[]) => places.map(({ rowKey }) => rowKey);

it('gives each unit that is shown at the counter one tile', () => {
  // Only an explicit false hides a unit; one without the flag is shown. Product "b" has no units
  // and so gives no tile.
  const units = [{ name: 'tablet', unitPOSDisplay: false }, { name: 'strip' }, { name: 'box' }];
  const first = newPlaces([product('a', { units }), product('b', { units: [] })], []);
  expect(keys(first)).toEqual(['a:strip', 'a:box']);
  // Product "a" comes again on the second page, but its tiles are already known, so only "c" adds
  // one.
  expect(keys(newPlaces([product('a', { units }), product('c')], first))).toEqual(['c:box']);
});

it('lists a product under each of its promotions, and begins a row with each', () => {
  const under = (_id: string, promotion: string, isHeader = false) =>
    product(_id, { promotion: { _id: promotion }, isHeader });
  const places = newPlaces([under('a', 'p', true), under('b', 'p'), under('c', 'p'), under('a', 'q', true)], []);
  // The promotion id leads the key, which lets "a" appear twice. The header tile of "q" starts a
  // new row although the row of "c" has a free place.
  expect(tileRows(places, 2).map(keys)).toEqual([['p:a:box', 'p:b:box'], ['p:c:box'], ['q:a:box']]);
});

it('has more columns in a wider window', () => {
  // The widths lie on both sides of the steps: 1124 gives 3 columns and 1125 gives 4, 1750 gives 5
  // and 1751 gives 6.
  expect([1124, 1125, 1401, 1750, 1751].map(getItemPOSMaxColumns)).toEqual([3, 4, 5, 5, 6]);
});

// Down from 8 would be 12, past the end, so the mark stops at the last tile, 9. Up from 1 would be
// below zero, so the mark is taken off and stays off.
it.each([
  ['ArrowDown', NO_TILE, [0, 4, 8, 9, 9]],
  ['ArrowUp', 9, [5, 1, NO_TILE, NO_TILE]],
  ['ArrowRight', NO_TILE, [0, 1]],
  ['ArrowLeft', 1, [0, NO_TILE, NO_TILE]],
])('moves the mark over ten tiles in four columns: %s', (key, from, marks) => {
  // Each step starts from the mark that the step before it returned.
  let mark = from;
  expect(marks.map(() => (mark = movedMark(mark, key, 4, 10)))).toEqual(marks);
});

/**
 * There is no wholesale price here, so that type gets the 30 of irregular_customer. The 40 for
 * grab is above the counter's 35 and is ignored.
 */
const discount = {
  promotionType: 'discount',
  prices: { irregular_customer: { discountedPrice: 30 }, grab: { discountedPrice: 40 } },
};
const tiers = [
  { quantity: 3, percentage: 10 },
  { quantity: 6, percentage: 15 },
];

it.each<[string, ItemPromotion | undefined, string, object]>([
  ['a low price on a lot', undefined, 'grab', { price: 35, stars: '**' }],
  ['a discount without a price for the type', discount, 'wholesale_customer', { price: 30, before: 35 }],
  ['a "discount" above the counter price', discount, 'grab', { price: 35, stars: '**' }],
  ['a bundle', { promotionType: 'bundle', data: tiers }, 'grab', { price: 35, tier: tiers[0], hasMoreTiers: true }],
])('shows the price: %s', (_, promotion, customerType, shown) => {
  const item = Object.assign(new PosItem(), { pos: { pricePerUnit: 35, isNotDefault: true }, isPriceLower: true });
  expect(tilePrice(item, promotion, customerType)).toMatchObject(shown);
});
