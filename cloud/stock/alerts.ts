import { sameValue } from '../../contracts/record-changes';
import {
  MAIN_BRANCH,
  MOST_NOTIFICATIONS,
  NOTIFICATIONS,
  STOCK_ALERT_LISTS,
  STOCK_ALERT_RULES,
  createNotifications,
  isOfUnit,
  isStockNews,
  keyOf,
  toNumber,
  unitStocks,
  unreadCounter,
  withoutSlashes,
  type StockAlert,
  type StockAlertList,
  type StockCheck,
  type StockLot,
  type UnitStock,
} from '../../contracts/rules';
import type { Changes } from '../documents/changes';
import { branchOf, lotsOf } from './lots';

/** A unit whose stock has changed. What a till sends is not checked further: any field may hold anything. */
export interface ChangedUnit {
  branchId: string;
  /** The product. */
  _id?: string;
  unitId?: string;
  unitName?: string;
  /** The unit's stock, when the till has counted it. */
  sumInStock?: unknown;
  /** The lots that changed. One whose `expiredDate` is null is gone. */
  stocks?: unknown;
}

export const unitOfLot = (lot: StockLot): ChangedUnit => ({
  branchId: branchOf(lot) ?? MAIN_BRANCH,
  _id: lot.itemId,
  unitId: lot.unitId,
  unitName: lot.unitName,
});

/**
 * Brings the lists of goods that run out or expire up to date for some units, and has the bell tell what is new on
 * them. Told the same again it changes nothing. A unit that is named twice goes by the first.
 */
export async function refreshAlerts(
  changes: Changes,
  account: string,
  units: readonly ChangedUnit[],
  utcOffsetMinutes?: number,
): Promise<void> {
  for (const branchId of new Set(units.map(unit => unit.branchId))) {
    const branch = await changes.get('contacts', keyOf(branchId));
    const inventoryStockMin = branch?.['inventoryStockMin'] === true;
    const check = { branchId, inventoryStockMin, now: new Date(changes.stamp), utcOffsetMinutes };
    const named = units.filter(unit => unit.branchId === branchId);
    const news: StockAlert[] = [];
    for (const itemId of new Set(named.flatMap(({ _id }) => _id || []))) {
      const ofItem = named.filter(({ _id }) => _id === itemId);
      const stocks = await readStocks(changes, itemId, branchId, ofItem);
      for (const list of STOCK_ALERT_LISTS) news.push(...(await refreshList(changes, list, itemId, stocks, check)));
    }
    await announce(changes, account, news.slice(0, MOST_NOTIFICATIONS), check);
  }
}

async function readStocks(changes: Changes, itemId: string, branchId: string, named: ChangedUnit[]) {
  const item = await changes.get<UnitStock['item']>('items', keyOf(itemId));
  if (!item) return [];
  return unitStocks({ ...item, _id: itemId }, await lotsOf(changes, itemId, branchId), branchId).flatMap(stock => {
    const told = named.find(unit => isOfUnit(unit, stock.unit));
    if (!told) return [];
    const sent = (Array.isArray(told.stocks) ? told.stocks : []) as ({ _id?: string; expiredDate?: unknown } | null)[];
    const isGone = ({ _id }: StockLot) => sent.some(lot => lot?._id === _id && lot?.expiredDate === null);
    const sum = typeof told.sumInStock === 'number' ? told.sumInStock : stock.sum;
    return { ...stock, sum, lots: stock.lots.filter(lot => !isGone(lot)) };
  });
}

/** Answers the entries that are news. */
async function refreshList(
  changes: Changes,
  list: StockAlertList,
  itemId: string,
  stocks: UnitStock[],
  check: StockCheck,
): Promise<StockAlert[]> {
  const found = await changes.find<StockAlert>({
    collection: list,
    where: [
      ['itemId', '==', itemId],
      ['_deleted', '==', false],
      ['branch._id', '==', check.branchId],
    ],
  });
  const isNamed = (entry: StockAlert) =>
    stocks.some(({ unit }) => isOfUnit(entry, { _id: unit._id, name: withoutSlashes(unit.name) }));
  const known = new Map(found.filter(({ data }) => isNamed(data)).map(({ key, data }) => [key, data]));
  const wanted = STOCK_ALERT_RULES[list](stocks, known, check);
  for (const key of known.keys()) if (!wanted.has(key)) await changes.remove(list, key);
  const news: StockAlert[] = [];
  for (const [key, entry] of wanted) {
    const before = known.get(key);
    if (isStockNews(entry, before)) news.push(await changes.put(list, key, { ...entry, notifiedAt: changes.stamp }));
    else if (!sameValue(entry, before)) await changes.put(list, key, entry);
  }
  return news;
}

async function announce(changes: Changes, account: string, news: StockAlert[], check: StockCheck): Promise<void> {
  if (!news.length) return;
  for (const notification of createNotifications(news, check, account))
    await changes.put(NOTIFICATIONS, notification.key, notification);
  const { collection, key } = unreadCounter(check.branchId);
  const counter = await changes.get(collection, key);
  await changes.put(collection, key, { ...counter, size: Math.max(0, toNumber(counter?.['size'])) + news.length });
}
