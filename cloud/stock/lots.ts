import {
  amountOrNull,
  isOfBranch,
  isOfUnit,
  isSettledLot,
  sellableLots,
  toNumber,
  withoutNoise,
  type StockLot,
} from '../../contracts/rules';
import type { Changes } from '../documents/changes';

export const LOTS = 'inventory_stocks';

/** A lot as it is stored: always under its id. */
export type Lot = StockLot & { _id: string };

/** What a sale took from one lot. Cancelling the receipt and correcting its costs go by these. */
export type UsedLot = StockLot & {
  /** The unit the goods were taken from: the one they were sold in. */
  fromUnitName?: string;
  /** Sold beyond the stock: these goods came from nowhere yet. */
  negative: boolean;
};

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

export interface Taken {
  /** The lots that changed, with what is left in them. */
  changed: Lot[];
  /** How much came from each of them. */
  parts: { lot: Lot; quantity: number }[];
  missing: number;
}

/** Takes a quantity out of the lots, in the order the shop sells them. */
export function takeFrom(lots: readonly Lot[], quantity: number): Taken {
  const taken: Taken = { changed: [], parts: [], missing: quantity };
  for (const lot of sellableLots(lots)) {
    if (taken.missing <= 0) break;
    const held = toNumber(lot.quantity);
    const part = Math.min(held, taken.missing);
    taken.missing = withoutNoise(taken.missing - part);
    taken.changed.push({ ...lot, quantity: withoutNoise(held - part) });
    taken.parts.push({ lot, quantity: part });
  }
  return taken;
}

/** The first known cost; 0 is one, an empty text is none. */
export function firstCost(...costs: unknown[]): number | '' {
  for (const cost of costs) {
    const amount = amountOrNull(cost);
    if (amount !== null) return amount;
  }
  return '';
}

export const ofUnit = (lots: readonly Lot[], unit: { unitId?: string; unitName?: string }): Lot[] =>
  lots.filter(lot => isOfUnit(lot, { _id: unit.unitId, name: unit.unitName }));
