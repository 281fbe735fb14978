/*
 * Checks that printedLot takes an expiry only from the lot whose number was typed, or from the
 * first lot when none was typed.
 */
import { expect, it } from 'vitest';
import { printedLot } from './printed-lot';

const useStocks = [
  { lotNo: 'A', expiredDate: '2027-01-01' },
  { lotNo: 'B', expiredDate: '2028-01-01' },
];

it.each([
  ['', 'A', '2027-01-01'],
  ['B', 'B', '2028-01-01'],
  ['C', 'C', undefined],
])('prints the expiry of the very lot that it names: typed "%s"', (typed, lotNo, expiredDate) => {
  expect(printedLot({ lotNo: typed, useStocks })).toEqual({ lotNo, expiredDate });
});
