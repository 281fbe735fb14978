/*
 * Puts one entry on the stock card for a unit whose quantity changed, under a random key, and
 * hands back the same record as a `set` write. `unpack` calls it once for each sum that
 * `unpackInto` reports and adds the write to the deed of that unpacking.
 */
import { randomUUID } from 'node:crypto';
import { cloudDate, type CloudWrite } from '../../contracts/cloud';
import { toNumber, type UnitRecord } from '../../contracts/rules';
import type { Changes } from '../documents/changes';
import { branchOf, type Lot } from './lots';

const MOVEMENTS = 'inventory_movements';
const REMARK = 'แกะ/รวมจากหน่วยนับอื่น';

/** Enters on the stock card that goods went from one unit into another, to cover the given lot. Answers the write. */
export async function recordUnpacking(
  changes: Changes,
  lot: Lot,
  unit: UnitRecord,
  quantity: number,
): Promise<CloudWrite> {
  const key = randomUUID();
  // Only a positive pack size converts: -1 of a pack of 10 gives a `baseQuantity` of -10.
  // Otherwise the quantity stands as it is and `contains` is stored as null.
  const contains = toNumber(unit.contains);
  const now = cloudDate(new Date(changes.stamp));
  const fields = await changes.put(MOVEMENTS, key, {
    _id: `${MOVEMENTS}:${key}`,
    itemId: lot.itemId,
    branchId: branchOf(lot),
    warehouseId: null,
    movementType: quantity < 0 ? 'adjustment_out' : 'adjustment_in',
    direction: quantity < 0 ? 'out' : 'in',
    quantity,
    baseQuantity: contains > 0 ? quantity * contains : quantity,
    unitId: unit._id ?? null,
    unitName: unit.name ?? null,
    contains: contains > 0 ? contains : null,
    occurredAt: now,
    referenceType: 'stock',
    referenceId: lot._id,
    referenceNo: lot.lotNo ?? '',
    operationId: randomUUID(),
    source: 'direct_stock',
    userId: null,
    syncStatus: 'pending',
    stockStatus: 'pending',
    note: null,
    remark: REMARK,
    stockType: null,
    addedQuantity: null,
    metadata: {},
    createdAt: now,
    updatedAt: now,
  });
  return { collection: MOVEMENTS, key, kind: 'set', fields };
}
