/*
 * Answers what was in stock of an item when a day began. A snapshot stored in the cloud for that
 * very day is returned as it is; otherwise the current lots are merged into one stock, the
 * movements since that day are subtracted from it, and the result is stored as a new snapshot
 * under a random key. The balance is kept twice, in the queried unit and in base units, and the
 * same query conditions narrow snapshots, lots and movements alike.
 */
import { Injectable, inject } from '@angular/core';
import { endOfDay, startOfDay } from 'date-fns';
import type { Condition } from '../../../contracts/cloud';
import { isOfUnit, toNumber, withoutNoise, type ItemRecord, type StockLot } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { isPresent } from '../../core/records';
import { readDate } from '../../core/utils';
import { INVENTORY_STOCKS, readRecord, readWindow } from '../shared';
import { SnapshotSource, type BalanceSnapshot } from './snapshot-record';
import { StatementCalculator, type StatementMovement } from './statement-calculator';

const SNAPSHOTS = 'inventory_balance_snapshots';
const MOVEMENTS = 'inventory_movements';
const MOST_LOTS = 1000;

/**
 * Filters left empty narrow nothing. Once a unit id is given, the unit name is no longer part of
 * the cloud queries.
 */
export interface SnapshotQuery {
  itemId: string;
  branchId?: string | null;
  warehouseId?: string | null;
  unitId?: string | null;
  unitName?: string | null;
  startDate?: Date | string | null;
  endDate?: Date | string | null;
}

type CloudLot = StockLot & {
  _id: string;
  warehouseId?: string;
  baseQuantity?: number;
  baseBalance?: number;
  unitContains?: number;
  contains?: number;
};

/** The lots of a unit as one, with what they hold together. */
export type MergedStock = CloudLot & { quantity: number; baseQuantity: number; mergedStockIds: string[] };

type MovementRecord = StatementMovement & { qty?: number; deleted?: boolean; status?: string };

const VOID = ['cancelled', 'canceled', 'void'];

/**
 * What a branch had of a unit when a day began. Movements are younger than the stock, so it is counted backwards: the
 * lots of now, less everything that has moved since.
 */
@Injectable({ providedIn: 'root' })
export class InventoryBalanceSnapshotService {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);

  async getOrCreateOpeningSnapshot(query: SnapshotQuery): Promise<BalanceSnapshot> {
    const now = new Date();
    const asOf = startOfDay(readDate(query.startDate) ?? now);
    const found = await this.findSnapshot({ ...query, asOf });
    // The search also returns snapshots of earlier days, whose balance lacks what moved in
    // between, so only one of this very day will do.
    if (found && StatementCalculator.isSameSnapshotDate(found.asOf, asOf)) return found;

    const lots = await this.findCurrentStock(query);
    const stock = this.mergedStocksToStock(lots, await this.contentsOf(query));
    const key = crypto.randomUUID();
    return this.saveSnapshot(key, {
      _id: `${SNAPSHOTS}:${key}`,
      itemId: query.itemId,
      branchId: query.branchId || stock?.branch?.branchId || stock?.branchId || null,
      unitId: query.unitId || stock?.unitId || stock?.unit?._id || null,
      unitName: query.unitName || stock?.unitName || stock?.unit?.name || null,
      balance: await this.calculateOpeningBalanceFromCurrentStock(stock, { ...query, startDate: asOf }),
      baseBalance: await this.calculateOpeningBaseBalanceFromCurrentStock(stock, { ...query, startDate: asOf }),
      asOf,
      source: SnapshotSource.LEGACY_INVENTORY_STOCK,
      stockIds: stock?.mergedStockIds ?? [],
      createdAt: now,
      updatedAt: now,
    });
  }

  /** The latest snapshot of that day or before it. */
  async findSnapshot({ asOf, ...query }: SnapshotQuery & { asOf: Date }): Promise<BalanceSnapshot | null> {
    const { docs } = await this.cloud.getDataListOnCloud<BalanceSnapshot>(
      SNAPSHOTS,
      [...conditionsOf(query), ['asOf', '<=', asOf]],
      selection => selection.orderBy('asOf', 'desc').limit(1),
    );
    const found = docs[0]?.data();
    return found ? { ...found, _id: found._id || docs[0]!.key } : null;
  }

  /** The lots of now, sold goods that the server has yet to take from them included. */
  async findCurrentStock(query: SnapshotQuery): Promise<CloudLot[]> {
    const { docs } = await this.cloud.getDataListOnCloud<CloudLot>(
      INVENTORY_STOCKS,
      [['_deleted', '==', false], ...conditionsOf(query, 'branch.branchId')],
      selection => selection.limit(MOST_LOTS),
    );
    return docs.flatMap(doc => {
      const lot = doc.data()!;
      // Cancelled lots aren't excluded by the query, so they are left out here.
      return lot.canceledAt ? [] : [{ ...lot, _id: lot._id || doc.key }];
    });
  }

  /**
   * Adds the lots up and takes the descriptive fields from one of them. Two lots of 3 and 2 with
   * no base figures or contents of their own, at 10 base units each, become quantity 5 and
   * baseQuantity 3 × 10 + 2 × 10 = 50. No lots give null.
   */
  mergedStocksToStock(lots: readonly CloudLot[], contents = 1): MergedStock | null {
    const [first, ...others] = lots;
    if (!first) return null;
    // The first lot lends its fields unless it lacks a unit id or unit name that a later one has:
    // a new snapshot may take its unit from here.
    let shown = first;
    for (const lot of others) {
      if (!shown.unitId && lot.unitId) shown = lot;
      if (!shown.unit?.name && lot.unit?.name) shown = lot;
    }
    const ids = lots.map(({ _id }) => _id).filter(Boolean);
    return {
      ...shown,
      _id: ids.join(','),
      quantity: sumOf(lots.map(({ quantity }) => toNumber(quantity))),
      baseQuantity: sumOf(lots.map(lot => baseQuantityOf(lot, contents))),
      mergedStockIds: ids,
    };
  }

  /**
   * Subtracting the signed sum undoes the movements: with 12 held now and movements of +5 and -3
   * since, the day began with 12 - 2 = 10.
   */
  async calculateOpeningBalanceFromCurrentStock(stock: CloudLot | null, query: SnapshotQuery): Promise<number> {
    if (!stock) return 0;
    const moved = await this.sumMovementsFromStartDateToNow({ ...query, qtyMode: 'normal' });
    return withoutNoise(firstNumber(stock.quantity, stock.sumInStock) - moved);
  }

  async calculateOpeningBaseBalanceFromCurrentStock(stock: CloudLot | null, query: SnapshotQuery): Promise<number> {
    const moved = await this.sumMovementsFromStartDateToNow({ ...query, qtyMode: 'base' });
    const held = firstNumber(stock?.baseQuantity, stock?.baseBalance, stock?.sumInStock, stock?.quantity);
    return withoutNoise(held - moved);
  }

  /** Every movement since the start of the day counts, however many there are. */
  async sumMovementsFromStartDateToNow(query: SnapshotQuery & { qtyMode: 'normal' | 'base' }): Promise<number> {
    // Without a start date there is no window to read, and nothing counts as moved.
    const start = readDate(query.startDate);
    if (!start) return 0;
    // Whole days on both ends: a start date of 3 May, 14:00 still takes in what moved that
    // morning.
    const conditions: Condition[] = [
      ...conditionsOf(query),
      ['occurredAt', '>=', startOfDay(start)],
      ['occurredAt', '<=', endOfDay(new Date())],
    ];
    const docs = await readWindow<MovementRecord>(this.cloud, MOVEMENTS, conditions, 'occurredAt');
    const movements = docs.flatMap(doc => doc.data() ?? []);
    // Deleted and voided movements are read along with the rest and must drop out before the sum,
    // or they would shift the opening balance.
    return sumOf(
      movements
        .filter(({ _deleted, deleted, status }) => !_deleted && !deleted && !VOID.includes(status ?? ''))
        .map(({ quantity, qty, baseQuantity }) =>
          query.qtyMode === 'base' ? toNumber(baseQuantity) : firstNumber(quantity, qty),
        ),
    );
  }

  async saveSnapshot(key: string, snapshot: BalanceSnapshot): Promise<BalanceSnapshot> {
    await this.cloud.add(SNAPSHOTS, key, snapshot);
    return snapshot;
  }

  /** How many smallest units the product's unit holds: lots themselves rarely say. */
  private async contentsOf({ itemId, unitId, unitName }: SnapshotQuery): Promise<number> {
    const product = await readRecord<ItemRecord>(this.db, itemId);
    // A product that can't be read, an unknown unit and contents of 0 all end as 1, so a lot's
    // quantity then counts as base units unchanged.
    return toNumber(product?.units?.find(unit => isOfUnit({ unitId, unitName }, unit))?.contains) || 1;
  }
}

/**
 * Lots keep their branch id in a nested object, so their query passes its own path for it.
 */
function conditionsOf(query: SnapshotQuery, branchField = 'branchId'): Condition[] {
  const { itemId, branchId, warehouseId, unitId, unitName } = query;
  const conditions: Condition[] = [['itemId', '==', itemId]];
  if (branchId) conditions.push([branchField, '==', branchId]);
  if (warehouseId) conditions.push(['warehouseId', '==', warehouseId]);
  if (unitId) conditions.push(['unitId', '==', unitId]);
  else if (unitName) conditions.push(['unitName', '==', unitName]);
  return conditions;
}

function baseQuantityOf(lot: CloudLot, contents: number): number {
  const unit = lot.unit as { contains?: number; unitContains?: number } | undefined;
  // What the lot itself says of its contents goes before the product's.
  const held = [unit?.contains, unit?.unitContains, lot.unitContains, lot.contains].find(isPresent) ?? contents;
  // A base figure of 0 counts as none: the quantity times the contents is used instead, so 3 with
  // contents of 10 gives 30.
  return firstNumber(lot.baseQuantity, lot.baseBalance) || toNumber(lot.quantity) * toNumber(held);
}

const firstNumber = (...values: unknown[]): number => toNumber(values.find(isPresent));
const sumOf = (quantities: number[]): number => withoutNoise(quantities.reduce((sum, quantity) => sum + quantity, 0));
