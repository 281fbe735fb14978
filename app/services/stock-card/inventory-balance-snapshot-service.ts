/*
 * Gives the opening stock of an item for a day, in the queried unit and in base units. A snapshot
 * already stored for that day is returned with the movements added that were synced after it;
 * without one, the current lots are merged, the movements since the day began are taken off, and
 * the result is stored. Lots and movements come from separate reads, so the count is repeated
 * until the lots read before and after it agree. The demo account's lots come from the stock
 * service instead of the cloud.
 */
import { Injectable, inject } from '@angular/core';
import { endOfDay, startOfDay } from 'date-fns';
import type { Condition } from '../../../contracts/cloud';
import { sameValue } from '../../../contracts/record-changes';
import { isOfBranch, isOfUnit, toNumber, withoutNoise, type ItemRecord, type StockLot } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { isPresent } from '../../core/records';
import { readDate } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { INVENTORY_STOCKS, readRecord, readWindow } from '../shared';
import { StockInventoryServices } from '../stock';
import { SnapshotSource, type BalanceSnapshot } from './snapshot-record';
import { StatementCalculator, type StatementMovement } from './statement-calculator';

const SNAPSHOTS = 'inventory_balance_snapshots';
const MOVEMENTS = 'inventory_movements';
const MOST_LOTS = 1000;

export interface SnapshotQuery {
  itemId: string;
  branchId?: string | null;
  warehouseId?: string | null;
  unitId?: string | null;
  unitName?: string | null;
  /**
   * A start date that readDate gives nothing for means today when a snapshot is asked for, but no
   * movements at all when they are summed alone.
   */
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

/**
 * Matched exactly, letter case included; a movement without a status is kept.
 */
const VOID = ['cancelled', 'canceled', 'void'];

/**
 * What a branch had of a unit when a day began. Movements are younger than the stock, so it is counted backwards: the
 * lots of now, less everything that has moved since.
 */
@Injectable({ providedIn: 'root' })
export class InventoryBalanceSnapshotService {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  private readonly auth = inject(AuthServices);
  private readonly stock = inject(StockInventoryServices);

  async getOrCreateOpeningSnapshot(query: SnapshotQuery): Promise<BalanceSnapshot> {
    const now = new Date();
    const asOf = startOfDay(readDate(query.startDate) ?? now);
    const found = await this.findSnapshot({ ...query, asOf });
    // An earlier day's snapshot may come back from the search too; it lacks the movements in
    // between and is passed over.
    if (found && StatementCalculator.isSameSnapshotDate(found.asOf, asOf)) return this.withLateMovements(found, query);

    const { stock, ...opening } = await this.countBack({ ...query, startDate: asOf });
    // One key names the record in the cloud and, behind the collection's name, in its own _id.
    const key = crypto.randomUUID();
    return this.saveSnapshot(key, {
      _id: `${SNAPSHOTS}:${key}`,
      itemId: query.itemId,
      branchId: query.branchId || stock?.branch?.branchId || stock?.branchId || null,
      unitId: query.unitId || stock?.unitId || stock?.unit?._id || null,
      unitName: query.unitName || stock?.unitName || stock?.unit?.name || null,
      ...opening,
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
    if (this.auth.user?.isAnonymous) return this.findDemoStock(query);
    const { docs } = await this.cloud.getDataListOnCloud<CloudLot>(
      INVENTORY_STOCKS,
      [['_deleted', '==', false], ...conditionsOf(query, 'branch.branchId')],
      selection => selection.limit(MOST_LOTS),
    );
    return docs.flatMap(doc => {
      const lot = doc.data()!;
      return lot.canceledAt ? [] : [{ ...lot, _id: lot._id || doc.key }];
    });
  }

  /**
   * Quantities are summed over all lots, while unit, branch and the like come from one. Lots of 4
   * and 1 without base figures or contents of their own, at 12 base units each, give quantity 5
   * and baseQuantity 48 + 12 = 60. An empty list gives null, which the opening balances count as
   * nothing held.
   */
  mergedStocksToStock(lots: readonly CloudLot[], contents = 1): MergedStock | null {
    const [first, ...others] = lots;
    if (!first) return null;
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
   * What has moved since is undone by subtraction, so negative movements are added back: 10 held
   * now and -4 moved means 14 at the start. Without any lots the result is just the movements
   * reversed.
   */
  async calculateOpeningBalanceFromCurrentStock(stock: CloudLot | null, query: SnapshotQuery): Promise<number> {
    const moved = await this.sumMovementsFromStartDateToNow({ ...query, qtyMode: 'normal' });
    return withoutNoise(firstNumber(stock?.quantity, stock?.sumInStock) - moved);
  }

  async calculateOpeningBaseBalanceFromCurrentStock(stock: CloudLot | null, query: SnapshotQuery): Promise<number> {
    const moved = await this.sumMovementsFromStartDateToNow({ ...query, qtyMode: 'base' });
    const held = firstNumber(stock?.baseQuantity, stock?.baseBalance, stock?.sumInStock, stock?.quantity);
    return withoutNoise(held - moved);
  }

  /** Every movement since the start of the day counts, however many there are. */
  async sumMovementsFromStartDateToNow(query: SnapshotQuery & { qtyMode: 'normal' | 'base' }): Promise<number> {
    const start = readDate(query.startDate);
    if (!start) return 0;
    const movements = await this.movementsOf(query, [
      ['occurredAt', '>=', startOfDay(start)],
      ['occurredAt', '<=', endOfDay(new Date())],
    ]);
    return sumMoved(movements, query.qtyMode);
  }

  async saveSnapshot(key: string, snapshot: BalanceSnapshot): Promise<BalanceSnapshot> {
    await this.cloud.add(SNAPSHOTS, key, snapshot);
    return snapshot;
  }

  /** The demo's lots are on this computer alone. */
  private async findDemoStock({ itemId, branchId, unitId, unitName }: SnapshotQuery): Promise<CloudLot[]> {
    return (await this.stock.getItemStocks(itemId)).filter(
      lot =>
        !lot.canceledAt &&
        (!branchId || isOfBranch(lot, branchId)) &&
        (!(unitId || unitName) || isOfUnit(lot, { _id: unitId, name: unitName })),
    );
  }

  /** Lots and movements are read one after the other: they fit together only when no goods have moved in between. */
  private async countBack(query: SnapshotQuery) {
    const contents = await this.contentsOf(query);
    // Only the return ends this loop. Say 12 are held and a sale of 2 lands between reading the
    // lots and the movements: 12 - (-2) gives 14. The second read of the lots then finds 10, not
    // 12, and the next round gets 10 - (-2) = 12, the true opening balance.
    for (let lots = await this.findCurrentStock(query); ;) {
      const stock = this.mergedStocksToStock(lots, contents);
      const balance = await this.calculateOpeningBalanceFromCurrentStock(stock, query);
      const baseBalance = await this.calculateOpeningBaseBalanceFromCurrentStock(stock, query);
      // Must come after both sums, or a change of the lots during them would go unnoticed.
      const now = await this.findCurrentStock(query);
      if (sameValue(now, lots)) return { stock, balance, baseBalance };
      lots = now;
    }
  }

  /** A till without a network may bring what it sold before that day only after the day's balance was counted. */
  private async withLateMovements(snapshot: BalanceSnapshot, query: SnapshotQuery): Promise<BalanceSnapshot> {
    // Picks the movements dated no later than the snapshot that were synced only after it.
    const movements = await this.movementsOf(query, [
      ['occurredAt', '<=', snapshot.asOf],
      ['$syncedAt', '>', snapshot.$syncedAt],
    ]);
    // The corrected figures go to the caller only and the stored snapshot stays as it was, so the
    // next call adds the same movements to the same figures and counts none twice: 10 stored and a
    // late -2 give 8 each time.
    return {
      ...snapshot,
      balance: withoutNoise(snapshot.balance + sumMoved(movements, 'normal')),
      baseBalance: withoutNoise(snapshot.baseBalance + sumMoved(movements, 'base')),
    };
  }

  private async movementsOf(query: SnapshotQuery, bounds: Condition[]): Promise<MovementRecord[]> {
    const conditions = [...conditionsOf(query), ...bounds];
    // Read in pages of 50 in order of occurrence: 120 movements take three queries, the last
    // giving 20. Void ones are dropped after reading.
    const docs = await readWindow<MovementRecord>(this.cloud, MOVEMENTS, conditions, 'occurredAt');
    return docs
      .flatMap(doc => doc.data() ?? [])
      .filter(({ _deleted, deleted, status }) => !_deleted && !deleted && !VOID.includes(status ?? ''));
  }

  /** How many smallest units the product's unit holds: lots themselves rarely say. */
  private async contentsOf({ itemId, unitId, unitName }: SnapshotQuery): Promise<number> {
    const product = await readRecord<ItemRecord>(this.db, itemId);
    return toNumber(product?.units?.find(unit => isOfUnit({ unitId, unitName }, unit))?.contains) || 1;
  }
}

/**
 * The item is required and the rest narrows only when given; a unit id outranks a unit name. Lots
 * hold their branch id one level deeper, hence the other field.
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
  const held = [unit?.contains, unit?.unitContains, lot.unitContains, lot.contains].find(isPresent) ?? contents;
  // A base figure that comes out as 0 gives way to quantity times contents: 3 at 12 each is 36.
  return firstNumber(lot.baseQuantity, lot.baseBalance) || toNumber(lot.quantity) * toNumber(held);
}

/**
 * Base mode reads baseQuantity alone and doesn't convert the quantity by the unit's contents.
 */
const sumMoved = (movements: readonly MovementRecord[], mode: 'normal' | 'base'): number =>
  sumOf(
    movements.map(({ quantity, qty, baseQuantity }) =>
      mode === 'base' ? toNumber(baseQuantity) : firstNumber(quantity, qty),
    ),
  );

const firstNumber = (...values: unknown[]): number => toNumber(values.find(isPresent));
const sumOf = (quantities: number[]): number => withoutNoise(quantities.reduce((sum, quantity) => sum + quantity, 0));
