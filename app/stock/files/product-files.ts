/*
 * Stands between the product file and the database. For an import, catalogueFor gathers what the
 * rows are checked and planned against, and import then stores the finished plan. An export goes
 * the other way: it chooses among all products, reads their prices and lots in chunks, and turns
 * them into text. Both directions share priced(), which joins products to their categories and
 * prices, while only the export adds lots. What the user may see or change is asked of Rights on
 * each call.
 */
import { Injectable, inject } from '@angular/core';
import {
  MAIN_BRANCH,
  isOfBranch,
  type CategoryLink,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
} from '../../../contracts/rules';
import { ProductPriceCache } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { chunkArray } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { CategoryServices } from '../../services/categories';
import { InventoryServices, prepareItemDoc, type ImportProgress } from '../../services/products';
import { fieldsOfProducts, groupByProduct } from '../../services/shared';
import { StockOperations } from '../../services/stock';
import { Rights } from '../../store';
import { csvFile } from '../../widgets/csv/write-csv';
import { exportRows, isChosen, type ExportChoice, type FiledProduct } from './export-rows';
import type { Catalogue, ImportPlan } from './import-plan';
import { createCSVTemplate, nameOf, type ProductRow } from './product-columns';

/** Products whose prices and lots are read at a time: the window draws in between. */
const CHUNK_SIZE = 500;

/**
 * What tells to which product, unit and branch a price or a lot belongs; both lists below build on
 * it.
 */
const OF_UNIT = ['itemId', 'unitId', 'unitName', 'branch'] as const;
const PRICE_FIELDS = [...OF_UNIT, 'isDefault', 'customerType', 'pricePerUnit'] as const;
const LOT_FIELDS = [...OF_UNIT, 'branchId', 'quantity', 'canceledAt'] as const;

type ListedItem = Omit<ItemRecord, 'slug'> & { _id: string };

/**
 * Undefined both for a product without a category and for one whose category is no longer in the
 * list.
 */
const categoryNameOf = (item: ItemRecord, categories: readonly CategoryLink[]) =>
  categories.find(({ _id }) => _id === item.category?._id)?.name;

/** Reads and writes the catalogue for the product file. Whatever can't be read rejects: that is not "none". */
@Injectable({ providedIn: 'root' })
export class ProductFiles {
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly rights = inject(Rights);
  private readonly items = inject(InventoryServices);
  private readonly categories = inject(CategoryServices);
  private readonly db = inject(LocalDatabase);
  private readonly operations = inject(StockOperations);

  /** By name. */
  async allItems(): Promise<ListedItem[]> {
    return (await this.items.getItems(null, null, null, 'displayName', null, null, {}, true)).items;
  }

  /** The stored products whose ID one of the rows carries, or whose name a row would give to another. */
  async itemsOf(rows: readonly ProductRow[]): Promise<ListedItem[]> {
    // Rows without an ID drop out here. An ID that several unit rows share ends up as one entry in
    // the map.
    const own = (await this.items.getItemRecords(rows.flatMap(({ _id }) => _id || []))).map(prepareItemDoc);
    const items = new Map(own.map(item => [item._id, item]));
    // Names are looked up for new rows and renamed ones only. A row that still has its stored name
    // is skipped, so an unchanged export needs no search by name.
    const newNames = rows.filter(row => items.get(row._id ?? '')?.displayName !== nameOf(row)).map(nameOf);
    for (const item of await this.items.findItemsNamed(newNames)) items.set(item._id, prepareItemDoc(item));
    return [...items.values()];
  }

  /**
   * `items` also holds products found by name alone, which is how a clash with an existing name
   * shows up. `named` is limited to those whose ID a row carries, and only their prices are read.
   */
  async catalogueFor(rows: readonly ProductRow[]): Promise<Catalogue> {
    const [items, categories] = await Promise.all([this.itemsOf(rows), this.categories.getCategories()]);
    const ids = new Set(rows.map(({ _id }) => _id));
    const named = await this.priced(
      items.filter(({ _id }) => ids.has(_id)),
      categories,
    );
    return {
      items,
      categories,
      named: new Map(named.map(product => [product.item._id!, product])),
      arePricesLocked: !this.rights.may('changePrices'),
    };
  }

  /** All of it or nothing. */
  async import({ created, updated }: ImportPlan, progress?: ImportProgress): Promise<void> {
    // Created and updated products go in one call, so a conflict in a new one also leaves the
    // stored ones as they were.
    await this.operations.importItems(created, true, progress, updated);
    // Reached only when the import succeeded: a rejection above leaves the cache as it is.
    ProductPriceCache.ClearProductPrices();
  }

  /** The file's text; nothing when no product is chosen. */
  async export(choice: ExportChoice, progress?: (done: number, all: number) => void): Promise<string | undefined> {
    const [items, categories] = await Promise.all([this.allItems(), this.categories.getCategories()]);
    const chosen = items.filter(item => isChosen(item, categoryNameOf(item, categories), choice));
    const withCosts = this.rights.seesCosts(await this.auth.getProfile());
    // Shared by all chunks, which may finish in any order. With chunks of 500, 500 and 200
    // products, progress could report 200, 700 and then 1200 of 1200.
    let done = 0;
    // All are asked for at once: the host reads on while the page writes the rows of those that have come.
    const chunks = chunkArray([...chosen], CHUNK_SIZE).map(async chunk => {
      const rows = (await this.stocked(chunk, categories)).flatMap(product => exportRows(product, withCosts));
      progress?.((done += chunk.length), chosen.length);
      return rows;
    });
    // Promise.all keeps the order of the chunks, not of their arrival, so the rows stay sorted by
    // product name. One failed chunk rejects the whole export.
    const rows = (await Promise.all(chunks)).flat();
    return rows.length ? csvFile([createCSVTemplate(), ...rows]) : undefined;
  }

  private async stocked(items: readonly ListedItem[], categories: readonly CategoryLink[]): Promise<FiledProduct[]> {
    const branchId = this.app.branch?._id || MAIN_BRANCH;
    const ids = items.map(({ _id }) => _id);
    // The first result is the priced products; the rest are lots, one list for each of the two
    // prefixes, joined below.
    const [products, ...allLots] = await Promise.all([
      this.priced(items, categories),
      ...['inventory_stocks:', 'inventory_stocks:pending:'].map(prefix =>
        fieldsOfProducts<StockLot>(this.db, prefix, ids, LOT_FIELDS),
      ),
    ]);
    // Other branches are filtered out before grouping, so their stock can't enter the quantities
    // of this one.
    const lots = groupByProduct(allLots.flat().filter(lot => isOfBranch(lot, branchId)));
    return products.map(product => ({ ...product, lots: lots.get(product.item._id!) ?? [] }));
  }

  /**
   * Keeps the order of `items` and doesn't filter prices by branch, unlike the lots in stocked().
   * `lots` stays empty for an import; stocked() replaces it for an export.
   */
  private async priced(items: readonly ListedItem[], categories: readonly CategoryLink[]): Promise<FiledProduct[]> {
    const ids = items.map(({ _id }) => _id);
    const prices = groupByProduct(await fieldsOfProducts<PriceRecord>(this.db, 'item_prices:', ids, PRICE_FIELDS));
    return items.map(item => ({
      item,
      categoryName: categoryNameOf(item, categories),
      prices: prices.get(item._id) ?? [],
      lots: [],
    }));
  }
}
