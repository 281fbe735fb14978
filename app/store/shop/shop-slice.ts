/*
 * Keeps who works in a window and where, together with the shop's own record and lists, and offers
 * the selectors that read them. Answers to requests replace a whole field, so nothing is merged
 * with what stood there before. The tmp pair is a draft beside the current pair, and no handler
 * here copies one into the other. The function that waits for the password is only stored and
 * cleared here; running it is left to others, since a reducer must stay pure.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { Contact, TREATMENT_CLASSES } from '../../core/records';
import { sliceReducer } from '../frame';
import { type Choice, type Profile, ShopActions } from './shop-actions';

export interface ShopState {
  /** The record of the shop itself. */
  profile?: Profile;
  treatmentClasses: typeof TREATMENT_CLASSES;
  users: Contact[];
  /**
   * Undefined until requestedBranches arrives, whereas users starts as an empty list; readers have
   * to allow for both.
   */
  branches?: Contact[];
  /** The data are there: the start is over. */
  shopReady: boolean;
  /** Who works in this window, and where. */
  currentUser: Choice;
  /**
   * Null while no branch is chosen.
   */
  currentBranch: Choice;
  /** The pair that is being chosen. */
  tmpUser: Choice;
  tmpBranch: Choice;
  /**
   * Starts as true; unlockProfile opens it, and no handler below closes it again.
   */
  lockProfile: boolean;
  /** Runs once the account's password has been confirmed. */
  whenUnlockProfileCompleted: (() => void) | null;
}

const initial: ShopState = {
  treatmentClasses: [],
  users: [],
  shopReady: false,
  currentUser: null,
  currentBranch: null,
  tmpUser: null,
  tmpBranch: null,
  lockProfile: true,
  whenUnlockProfileCompleted: null,
};

/**
 * Unlocking takes two actions: unlockProfile opens the lock but leaves the waiting function in
 * place, and unlockedProfile then removes it. Clearing it in the first step would lose it before
 * it could be run.
 */
export const shopReducer = sliceReducer(
  initial,
  [],
  on(ShopActions.requestedProfile, ShopActions.updatedProfile, (state, { profile }) => ({ ...state, profile })),
  on(ShopActions.requestedTreatmentClasses, (state, { treatmentClasses }) => ({ ...state, treatmentClasses })),
  on(ShopActions.shopReady, state => ({ ...state, shopReady: true })),
  on(ShopActions.requestedUsers, (state, { users }) => ({ ...state, users })),
  on(ShopActions.requestedBranches, (state, { branches }) => ({ ...state, branches })),
  on(ShopActions.requestedUser, (state, { currentUser }) => ({ ...state, currentUser })),
  on(ShopActions.requestedBranch, (state, { currentBranch }) => ({ ...state, currentBranch })),
  on(ShopActions.setCurrentUserAndBranch, (state, { user, branch }) => ({
    ...state,
    currentUser: user,
    currentBranch: branch,
  })),
  on(ShopActions.setCurrentBranch, (state, { branch }) => ({ ...state, currentBranch: branch })),
  on(ShopActions.unlockProfile, state => ({ ...state, lockProfile: false })),
  on(ShopActions.unlockedProfile, state => ({ ...state, whenUnlockProfileCompleted: null })),
  on(ShopActions.setUnlockProfileMethod, (state, { whenUnlockProfileCompleted }) => ({
    ...state,
    whenUnlockProfileCompleted,
  })),
  on(ShopActions.setTmpUser, (state, { user }) => ({ ...state, tmpUser: user })),
  on(ShopActions.setTmpBranch, (state, { branch }) => ({ ...state, tmpBranch: branch })),
  on(ShopActions.resetTmpProfile, state => ({ ...state, tmpUser: null, tmpBranch: null })),
);

export const selectShopSlice = createFeatureSelector<ShopState>('shop');
/**
 * The literal name sets the result type, so field('users') yields Contact[]. A change of tmpUser
 * gives a new slice but the same users array, so whatever depends on that array is not computed
 * again.
 */
const field = <Name extends keyof ShopState>(name: Name) => createSelector(selectShopSlice, slice => slice[name]);
export const selectShopProfile = field('profile');
export const selectUsers = field('users');
export const selectBranches = field('branches');
export const selectShopReady = field('shopReady');
export const selectCurrentUser = field('currentUser');
export const selectCurrentBranch = field('currentBranch');
/**
 * The pair is a new object only when one of its two parts has changed. setCurrentUserAndBranch
 * changes both in one action, so readers don't see the new user beside the old branch.
 */
export const selectCurrentUserAndBranch = createSelector(
  selectCurrentUser,
  selectCurrentBranch,
  (currentUser, currentBranch) => ({ currentUser, currentBranch }),
);
export const selectTmpProfile = createSelector(field('tmpUser'), field('tmpBranch'), (user, branch) => ({
  user,
  branch,
}));
