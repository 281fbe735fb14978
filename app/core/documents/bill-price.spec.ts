/*
 * Runs a table of foot lines through `calculate` with recording off and on, checking the returned
 * sum and the `price` left on the entry.
 */
import { expect, it } from 'vitest';
import { fillModel } from '../records';
import { BillPrice, PriceType } from './bill-price';

const discount = { isDiscount: true, enabled: true };

// For 10 % off 267.5, 26.75 comes off and 240.75 is returned. Without a base the result is 0, yet
// a fixed 20 baht is still recorded as -20.
it.each([
  ['10 % off', { ...discount, priceType: PriceType.PERCENTAGE, value: 10 }, 267.5, 240.75, -26.75],
  ['20 baht off', { ...discount, priceType: PriceType.PRICE, value: 20 }, 250, 230, -20],
  ['10 % more', { enabled: true, priceType: PriceType.PERCENTAGE, value: 10 }, 200, 220, 20],
  ['no value', { ...discount, priceType: PriceType.PRICE }, 200, 200, 0],
  ['no base', { ...discount, priceType: PriceType.PRICE, value: 20 }, undefined, 0, -20],
  ['switched off', { priceType: PriceType.PRICE, value: 20 }, 200, 200, undefined],
  ['set from outside', { ...discount, priceType: PriceType.ASSIGN, price: -5 }, 200, 200, -5],
])('%s', (_, fields, base, result, price) => {
  const unrecorded = fillModel(new BillPrice(), fields);
  expect(unrecorded.calculate(base, false)).toBeCloseTo(result, 8);
  expect(unrecorded.price).toBe('price' in fields ? fields.price : undefined);
  // A fresh entry, so that `price` can only come from the recording call.
  const entry = fillModel(new BillPrice(), fields);
  entry.calculate(base);
  expect(entry.price).toBe(price);
});
