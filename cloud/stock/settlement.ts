import { MAIN_BRANCH, collectionOf, keyOf, toNumber, withoutNoise, type StockLot } from '../../contracts/rules';
import type { FieldMap } from '../../contracts/cloud';
import type { Changes } from '../documents/changes';
import type { WriteRule } from '../documents/documents';
import {
  LOTS,
  branchOf,
  firstCost,
  isPending,
  isSettled,
  lotsOf,
  ofUnit,
  takeFrom,
  type Lot,
  type SettledLot,
  type UsedLot,
} from './lots';

const PENDING = 'pending:';

/** Takes what a sale or delivery holds back out of the branch's lots. A lot that was settled before stays as it is. */
export async function settle(changes: Changes, sent: Lot): Promise<SettledLot> {
  const key = keyOf(sent._id);
  const stored = await changes.get<Lot>(LOTS, key);
  if (stored && isSettled(stored)) return stored;

  // A revision belongs to the database of one till.
  const { _rev, ...pending } = { ...stored, ...sent };
  const branchId = branchOf(pending) ?? MAIN_BRANCH;
  const lots = ofUnit(await lotsOf(changes, pending.itemId ?? '', branchId), pending);
  const { changed, parts, missing } = takeFrom(lots, Math.abs(toNumber(pending.quantity)));
  const useStocks = parts.map(({ lot, quantity }) => usedLot(lot, pending, quantity));
  if (missing > 0) {
    const left = lots.map(lot => changed.find(({ _id }) => _id === lot._id) ?? lot);
    const shortage = shortageLot(left, pending, branchId, changes.stamp);
    changed.push({ ...shortage, quantity: withoutNoise(toNumber(shortage.quantity) - missing) });
    useStocks.push({ ...usedLot(shortage, pending, missing), negative: true });
  }
  for (const lot of changed) await changes.put(LOTS, keyOf(lot._id), { ...lot, $updatedAt: changes.updatedAt(lot) });

  return changes.put<SettledLot>(LOTS, key, {
    ...pending,
    // Sums on the tills go by `_deleted` and know nothing of `status`.
    status: 'done',
    _deleted: true,
    useStocks,
    $updatedAt: changes.updatedAt(pending),
  });
}

export const canBeSettled = (lot: StockLot): lot is Lot =>
  isPending(lot) && !!lot.itemId && collectionOf(lot._id) === LOTS && !!keyOf(lot._id)?.startsWith(PENDING);

const USED_FIELDS = [
  '_id',
  'unitId',
  'pricePerUnit',
  'defaultPricePerUnit',
  'lotNo',
  'date',
  'manufacturedDate',
  'expiredDate',
  'addedQuantity',
  'goodsReceipt',
] as const;

/** The unit is named as it was sold: lots keep the name that it had when they came in. */
function usedLot(lot: Lot, { unitName = lot.unitName, unit, costPerUnit }: StockLot, quantity: number): UsedLot {
  const copy: StockLot = Object.fromEntries(
    USED_FIELDS.filter(name => lot[name] !== undefined).map(name => [name, lot[name]]),
  );
  const cost = firstCost(lot.costPerUnit, unit?.costPerUnit, costPerUnit);
  return { ...copy, unitName, fromUnitName: unitName, quantity, costPerUnit: cost, negative: false };
}

/** The unit's one lot for what was sold beyond the stock. It names no receipt: returned goods are found by theirs. */
function shortageLot(lots: Lot[], pending: StockLot, branchId: string, now: string): Lot {
  const present = lots.find(lot => lot.negative && !isPending(lot) && !lot._deleted && !lot.canceledAt);
  if (present) return present;
  const { itemId, unitId = '', unitName = '', unit, branch } = pending;
  return {
    _id: `${LOTS}:${itemId}:${branchId}:${unitId || unitName}:${now}:0`,
    type: 'inventory_stock',
    itemId,
    unitId,
    unitName,
    unit: { unitId, _id: unitId, name: unitName, min: unit?.min ?? null, noticeExpireBeforeDays: null },
    branch: { branchId, _id: branchId, branchName: branch?.branchName ?? '' },
    quantity: 0,
    addedQuantity: 0,
    date: now,
    createdAt: now,
    lotNo: '',
    manufacturedDate: '',
    expiredDate: '',
    costPerUnit: firstCost(unit?.costPerUnit, pending.costPerUnit),
    pricePerUnit: '',
    orderIndex: 1 + Math.max(-1, ...lots.map(lot => toNumber(lot.orderIndex))),
    negative: true,
    isUsed: false,
    canceledAt: null,
    remark: '',
    _deleted: false,
    $createdAt: now,
  };
}

/** The server's part in a lot that a page writes. */
export const keepLots: WriteRule = async (_, key, before, after) =>
  key.startsWith(PENDING) ? pendingLot(before, after) : heldLot(before, after);

/**
 * A settled lot is final: a till's write that arrives late, or a removal, must not offer the goods for settling again.
 * Only the server says that a lot is settled.
 */
function pendingLot(before: FieldMap | undefined, after: FieldMap | undefined): FieldMap | undefined {
  if (before && isSettled(before)) return before;
  if (after?.['status'] !== 'done') return after;
  const { status, ...open } = after;
  return open;
}

/**
 * A lot goes when nothing is left in it. What one till counts into a lot that another has removed is still there; what
 * both have taken from it is missing, and the stock page offers to clear it.
 */
function heldLot(before: FieldMap | undefined, after: FieldMap | undefined): FieldMap | undefined {
  const quantity = toNumber(after?.['quantity']);
  if (!before || !after || !quantity) return after;
  const negative = quantity < 0;
  return { ...after, _deleted: false, ...(!!after['negative'] !== negative && { negative }) };
}
