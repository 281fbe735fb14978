/*
 * Checks how an item for sale gets its prices, stock and label date from bare price records and
 * lots. The price table calls shopPrice directly, while the other tests build a whole item with
 * saleItem, so that the choice of lots and the choice of price are tried together. The helpers
 * fill in the unit and a normal price of 20, so that a case names only what matters to it.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type PriceRecord, type StockLot } from '../../../contracts/rules';
import { labelExpiry } from './label-contents';
import { shopPrice } from '../../services/products';
import { saleItem } from './sale-item';

const NORTH = 'contacts:north';
const unit = { _id: 'u1', name: 'แผง', costPerUnit: 10 };
const ofUnit = { unitId: 'u1', unitName: 'แผง' };
/**
 * Without a branchId the record has no branch field at all, and the cases below expect it to count
 * as the main branch's.
 */
const price = (pricePerUnit: number, branchId?: string, customerType = 'irregular_customer'): PriceRecord => ({
  ...{ ...ofUnit, pricePerUnit, customerType },
  ...(branchId && { branch: { branchId } }),
});
const wholesale = (amount: number, branchId: string) => price(amount, branchId, 'wholesale_customer');
/**
 * The lot's own fields are spread last, so a case can override the unit, as the one with "u2"
 * does.
 */
const item = (lots: StockLot[], branchId = MAIN_BRANCH, held = 0) =>
  saleItem({ _id: 'items:1' }, unit, {
    prices: [price(20)],
    lots: lots.map(lot => ({ ...ofUnit, ...lot })),
    branchId,
    held,
  });

// The fallback works per customer type: in the third case the branch's own 19 replaces the main
// branch's 18, while the walk-in 20 still comes from the main branch. A unit name decides only
// when the unitId is empty; "u0" differs from "u1" and is left out despite the same name.
it.each([
  ["the branch's own", [price(20, MAIN_BRANCH), price(22, NORTH)], NORTH, [22]],
  ["the main branch's, where a branch has none", [price(20), wholesale(18, MAIN_BRANCH)], NORTH, [20, 18]],
  [
    'a walk-in price before a wholesale one',
    [wholesale(18, MAIN_BRANCH), price(20), wholesale(19, NORTH)],
    NORTH,
    [20, 19],
  ],
  ["never another branch's", [price(22, NORTH)], MAIN_BRANCH, []],
  ['by the name of the unit, when imported', [{ ...price(20), unitId: '' }], MAIN_BRANCH, [20]],
  ['not of a former unit of that name', [{ ...price(15), unitId: 'u0' }, price(20)], MAIN_BRANCH, [20]],
])('prices: %s', (_, prices, branchId, amounts) =>
  expect(shopPrice(prices, unit, branchId).prices.map(({ pricePerUnit }) => pricePerUnit)).toEqual(amounts),
);

// The pending lot cancels the first case out, 5 - 5 = 0. Held goods are subtracted from the sum
// without a floor, so 5 - 7 gives -2.
it.each<[string, StockLot[], string, number, number]>([
  ['sold and not yet settled', [{ quantity: 5 }, { quantity: -5, stockType: 'pending' }], MAIN_BRANCH, 0, 0],
  ['settled and not yet pulled', [{ quantity: 5 }], MAIN_BRANCH, 7, -2],
  ['of its own branch', [{ quantity: 5 }, { quantity: 3, branch: { _id: NORTH } }], NORTH, 0, 3],
  ['not cancelled', [{ quantity: 5 }, { quantity: 4, canceledAt: '2026-01-01' }], MAIN_BRANCH, 0, 5],
  ['of its own unit', [{ quantity: 5, unitId: 'u2', unitName: 'กล่อง' }], MAIN_BRANCH, 0, 0],
])('stock: %s', (_, lots, branchId, held, sum) => expect(item(lots, branchId, held).unit?.sumQuantity).toBe(sum));

it('charges the price on a lot in stock, and marks it when it is below normal', () => {
  // The empty lot's 30 is passed over, and 15 is below the normal 20. A lot without a price of its
  // own leaves the 20 in force.
  const lots = [
    { quantity: 0, pricePerUnit: 30 },
    { quantity: 1, pricePerUnit: 15 },
  ];
  expect(item(lots)).toMatchObject({ pos: { pricePerUnit: 15 }, isPriceLower: true });
  expect(item([{ quantity: 1 }])).toMatchObject({ pos: { pricePerUnit: 20 }, isPriceLower: false });
});

it('puts on the label the expiry of the lot that is sold first, unless one was typed', () => {
  // The order of sale follows orderIndex, not the place in the array: 1 is empty, so 2 comes
  // before 3 and its date is printed day first.
  const sold = item([
    { quantity: 1, orderIndex: 3 },
    { quantity: 0, orderIndex: 1, expiredDate: '2025-12-01T12:00' },
    { quantity: 2, orderIndex: 2, expiredDate: '2026-01-10T12:00' },
  ]);
  expect([labelExpiry(sold), labelExpiry(sold, { exp: '01/02/2027' })]).toEqual(['10/01/2026', '01/02/2027']);
});
