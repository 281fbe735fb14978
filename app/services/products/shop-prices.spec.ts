/*
 * Checks which price a branch sells at when its own prices, the main branch's or neither apply.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { shopPrice } from './shop-prices';

const price = (pricePerUnit: number, branchId: string, customerType = 'irregular_customer', unitId = 'strip') => ({
  pricePerUnit,
  customerType,
  unitId,
  unitName: unitId,
  branch: { branchId },
});

// In the last case the price without a customer type keeps the main branch's 10 from being
// borrowed, yet is no walk-in price itself, so the result is 0.
it.each([
  ['its own price', [price(10, MAIN_BRANCH), price(12, 'north')], 12],
  ["the main branch's, when it has none", [price(10, MAIN_BRANCH), price(99, 'south')], 10],
  ["the main branch's, when it has only a member's", [price(10, MAIN_BRANCH), price(8, 'north', 'member')], 10],
  ["never another unit's", [price(100, 'north', 'irregular_customer', 'box')], 0],
  ['nothing, when its own price names no customer type', [price(10, MAIN_BRANCH), price(12, 'north', '')], 0],
])('a branch sells at %s', (_, prices, expected) =>
  expect(shopPrice(prices, { _id: 'strip', name: 'strip' }, 'north').pricePerUnit).toBe(expected),
);
