import {
  amountOrNull,
  MAIN_BRANCH,
  toNumber,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../contracts/rules';
import { WALK_IN } from '../core/records';

/** The walk-in price of a unit, given the product's prices. A branch without prices of its own has the main branch's. */
export function getPricePerUnitPlaceholder(
  prices: readonly PriceRecord[],
  unit: UnitRecord,
  branchId = MAIN_BRANCH,
): number | null {
  const walkIn = prices.filter(price => price.isDefault || price.customerType === WALK_IN);
  const of = (id: string) => walkIn.filter(({ branch }) => (branch?.branchId || branch?._id || MAIN_BRANCH) === id);
  const own = of(branchId);
  const valid = own.length ? own : of(MAIN_BRANCH);
  const price =
    valid.find(({ unitId }) => !!unit._id && unitId === unit._id) ??
    valid.find(({ unitName }) => unitName === unit.name);
  return amountOrNull(price?.pricePerUnit);
}

/** Whether a price earns nothing. A price or cost of 0 stands for one that isn't known. */
export const isPriceTooLow = (price: unknown, cost: unknown): boolean =>
  toNumber(price) > 0 && toNumber(price) <= toNumber(cost);

/** The most that a lot may be adjusted to: what came in, or what it holds when returned goods have made that more. */
export const mostRemaining = ({ addedQuantity, quantity }: StockLot): number =>
  Math.max(toNumber(addedQuantity), toNumber(quantity));

export type TransferFault = 'more_than_exists_quantity' | 'required_quantity' | 'required_branch' | 'same_branch';

export function transferFault(
  lot: StockLot,
  quantity: number,
  fromId: string | undefined,
  toId: string | undefined,
): TransferFault | undefined {
  if (quantity > toNumber(lot.quantity)) return 'more_than_exists_quantity';
  if (quantity < 1) return 'required_quantity';
  if (!toId) return 'required_branch';
  return toId === fromId ? 'same_branch' : undefined;
}
