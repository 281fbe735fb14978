/*
 * Reads and changes the selling prices of products in the local database and records each
 * addition, change and deletion made with a unit as a history. Adding and changing first compare
 * the price with the product's other prices, so that one branch, unit and customer type don't get
 * two. Price and history go out in one write, and the cache of product prices is cleared
 * afterwards, since it may hold the former figures. Changing and deleting read the stored record
 * again and use its revision, not the caller's.
 */
import { Injectable, inject } from '@angular/core';
import type { BranchLink, PriceRecord, UnitRecord } from '../../../contracts/rules';
import { ProductPriceCache } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { TranslationTables, textOf } from '../../platform/texts';
import {
  editRecord,
  failure,
  readRecord,
  recordsOfProducts,
  report,
  reported,
  requireRecord,
  timeStamp,
  type Stored,
} from '../shared';
import { historyWrite, ItemHistories } from './item-histories';
import type { ItemHistory, PriceData } from './records';

type Product = { _id?: string };

/** Selling prices: one for each product, branch, unit and customer type. */
@Injectable({ providedIn: 'root' })
export class ItemPrices {
  private readonly db = inject(LocalDatabase);
  private readonly histories = inject(ItemHistories);

  /** Of one product, of several, or ("items") of all. */
  getItemPrices(itemIds: string | readonly string[], branchPart?: string | null): Promise<Stored<PriceRecord>[]> {
    return recordsOfProducts(this.db, 'item_prices:', itemIds, branchPart);
  }

  getAllItemPricesByItemId(itemId: string | undefined): Promise<Stored<PriceRecord>[]> {
    // A failed read also gives an empty list, so an empty answer doesn't prove that the product
    // has no prices.
    return this.getItemPrices(itemId ?? []).catch(() => []);
  }

  async addPrice(
    item: Product,
    unit: UnitRecord,
    data: PriceData,
    branch: BranchLink,
    isSaved = true,
  ): Promise<{ history: ItemHistory; price: PriceRecord }> {
    // A stored price that carries a unit id is matched by that id alone; the name decides just for
    // a price without one.
    const isOfThisUnit = ({ unitId, unitName }: PriceRecord) => (unitId ? unitId === unit._id : unitName === unit.name);
    const known = await this.getItemPrices(item._id ?? []);
    if (known.some(price => isOfThisUnit(price) && isSameClass(price, data, branch)))
      throw failure('already_exist_customer_type', 'addPrice', { price: data });

    const now = timeStamp();
    // `data` is spread late, so a field it carries replaces the one worked out above it, while
    // `_id` comes last and stays. For product `items:1`, branch `b1`, unit `u1` and time `T` the
    // id is `item_prices:items:1:b1:u1:T:0`.
    const price = {
      itemId: item._id,
      unitId: unit._id,
      unitName: unit.name,
      date: now,
      branch: { branchId: branch._id || '', branchName: branch.branchName || '' },
      ...data,
      _id: `item_prices:${item._id}:${branch._id}:${unit._id}:${now}:0`,
    };
    const history = this.histories.addItemHistory({
      item,
      unit,
      branch,
      title: 'เพิ่มราคาขายใหม่',
      remark: `ราคาขาย ${await priceInWords(data, unit)}`,
      historyType: 'price:create',
    });
    const context = { itemId: item._id, unitId: unit._id, branchId: branch._id };
    // With `isSaved` false the price is merely handed back and not stored, yet its history is
    // still written.
    const written = this.db.commit(isSaved ? [price] : [], [historyWrite(history)]);
    await reported(isSaved ? '[111.009]' : '[111.008]', context, written);
    ProductPriceCache.ClearProductPrices();
    return { history, price };
  }

  async updatePrice(item: Product, unit: UnitRecord, data: PriceData, branch?: BranchLink | null): Promise<true> {
    const isOfThisUnit = ({ unitId, unitName }: PriceRecord) =>
      unit._id ? unitId === unit._id : unitName === unit.name;
    const notFound = failure('not_found_price', 'updatePrice', { price: data });
    const edit = editRecord<PriceRecord>(
      this.db,
      () => requireRecord(this.db, data._id, notFound),
      async stored => {
        const resultPrices = await this.getItemPrices(item._id ?? []);
        // The price being changed is left out, or it would collide with itself whenever its branch
        // and customer type stay the same.
        const others = resultPrices.filter(({ _id }) => _id !== stored._id);
        if (others.some(price => isOfThisUnit(price) && isSameClass(price, data, branch)))
          throw failure('already_exist_customer_type', 'updatePrice', { resultPrices, price: data });
        const history = this.histories.entry({
          item,
          unit,
          branch,
          title: 'แก้ไขราคาขาย',
          remark: `หน่วยนับ ${unit.name}`,
          historyType: 'price:update',
          oldData: stored,
          newData: data,
          keys: ['pricePerUnit', 'customerType'],
        });
        // Id and revision of the record just read come last: an older revision inside `data` would
        // turn the write into a conflict.
        const record = { ...stored, ...data, itemId: item._id, _id: stored._id, _rev: stored._rev };
        return { record, cloud: [history] };
      },
    );
    await reported('[111.010]', { itemId: item._id, priceId: data._id }, edit);
    ProductPriceCache.ClearProductPrices();
    return true;
  }

  /** Without a unit no history is written: the price goes with something else that has one. */
  async deletePrice(item: Product, price: PriceRecord, unit?: UnitRecord | null): Promise<true> {
    const notFound = failure('not_found_price', 'deletePrice', { price });
    const edit = editRecord<PriceRecord>(
      this.db,
      () => requireRecord(this.db, price._id, notFound),
      async ({ _id, _rev, branch }) => {
        // The branch of the history comes from the stored price, not from the one passed in.
        const history = unit && {
          item,
          unit,
          branch: { _id: branch?.branchId || '', branchName: branch?.branchName || '' },
          title: 'ลบราคาขาย',
          remark: await priceInWords(price, unit),
          historyType: 'price:delete',
        };
        return { record: { _id, _rev, _deleted: true }, cloud: history ? [this.histories.entry(history)] : [] };
      },
    );
    await reported('[111.007]', { priceId: price._id }, edit);
    ProductPriceCache.ClearProductPrices();
    return true;
  }

  getPriceDat(priceId: string): Promise<Stored<PriceRecord> | false> {
    return readRecord<PriceRecord>(this.db, priceId).then(price => price ?? false);
  }

  /**
   * Callers have to look at the result: a missing id or revision and a failed write both answer
   * false instead of throwing.
   */
  async updatePriceDat(price: PriceRecord): Promise<boolean> {
    if (!price._id || !price._rev) {
      Logger.warn('A price without id or revision is not updated', price._id);
      return false;
    }
    try {
      await this.db.update(price._id, price._rev, price);
      return true;
    } catch (error) {
      report('[113.015]', error, { priceId: price._id });
      return false;
    }
  }
}

/** Whether a stored price already serves this branch and customer type. */
function isSameClass(price: PriceRecord, data: PriceData, branch?: BranchLink | null): boolean {
  // No branch counts as the empty id, which `addPrice` also stores for a branch without one. A
  // price without a `branch` never matches. For branch `b1` and customer type `A`, a price whose
  // `branchId` or `_id` is `b1` matches with type `A` but not with type `B`.
  const branchId = branch?._id ?? '';
  const isOfThisBranch = !!price.branch && [price.branch.branchId, price.branch._id].includes(branchId);
  return isOfThisBranch && price.customerType === data.customerType;
}

/** Histories are kept in Thai, whatever language the pages speak. */
async function priceInWords({ customerTypeText: key, pricePerUnit }: PriceData, unit: UnitRecord): Promise<string> {
  // A key without a Thai text stands for itself, so the history still tells the customer type.
  const customerType = key ? textOf(await TranslationTables.table('th-TH'), key) || key : '';
  // Without a customer type the text would begin with a blank, which `trim` takes off: 25 for the
  // unit `box` gives `฿25 ของหน่วยนับ box`.
  return `${customerType} ฿${pricePerUnit} ของหน่วยนับ ${unit.name}`.trim();
}
