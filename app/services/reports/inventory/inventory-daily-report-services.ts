import { Injectable, inject } from '@angular/core';
import type { ItemRecord, PriceRecord, StockLot } from '../../../../contracts/rules';
import { LocalDatabase } from '../../../core/database';
import type { NamedChoice } from '../../../core/reports';
import { compareNames } from '../../../core/text';
import { chunkArray } from '../../../core/utils';
import { CategoryServices } from '../../categories';
import { InventoryServices } from '../../products';
import { INVENTORY_STOCKS, ITEMS, fieldsOfProducts, fieldsOfRecords, groupByProduct } from '../../shared';
import type { ReportContent, ReportGenerator, ReportRequest, ReportWork } from '../report-generator';
import { ReportItemFilter } from '../report-item-filter';
import { StockCount, type StockedProduct } from './stock-count';

/** Products whose lots and prices are read at a time: the window draws, and a sale is stored, in between. */
const CHUNK_SIZE = 250;

/** Enough to choose and order all products. With their units, that one read would hold the window still. */
const ITEM_FIELDS = ['_id', 'name', 'category', 'itemType'] as const;
const OF_UNIT = ['itemId', 'unitId', 'unitName', 'branch'] as const;
const PRICE_FIELDS = [...OF_UNIT, 'isDefault', 'customerType', 'pricePerUnit'] as const;
const LOT_FIELDS = [
  ...OF_UNIT,
  ...(['branchId', 'stockType', 'canceledAt', '$deletedAt', 'orderIndex'] as const),
  ...(['date', 'lotNo', 'manufacturedDate', 'expiredDate'] as const),
  ...(['quantity', 'addedQuantity', 'costPerUnit', 'pricePerUnit'] as const),
];

export interface InventoryReportRequest extends ReportRequest {
  categories: readonly NamedChoice[];
  itemTypes: readonly NamedChoice[];
  /** Only the lots that expire within so many days; null for the whole stock. */
  noticeExpireBeforeDays: number | null;
}

/** Counts a branch's stock as this computer has it at the moment of the request. */
@Injectable({ providedIn: 'root' })
export class InventoryDailyReportServices implements ReportGenerator<InventoryReportRequest> {
  readonly kind = 'inventoryDaily';

  private readonly db = inject(LocalDatabase);
  private readonly categories = inject(CategoryServices);
  private readonly items = inject(InventoryServices);

  async generate(request: InventoryReportRequest, work: ReportWork): Promise<ReportContent | undefined> {
    const { categories, itemTypes, noticeExpireBeforeDays: notice } = request;
    const { branchId, now } = work;
    const ids = await this.chosenProducts(request);
    const count = new StockCount({ branchId, now, notice });
    let done = 0;
    for (const chunk of chunkArray([...ids], CHUNK_SIZE)) {
      for (const product of await this.stocked(chunk)) count.add(product);
      work.reading((done += chunk.length), ids.length);
    }
    const { rows, totals } = count;
    return rows.length ? { rows, fields: { date: now, notice, categories, itemTypes, ...totals } } : undefined;
  }

  private async chosenProducts({ categories, itemTypes }: InventoryReportRequest): Promise<string[]> {
    const all = await this.categories.getCategories();
    const items = await fieldsOfRecords<ItemRecord>(this.db, [`${ITEMS}:`], ITEM_FIELDS);
    const isChosen = (item: ItemRecord) =>
      // An imported product has no type: everywhere else it passes for a medicine.
      ReportItemFilter.isItemTypeMethod({ itemType: item.itemType || 'medicine' }, itemTypes) &&
      ReportItemFilter.isCategoryMethod(item, categories, all);
    return items
      .filter(isChosen)
      .sort((a, b) => compareNames(a.name, b.name))
      .map(({ _id }) => _id!);
  }

  private async stocked(ids: readonly string[]): Promise<StockedProduct[]> {
    // In one read with the lots: a sale that is settled between two would count twice, or not at all.
    const prefixes = ids.flatMap(id => [`${INVENTORY_STOCKS}:${id}:`, `${INVENTORY_STOCKS}:pending:${id}:`]);
    const [items, lots, prices] = await Promise.all([
      this.items.getItemRecords(ids),
      fieldsOfRecords<StockLot>(this.db, prefixes, LOT_FIELDS, 'quantity').then(groupByProduct),
      fieldsOfProducts<PriceRecord>(this.db, 'item_prices:', ids, PRICE_FIELDS).then(groupByProduct),
    ]);
    return items.map(item => ({ item, lots: lots.get(item._id) ?? [], prices: prices.get(item._id) ?? [] }));
  }
}
