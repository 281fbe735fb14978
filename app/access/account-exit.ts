import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../core/database';
import { Logger } from '../core/logger';
import { AuthServices } from '../platform/auth';
import { SpinnerService } from '../platform/spinner';
import { ShopServices } from '../services/people';
import { NotificationServices } from '../services/notifications';

/** The one way in which the shop's account signs out, from whatever page offers it. */
@Injectable({ providedIn: 'root' })
export class AccountExit {
  private readonly auth = inject(AuthServices);
  private readonly db = inject(LocalDatabase);
  private readonly shopServices = inject(ShopServices);
  private readonly notifications = inject(NotificationServices);
  private readonly spinner = inject(SpinnerService);

  /** Resolves false when the account is still signed in. */
  async leave(): Promise<boolean> {
    this.spinner.show();
    try {
      await this.forgetStaff();
      this.notifications.resetNumNotification();
      return (await this.auth.logout()) !== false;
    } catch (error) {
      Logger.error('not signed out', error);
      return false;
    } finally {
      this.spinner.hide();
    }
  }

  /** Removes the account's data from this computer, to make room for another one's. */
  async clearData(): Promise<void> {
    await this.db.destroy();
  }

  /** Empties this device's choice of branch and staff member. */
  async forgetStaff(): Promise<void> {
    for (const clear of [() => this.shopServices.clearCurrentBranch(), () => this.shopServices.clearCurrentUser()])
      try {
        await clear();
      } catch (error) {
        Logger.warn('choice of staff not cleared', error);
      }
  }
}
