/*
 * Checks which rows itemRows makes for each kind of promotion, written as number, name and
 * discounted prices.
 */
import { expect, it } from 'vitest';
import type { PromotedUnit } from '../promotion-kinds';
import { itemRows } from './item-rows';

const product = (displayName: string, fields: object = {}) => ({ displayName, ...fields }) as PromotedUnit;
const price = (customerType: string, discountedPrice: number, selected = true) => ({
  customerType,
  discountedPrice,
  selected,
});

/**
 * As a discount, 'no prices' is dropped before the numbering, so 'two' gets 1. 'nobody' takes 2
 * and is dropped afterwards, which leaves 'one' with 3. Of the prices of 'two', 35 is not selected
 * and 1 has no customer type.
 */
const items = [
  product('no prices', { prices: [] }),
  product('two', { prices: [price('walk-in', 30), price('grab', 35, false), price('wholesale', 25), price('', 1)] }),
  product('nobody', { prices: [price('walk-in', 10, false)] }),
  product('one', { prices: [price('walk-in', 9)] }),
];

// A bundle's row has one price without an amount, which prints as nothing: hence the space at the
// end.
it.each([
  ['discount', ['1 two 30,25', '3 one 9']],
  ['bundle', ['1 no prices ', '2 two ', '3 nobody ', '4 one ']],
  ['add-on', ['1 gift 5']],
])('lists the products of a %s', (promotionType, shown) => {
  const rows = itemRows({ promotionType, items, secondaryItems: [product('gift', { discountedPrice: 5 })] });
  expect(
    rows.map(({ no, product, prices }) => `${no} ${product.displayName} ${prices.map(one => one.discountedPrice)}`),
  ).toEqual(shown);
});
