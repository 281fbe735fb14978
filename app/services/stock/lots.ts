import {
  bySellingOrder,
  isOfBranch,
  isOfUnit,
  MAIN_BRANCH,
  sumQuantity,
  toNumber,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import type { Stored } from '../shared';

/** What the forms tell of a lot; the quantity that came in and the day are required of a new one. */
export type LotData = Pick<
  StockLot,
  | '_id'
  | 'addedQuantity'
  | 'date'
  | 'lotNo'
  | 'manufacturedDate'
  | 'expiredDate'
  | 'costPerUnit'
  | 'pricePerUnit'
  | 'orderIndex'
  | 'remark'
> & { [field: string]: unknown };

type Product = Pick<ItemRecord, '_id' | 'noticeExpireBeforeDays'>;

export function newLot(
  item: Product,
  unit: UnitRecord,
  branch: BranchLink,
  data: LotData,
  now: string,
): Stored<StockLot> {
  const { _id: unitId = '', name, min } = unit;
  const days = item.noticeExpireBeforeDays;
  return {
    type: 'inventory_stock',
    itemId: item._id,
    unitId,
    unitName: name,
    createdAt: now,
    unit: { unitId, _id: unitId, name, min, noticeExpireBeforeDays: days ? [days].flat() : null },
    _deleted: false,
    ...data,
    _id: `inventory_stocks:${item._id}:${branch._id}:${unitId || name}:${now}:0`,
    quantity: toNumber(data.addedQuantity),
    branch: { branchId: branch._id, _id: branch._id, branchName: branch.branchName },
  };
}

/** Pending lots of these months were left behind by a former version of the program. */
const LEAKED = ['2025-', '2026-03'];

/**
 * The date alone proves nothing, for a till's clock may be wrong. What a sale or delivery holds back always goes to the
 * server, which knows whether it has taken those goods already.
 */
export const isLeakedPendingLot = ({ stockType, $createdAt, receipt, deliveryNote }: StockLot): boolean =>
  stockType === 'pending' && !receipt?._id && !deliveryNote?._id && LEAKED.some(start => $createdAt?.startsWith(start));

/** Lots with anything in them. The server takes sold goods in the same order, so that each has the price of its lot. */
export const lotsInOrder = <Lot extends StockLot>(lots: readonly Lot[]): Lot[] =>
  lots.filter(lot => toNumber(lot.quantity) !== 0).sort(bySellingOrder);

export interface ItemSums<Item> {
  /** In smallest units. */
  totalQuantityInSmallestUnit: number;
  /** The branch's lots of the product. */
  stocks: Stored<StockLot>[];
  units: UnitRecord[];
  item: Item;
}

/** Writes into the product and its units what the branch has of them. */
export function sumItem<Item extends { units?: UnitRecord[]; unit?: UnitRecord | null; sumQuantity?: number | null }>(
  item: Item,
  lots: readonly Stored<StockLot>[],
  branch: BranchLink | null | undefined,
): ItemSums<Item> {
  const stocks = lots.filter(lot => isOfBranch(lot, branch?._id || MAIN_BRANCH));
  const units = item.units ?? (item.unit ? [item.unit] : []);
  let total = 0;
  for (const unit of units) {
    unit.sumQuantity = sumQuantity(stocks.filter(lot => isOfUnit(lot, unit)));
    total = withoutNoise(total + unit.sumQuantity * (toNumber(unit.contains) || 1));
  }
  item.sumQuantity = total;
  return { totalQuantityInSmallestUnit: total, stocks, units, item };
}
