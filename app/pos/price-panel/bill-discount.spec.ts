/*
 * Checks the discount limit for both kinds: exactly 100 percent passes, 0.7 + 0.1 counts as 0.8
 * despite floating point, and a zero subtotal refuses nothing.
 */
import { expect, it } from 'vitest';
import { PriceType } from '../../core/documents';
import { isDiscountTooHigh } from './bill-discount';

it.each([
  [PriceType.PERCENTAGE, 100, 50, false],
  [PriceType.PERCENTAGE, 100.5, 500, true],
  [PriceType.PRICE, 0.8, 0.7 + 0.1, false],
  [PriceType.PRICE, 50.01, 50, true],
  [PriceType.PRICE, 20, 0, false],
])('kind %d: %d off %d is refused: %s', (kind, value, subtotal, isRefused) =>
  expect(isDiscountTooHigh(kind, value, subtotal)).toBe(isRefused),
);
