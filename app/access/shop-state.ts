/*
 * Wraps the store so that callers read the shop through observables and change it through methods,
 * without building actions themselves. Reads select from the shop and receipt slices; writes
 * dispatch plain actions, those of the shop going through one private helper that adds the type
 * prefix. The methods return nothing about the outcome of a write: answers arrive as separate
 * actions, two of which are offered as streams.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { type Observable, firstValueFrom } from 'rxjs';

/**
 * Staff members and branches share this shape; contactType, role and the id tell them apart, and
 * the index signature admits further fields as unknown, which readers must narrow first.
 */
export interface StaffOrBranch {
  _id: string;
  name?: string;
  contactType?: string;
  role?: string;
  mainBranch?: boolean;
  pin?: string;
  [field: string]: unknown;
}

export interface NewProfile {
  name: string;
  avatar?: string;
  role?: string;
  mainBranch?: boolean;
  pin?: string;
}

interface ShopSlice {
  users: StaffOrBranch[];
  /**
   * Optional, unlike users, so subscribers to branches must be ready for undefined.
   */
  branches?: StaffOrBranch[];
  shopReady: boolean;
  currentUser: StaffOrBranch | null;
  currentBranch: StaffOrBranch | null;
  tmpUser: StaffOrBranch | null;
  tmpBranch: StaffOrBranch | null;
}

interface State {
  shop: ShopSlice;
  receipt: { numTodayReceipts?: number };
}

type Choice = StaffOrBranch | null;

/** What the frame and the staff pages ask of the shop's state. */
@Injectable({ providedIn: 'root' })
export class ShopState {
  private readonly store = inject<Store<State>>(Store);
  private readonly actions = inject(Actions);

  readonly users = this.store.select(({ shop }) => shop.users);
  readonly branches = this.store.select(({ shop }) => shop.branches);
  readonly shopReady = this.store.select(({ shop }) => shop.shopReady);
  readonly currentUser = this.store.select(({ shop }) => shop.currentUser);
  readonly currentBranch = this.store.select(({ shop }) => shop.currentBranch);
  /**
   * The optional chaining yields undefined instead of throwing while there is no receipt slice in
   * the state.
   */
  readonly numTodayReceipts = this.store.select(({ receipt }) => receipt?.numTodayReceipts);
  /** Answers to `createUser` and `updateUser`; a failed write has none. */
  readonly createdUser: Observable<unknown> = this.actions.pipe(ofType('[Shop API] createdUser'));
  /**
   * Actions are not replayed, so subscribe before calling updateUser or the answer can be missed.
   */
  readonly updatedUser: Observable<unknown> = this.actions.pipe(ofType('[Shop API] updatedUser'));

  requestProfiles(): void {
    this.send('requestUsers');
    this.send('requestBranches');
  }

  requestProfile(): void {
    this.send('requestProfile');
  }

  requestUser(): void {
    this.send('requestUser');
  }

  requestBranch(): void {
    this.send('requestBranch');
  }

  shopIsReady(): void {
    this.send('shopReady');
  }

  /**
   * Serves for branches as well: contactType says which kind the new record is to be.
   */
  createUser(newUser: NewProfile, contactType: 'user' | 'branch'): void {
    this.send('createUser', { newUser, contactType });
  }

  updateUser(_id: string, user: NewProfile): void {
    this.send('updateUser', { _id, user });
  }

  async tentativePick(): Promise<{ user: Choice; branch: Choice }> {
    // The store hands its present state to a new subscriber, so this resolves with a snapshot and
    // does not follow later changes.
    const { tmpUser, tmpBranch } = await firstValueFrom(this.store.select(({ shop }) => shop));
    return { user: tmpUser, branch: tmpBranch };
  }

  setTmpUser(user: Choice): void {
    this.send('setTmpUser', { user });
  }

  setTmpBranch(branch: Choice): void {
    this.send('setTmpBranch', { branch });
  }

  resetTmpProfile(): void {
    this.send('resetTmpProfile');
  }

  setCurrentUserAndBranch(user: Choice, branch: Choice): void {
    this.send('setCurrentUserAndBranch', { user, branch });
  }

  /** What runs once the account's password has been confirmed; null forgets it. */
  setUnlockProfileMethod(whenUnlockProfileCompleted: (() => void) | null): void {
    this.send('setUnlockProfileMethod', { whenUnlockProfileCompleted });
  }

  unlockProfile(): void {
    this.send('unlockProfile');
  }

  /**
   * Goes straight to the store because its type carries the receipt prefix, which send cannot
   * produce.
   */
  watchTodayReceipts(uid: string, branchId: string): void {
    this.store.dispatch({ type: '[Receipt API] watchTodayReceipts', uid, branchId });
  }

  unwatchTodayReceipts(): void {
    this.store.dispatch({ type: '[Receipt API] unwatchTodayReceipts' });
  }

  /**
   * Builds the full type, so 'shopReady' becomes '[Shop API] shopReady'. The fields are spread
   * last: one named type would overwrite the action's own type.
   */
  private send(type: string, fields: object = {}): void {
    this.store.dispatch({ type: `[Shop API] ${type}`, ...fields });
  }
}
