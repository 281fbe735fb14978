import { amountOrNull, toNumber, withoutNoise } from './numbers';
import type { StockLot } from './records';
import { sellableLots } from './stock';

type Lot = StockLot & { _id: string };

/** What a sale took from one lot. Cancelling the receipt and correcting its costs go by these. */
export type UsedLot = StockLot & {
  /** The unit the goods were taken from: the one they were sold in. */
  fromUnitName?: string;
  /** Sold beyond the stock: these goods came from nowhere yet. */
  negative: boolean;
};

/** What becomes of a unit's lots in a branch when the goods that a pending lot holds back are taken out of them. */
export function takePending(
  lots: readonly Lot[],
  pending: StockLot,
  branchId: string,
  now: string,
): { changed: Lot[]; useStocks: UsedLot[] } {
  const { changed, parts, missing } = takeFrom(lots, Math.abs(toNumber(pending.quantity)));
  const useStocks = parts.map(({ lot, quantity }) => usedLot(lot, pending, quantity));
  if (missing > 0) {
    const left = lots.map(lot => changed.find(({ _id }) => _id === lot._id) ?? lot);
    const shortage = shortageLot(left, pending, branchId, now);
    changed.push({ ...shortage, quantity: withoutNoise(toNumber(shortage.quantity) - missing) });
    useStocks.push({ ...usedLot(shortage, pending, missing), negative: true });
  }
  return { changed, useStocks };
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
  'arrival',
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
  const present = lots.find(lot => lot.negative && lot.stockType !== 'pending' && !lot._deleted && !lot.canceledAt);
  if (present) return present;
  const { itemId, unitId = '', unitName = '', unit, branch } = pending;
  return {
    _id: `inventory_stocks:${itemId}:${branchId}:${unitId || unitName}:${now}:0`,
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
