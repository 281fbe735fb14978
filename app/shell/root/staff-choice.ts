/*
 * Reads the remembered staff member and branch side by side and answers with both, or with false.
 * Each getter dispatches its request to the store and takes the first value of the service's
 * stream. The shared `read` puts a limit on the wait and turns null or an error into `undefined`.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { withinTime } from '../../platform/waiting';
import { ShopServices } from '../../services/people';
import { ShopActions, type StaffOrBranch } from '../../store';

export interface Choice {
  user: StaffOrBranch;
  branch: StaffOrBranch & { rememberStaff?: boolean };
}

const READ_LIMIT = 10_000;

/** Who this device remembers to work here, and at which branch. What can't be read counts as nobody. */
@Injectable({ providedIn: 'root' })
export class StaffChoice {
  private readonly store = inject(Store);
  private readonly shopServices = inject(ShopServices);

  async checkUserProfileToOpenBranchModal(): Promise<Choice | false> {
    // Both readings run at once, so the limit isn't spent twice; neither rejects, so `Promise.all`
    // doesn't either.
    const [user, branch] = await Promise.all([this.getCurrentUser(), this.getCurrentBranch()]);
    // A staff member without a branch gives false, just like nobody at all.
    return user && branch ? { user, branch } : false;
  }

  getCurrentUser(): Promise<StaffOrBranch | undefined> {
    this.store.dispatch(ShopActions.requestUser());
    return this.read('staff member', firstValueFrom(this.shopServices.getCurrentUser()));
  }

  getCurrentBranch(): Promise<StaffOrBranch | undefined> {
    this.store.dispatch(ShopActions.requestBranch());
    return this.read('branch', firstValueFrom(this.shopServices.getCurrentBranch()));
  }

  private async read(what: string, reading: Promise<unknown>): Promise<StaffOrBranch | undefined> {
    try {
      return ((await withinTime(what, READ_LIMIT, reading)) as StaffOrBranch | null) ?? undefined;
    } catch (error) {
      Logger.warn(what, error);
      return undefined;
    }
  }
}
