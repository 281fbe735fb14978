/*
 * Keeps the product list, the product shown beside it and the stock alerts, and applies the
 * inventory actions to them. sliceReducer runs the matching case first and then sets the waiting
 * flag from the table. List pages are added to the rows already there, while lots, prices and
 * histories are replaced by their answers. Later changes are laid over the stored data by the
 * helpers at the end, which build new arrays and rows, since selectors notice a change by its
 * reference.
 */
import { createFeatureSelector, on } from '@ngrx/store';
import type { PriceRecord, StockLot, UnitRecord } from '../../../contracts/rules';
import { PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';
import type { ItemHistory, ItemRow } from '../../services/products';
import { isLeakedPendingLot, type Lot, type StockAlertEntry } from '../../services/stock';
import { appendedNew, changed, lettersWith, markedDeleted, picked, sliceReducer, turned, without } from '../frame';
import type { ProductList } from '../items';
import { InventoryActions } from './inventory-actions';

export interface InventoryState extends ProductList {
  /**
   * Replaced as a whole by each answer, as is the list of expired stock.
   */
  outOfStockItems: StockAlertEntry[];
  expiredStockItems: StockAlertEntry[];
  selectedItems: ItemRow[];
  /** Of the product page, with its lots, prices and histories below. */
  item?: PosItem;
  newItem?: PosItem;
  /**
   * Set by setItemAndBranch before the product's data are requested. mergedLots uses it to tell
   * which incoming lots belong here, and resetInventoryItem leaves it as it is.
   */
  itemId: string | null;
  branchId: string | null;
  histories: ItemHistory[];
  stocks: Lot[];
  prices: PriceRecord[];
  /**
   * Separate from isLoading, so that the list and the product page can wait independently.
   */
  isListLoading: boolean;
  isLoading: boolean;
  isPricesLoading: boolean;
  isStocksLoading: boolean;
  isHistoriesLoading: boolean;
}

/** What a reset of the list starts anew; the product shown beside it stays. */
const emptyList = {
  items: [],
  charIndexes: [],
  latestItem: undefined,
  skip: undefined,
  startkey: undefined,
  methodType: undefined,
  isListLoading: true,
};

/**
 * The flags start as true, so a page counts as waiting even before its first request is
 * dispatched.
 */
const initial: InventoryState = {
  ...emptyList,
  outOfStockItems: [],
  expiredStockItems: [],
  selectedItems: [],
  itemId: null,
  branchId: null,
  histories: [],
  stocks: [],
  prices: [],
  isLoading: true,
  isPricesLoading: true,
  isStocksLoading: true,
  isHistoriesLoading: true,
};

const A = InventoryActions;

/**
 * A flag falls on the answer or on a failure that names the request. Live changes through
 * updatedItemStocks are not in the table and leave isStocksLoading alone.
 */
export const inventoryReducer = sliceReducer(
  initial,
  [
    [A.requestInventoryItems, A.requestedInventoryItems, 'isListLoading'],
    [A.requestItem, A.requestedItem, 'isLoading'],
    [A.requestItemHistories, A.requestedItemHistories, 'isHistoriesLoading'],
    [A.requestItemStocks, A.requestedItemStocks, 'isStocksLoading'],
    [A.requestItemPrices, A.requestedItemPrices, 'isPricesLoading'],
  ],
  on(A.requestedInventoryItems, (state, page) => ({
    ...state,
    ...turned(state, page),
    items: appendedNew(state.items, page.items),
    charIndexes: lettersWith(state.charIndexes, page.charIndex),
    methodType: page.methodType,
  })),
  on(A.resetInventoryItems, state => ({ ...state, ...emptyList })),

  on(A.requestedOutOfStockItems, (state, { outOfStockItems }) => ({ ...state, outOfStockItems })),
  on(A.requestedExpiredStockItems, (state, { expiredStockItems }) => ({ ...state, expiredStockItems })),

  on(A.addSelectedItems, (state, { item, reset }) => ({
    ...state,
    selectedItems: picked(state.selectedItems, item, reset),
  })),
  on(A.removeSelectedItems, (state, { item }) => ({ ...state, selectedItems: without(state.selectedItems, item) })),
  on(A.resetSelectedItems, state => ({ ...state, selectedItems: [] })),

  on(A.setItemAndBranch, (state, { itemId, branchId }) => ({ ...state, itemId, branchId })),
  on(A.requestedItemHistories, (state, { histories }) => ({ ...state, histories })),
  on(A.requestedItemPrices, (state, { prices }) => ({ ...state, prices })),
  on(A.requestedItemStocks, (state, { stocks }) => ({
    ...state,
    stocks: stocks.filter(lot => !isLeakedPendingLot(lot)),
  })),
  on(A.updatedItemStocks, (state, { itemStocks }) => ({ ...state, stocks: mergedLots(state, itemStocks) })),
  on(A.syncedPendingItemStocks, (state, { data }) => ({
    ...state,
    stocks: state.stocks.map(lot =>
      settledLot(
        lot,
        data.find(({ _id }) => _id === lot._id),
      ),
    ),
  })),
  on(A.resetInventoryItem, state => ({ ...state, histories: [], stocks: [], prices: [] })),

  on(A.requestedItem, (state, { item }) => ({ ...state, item })),
  on(A.createdItem, (state, { newItem }) => ({ ...state, newItem })),
  on(A.updatedItem, (state, { item }) => {
    const { slug, displayName, commonName, shortName, pictureURL, status, itemType } = item;
    // The display name goes into _name as well, so that the row's name changes with it. Other
    // fields of the record, its units for one, are not taken over.
    const shown = { slug, displayName, _name: displayName, commonName, shortName, pictureURL, status, itemType };
    return remadeItem(state, item._id, () => shown);
  }),
  on(A.updatedUnitItem, (state, { item, unit, _deleted }) =>
    unit._id ? remadeItem(state, item._id, row => ({ units: unitsWith(row.units ?? [], unit, _deleted) })) : state,
  ),
  on(A.deletedItem, (state, { item }) => ({ ...state, items: markedDeleted(state.items, item, remade) })),
);

export const selectInventorySlice = createFeatureSelector<InventoryState>('inventory');

/** Lots that have changed, laid over those on screen. Lots of other products are none of this page's business. */
function mergedLots({ stocks, itemId }: InventoryState, incoming: readonly Lot[]): Lot[] {
  // A Map keeps the place of a key that is set again, so a changed lot stays where it was and a
  // new one goes to the end.
  const lots = new Map(stocks.map(lot => [lot._id, lot]));
  // A lot without an id is passed over. One already in the list is taken by its id alone; a new
  // one must belong to the product shown.
  for (const lot of incoming) if (lot._id && (lots.has(lot._id) || lot.itemId === itemId)) lots.set(lot._id, lot);
  // Filtered after the merge, because a deletion arrives as a changed lot: it has to replace the
  // stored one first and then drops out with it.
  return [...lots.values()].filter(lot => !lot._deleted && !lot.$deletedAt && !isLeakedPendingLot(lot));
}

/**
 * Lays the synced state over a pending lot. A deleted lot is flagged but stays in the array;
 * selectUnitStocks is what hides it.
 */
function settledLot(lot: Lot, now: StockLot | undefined): Lot {
  if (!now) return lot;
  // Stamps missing from the synced record become null, so an older value in the lot does not
  // survive.
  const { quantity, $deletedAt = null, $updatedAt = null, $syncedAt = null } = now;
  const _deleted = !!($deletedAt || now._deleted);
  return { ...lot, quantity, _deleted, $deletedAt, $updatedAt, $syncedAt, status: now.status ?? lot.status };
}

/**
 * Builds a new PosItem, because a spread copies own fields only and would lose whatever the class
 * keeps on its prototype.
 */
const remade = (row: ItemRow, changes: object): ItemRow =>
  fillModel(new PosItem(), { ...row, ...changes }) as unknown as ItemRow;

/**
 * Without an id the state itself is returned, so nothing counts as changed; otherwise the rows
 * that do not match keep their references.
 */
function remadeItem(state: InventoryState, id: string | undefined, changes: (row: ItemRow) => object): InventoryState {
  if (!id) return state;
  const items = state.items.map(row => (row._id === id ? remade(row, changed(changes(row))) : row));
  return { ...state, items };
}

/**
 * Removes, adds or merges one unit by its id. The caller makes sure that the unit has one, as two
 * missing ids would count as equal. Units u0 plus box give [u0, box]; deleting u0 then leaves
 * [box].
 */
function unitsWith(units: readonly UnitRecord[], unit: UnitRecord, isDeleted?: boolean): UnitRecord[] {
  if (isDeleted) return units.filter(({ _id }) => _id !== unit._id);
  if (!units.some(({ _id }) => _id === unit._id)) return [...units, unit];
  // Merged field by field: what the incoming unit does not mention keeps its known value.
  return units.map(known => (known._id === unit._id ? { ...known, ...unit } : known));
}
