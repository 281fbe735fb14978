import { Injectable, inject, type OnDestroy } from '@angular/core';
import { Store } from '@ngrx/store';
import { LocalDatabase } from '../../core/database';
import { AppServices } from '../../platform/host';
import { INVENTORY_STOCKS } from '../../services/shared';
import { InventoryActions } from '../../store';

/** Changes are gathered for so long: a busy shop isn't redrawn with every sale. */
const GATHERING = 1000;

/** Brings in the lots that other tills change, for as long as somebody looks at products. */
@Injectable()
export class StockWatch implements OnDestroy {
  private readonly db = inject(LocalDatabase);
  private readonly app = inject(AppServices);
  private readonly store = inject(Store);
  private isWanted = false;

  async start(): Promise<void> {
    const [uid, branchId] = [this.db.userUID, this.app.branch?._id];
    if (this.isWanted || !uid || !branchId || this.app.appStage.stage !== 'online') return;
    this.isWanted = true;
    // Without the stamp the watch starts from the beginning: slower, but as right.
    const syncedAt = (await this.db.getAppDatabase(INVENTORY_STOCKS).catch(() => undefined))?.$syncedAt ?? '';
    if (this.isWanted)
      this.store.dispatch(InventoryActions.watchItemStocks({ uid, branchId, syncedAt, delay: GATHERING }));
  }

  stop(): void {
    if (this.isWanted) this.store.dispatch(InventoryActions.unwatchItemStocks());
    this.isWanted = false;
  }

  ngOnDestroy(): void {
    this.stop();
  }
}
