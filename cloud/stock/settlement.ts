import { MAIN_BRANCH, collectionOf, keyOf, takePending, toNumber, type StockLot } from '../../contracts/rules';
import type { FieldMap } from '../../contracts/cloud';
import type { Changes } from '../documents/changes';
import type { WriteRule } from '../documents/documents';
import { LOTS, branchOf, isPending, isSettled, lotsOf, ofUnit, type Lot, type SettledLot } from './lots';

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
  const { changed, useStocks } = takePending(lots, pending, branchId, changes.stamp);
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
