import { Injectable, inject } from '@angular/core';
import { format } from 'date-fns';
import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import type { NewDocument } from '../../../contracts/database';
import { isOfBranch, MAIN_BRANCH, type ItemRecord } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { chunkArray } from '../../core/utils';
import { AppServices } from '../../platform/host';
import {
  againOnConflict,
  groupByProduct,
  INVENTORY_STOCKS,
  ITEM_HISTORIES,
  ITEMS,
  newCloudRecord,
  reported,
  timeStamp,
  type Stored,
} from '../shared';
import { changedItem, changedPrices, newItem, openingRecords, type ImportedLot } from './import-rows';
import { ItemPrices } from './item-prices';
import type { ItemData } from './records';

/** Rows that are prepared between two reports of progress. */
const CHUNK_SIZE = 500;

export type ImportProgress = (step: { collectionName: string; index: number; chunkData: unknown[][] }) => void;

interface Written {
  items: Stored<ItemRecord>[];
  others: NewDocument[];
  traces?: CloudWrite[];
}

/**
 * Products by the thousand: new ones with their opening stock, and changes of those already there. All rows are
 * stored, with their prices, lots and histories, or none.
 */
@Injectable({ providedIn: 'root' })
export class ItemImport {
  private readonly db = inject(LocalDatabase);
  private readonly app = inject(AppServices);
  private readonly prices = inject(ItemPrices);

  /**
   * Answers the opening lots as stored. `isPushed` is false for the demo account; `traceLot` gives the stock card's
   * line of each lot.
   */
  async createItems(
    rows: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
    traceLot: (lot: ImportedLot) => CloudWrite[] = () => [],
  ): Promise<{ stocks?: ImportedLot[] }> {
    const now = timeStamp();
    const written = await this.write(rows, isPushed, progress, '[113.005]', {
      build: async chunk => {
        const items = chunk.map(row => newItem(row, now));
        const others = items.flatMap((item, index) => openingRecords(item, chunk[index]!.units ?? [], now));
        return { items, others, traces: others.filter(isLot).flatMap(traceLot) };
      },
      history: item => {
        const unit = item.units?.find(({ isDefault }) => isDefault);
        const named = unit?.name ? ` (${unit.name}/฿${(item as ItemData).defaultPrice})` : '';
        const quantity = (item as ItemData).addedQuantity;
        return {
          title: 'เพิ่มสินค้าใหม่เข้าระบบ',
          remark: `${item.name || item.displayName || ''}${named}`,
          historyType: 'item:create',
          unit,
          quantity: quantity ?? null,
          sumInStock: quantity ?? '',
        };
      },
    });
    return { stocks: written.length ? written.filter(isLot) : undefined };
  }

  /** Answers the products that were written; those that already are as the rows say are left alone. */
  async updateItems(
    rows: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
  ): Promise<Stored<ItemRecord>[]> {
    const written = await this.write(rows, isPushed, progress, '[113.002]', {
      build: chunk => this.changes(chunk),
      history: () => ({
        title: 'นำเข้า/แก้ไข',
        remark: 'แก้ไขข้อมูลสินค้าโดยชุดสินค้า',
        historyType: 'item:update',
        unit: false,
        sumInStock: '',
      }),
    });
    return written.filter(({ _id }) => _id.startsWith(`${ITEMS}:`)) as Stored<ItemRecord>[];
  }

  private write(
    rows: readonly ItemData[],
    sync: boolean,
    progress: ImportProgress | undefined,
    code: string,
    { build, history }: { build(rows: ItemData[]): Promise<Written>; history(item: ItemRecord): FieldMap },
  ): Promise<Stored<object>[]> {
    const now = new Date();
    const chunkData = chunkArray(rows.filter(Boolean), CHUNK_SIZE);
    const commit = againOnConflict(async () => {
      const docs: NewDocument[] = [];
      const cloud: CloudWrite[] = [];
      for (const [index, chunk] of chunkData.entries()) {
        progress?.({ collectionName: ITEMS, index, chunkData });
        const { items, others, traces = [] } = await build(chunk);
        docs.push(...items, ...others);
        cloud.push(
          ...items.map((item, at) => this.history(item, now, index * CHUNK_SIZE + at, history(item))),
          ...traces,
        );
      }
      return this.db.commit(docs, cloud, { sync });
    });
    return reported(code, { branchId: MAIN_BRANCH, itemCount: rows.length }, commit);
  }

  private async changes(rows: ItemData[]): Promise<Written> {
    const ids = rows.flatMap(({ _id }) => _id ?? []);
    const read = await this.db.instance?.allDocs<Stored<ItemRecord>>({ keys: ids, include_docs: true });
    const stored = new Map(read?.rows.map(({ id, doc }) => [id, doc!]));
    const prices = groupByProduct(
      (await this.prices.getItemPrices(ids)).filter(price => isOfBranch(price, MAIN_BRANCH)),
    );
    const written: Written = { items: [], others: [] };
    for (const row of rows) {
      const item = stored.get(row._id ?? '');
      if (!item?.units) continue;
      const now = timeStamp();
      const changed = changedItem(item, row, now);
      if (changed) written.items.push(changed);
      written.others.push(...changedPrices(changed ?? item, row, prices.get(item._id) ?? [], now));
    }
    return written;
  }

  private history(item: ItemRecord, now: Date, position: number, fields: FieldMap): CloudWrite {
    const key = `${item._id}::${format(now, 'yyMMdd:HH:mm:ss')}:${String(position).padStart(3, '0')}`;
    const time = now.toISOString();
    const { _id = '', name = '' } = this.app.user ?? {};
    return newCloudRecord(ITEM_HISTORIES, {
      _id: `item_histories:${key}`,
      key,
      type: 'item_history',
      ...fields,
      user: { _id, name },
      branch: { _id: MAIN_BRANCH, branchId: MAIN_BRANCH },
      createdAt: time,
      $updatedAt: time,
      $syncedAt: null,
      itemId: item._id,
    });
  }
}

const isLot = (doc: NewDocument): doc is ImportedLot => !!doc._id?.startsWith(`${INVENTORY_STOCKS}:`);
