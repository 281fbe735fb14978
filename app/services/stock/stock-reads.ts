import { Injectable, inject } from '@angular/core';
import type { Condition } from '../../../contracts/cloud';
import { isOfBranch, isOfUnit, sumQuantity, type BranchLink, type StockLot } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { Category } from '../../core/records';
import { assignCategoryIntoItem } from '../categories';
import { INVENTORY_STOCKS, recordsOfProducts, report } from '../shared';
import { lotsInOrder, sumItem, type ItemSums } from './lots';
import type { Lot } from './stock-lots';

type ItemIds = string | readonly string[];

/** An entry of the branch's lists of goods that run out or expire, as the stock alerts keep them. */
export type StockAlertEntry = {
  _id: string;
  _deleted?: boolean;
  itemId?: string;
  unitId?: string;
  stockId?: string;
  itemName?: string;
  commonName?: string;
  shortName?: string;
  unitName?: string;
  branch?: BranchLink;
  category?: unknown;
  minInStockAt?: string;
  expiredDate?: string;
  [field: string]: unknown;
};

const LIST_LENGTH = 100;
/** Values that one "in" condition may hold. */
const MOST_IDS = 10;

/** What there is of a product: its lots on this computer, and what the server knows. */
@Injectable({ providedIn: 'root' })
export class StockReads {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);

  /**
   * The lots of one product, of several, or ("items") of all, of every branch, followed by what sales and deliveries
   * hold back until the server has settled them.
   */
  async getItemStocks(itemIds: ItemIds): Promise<Lot[]> {
    const [lots, pending] = await Promise.all([this.getNormalStocks(itemIds), this.getPendingStocks(itemIds)]);
    return [...lots, ...pending];
  }

  getNormalStocks(itemIds: ItemIds): Promise<Lot[]> {
    return this.getInventoryStocks('inventory_stocks:', itemIds);
  }

  getPendingStocks(itemIds: ItemIds): Promise<Lot[]> {
    return this.getInventoryStocks('inventory_stocks:pending:', itemIds);
  }

  async getInventoryStocks(prefix: string, itemIds: ItemIds | null | undefined, keyPart = ''): Promise<Lot[]> {
    return lotsInOrder(await recordsOfProducts<StockLot>(this.db, prefix, itemIds, keyPart));
  }

  async getSumQuantityInUnit(
    itemId: string,
    branchId: string,
    unitId: string | null | undefined,
    unitName: string | undefined,
  ): Promise<{ sumQTYInUnit: number; stocks: Lot[] }> {
    const lots = await this.getItemStocks(itemId);
    const unit = { _id: unitId, name: unitName };
    const stocks = lots.filter(lot => isOfUnit(lot, unit) && !lot.canceledAt && isOfBranch(lot, branchId));
    return { sumQTYInUnit: sumQuantity(stocks), stocks };
  }

  /** Also writes the sums into the given product and its units. */
  async calculateSumQuantityItem<Item extends Parameters<typeof sumItem>[0] & { _id?: string }>(
    item: Item,
    branch?: BranchLink | null,
  ): Promise<ItemSums<Item>> {
    return sumItem(item, await this.getItemStocks(item._id ?? []), branch);
  }

  /** What the server has in stock, past every cache. */
  async getInventoryStock(itemIds: ItemIds, branchId: string): Promise<Lot[]> {
    const ids = [itemIds].flat();
    if (!ids.length || ids.length > MOST_IDS || ids.some(id => !id)) return [];
    const conditions: Condition[] = [
      ['branch.branchId', '==', branchId],
      ['_deleted', '==', false],
      ['quantity', '>', 0],
      typeof itemIds === 'string' ? ['itemId', '==', itemIds] : ['itemId', 'in', ids],
    ];
    try {
      return (await this.cloud.getDataListOnCloud<Lot>(INVENTORY_STOCKS, conditions)).data;
    } catch (error) {
      report('[113.019]', error, { branchId });
      return [];
    }
  }

  getOutOfStockItems(branchId?: string | null, categories?: readonly Category[] | null): Promise<StockAlertEntry[]> {
    return this.alertEntries(
      'out_of_stocks',
      branchId,
      categories,
      ['minInStockAt', 'desc'],
      [['minInStockAt', '!=', '']],
    );
  }

  getExpiredStockItems(branchId?: string | null, categories?: readonly Category[] | null): Promise<StockAlertEntry[]> {
    return this.alertEntries('expired_date_stocks', branchId, categories, ['expiredDate', 'asc'], []);
  }

  private async alertEntries(
    collection: string,
    branchId: string | null | undefined,
    categories: readonly Category[] | null | undefined,
    order: [field: string, direction: 'asc' | 'desc'],
    conditions: Condition[],
  ): Promise<StockAlertEntry[]> {
    const live: Condition[] = [['branch._id', '==', branchId ?? ''], ['_deleted', '==', false], ...conditions];
    const { data } = await this.cloud.getDataListOnCloud<StockAlertEntry>(collection, live, selection =>
      selection.orderBy(...order).limit(LIST_LENGTH),
    );
    return data.map(entry => assignCategoryIntoItem(entry, categories));
  }
}
