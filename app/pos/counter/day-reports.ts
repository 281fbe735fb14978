import { Injectable, inject } from '@angular/core';
import { shopDay } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { ReceiptServices } from '../../services/sale';
import { withFreshToken } from '../../services/shared';

const AFTER_LAST_SALE = 30_000;

/** Has the server renew its figures of the days that were sold on, once the counter has gone quiet. */
@Injectable({ providedIn: 'root' })
export class DayReports {
  private readonly app = inject(AppServices);
  private readonly services = inject(ReceiptServices);
  private readonly daysOfBranch = new Map<string, Set<string>>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  sold({ branch, paidAt }: Receipt): void {
    if (!branch?._id || !paidAt) return;
    const days = this.daysOfBranch.get(branch._id) ?? new Set();
    this.daysOfBranch.set(branch._id, days.add(shopDay(new Date(paidAt)).name));
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.refresh(), AFTER_LAST_SALE);
  }

  /** Without a network the days wait for the next sale. */
  private refresh(): void {
    if (this.app.appStage.stage !== 'online') return;
    for (const [branchId, days] of this.daysOfBranch)
      withFreshToken(isForced => this.services.updateReceipts(branchId, [...days], isForced)).catch((error: unknown) =>
        Logger.warn('day reports not refreshed', error),
      );
    this.daysOfBranch.clear();
  }
}
