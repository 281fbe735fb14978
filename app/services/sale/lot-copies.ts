import { Injectable, inject } from '@angular/core';
import type { StockLot } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { CacheStore, LocalDatabase } from '../../core/database';
import { INVENTORY_STOCKS } from '../shared';
import type { Lot } from '../stock';
import { HeldStock } from './held-stock';

/** Keeps the lots on this computer in step with the server's. */
@Injectable({ providedIn: 'root' })
export class LotCopies {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  /**
   * Writes lots of an answer of the server, in one go with the removal of settled ones: at no moment is a sale counted
   * twice or not at all. Answers them as they now stand here; removed ones carry `_deleted`.
   */
  async lay(lots: readonly StockLot[]): Promise<Lot[]> {
    if (!lots.length) return [];
    await this.dbCloud.pull(INVENTORY_STOCKS, [...lots]);
    return this.present(lots);
  }

  /**
   * Reads what has changed since the last time, told by some of the changed lots. Those alone would not do: the sales
   * that other tills hold back change along with them, and the next start asks only for what is newer.
   */
  async refresh(lots: readonly StockLot[]): Promise<Lot[]> {
    const since = (await this.db.getAppDatabase(INVENTORY_STOCKS))?.$syncedAt;
    if (!since) return this.lay(lots);
    const { dataToUpdate, syncedAt } = await this.dbCloud.sync(INVENTORY_STOCKS, [['$syncedAt', '>', since]]);
    if (syncedAt) await this.db.updateAppCollection(INVENTORY_STOCKS, syncedAt);
    const changed = new Map([...lots, ...(dataToUpdate as Lot[])].map(lot => [lot._id, lot]));
    return this.present([...changed.values()]);
  }

  /** The lots know of these sales now: the tiles of the sale screen need no longer take them off. */
  release(lots: readonly StockLot[]): void {
    for (const { unitId } of lots) if (unitId) HeldStock.RemovePendingInventoryStocks(unitId);
  }

  async clearCaches(): Promise<void> {
    await CacheStore.clearCacheDataByStartkey(`${INVENTORY_STOCKS}:`);
    await CacheStore.clearCacheDataByStartkey(`find_${INVENTORY_STOCKS}`);
  }

  async read(range: { keys: string[] } | { startkey: string; endkey: string }): Promise<Lot[]> {
    if (!this.db.instance || ('keys' in range && !range.keys.length)) return [];
    const { rows } = await this.db.instance.allDocs<Lot>({ ...range, include_docs: true });
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  private async present(lots: readonly StockLot[]): Promise<Lot[]> {
    await this.clearCaches();
    const named = lots.filter((lot): lot is Lot => !!lot._id);
    const here = new Map((await this.read({ keys: named.map(({ _id }) => _id) })).map(lot => [lot._id, lot]));
    return named.map(lot => here.get(lot._id) ?? { ...lot, _deleted: true });
  }
}
