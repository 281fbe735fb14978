import {
  firstCost,
  isOfUnit,
  sellableLots,
  sumQuantity,
  takeFrom,
  toNumber,
  withoutNoise,
  type UnitRecord,
} from '../../contracts/rules';
import type { Lot } from './lots';

export interface Unpacking {
  /** The covered lot and those its goods came from, with what they hold now. Empty when there was nothing to take. */
  changed: Lot[];
  /** What the last opened pack held beyond the need: a further lot of the covered unit, yet without an id. */
  rest?: Omit<Lot, '_id'>;
  /** By how much the stock of each unit has changed. */
  sums: { unit: UnitRecord; quantity: number }[];
}

/**
 * Covers a lot of goods sold beyond the stock: from other lots of its unit, then by opening larger packs, the smallest
 * first, then by joining smaller ones.
 */
export function unpackInto(negative: Lot, lots: readonly Lot[], productUnits: readonly UnitRecord[]): Unpacking {
  const own = unitOf(negative, productUnits) ?? { _id: negative.unitId, name: negative.unitName };
  const units = productUnits.includes(own) ? productUnits : [own, ...productUnits];
  const lotsIn = (unit: UnitRecord) => lots.filter(lot => lot._id !== negative._id && unitOf(lot, units) === unit);

  const needed = Math.max(0, -toNumber(negative.quantity));
  const result: Unpacking = { changed: [], sums: [] };
  let { missing, changed } = takeFrom(lotsIn(own), needed);
  result.changed.push(...changed);

  let made = 0;
  for (const unit of otherUnits(units, own)) {
    const packs = lotsIn(unit);
    const count = wholePacks(missing, own, unit, sumQuantity(sellableLots(packs)));
    if (!count) continue;
    ({ changed } = takeFrom(packs, count));
    result.changed.push(...changed);
    result.sums.push({ unit, quantity: -count });
    const piecesInPack = toNumber(unit.contains) / toNumber(own.contains);
    const pieces = withoutNoise(count * piecesInPack);
    made = withoutNoise(made + pieces);
    if (pieces > missing)
      result.rest = restLot(negative, own, changed.at(-1), withoutNoise(pieces - missing), piecesInPack);
    missing = withoutNoise(Math.max(0, missing - pieces));
  }
  if (made) result.sums.push({ unit: own, quantity: made });
  if (missing < needed) result.changed.push({ ...negative, quantity: 0 - missing });
  return result;
}

/** Exactly one unit for each lot, so that no goods are taken twice: a unit's id counts more than its name. */
function unitOf(lot: Lot, units: readonly UnitRecord[]): UnitRecord | undefined {
  const fitting = units.filter(unit => isOfUnit(lot, unit));
  return fitting.find(unit => !!unit._id && unit._id === lot.unitId) ?? fitting[0];
}

function otherUnits(units: readonly UnitRecord[], own: UnitRecord): UnitRecord[] {
  const size = toNumber(own.contains);
  if (size <= 0) return [];
  const distance = (unit: UnitRecord) => Math.abs(toNumber(unit.contains) - size);
  const isSmaller = (unit: UnitRecord) => Number(toNumber(unit.contains) < size);
  return units
    .filter(unit => unit !== own && toNumber(unit.contains) > 0)
    .sort((a, b) => isSmaller(a) - isSmaller(b) || distance(a) - distance(b));
}

/** How many packs to take: enough for the need if there are, and only as many as make whole pieces. */
function wholePacks(missing: number, own: UnitRecord, pack: UnitRecord, held: number): number {
  const size = toNumber(own.contains);
  const packSize = toNumber(pack.contains);
  const step = withoutNoise(size / commonPart(size, packSize));
  const wanted = Math.ceil(withoutNoise((missing * size) / packSize / step));
  return withoutNoise(Math.min(wanted, Math.floor(withoutNoise(held / step))) * step);
}

/** The largest quantity that measures both sizes: 2 for packs of 4 and 6. */
function commonPart(one: number, other: number): number {
  return other ? commonPart(other, withoutNoise(one % other)) : one;
}

function restLot(
  { itemId, unitId, unitName, unit, branch }: Lot,
  own: UnitRecord,
  source: Lot | undefined,
  quantity: number,
  piecesInPack: number,
): Omit<Lot, '_id'> {
  const packCost = firstCost(source?.costPerUnit);
  return {
    type: 'inventory_stock',
    ...{ itemId, unitId, unitName, unit, branch, quantity },
    addedQuantity: quantity,
    // The goods are the same as before: so are their age, lot number and dates.
    date: source?.date,
    lotNo: source?.lotNo ?? '',
    manufacturedDate: source?.manufacturedDate ?? '',
    expiredDate: source?.expiredDate ?? '',
    costPerUnit: packCost === '' ? firstCost(own.costPerUnit) : withoutNoise(packCost / piecesInPack),
    pricePerUnit: '',
    orderIndex: source?.orderIndex,
    goodsReceipt: source?.goodsReceipt,
    purchaseOrder: source?.purchaseOrder,
    remark: source?.remark ?? '',
    _deleted: false,
  };
}
