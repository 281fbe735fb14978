import { amountOrNull, MAIN_BRANCH, type PriceRecord, type UnitRecord } from '../../../contracts/rules';
import { WALK_IN } from '../../core/records';

/** The walk-in price of a unit at the main branch, which holds wherever no other is set. */
export function defaultPrice(item: { _id?: string }, unit: UnitRecord, price: unknown, now: string) {
  return {
    _id: `item_prices:${item._id}:${MAIN_BRANCH}:${unit._id ?? ''}:${now}`,
    name: 'ราคาหน้าร้าน',
    type: 'item_price',
    itemId: item._id,
    unitId: unit._id ?? '',
    unitName: unit.name,
    isDefault: true,
    pricePerUnit: amountOrNull(price) ?? 0,
    customerType: WALK_IN,
    branch: { _id: MAIN_BRANCH, branchId: MAIN_BRANCH },
  } satisfies PriceRecord;
}
