import { Injectable, inject } from '@angular/core';
import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import { applyWrite } from '../../../contracts/record-changes';
import {
  isOfBranch,
  isOfUnit,
  MAIN_BRANCH,
  takePending,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { againOnConflict, INVENTORY_STOCKS, readRecord, timeStamp, type Stored } from '../shared';
import { StockInventoryServices, StockSettlement, type Lot } from '../stock';
import { RECEIPTS } from './receipt-records';

/** No server knows the demo's lots and sales: what it would do with them is done here, by its own rules. */
@Injectable({ providedIn: 'root' })
export class DemoSettlement {
  private readonly db = inject(LocalDatabase);
  private readonly stock = inject(StockInventoryServices);
  private readonly alerts = inject(StockSettlement);
  private last: Promise<unknown> = Promise.resolve();

  /** Answers the lots that have changed; the pending ones carry `_deleted`. */
  settle(pending: readonly StockLot[]): Promise<Lot[]> {
    const turn = this.last.then(async () => {
      const changed: Lot[] = [];
      for (const { _id } of pending) changed.push(...(await againOnConflict(() => this.take(_id))));
      for (const branchId of new Set(pending.map(lot => lot.branchId || MAIN_BRANCH)))
        this.alerts.examineDemoStock(branchId);
      return changed;
    });
    this.last = turn.catch(() => undefined);
    return turn;
  }

  /**
   * Stores in one transaction what a cancelled or restored sale changes; its histories go to the cloud. Answers the
   * changed lots. Rejects with `status` 409 when the receipt or a lot is no longer as it was read.
   */
  async undo(receipt: StoredReceipt, writes: readonly CloudWrite[]): Promise<Lot[]> {
    const isHere = ({ collection }: CloudWrite) => [RECEIPTS, INVENTORY_STOCKS].includes(collection);
    const records = new Map<string, FieldMap | undefined>([[receipt._id, receipt]]);
    for (const write of writes.filter(isHere)) {
      const _id = `${write.collection}:${write.key}`;
      const record = records.get(_id) ?? (await readRecord<FieldMap>(this.db, _id));
      if (write.kind === 'expect' && record?.['quantity'] !== write.fields['quantity']) throw { status: 409 };
      records.set(_id, { ...applyWrite(record, write), _id });
    }
    const traces = writes.filter(write => !isHere(write));
    const [, ...lots] = await this.db.commit([...records.values()] as FieldMap[], traces);
    this.alerts.examineDemoStock(receipt.branch?._id || MAIN_BRANCH);
    return lots as Lot[];
  }

  private async take(id: string | undefined): Promise<Lot[]> {
    const pending = await readRecord<StockLot>(this.db, id);
    if (!pending) return [];
    const branchId = pending.branchId || MAIN_BRANCH;
    const unit = { _id: pending.unitId, name: pending.unitName };
    const lots = await this.stock.getNormalStocks(pending.itemId ?? []);
    const own = lots.filter(lot => isOfBranch(lot, branchId) && isOfUnit(lot, unit));
    const { changed, useStocks } = takePending(own, pending, branchId, timeStamp());
    const taken = [...changed, { ...pending, _deleted: true }];
    const receipt = await readRecord<StoredReceipt>(this.db, pending.receipt?._id);
    const written = await this.db.commit(receipt ? [...taken, withUsedLots(receipt, pending, useStocks)] : taken);
    return written.slice(0, taken.length) as Lot[];
  }
}

/** Goods that come back are returned by the lots that they were taken from. */
function withUsedLots(receipt: Stored<StoredReceipt>, pending: StockLot, useStocks: StockLot[]): Stored<StoredReceipt> {
  const items = (receipt.items as StoredReceiptLine[]).map(line =>
    line.stocks.some(({ _id }) => _id === pending._id) ? { ...line, useStocks, stockStatus: 'done' as const } : line,
  );
  const isOpen = items.some(line => line.stockStatus !== 'done' && line.stocks.length);
  return { ...receipt, items, inventoryUpdatedAt: isOpen ? '' : timeStamp() };
}
