/*
 * Checks how typed and stored numbers turn into field text, and which quantities are refused. The
 * first table hands fieldNumber the shown text, not the typed one, so a row follows a number
 * through the mask and back.
 */
import { expect, it } from 'vitest';
import { fieldNumber, groupedNumber, numberText } from './masks';
import { MAX_QUANTITY, quantityFault } from './quantity-rules';

it.each([
  ['1234567.8912', '1,234,567.8912', 1234567.8912],
  ['1,2345', '12,345', 12345],
  ['฿ 1,250.50', '1,250.50', 1250.5],
  ['12.', '12.', 12],
  ['.5', '.5', 0.5],
  ['0', '0', 0],
  ['.', '.', ''],
  ['abc', '', ''],
])('shows "%s" as "%s" and hands over %j', (typed, shown, value) => {
  expect(groupedNumber(typed)).toBe(shown);
  expect(fieldNumber(shown)).toBe(value);
});

it.each([
  [0, '0'],
  ['1250.5', '1,250.5'],
  [0.1 + 0.2, '0.3'],
  [2_000_000.12345, '2,000,000.12345'],
  [-1, ''],
  ['', ''],
  [null, ''],
  [NaN, ''],
])('shows the stored value %j as "%s"', (value, text) => expect(numberText(value)).toBe(text));

it('takes whole and half quantities up to the limit', () => {
  // 2.25 doubled is 4.5, no integer, hence 'decimal'; 100,000.5 doubled is whole, so only the
  // limit refuses it.
  const faults = [0, 2.5, 100_000, 2.25, 100_000.5].map(quantity => quantityFault(quantity, MAX_QUANTITY));
  expect(faults).toEqual([undefined, undefined, undefined, 'decimal', 'max']);
});
