/*
 * Turns one change of a product into a history record. The time and the user are handed in, so
 * equal arguments give an equal record. Creation time, product and branch make up the key, and the
 * key the id, unless the caller supplies them. The old and new data are reduced to the pairs that
 * differ.
 */
import { MAIN_BRANCH, type PersonLink } from '../../../contracts/rules';
import type { HistoryInput, ItemHistory } from './records';

/** The record that says who changed what of a product. Nothing is stored here. */
export function itemHistory(input: HistoryInput, user: PersonLink | undefined, now: string): ItemHistory {
  const createdAt = input.createdAt ?? now;
  const itemId = input.item._id ?? '';
  const branch = input.branch || {};
  // `||` also passes over an empty id, and a branch of `false` has become `{}` above, so both end
  // at the main branch.
  const branchId = branch._id || branch.branchId || MAIN_BRANCH;
  const key = input.key ?? historyKey(itemId, branchId, createdAt);
  const unit = input.unit || {};
  // Zero survives where `??` is used, as in `quantity`, but `unit.min` goes through `||`, so a
  // minimum of 0 is stored as ''.
  return {
    _id: input.itemHistoryId ?? `item_histories:${key}`,
    key,
    type: 'item_history',
    version: 3,
    itemId,
    createdAt,
    title: input.title ?? '',
    remark: input.remark ?? '',
    historyType: input.historyType ?? '',
    sumInStock: typeof input.sumInStock === 'number' ? input.sumInStock : null,
    costPerUnit: input.props?.costPerUnit ?? '',
    pricePerUnit: input.props?.pricePerUnit ?? '',
    quantity: input.props?.quantity ?? '',
    fields: changedPairs(input),
    unit: { unitId: unit._id || '', name: unit.name || '', min: unit.min || '' },
    branch: { branchId, branchName: branch.branchName || '' },
    user: { _id: user?._id ?? null, name: user?.name ?? null },
    globalSumInStockAfterCommit: null,
    verifiedAt: null,
    pendingQtyToCommit: input.pendingQtyToCommit ?? null,
    pendingOperationId: input.pendingOperationId ?? null,
    stockId: input.stockId ?? null,
    stockLotNo: input.stockLotNo ?? null,
    $updatedAt: createdAt,
    $syncedAt: null,
  };
}

/** Each field whose value has changed, with its old and its new value; lists are compared as text. */
function changedPairs({ oldData, newData, keys }: HistoryInput): Record<string, [unknown, unknown]> {
  if (!oldData || !newData) return {};
  const before = oldData as Record<string, unknown>;
  const after = newData as Record<string, unknown>;
  const pairs: Record<string, [unknown, unknown]> = {};
  // Without `keys` only the names in the old data are compared; a field that the new data alone
  // has is recorded only if `keys` names it.
  for (const name of keys?.length ? keys : Object.keys(before)) {
    const pair: [unknown, unknown] = [comparable(before[name]), comparable(after[name])];
    // The comparison is strict: 10 against '10' is a change, and so are two separate objects with
    // the same contents.
    if (pair[0] !== pair[1]) pairs[name] = pair;
  }
  return pairs;
}

const historyKey = (itemId = '', branchId = '', time = ''): string => `${itemId}:${branchId}:${time}`;

/**
 * [30, 90] becomes '30,90', so the order of a list matters. Null and undefined become '', while 0
 * stays 0 and differs from empty. The pairs hold these converted values.
 */
const comparable = (value: unknown) => (Array.isArray(value) ? value.join(',') : (value ?? ''));
