/*
 * Defines the NgRx actions through which the catalogue and stock pages talk to the inventory slice
 * and its effects. A request action has a past-tense partner that brings its result, and the
 * reducer stores that payload. Order matters for the product page: setItemAndBranch has to come
 * before the requests for prices and histories, because their effects take the product id from the
 * state and not from the action. Changes that arrive without a request, such as updatedItemStocks
 * or updatedItem, are merged into what the slice holds.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { CategoryLink, ItemRecord, PriceRecord, StockLot, UnitRecord } from '../../../contracts/rules';
import type { Category } from '../../core/records';
import type { PosItem } from '../../core/documents';
import type { DateRange, ItemData, ItemHistory, ItemRow } from '../../services/products';
import type { Lot, StockAlertEntry } from '../../services/stock';
import type { Deleted } from '../frame';
import type { ProductPage } from '../items';

export interface ItemListOptions {
  status?: string[];
  itemTypes?: string[];
  noticeExpireBeforeDays?: number[];
}

export const InventoryActions = createActionGroup({
  source: 'Inventory API',
  events: {
    updatedItemStocks: props<{ itemStocks: Lot[] }>(),
    watchItemStocks: props<{ uid: string; branchId: string; syncedAt: string; delay?: number }>(),
    unwatchItemStocks: emptyProps(),

    requestInventoryItems: props<{
      /**
       * With a text here, the type and expiry filters of the options are left out of the query,
       * while the status filter stays.
       */
      find?: string | null;
      category?: string | null;
      assignCategories?: CategoryLink[] | null;
      charIndex?: string | null;
      /**
       * Left out, this counts as an empty object, so the three filters reach the query as
       * undefined.
       */
      options?: ItemListOptions;
      /** Searches medicines by their common name. */
      commonName?: boolean;
      /**
       * An explicit false keeps isListLoading down while the request runs; undefined raises it
       * like true does.
       */
      isLoading?: boolean;
    }>(),
    requestedInventoryItems: props<ProductPage>(),
    resetInventoryItems: emptyProps(),
    refreshItems: emptyProps(),

    requestOutOfStockItems: props<{ branchId?: string; categories?: Category[] | null }>(),
    requestedOutOfStockItems: props<{ outOfStockItems: StockAlertEntry[] }>(),
    requestExpiredStockItems: props<{ branchId?: string; categories?: Category[] | null }>(),
    requestedExpiredStockItems: props<{ expiredStockItems: StockAlertEntry[] }>(),

    addSelectedItems: props<{ item: ItemRow; reset?: boolean }>(),
    removeSelectedItems: props<{ item: { _id?: string } }>(),
    resetSelectedItems: emptyProps(),

    setItemAndBranch: props<{ itemId: string | null; branchId: string | null }>(),
    requestItemHistories: props<{ branchId?: string | null; date?: DateRange }>(),
    requestedItemHistories: props<{ histories: ItemHistory[] }>(),
    requestItemStocks: props<{ unit?: UnitRecord | null; force?: boolean; branchId?: string }>(),
    requestedItemStocks: props<{ stocks: Lot[]; rawStocks: Lot[] }>(),
    requestItemPrices: emptyProps(),
    requestedItemPrices: props<{ prices: PriceRecord[] }>(),
    syncedPendingItemStocks: props<{ data: StockLot[] }>(),
    resetSyncPendingItemStocks: emptyProps(),
    resetInventoryItem: emptyProps(),

    requestItem: props<{ id: string }>(),
    requestedItem: props<{ item: PosItem }>(),
    createItem: props<{ item: ItemData }>(),
    createdItem: props<{ newItem: PosItem }>(),
    createdItems: emptyProps(),
    updatedItem: props<{ item: ItemRecord }>(),
    deleteItem: props<{ item: { _id: string } }>(),
    deletedItem: props<{ item: Deleted }>(),
    updatedUnitItem: props<{ item: { _id?: string }; unit: UnitRecord; _deleted?: boolean }>(),
    updatedPriceItem: emptyProps(),
    updatedStockItem: emptyProps(),
  },
});
