// Which units run out and which lots expire. A till goes through the whole shop now and then, the server through the
// units whose stock has just changed: both by these rules.
import { amountOrNull, toNumber, withoutNoise } from './numbers';
import type { BranchLink, CategoryLink, ItemRecord, StockLot, UnitRecord } from './records';
import { shopDay } from './shop-day';
import { isOfBranch, isOfUnit, sumQuantity } from './stock';

export const OUT_OF_STOCKS = 'out_of_stocks';
export const EXPIRED_DATE_STOCKS = 'expired_date_stocks';
export const STOCK_ALERT_LISTS = [OUT_OF_STOCKS, EXPIRED_DATE_STOCKS] as const;
export type StockAlertList = (typeof STOCK_ALERT_LISTS)[number];

/** An entry of either list: a unit that runs out, or a lot that expires. */
export type StockAlert = {
  _id: string;
  _deleted?: boolean;
  type: 'out_of_stock' | 'expired_date_stock';
  itemId: string;
  unitId: string;
  unitName: string;
  unit: UnitRecord;
  branch: BranchLink;
  category: CategoryLink | '';
  itemName: string;
  commonName: string;
  shortName: string;
  costPerUnit: number | '';
  /** When the bell last told of it. */
  notifiedAt?: string;

  /** Since when the unit has been at or below its minimum. */
  minInStockAt?: string;
  sumQuantity?: number;
  min?: number | null;

  stockId?: string;
  stockDate?: string;
  lotNo?: string | null;
  remark?: string | null;
  expiredDate?: string;
  manufacturedDate?: string | null;
  quantity?: number;
  pricePerUnit?: number | '';
};

/** Entries by the key of their cloud record. */
export type StockAlerts = Map<string, StockAlert>;

/** One look at a branch's stock. */
export interface StockCheck {
  branchId: string;
  /** The branch wants to hear of every unit that is sold out, with a minimum or without. */
  inventoryStockMin: boolean;
  now: Date;
  utcOffsetMinutes?: number;
}

export interface UnitStock {
  item: ItemRecord & { _id: string };
  unit: UnitRecord;
  lots: StockLot[];
  /** Sales that wait for the server are taken off. */
  sum: number;
}

const DAY = 24 * 60 * 60 * 1000;

export const withoutSlashes = (text: string | undefined): string => String(text ?? '').replace(/[/\\]/g, '_');

/** What a branch has of each unit of a product, given the product's lots. */
export function unitStocks(item: UnitStock['item'], lots: readonly StockLot[], branchId: string): UnitStock[] {
  if (item._deleted || item.$deletedAt || !Array.isArray(item.units)) return [];
  const held = lots.filter(lot => isOfBranch(lot, branchId) && !lot._deleted && !lot.$deletedAt && !lot.canceledAt);
  return item.units.map(unit => {
    const own = held.filter(lot => isOfUnit(lot, unit));
    return { item, unit, lots: own, sum: withoutNoise(sumQuantity(own)) };
  });
}

/** The list of these units as it should stand. An entry that is known keeps the fields that others have given it. */
export function generateOutOfStocks(stocks: readonly UnitStock[], known: StockAlerts, check: StockCheck): StockAlerts {
  const list: StockAlerts = new Map();
  for (const stock of stocks) {
    const minimum = minimumOf(stock.unit, check.inventoryStockMin);
    if (minimum === null || stock.sum > minimum) continue;
    const key = unitKey(stock, check);
    const before = live(known.get(key));
    const min = Number(stock.unit.min);
    list.set(key, {
      ...before,
      ...describe(stock, check),
      _id: `${OUT_OF_STOCKS}:${key}`,
      type: 'out_of_stock',
      minInStockAt: before?.minInStockAt || check.now.toISOString(),
      sumQuantity: stock.sum,
      min: Number.isFinite(min) ? min : null,
    });
  }
  return list;
}

/** The same for the lots of these units. Of several notice periods the longest counts. */
export function generateExpiredDateStocks(
  stocks: readonly UnitStock[],
  known: StockAlerts,
  check: StockCheck,
): StockAlerts {
  const list: StockAlerts = new Map();
  for (const stock of stocks) {
    const days = Math.max(0, ...[stock.item.noticeExpireBeforeDays ?? []].flat().map(toNumber));
    for (const lot of stock.lots) {
      if (!lot.expiredDate || toNumber(lot.quantity) <= 0) continue;
      const name = `${unitKey(stock, check)}:${lot._id}`;
      const key = withoutSlashes(name);
      const before = live(known.get(key));
      // A product without a notice period has no say: what others have listed stays.
      if (!days && before) list.set(key, before);
      if (!days || !expiresWithin(lot.expiredDate, days, check)) continue;
      list.set(key, {
        ...before,
        ...describe(stock, check),
        _id: `${EXPIRED_DATE_STOCKS}:${name}`,
        type: 'expired_date_stock',
        stockId: lot._id,
        lotNo: lot.lotNo || null,
        remark: lot.remark || null,
        expiredDate: lot.expiredDate,
        manufacturedDate: lot.manufacturedDate || null,
        quantity: toNumber(lot.quantity),
        pricePerUnit: amountOrNull(lot.pricePerUnit) ?? '',
      });
    }
  }
  return list;
}

export const STOCK_ALERT_RULES = {
  [OUT_OF_STOCKS]: generateOutOfStocks,
  [EXPIRED_DATE_STOCKS]: generateExpiredDateStocks,
};

/** Whether an entry says what the one before it didn't: it is new, or a unit that ran low is now sold out. */
export function isStockNews(entry: StockAlert, before: StockAlert | undefined): boolean {
  return !live(before) || (isSoldOut(entry) && !isSoldOut(before!));
}

export const isSoldOut = (entry: StockAlert): boolean =>
  entry.type === 'out_of_stock' && toNumber(entry.sumQuantity) <= 0;

/** Null for a unit that is never listed; a minimum below zero says just that. */
function minimumOf({ min }: UnitRecord, isZeroByDefault: boolean): number | null {
  return amountOrNull(min) ?? (isZeroByDefault && !(Number(min) < 0) ? 0 : null);
}

function expiresWithin(expiredDate: string, days: number, { now, utcOffsetMinutes }: StockCheck): boolean {
  const expiry = new Date(expiredDate);
  if (Number.isNaN(expiry.getTime())) return false;
  const left = shopDay(expiry, utcOffsetMinutes).start.getTime() - now.getTime();
  return Math.trunc(left / DAY - days) <= 0;
}

const live = (entry: StockAlert | undefined) => (entry?._deleted ? undefined : entry);

const unitKey = ({ item, unit }: UnitStock, { branchId }: StockCheck) =>
  `${branchId}:${item._id}:${withoutSlashes(unit.name)}`;

function describe({ item, unit }: UnitStock, { branchId }: StockCheck) {
  return {
    itemId: item._id,
    unitId: unit._id ?? '',
    unitName: withoutSlashes(unit.name),
    unit,
    branch: { _id: branchId, branchId },
    category: item.category || '',
    itemName: item.name || item.displayName || '',
    commonName: item.commonName || '',
    shortName: item.shortName || '',
    costPerUnit: amountOrNull(unit.costPerUnit) ?? '',
  } satisfies Partial<StockAlert>;
}
