/*
 * Checks the rules for lots in tables of cases: which walk-in price a branch gets, when a price is
 * too low, and what stops a transfer.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type PriceRecord } from '../../contracts/rules';
import { getPricePerUnitPlaceholder, isPriceTooLow, transferFault } from './lot-rules';

/**
 * The wholesale price stands first to show that it is passed over. The last has no unitId, so it
 * can be found by its name alone.
 */
const prices: PriceRecord[] = [
  { unitId: 'box', unitName: 'กล่อง', customerType: 'wholesale_customer', pricePerUnit: 80 },
  { unitId: 'box', unitName: 'กล่อง', isDefault: true, pricePerUnit: 100 },
  { unitId: 'box', unitName: 'กล่อง', customerType: 'irregular_customer', pricePerUnit: 110, branch: { _id: 'b' } },
  { unitName: 'แผง', isDefault: true, pricePerUnit: 0, branch: { branchId: MAIN_BRANCH } },
];

// A price of 0 comes back as 0, while a missing one is null.
it.each([
  ['at the main branch', { _id: 'box' }, MAIN_BRANCH, 100],
  ['at a branch with its own', { _id: 'box' }, 'b', 110],
  ['at a branch without any', { _id: 'box' }, 'c', 100],
  ['of an imported unit, by its name', { _id: 'strip', name: 'แผง' }, MAIN_BRANCH, 0],
  ['of a unit without one', { _id: 'crate', name: 'ลัง' }, MAIN_BRANCH, null],
])('finds the walk-in price %s', (_, unit, branchId, price) =>
  expect(getPricePerUnitPlaceholder(prices, unit, branchId)).toBe(price),
);

// '9' against '10' must be compared as numbers; as texts, '9' would be the greater.
it.each([
  [12.5, 12.5, true],
  ['9', '10', true],
  [12.51, 12.5, false],
  [0, 20, false],
  ['', 20, false],
  [15, '', false],
])('a price of %j at a cost of %j is too low: %s', (price, cost, isLow) =>
  expect(isPriceTooLow(price, cost)).toBe(isLow),
);

// All 7 may be moved. Quantity is judged before the branch, so 7.5 without a branch reports the
// quantity.
it.each([
  [7.5, undefined, 'more_than_exists_quantity'],
  [0.5, undefined, 'required_quantity'],
  [7, undefined, 'required_branch'],
  [7, 'a', 'same_branch'],
  [6.5, 'b', undefined],
])('moving %d of 7 to %s: %s', (quantity, toId, fault) =>
  expect(transferFault({ quantity: 7 }, quantity, 'a', toId)).toBe(fault),
);
