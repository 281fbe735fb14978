import { type StockLot, toNumber } from '../../../contracts/rules';

/** Copies of the lots that a sale can still take from, in the given order. */
export function liveLots(lots: readonly StockLot[]): StockLot[] {
  return lots
    .filter(lot => lot._id && !lot.negative && !lot.$deletedAt && toNumber(lot.quantity) > 0)
    .map(lot => ({ ...lot }));
}

/** The lots with one of them in another place, each numbered by where it now stands. */
export function movedLot(lots: readonly StockLot[], from: number, to: number): StockLot[] {
  return lots
    .toSpliced(from, 1)
    .toSpliced(to, 0, lots[from])
    .map((lot, orderIndex) => ({ ...lot, orderIndex }));
}
