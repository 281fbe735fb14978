import { MAIN_BRANCH } from './ids';
import { amountOrNull, toNumber, withoutNoise } from './numbers';
import type { BranchLink, StockLot } from './records';

/**
 * Whether a lot or a price is meant for a unit: by the unit's id or, where one of them has none, by its name. A new unit
 * may bear the name of a deleted one and hold something quite different.
 */
export function isOfUnit(
  record: { unitId?: string | null; unitName?: string | null },
  unit: { _id?: string | null; name?: string | null },
): boolean {
  return unit._id && record.unitId ? record.unitId === unit._id : !!unit.name && record.unitName === unit.name;
}

/** Whether a record belongs to a branch. One that names no branch belongs to the main branch. */
export function isOfBranch(record: { branch?: BranchLink | null; branchId?: string | null }, branchId: string) {
  const ids = [record.branch?._id, record.branch?.branchId, record.branchId].filter(Boolean);
  return ids.length ? ids.includes(branchId) : branchId === MAIN_BRANCH;
}

/**
 * Whether the server has taken a sale's or delivery's goods from the lots. That is final: no write that was made before,
 * and arrives or is looked at later, holds them back again.
 */
export const isSettledLot = ({ stockType, status }: Pick<StockLot, 'stockType' | 'status'>): boolean =>
  stockType === 'pending' && status === 'done';

/** What the lots hold together, pending ones included. Lots of a cancelled document no longer count. */
export function sumQuantity(lots: readonly Pick<StockLot, 'quantity' | 'canceledAt'>[]): number {
  return withoutNoise(lots.reduce((sum, lot) => (lot.canceledAt ? sum : sum + toNumber(lot.quantity)), 0));
}

/** Compares two lots by the order that the shop has set, then by age: the first of a list is sold first. */
export function bySellingOrder(a: StockLot, b: StockLot): number {
  const place = (lot: StockLot) => amountOrNull(lot.orderIndex) ?? Number.MAX_SAFE_INTEGER;
  const [dateA, dateB] = [String(a.date ?? ''), String(b.date ?? '')];
  return place(a) - place(b) || (dateA < dateB ? -1 : dateA > dateB ? 1 : 0);
}

/** Lots to sell from. */
export function sellableLots<Lot extends StockLot>(lots: readonly Lot[]): Lot[] {
  return lots
    .filter(lot => lot.stockType !== 'pending' && !lot._deleted && !lot.canceledAt && toNumber(lot.quantity) > 0)
    .sort(bySellingOrder);
}
