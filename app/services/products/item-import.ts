import { Injectable, inject } from '@angular/core';
import { format } from 'date-fns';
import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import type { NewDocument } from '../../../contracts/database';
import {
  amountOrNull,
  isOfBranch,
  isOfUnit,
  MAIN_BRANCH,
  toNumber,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { isDefaultPrice } from '../../core/documents';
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
import { defaultPrice } from './default-price';
import { ItemPrices } from './item-prices';
import { picturesAfter } from './item-pictures';
import { derivedFields } from './item-texts';
import type { ImportedUnit, ItemData } from './records';

/** Rows that are written together: all of them with their prices, lots and histories, or none. */
const CHUNK_SIZE = 500;

export type ImportProgress = (step: { collectionName: string; index: number; chunkData: unknown[][] }) => void;

/** An opening lot also tells how many smallest units its unit holds. */
export type ImportedLot = Stored<StockLot> & { unitContains?: number };

interface Written {
  items: Stored<ItemRecord>[];
  others: NewDocument[];
}

/** What a row may set of a product that is stored already. */
const NOT_OVER_STORED = ['_id', '_rev', '_attachments', 'units', 'stock', 'addedQuantity', 'pictureURL', '$createdAt'];

const COMPARED = [
  ...['displayName', 'itemType', 'commonName', 'shortName', 'status', 'noticeExpireBeforeDays', 'treatmentClasses'],
  ...['reports', 'category', 'dosageUnitName', 'dosage', 'times', 'hours', 'beforeMeals', 'afterMeals'],
  ...['immediatelyAfterMeals', 'numBreakfast', 'numLunch', 'numDinner', 'numBeforeBed', 'medicineDescription'],
  ...['suggestion', 'remarkSeller', 'remarkDistributor'],
];

const UNIT_FIELDS = ['name', 'costPerUnit', 'sku', 'barcode', 'weight', 'weightUnit', 'shelf', 'rows'] as const;

/** Products by the thousand: new ones with their opening stock, and changes of those already there. */
@Injectable({ providedIn: 'root' })
export class ItemImport {
  private readonly db = inject(LocalDatabase);
  private readonly app = inject(AppServices);
  private readonly prices = inject(ItemPrices);

  /** Answers the opening lots as stored. `isPushed` is false for the demo account. */
  async createItems(
    rows: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
  ): Promise<{ stocks?: ImportedLot[] }> {
    const now = timeStamp();
    const written = await this.write(rows, isPushed, progress, '[113.005]', {
      build: async chunk => {
        const items = chunk.map(row => newItem(row, now));
        const others = items.flatMap((item, index) => openingRecords(item, chunk[index]!.units ?? [], now));
        return { items, others };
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
    return { stocks: written.length ? (written.filter(isLot) as ImportedLot[]) : undefined };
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

  private async write(
    rows: readonly ItemData[],
    sync: boolean,
    progress: ImportProgress | undefined,
    code: string,
    { build, history }: { build(rows: ItemData[]): Promise<Written>; history(item: ItemRecord): FieldMap },
  ): Promise<Stored<object>[]> {
    const now = new Date();
    const chunkData = chunkArray(rows.filter(Boolean), CHUNK_SIZE);
    const written: Stored<object>[] = [];
    for (const [index, chunk] of chunkData.entries()) {
      progress?.({ collectionName: ITEMS, index, chunkData });
      const commit = againOnConflict(async () => {
        const { items, others } = await build(chunk);
        const histories = items.map((item, position) =>
          this.history(item, now, index * CHUNK_SIZE + position, history(item)),
        );
        return this.db.commit([...items, ...others], histories, { sync });
      });
      written.push(...(await reported(code, { branchId: MAIN_BRANCH, itemCount: rows.length }, commit)));
    }
    return written;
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

const isLot = ({ _id }: Stored<object>) => _id.startsWith(`${INVENTORY_STOCKS}:`);

function newItem({ stock: _, pictureURL, ...row }: ItemData, now: string): Stored<ItemRecord> {
  const units = (row.units ?? []).filter(Boolean).map((unit, index) => ({
    ...unit,
    _id: unit._id || `item_units:${row._id}:${now}:${index}`,
    contains: containedIn(unit),
  }));
  const item = { ...row, _id: row._id!, units, name: row.displayName, category: row.category ?? null, type: 'item' };
  return { ...item, ...derivedFields(item, now), pictureURL: '', _attachments: picturesAfter(pictureURL, undefined) };
}

/** A walk-in price for every unit, and a lot for each that has stock. */
function openingRecords(item: Stored<ItemRecord>, units: ImportedUnit[], now: string): NewDocument[] {
  return (item.units ?? []).flatMap((unit, index) => {
    const price = defaultPrice(item, unit, toNumber(unit.pricePerUnit), now);
    const quantity = toNumber(units[index]?.addedQuantity);
    return unit.name && quantity ? [price, openingLot(item, unit, quantity, now)] : [price];
  });
}

function openingLot(item: Stored<ItemRecord>, unit: UnitRecord, quantity: number, now: string): ImportedLot {
  return {
    _id: `inventory_stocks:${item._id}:${MAIN_BRANCH}:${unit._id}:${now}:0`,
    type: 'inventory_stock',
    itemId: item._id,
    unitId: unit._id,
    unitName: unit.name,
    unitContains: unit.contains,
    min: 0,
    date: now,
    quantity,
    addedQuantity: quantity,
    negative: quantity < 0,
    remark: 'เพิ่มสต๊อกสินค้าจากการนำเข้าข้อมูลสินค้า (IMPORT)',
    manufacturedDate: '',
    expiredDate: '',
    orderIndex: 0,
    isUsed: true,
    branch: { _id: MAIN_BRANCH, branchId: MAIN_BRANCH },
    $createdAt: now,
    $updatedAt: now,
    $syncedAt: null,
  };
}

/** Whether the row says anything new about the product itself. Lists and objects of a row always count as new. */
export function hasItemUpdate(stored: object, row: object): boolean {
  const [before, after] = [stored, row] as Record<string, unknown>[];
  return COMPARED.some(field => after![field] !== undefined && before![field] !== after![field]);
}

function changedItem(stored: Stored<ItemRecord>, row: ItemData, now: string): Stored<ItemRecord> | undefined {
  const units = changedUnits(stored, row.units ?? [], now);
  const isUpdated = hasItemUpdate(stored, row);
  if (!isUpdated && units === stored.units) return undefined;
  const fields = Object.entries(row).filter(([name]) => isUpdated && !NOT_OVER_STORED.includes(name));
  const item = { ...stored, ...Object.fromEntries(fields), units };
  item.name = (isUpdated && row.displayName) || stored.name;
  return { ...item, ...derivedFields(item, now), $updatedAt: now, $syncedAt: null };
}

/** The stored units with what the rows of the same name say, and those that are new; the same list when all is as it was. */
function changedUnits(stored: Stored<ItemRecord>, rows: ImportedUnit[], now: string): UnitRecord[] {
  const units = [...stored.units!];
  let isChanged = false;
  for (const row of rows) {
    const given = UNIT_FIELDS.filter(name => row[name] !== undefined);
    const valueOf = (name: (typeof UNIT_FIELDS)[number]) => (name === 'barcode' ? row.barcode || null : row[name]);
    const fields: UnitRecord = Object.fromEntries(given.map(name => [name, valueOf(name)]));
    const index = units.findIndex(({ name }) => name === row.name);
    const unit = units[index];
    if (unit && given.every(name => unit[name] === fields[name])) continue;
    isChanged = true;
    if (unit) units[index] = { ...unit, ...fields };
    else units.push({ _id: `item_units:${stored._id}:${now}:${units.length}`, ...fields, contains: containedIn(row) });
  }
  return isChanged ? units : stored.units!;
}

/** The main branch's walk-in price of each unit, where the row gives another one. A row without a price keeps it. */
function changedPrices(
  item: Stored<ItemRecord>,
  row: ItemData,
  prices: Stored<PriceRecord>[],
  now: string,
): NewDocument[] {
  return (row.units ?? []).flatMap(({ name, pricePerUnit }): NewDocument[] => {
    const unit = item.units?.find(unit => unit.name === name);
    const amount = amountOrNull(pricePerUnit);
    if (!unit) return [];
    const price = prices.find(price => isOfUnit(price, unit) && isDefaultPrice(price));
    if (!price) return [defaultPrice(item, unit, amount, now)];
    if (amount === null || amount === price.pricePerUnit) return [];
    return [{ ...price, pricePerUnit: amount, $updatedAt: now, $syncedAt: null }];
  });
}

const containedIn = ({ contains }: UnitRecord) => (toNumber(contains) > 0 ? toNumber(contains) : 1);
