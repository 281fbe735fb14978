/*
 * Turns rows of product data into documents and cloud writes and stores them in a single commit.
 * The public methods all lead to write, which prepares the rows chunk by chunk: additions builds
 * new products with their opening records, while changes compares rows with what is stored and
 * keeps the differences. Chunks serve progress reports and bounded reads, not storage: the commit
 * comes after the last chunk, so a failure in any of them leaves nothing stored.
 */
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

/**
 * chunkData is the full list of chunks in each report, so index + 1 of chunkData.length tells how
 * far the preparation is.
 */
export type ImportProgress = (step: { collectionName: string; index: number; chunkData: unknown[][] }) => void;

/**
 * Histories stay pairs of product and fields here, because their ids need the position in the
 * whole import, which write knows.
 */
interface Written {
  docs: NewDocument[];
  histories: [item: ItemRecord, fields: FieldMap][];
  traces?: CloudWrite[];
}

type TraceLot = (lot: ImportedLot) => CloudWrite[];

const UPDATE_HISTORY = {
  title: 'นำเข้า/แก้ไข',
  remark: 'แก้ไขข้อมูลสินค้าโดยชุดสินค้า',
  historyType: 'item:update',
  unit: false,
  sumInStock: '',
};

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
  async importItems(
    created: readonly ItemData[],
    updated: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
    traceLot?: TraceLot,
  ): Promise<{ stocks?: ImportedLot[] }> {
    const written = await this.write(created, updated, isPushed, progress, traceLot);
    // `stocks` is undefined when nothing at all was written, and an empty list when documents were
    // written but no lots among them.
    return { stocks: written.length ? written.filter(isLot) : undefined };
  }

  createItems(rows: readonly ItemData[], isPushed = true, progress?: ImportProgress) {
    return this.importItems(rows, [], isPushed, progress);
  }

  /** Answers the products that were written; those that already are as the rows say are left alone. */
  async updateItems(
    rows: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
  ): Promise<Stored<ItemRecord>[]> {
    const written = await this.write([], rows, isPushed, progress);
    // The commit also answers prices, which this drops. A product of which just a price changed is
    // therefore not in the answer.
    return written.filter(({ _id }) => _id.startsWith(`${ITEMS}:`)) as Stored<ItemRecord>[];
  }

  private write(
    created: readonly ItemData[],
    updated: readonly ItemData[],
    sync: boolean,
    progress?: ImportProgress,
    traceLot: TraceLot = () => [],
  ): Promise<Stored<object>[]> {
    // Taken once, outside the part that is repeated, so that a repeat after a conflict gives the
    // histories the same ids.
    const now = timeStamp();
    const newChunks = chunkArray(created.filter(Boolean), CHUNK_SIZE);
    const chunkData = [...newChunks, ...chunkArray(updated.filter(Boolean), CHUNK_SIZE)];
    // Reading and comparing belong to the repeated part: a second attempt has to start from the
    // documents as they are by then. The lists begin empty again, and progress is reported anew.
    const commit = againOnConflict(async () => {
      const all: NewDocument[] = [];
      const cloud: CloudWrite[] = [];
      for (const [index, chunk] of chunkData.entries()) {
        progress?.({ collectionName: ITEMS, index, chunkData });
        // New and changed rows never share a chunk. 700 new and 300 changed rows make chunks of
        // 500, 200 and 300; newChunks.length is 2, so index 2 goes to changes.
        const isNew = index < newChunks.length;
        const { docs, histories, traces = [] } = isNew ? additions(chunk, now, traceLot) : await this.changes(chunk);
        all.push(...docs);
        // The position counts through the whole import: the entry at 7 in chunk 2 gets 2 * 500 + 7
        // = 1007, so no two entries share one.
        cloud.push(
          ...histories.map(([item, fields], at) => this.history(item, new Date(now), index * CHUNK_SIZE + at, fields)),
          ...traces,
        );
      }
      return all.length ? this.db.commit(all, cloud, { sync }) : [];
    });
    const context = { branchId: MAIN_BRANCH, itemCount: created.length + updated.length };
    return reported(created.length ? '[113.005]' : '[113.002]', context, commit);
  }

  private async changes(rows: ItemData[]): Promise<Written> {
    const ids = rows.flatMap(({ _id }) => _id ?? []);
    const read = await this.db.instance?.allDocs<Stored<ItemRecord>>({ keys: ids, include_docs: true });
    // A key that is missing or deleted brings no document; the check for units below then skips
    // its row, as it does a row without an id.
    const stored = new Map(read?.rows.map(({ id, doc }) => [id, doc!]));
    const prices = groupByProduct(
      (await this.prices.getItemPrices(ids)).filter(price => isOfBranch(price, MAIN_BRANCH)),
    );
    const written: Written = { docs: [], histories: [] };
    for (const row of rows) {
      const item = stored.get(row._id ?? '');
      if (!item?.units) continue;
      const now = timeStamp();
      const changed = changedItem(item, row, now);
      // Prices are worked out against the changed product where there is one, so that units the
      // row has just added are part of it.
      const docs = changedPrices(changed ?? item, row, prices.get(item._id) ?? [], now);
      if (changed) docs.unshift(changed);
      written.docs.push(...docs);
      // A change of price alone leaves a history too, though the product itself is not written.
      if (docs.length) written.histories.push([item, UPDATE_HISTORY]);
    }
    return written;
  }

  private history(item: ItemRecord, now: Date, position: number, fields: FieldMap): CloudWrite {
    // The key shows local time to the second, while createdAt is in UTC. Position 7 is written
    // "007"; 1007 keeps its four digits.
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

function additions(rows: ItemData[], now: string, traceLot: TraceLot): Written {
  const items = rows.map(row => newItem(row, now));
  // Relies on items and rows having the same order, as each product is matched with its row by
  // index.
  const others = items.flatMap((item, index) => openingRecords(item, rows[index]!.units ?? [], now));
  return {
    docs: [...items, ...others],
    histories: items.map(item => [item, creationHistory(item)]),
    traces: others.filter(isLot).flatMap(traceLot),
  };
}

function creationHistory(item: ItemData): FieldMap {
  const unit = item.units?.find(({ isDefault }) => isDefault);
  const named = unit?.name ? ` (${unit.name}/฿${item.defaultPrice})` : '';
  return {
    title: 'เพิ่มสินค้าใหม่เข้าระบบ',
    remark: `${item.name || item.displayName || ''}${named}`,
    historyType: 'item:create',
    unit,
    quantity: item.addedQuantity ?? null,
    sumInStock: item.addedQuantity ?? '',
  };
}

/**
 * Tells lots from the other documents by the prefix of their id, so it works on prepared and on
 * stored ones.
 */
const isLot = (doc: NewDocument): doc is ImportedLot => !!doc._id?.startsWith(`${INVENTORY_STOCKS}:`);
