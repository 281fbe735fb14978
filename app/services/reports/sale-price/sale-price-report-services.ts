/*
 * Makes the rows of a branch's price list from the local database. It reads the names of all
 * products, sorts them, then fetches units, prices and lots chunk by chunk and has priceRows turn
 * each product into rows. StoredReports calls it, passes on its progress and stores what it
 * returns.
 */
import { Injectable, inject } from '@angular/core';
import type { ItemRecord, PriceRecord, StockLot } from '../../../../contracts/rules';
import { LocalDatabase } from '../../../core/database';
import { compareNames } from '../../../core/text';
import { chunkArray } from '../../../core/utils';
import { InventoryServices } from '../../products';
import { INVENTORY_STOCKS, ITEMS, fieldsOfProducts, fieldsOfRecords, groupByProduct } from '../../shared';
import type { ReportContent, ReportGenerator, ReportRequest, ReportWork } from '../report-generator';
import { priceRows, type PriceRow } from './price-rows';

/** Products whose units, prices and lots are read at a time: the window draws, and a sale is stored, in between. */
const CHUNK_SIZE = 250;

/**
 * priceRows and the helpers it calls see only the fields listed here, so one that they come to
 * need has to be added.
 */
const OF_UNIT = ['itemId', 'unitId', 'unitName', 'branch', '$deletedAt', 'pricePerUnit'] as const;
const PRICE_FIELDS = [...OF_UNIT, 'isDefault', 'customerType'] as const;
const LOT_FIELDS = [
  ...OF_UNIT,
  ...(['branchId', 'canceledAt', 'orderIndex', 'quantity', 'costPerUnit'] as const),
  ...(['date', 'lotNo', 'manufacturedDate', 'expiredDate'] as const),
];

/** A branch's price list, as this computer has it at the moment of the request. */
@Injectable({ providedIn: 'root' })
export class SalePriceReportServices implements ReportGenerator {
  /**
   * Under this key REPORT_KINDS holds the collection, page size and error codes for storing.
   */
  readonly kind = 'salePrice';

  private readonly db = inject(LocalDatabase);
  private readonly inventory = inject(InventoryServices);

  async generate(_: ReportRequest, work: ReportWork): Promise<ReportContent<PriceRow> | undefined> {
    const items = await fieldsOfRecords<ItemRecord>(this.db, [`${ITEMS}:`], ['_id', 'name']);
    // Sorted before the cut into chunks: sorting the finished rows would part lots from their
    // units.
    items.sort((one, other) => compareNames(one.name, other.name));
    const rows: PriceRow[] = [];
    let done = 0;
    for (const chunk of chunkArray([...items], CHUNK_SIZE)) {
      const ids = chunk.map(({ _id }) => _id!);
      const [products, prices, lots] = await Promise.all([
        this.inventory.getItemRecords(ids),
        fieldsOfProducts<PriceRecord>(this.db, 'item_prices:', ids, PRICE_FIELDS).then(groupByProduct),
        fieldsOfProducts<StockLot>(this.db, `${INVENTORY_STOCKS}:`, ids, LOT_FIELDS).then(groupByProduct),
      ]);
      for (const item of products)
        rows.push(...priceRows(item, prices.get(item._id) ?? [], lots.get(item._id) ?? [], work.branchId));
      // Raised before it is reported: 600 products give 250, 500 and 600 of 600.
      work.reading((done += chunk.length), items.length);
    }
    // Counts units, not products or lots: a product with two named units adds 2. At 0 nothing gets
    // stored.
    const numItems = rows.filter(({ type }) => type === 'item').length;
    return numItems ? { rows, fields: { date: work.now, numItems } } : undefined;
  }
}
