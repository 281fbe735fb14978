import { isOfBranch, isOfUnit, isSettledLot, type StockLot, type UsedLot } from '../../contracts/rules';
import type { Changes } from '../documents/changes';

export const LOTS = 'inventory_stocks';

/** A lot as it is stored: always under its id. */
export type Lot = StockLot & { _id: string };

/** A pending lot that the server has taken from the stock. It is kept for good, so that it is taken once only. */
export type SettledLot = Lot & { useStocks: UsedLot[] };

export const isPending = (lot: Pick<StockLot, 'stockType'>): boolean => lot.stockType === 'pending';
export const isSettled = (lot: StockLot): lot is SettledLot => isSettledLot(lot);

export const branchOf = (lot: StockLot): string | undefined =>
  lot.branch?.branchId || lot.branch?._id || lot.branchId || undefined;

/** The product's lots in the branch. Left out are deleted ones: every sale of the product has left a settled one. */
export async function lotsOf(changes: Changes, itemId: string, branchId: string): Promise<Lot[]> {
  const found = await changes.find<Lot>({
    collection: LOTS,
    where: [
      ['itemId', '==', itemId],
      ['_deleted', '==', false],
    ],
  });
  return found.map(({ data }) => data).filter(lot => isOfBranch(lot, branchId));
}

export const ofUnit = (lots: readonly Lot[], unit: { unitId?: string; unitName?: string }): Lot[] =>
  lots.filter(lot => isOfUnit(lot, { _id: unit.unitId, name: unit.unitName }));
