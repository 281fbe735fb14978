import { Injectable, inject } from '@angular/core';
import type { CloudWrite } from '../../../contracts/cloud';
import {
  amountOrNull,
  toNumber,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { againOnConflict, editRecord, failure, readRecord, requireRecord, timeStamp, type Stored } from '../shared';
import { newLot, type LotData } from './lots';

type Product = Pick<ItemRecord, '_id' | 'noticeExpireBeforeDays'>;
export type Lot = Stored<StockLot>;

/** What happened to a lot; a new one has no `before`, a deleted one no `after`. */
export interface LotChange {
  before?: Lot;
  after?: Lot;
}

/** Histories and movements of a change of stock: they are on disk with it, or nothing is. */
export type Traces = (changes: LotChange[]) => CloudWrite[] | Promise<CloudWrite[]>;

const NO_TRACES: Traces = () => [];

/** Receiving, changing and moving lots. */
@Injectable({ providedIn: 'root' })
export class StockLots {
  private readonly db = inject(LocalDatabase);

  async addStock(
    item: Product,
    unit: UnitRecord,
    branch: BranchLink,
    data: LotData,
    isSaved = true,
    traces = NO_TRACES,
  ): Promise<{ stock: Lot }> {
    const given = { item, unit, branch };
    if (!item._id) throw failure('not_found_item', 'addStock', given);
    if (!unit._id && !unit.name) throw failure('not_found_unit', 'addStock', given);
    if (!branch._id) throw failure('not_found_branch', 'addStock', given);
    if (!toNumber(data.addedQuantity)) throw { type: 'quantity_required', data: given };
    if (!data.date) throw { type: 'date_required', data: given };

    const now = timeStamp();
    const stock = newLot(item, unit, branch, data, now);
    if (!isSaved) return { stock: { ...stock, $updatedAt: now, $syncedAt: null } };
    const [written] = await this.db.commit([stock], await traces([{ after: stock }]));
    return { stock: { ...stock, ...(written as Lot) } };
  }

  /** Everything but the quantity: the data may have been read before the server took a sale from the lot. */
  async updateStock(_item: Product, _unit: UnitRecord, data: LotData, traces?: Traces): Promise<object> {
    await this.edit('updateStock', data, stored => ({ ...stored, ...data, quantity: stored.quantity }), traces);
    return {};
  }

  async adjustStock(
    _item: Product,
    _unit: UnitRecord,
    lot: StockLot,
    quantity: number,
    traces?: Traces,
  ): Promise<object> {
    await this.edit('adjustStock', lot, stored => ({ ...stored, quantity }), traces);
    return {};
  }

  async clearStock(_item: Product, _unit: UnitRecord, lot: StockLot, traces?: Traces): Promise<true> {
    await this.edit('clearStock', lot, stored => ({ ...stored, quantity: 0 }), traces);
    return true;
  }

  async deleteStock(_item: Product, _unit: UnitRecord, lot: StockLot, traces = NO_TRACES): Promise<{ stock: null }> {
    await editRecord<StockLot>(
      this.db,
      () => this.read('deleteStock', lot),
      async before => ({
        record: { _id: before._id, _rev: before._rev, _deleted: true },
        cloud: await traces([{ before }]),
      }),
    );
    return { stock: null };
  }

  /** The source shrinks and the target branch gets a lot of its own, both or neither; false when it can't be done. */
  async transferStock(
    item: Product,
    unit: UnitRecord,
    lot: StockLot,
    quantity: number,
    branch: BranchLink,
    traces = NO_TRACES,
  ): Promise<{ oldStock: Lot; newStock: Lot } | false> {
    try {
      const moved = await editRecord(
        this.db,
        () => this.read('transferStock', lot),
        async before => {
          const rest = withoutNoise(toNumber(before.quantity) - quantity);
          if (rest < 0 || !(quantity > 0))
            throw failure('not_enough_stock', 'transferStock', { stock: before, quantity });
          const now = timeStamp();
          const { _id, _rev, createdAt: _, $createdAt: __, $updatedAt: ___, $syncedAt: ____, ...copy } = before;
          const { stock } = await this.addStock(
            item,
            unit,
            branch,
            { ...copy, addedQuantity: quantity, date: now, arrival: undefined },
            false,
          );
          const after: Lot = { ...before, quantity: rest };
          const cloud = await traces([{ before, after }, { after: stock }]);
          return { record: after, others: [stock], cloud, newStock: stock };
        },
      );
      return { oldStock: moved.record, newStock: moved.newStock };
    } catch (error) {
      Logger.warn('The stock could not be transferred', lot._id, error);
      return false;
    }
  }

  /** Sets the order in which sales take the given lots. */
  updateStocksOrderIndex(lots: readonly StockLot[]): Promise<true> {
    const places = new Map(lots.map(({ _id, orderIndex }) => [_id ?? '', amountOrNull(orderIndex)]));
    return againOnConflict(async (): Promise<true> => {
      const { rows } = await this.db.instance!.allDocs<Lot>({ keys: [...places.keys()], include_docs: true });
      const moved = rows.flatMap(({ doc }) => {
        const orderIndex = places.get(doc!._id) ?? doc!.orderIndex;
        return orderIndex === doc!.orderIndex ? [] : { ...doc!, orderIndex };
      });
      await this.db.commit(moved);
      return true;
    });
  }

  /** Histories and movements of something that has happened already. */
  async write(traces: CloudWrite[]): Promise<void> {
    if (traces.length) await this.db.commit([], traces);
  }

  getStockDat(id: string): Promise<Lot | false> {
    return readRecord<StockLot>(this.db, id).then(lot => lot ?? false);
  }

  /** Writes a whole lot at the revision it was read with; false when it has changed since or can't be written. */
  async updateStockDat(lot: StockLot): Promise<Lot | false> {
    try {
      if (!lot._id || !lot._rev) throw new Error('A lot is written at the revision it was read with.');
      const [written] = await this.db.commit([lot]);
      return written as Lot;
    } catch (error) {
      Logger.warn('The stock lot could not be written', lot._id, error);
      return false;
    }
  }

  private read(operation: string, lot: StockLot | LotData): Promise<Lot> {
    return requireRecord<StockLot>(this.db, lot._id, failure('not_found_stock', operation, { stock: lot }));
  }

  private async edit(
    operation: string,
    lot: StockLot | LotData,
    change: (stored: Lot) => Lot,
    traces = NO_TRACES,
  ): Promise<void> {
    await editRecord(
      this.db,
      () => this.read(operation, lot),
      async before => {
        const { _id, _rev, $syncedAt } = before;
        // The change may bring the stamps of the time when it was read.
        const after: Lot = { ...change(before), _id, _rev, $syncedAt, $updatedAt: timeStamp() };
        return { record: after, cloud: await traces([{ before, after }]) };
      },
    );
  }
}
