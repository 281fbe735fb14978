import {
  MAIN_BRANCH,
  isOfBranch,
  isOfUnit,
  toNumber,
  type PriceRecord,
  type UnitRecord,
} from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import { UNIT_NAMES } from '../../core/records';

/** Its default unit and five more. */
export const MOST_UNITS = 6;

export function unitNamesBeginning(text: string): string[] {
  const start = text.trim().toLowerCase();
  return UNIT_NAMES.map(({ name }) => name).filter(name => name.toLowerCase().startsWith(start));
}

/** The unit that all others are counted in. */
export const findSmallestUnit = (units: readonly UnitRecord[]): UnitRecord | undefined =>
  units.find(({ contains }) => Number(contains) === 1);

/** CODE128 takes every ASCII text, and so every EAN-13 as well. */
export const isPrintableBarcode = (code: string): boolean => /^\p{ASCII}*$/u.test(code);

/** Whether selling at this price earns nothing. Without a price or a cost there is nothing to compare. */
export function isBelowCost(price: unknown, cost: unknown): boolean {
  return toNumber(price) > 0 && toNumber(price) <= toNumber(cost);
}

/** The price that all others fall back on: without it the counter would charge nothing. Not every one is marked so. */
export const isBasePrice = (price: PriceRecord): boolean =>
  price.isDefault === true || (isDefaultPrice(price) && isOfBranch(price, MAIN_BRANCH));

/** What a walk-in customer pays for the unit at a branch: its own price, else the main branch's. */
export function walkInPrice(
  prices: readonly PriceRecord[],
  unit: UnitRecord,
  branchId: string,
): PriceRecord | undefined {
  const walkIn = prices.filter(price => isOfUnit(price, unit) && (isDefaultPrice(price) || !price.customerType));
  return walkIn.find(price => isOfBranch(price, branchId)) ?? walkIn.find(price => isOfBranch(price, MAIN_BRANCH));
}
