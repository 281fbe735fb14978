import { Injectable, inject } from '@angular/core';
import { QUIET_HOURS, hoursBetween } from '../../contracts/rules';
import { CloudLink } from '../core/cloud';
import { LocalDatabase } from '../core/database';
import { Logger } from '../core/logger';
import { AppServices } from '../platform/host';
import { ShopServices } from '../services/people';
import { report } from '../services/shared';

/**
 * Has the shop's stock examined after a start, for units that run out and lots that expire. The host does the work:
 * the sale screen has just opened, and no product or lot comes to the page for it.
 */
@Injectable({ providedIn: 'root' })
export class StockAlertGenerator {
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly link = inject(CloudLink);
  private readonly shop = inject(ShopServices);

  /** Examines the branches that are due. Never rejects: after a failure they stay due. */
  async outOfStocksAndExpiredDateStocks(): Promise<void> {
    if (!this.db.userUID || this.app.appStage.stage !== 'online') return;
    try {
      const branchIds = (await this.shop.getBranches()).flatMap(({ _id }) => _id || []);
      const due = branchIds.filter(branchId => !this.isCheckedInLocal(branchId, QUIET_HOURS));
      if (due.length) await this.outOfStocksAndExpiredDateStocksRoute(due);
    } catch (error) {
      Logger.warn('The stock could not be examined', error);
    }
  }

  /** False when the branch was not examined on this computer within so many whole hours. */
  isCheckedInLocal(branchId: string, hours: number): { diff: number; hours: number } | false {
    const diff = hoursBetween(localStorage.getItem(stampKey(branchId)), new Date());
    return diff <= hours && { diff, hours };
  }

  async outOfStocksAndExpiredDateStocksRoute(branchIds: string[]): Promise<void> {
    const { hasProducts, failures } = await this.link.call('examineStock', this.db.userUID ?? '', branchIds);
    for (const { code, message, count } of failures) report(code, new Error(message), { count });
    if (hasProducts) for (const branchId of branchIds) this.updateIsCheckedInLocal(branchId);
  }

  private updateIsCheckedInLocal(branchId: string): void {
    localStorage.setItem(stampKey(branchId), new Date().toISOString());
  }
}

const stampKey = (branchId: string) => `out_of_stocks_and_expired_date_stocks_${branchId}`;
