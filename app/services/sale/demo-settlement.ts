import { Injectable, inject } from '@angular/core';
import { isOfBranch, isOfUnit, MAIN_BRANCH, takePending, type StockLot } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { againOnConflict, readRecord, timeStamp } from '../shared';
import { StockInventoryServices, StockSettlement, type Lot } from '../stock';

/** No server knows the demo's lots: its sold goods are taken from them here, by the server's own rule. */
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

  private async take(id: string | undefined): Promise<Lot[]> {
    const pending = await readRecord<StockLot>(this.db, id);
    if (!pending) return [];
    const branchId = pending.branchId || MAIN_BRANCH;
    const unit = { _id: pending.unitId, name: pending.unitName };
    const lots = await this.stock.getNormalStocks(pending.itemId ?? []);
    const own = lots.filter(lot => isOfBranch(lot, branchId) && isOfUnit(lot, unit));
    const { changed } = takePending(own, pending, branchId, timeStamp());
    return (await this.db.commit([...changed, { ...pending, _deleted: true }])) as Lot[];
  }
}
