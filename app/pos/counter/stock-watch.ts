/*
 * Starts and stops the following of stock through store actions, beginning at the sync time kept
 * in the local database. `isWanted` joins the two methods, since the start has to wait for that
 * database.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { INVENTORY_STOCKS } from '../../services/shared';
import { InventoryActions } from '../../store';

/** Follows what other tills sell and receive while the sale screen is shown. The watch outlasts a lost network. */
@Injectable()
export class StockWatch {
  private readonly db = inject(LocalDatabase);
  private readonly store = inject(Store);
  private isWanted = false;

  async watchItemStocks(branchId: string): Promise<void> {
    this.isWanted = true;
    try {
      const syncedAt = (await this.db.getAppDatabase(INVENTORY_STOCKS))?.$syncedAt ?? '';
      const uid = this.db.userUID;
      // Checked again after the wait: if the screen was left meanwhile, the stop has already gone
      // out and a late start would outlive it.
      if (uid && this.isWanted) this.store.dispatch(InventoryActions.watchItemStocks({ uid, branchId, syncedAt }));
    } catch (error) {
      Logger.warn('stock not watched', error);
    }
  }

  unwatchItemStocks(): void {
    if (this.isWanted) this.store.dispatch(InventoryActions.unwatchItemStocks());
    this.isWanted = false;
  }
}
