import { Injectable, inject } from '@angular/core';
import { type CanActivateFn, Router } from '@angular/router';
import { LocalDatabase } from '../core/database';
import type { StaffOrBranch } from '../store';

/**
 * The lock's answer: one way through to the page that was asked for, used up by going there. Without it the lock would
 * be nothing but an address that one can walk around.
 */
@Injectable({ providedIn: 'root' })
export class LockPass {
  private target: string | undefined;

  issue(target: string): void {
    this.target = target;
  }

  /** True once for the target it was issued for. */
  use(url: string): boolean {
    const passes = this.target === url;
    this.target = undefined;
    return passes;
  }
}

/** Lets a page be opened only with the pass of an unlock; everybody else lands on the staff page. */
export const unlocked: CanActivateFn = (_route, { url }) =>
  inject(LockPass).use(url) || inject(Router).createUrlTree(['/profile']);

/** The same for a new PIN, except that an owner who has none yet sets the first without the account's password. */
export const unlockedOrFirstOwnerPin: CanActivateFn = async ({ params }, { url }) => {
  const [pass, db, router] = [inject(LockPass), inject(LocalDatabase), inject(Router)];
  if (pass.use(url)) return true;
  const user = await db.one<StaffOrBranch>(String(params['userId'])).catch(() => undefined);
  const isOwner = user?.contactType === 'user' && user.role === 'leader';
  return (isOwner && !user.pin) || router.createUrlTree(['/profile']);
};
