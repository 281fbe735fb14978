/*
 * Checks the reading of typed phone numbers with a table: each typed text stands beside its
 * expected number, with undefined for a refused text.
 */
import { expect, it } from 'vitest';
import { internationalPhoneNumber } from './phone-number';

it.each([
  ['081-234-5678', '+66812345678'],
  ['02 123 4567', '+6621234567'],
  ['+66 81 234 5678', '+66812345678'],
  ['+66 081 234 5678', '+66812345678'],
  ['66812345678', '+66812345678'],
  ['+85620123456', '+85620123456'],
  ['0812345', undefined],
  ['081234567890', undefined],
  ['pharmacy', undefined],
])('%s', (typed, number) => expect(internationalPhoneNumber(typed)).toBe(number));
