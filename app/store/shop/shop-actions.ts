/*
 * Defines the messages between the views, the shop effects and the shop slice, about the profile,
 * staff, branches and the current choice. Most requests have an answering action of their own,
 * while choosing a user with a branch and choosing a branch alone share one pair of answers,
 * completed or error.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { Contact, TREATMENT_CLASSES } from '../../core/records';
import type { ContactRecord, NewStaffOrBranch } from '../../services/people';

/** A member of staff or a branch, as stored or as listed. */
export type StaffOrBranch = { _id: string } & Pick<
  ContactRecord,
  'name' | 'contactType' | 'role' | 'mainBranch' | 'pin'
>;
/**
 * Null stands for no user or no branch chosen.
 */
export type Choice = StaffOrBranch | null;
/**
 * Even `_id` may be absent here, so check a field before using it.
 */
export type Profile = Partial<StaffOrBranch>;

/**
 * The type string is made from the source and the key, as in '[Shop API] requestUsers', so
 * renaming a key changes both. `setUnlockProfileMethod` carries a function, which rules out NgRx's
 * serializability checks for actions.
 */
export const ShopActions = createActionGroup({
  source: 'Shop API',
  events: {
    requestProfile: emptyProps(),
    requestedProfile: props<{ profile: Profile }>(),
    requestTreatmentClasses: emptyProps(),
    requestedTreatmentClasses: props<{ treatmentClasses: typeof TREATMENT_CLASSES }>(),
    updatedProfile: props<{ profile: Profile }>(),
    shopReady: emptyProps(),
    requestUsers: emptyProps(),
    requestedUsers: props<{ users: Contact[] }>(),
    requestUser: emptyProps(),
    requestedUser: props<{ currentUser: Choice }>(),
    updateUser: props<{ _id: string; user: ContactRecord }>(),
    updatedUser: props<{ user: ContactRecord }>(),
    createUser: props<{ newUser: NewStaffOrBranch; contactType: 'user' | 'branch' }>(),
    createdUser: emptyProps(),
    requestBranches: emptyProps(),
    requestedBranches: props<{ branches: Contact[] }>(),
    requestBranch: emptyProps(),
    requestedBranch: props<{ currentBranch: Choice }>(),
    setCurrentUserAndBranch: props<{ user: Choice; branch: Choice }>(),
    setCurrentBranch: props<{ branch: Choice }>(),
    setCurrentUserAndBranchCompleted: emptyProps(),
    setCurrentUserAndBranchError: emptyProps(),
    unlockProfile: emptyProps(),
    unlockedProfile: emptyProps(),
    setUnlockProfileMethod: props<{ whenUnlockProfileCompleted: (() => void) | null }>(),
    setTmpUser: props<{ user: Choice }>(),
    setTmpBranch: props<{ branch: Choice }>(),
    resetTmpProfile: emptyProps(),
  },
});
