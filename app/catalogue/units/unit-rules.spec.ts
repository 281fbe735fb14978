/*
 * Pins the rules on prices, unit names and barcodes with small tables of cases, calling the
 * functions directly and without any setup.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { hasSignsInUnitName } from '../shared/validators';
import { isBelowCost, isPrintableBarcode, walkInPrice } from './unit-rules';

// An equal price asks too, since such a sale earns nothing, and a cost given as text counts like
// the number. A price of 0 or none doesn't ask.
it.each([
  [10, 10, true],
  [9, '10', true],
  [11, 10, false],
  [0, 10, false],
  [0, '', false],
  [undefined, 10, false],
])('a price of %j at a cost of %j raises the question: %j', (price, cost, asks) =>
  expect(isBelowCost(price, cost)).toBe(asks),
);

it('compares with the branch’s own walk-in price, else with the main branch’s', () => {
  const price = (pricePerUnit: number, branchId: string, customerType = 'irregular_customer', unitId = 'box') => ({
    ...{ pricePerUnit, customerType, unitId },
    branch: { branchId },
  });
  // The tablet's price stands first and belongs to the main branch, so a search that ignored the
  // unit would give 3. The third branch has only a wholesale price and therefore falls back on
  // 400.
  const prices = [
    price(3, MAIN_BRANCH, 'irregular_customer', 'tablet'),
    price(380, 'contacts:third', 'wholesale_customer'),
    price(400, MAIN_BRANCH),
    price(420, 'contacts:second'),
  ];
  const at = (branchId: string) => walkInPrice(prices, { _id: 'box' }, branchId)?.pricePerUnit;
  expect([MAIN_BRANCH, 'contacts:second', 'contacts:third'].map(at)).toEqual([400, 420, 400]);
});

it('refuses signs in a name but brackets, and a barcode that can’t be printed', () => {
  // Spaces around the name are accepted, one inside it is not.
  expect([' กล่อง(10) ', 'A B', 'a/b', 'a-b'].map(hasSignsInUnitName)).toEqual([false, true, true, true]);
  expect(['', 'AB-12', 'จๅ/-'].map(isPrintableBarcode)).toEqual([true, true, false]);
});
