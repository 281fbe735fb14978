/*
 * Connects the shop actions to the services for people and sign-in. Each effect takes one request,
 * calls a service method and turns its result into the answering action. Unlocking differs in that
 * its work is a callback from the slice, and choosing a user or branch in that a failure gets an
 * answer of its own.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { ContactServices, ShopServices } from '../../services/people';
import { requestServer } from '../frame';
import { ShopActions } from './shop-actions';
import { selectShopSlice } from './shop-slice';

@Injectable()
export class ShopEffects {
  private readonly services = inject(ShopServices);
  private readonly contacts = inject(ContactServices);
  private readonly auth = inject(AuthServices);
  private readonly state = inject(Store).selectSignal(selectShopSlice);
  private readonly serve = requestServer();

  readonly unlock = this.serve.write(ShopActions.unlockProfile, {
    code: '[125.001]',
    name: 'unlockProfile',
    // Runs the callback that was last put in the slice. With null there, nothing is called and
    // `unlockedProfile` still follows. Being async, it also turns an error thrown by the callback
    // into a rejection.
    work: async () => this.state().whenUnlockProfileCompleted?.(),
    answer: () => ShopActions.unlockedProfile(),
  });

  readonly updateUser = this.serve.write(ShopActions.updateUser, {
    code: '[125.002]',
    name: 'updateUser',
    work: ({ _id, user }) => this.contacts.updateContact(_id, user),
    // Passes on the record the service returned, not the one that came with the request.
    answer: user => ShopActions.updatedUser({ user }),
  });

  readonly createUser = this.serve.write(ShopActions.createUser, {
    code: '[125.003]',
    name: 'createUser',
    work: ({ newUser, contactType }) => this.services.createUserOrShop(newUser, contactType),
    // The answer carries no record, so whoever needs the new entry has to request it.
    answer: () => ShopActions.createdUser(),
  });

  readonly branch = this.serve.read(ShopActions.requestBranch, {
    code: '[125.004]',
    name: 'getCurrentBranch',
    work: () => this.services.getCurrentBranch(),
    answer: currentBranch => ShopActions.requestedBranch({ currentBranch }),
  });

  readonly user = this.serve.read(ShopActions.requestUser, {
    code: '[125.005]',
    name: 'getCurrentUser',
    work: () => this.services.getCurrentUser(),
    answer: currentUser => ShopActions.requestedUser({ currentUser }),
  });

  readonly treatmentClasses = this.serve.read(ShopActions.requestTreatmentClasses, {
    code: '[125.006]',
    name: 'getTreatmentClasses',
    work: () => this.services.getTreatmentClasses(),
    answer: treatmentClasses => ShopActions.requestedTreatmentClasses({ treatmentClasses }),
  });

  readonly branches = this.serve.read(ShopActions.requestBranches, {
    code: '[125.007]',
    work: () => this.services.getBranches(),
    answer: branches => ShopActions.requestedBranches({ branches }),
  });

  readonly users = this.serve.read(ShopActions.requestUsers, {
    code: '[125.008]',
    work: () => this.services.getUsers(),
    answer: users => ShopActions.requestedUsers({ users }),
  });

  readonly profile = this.serve.read(ShopActions.requestProfile, {
    code: '[125.009]',
    // The profile comes from the sign-in service, unlike the current user and branch above.
    work: () => this.auth.getProfile(),
    answer: profile => ShopActions.requestedProfile({ profile }),
  });

  readonly choose = this.serve.write(ShopActions.setCurrentUserAndBranch, {
    code: '[125.010]',
    // `succeeds` gives true or false instead of rejecting, so a choice that couldn't be stored is
    // answered with `setCurrentUserAndBranchError`.
    work: ({ user, branch }) => succeeds(this.services.setCurrentUserAndBranch(user, branch)),
    answer: chosen,
  });

  readonly chooseBranch = this.serve.write(ShopActions.setCurrentBranch, {
    code: '[125.011]',
    // Ends in the same two actions as `choose`, so the answer doesn't tell which of the two
    // requests it belongs to.
    work: ({ branch }) => succeeds(this.services.setCurrentBranch(branch)),
    answer: chosen,
  });
}

/**
 * The error goes no further than this function, so the log is the one place that keeps its cause.
 */
const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    (error: unknown) => {
      Logger.warn('current user and branch not stored', error);
      return false;
    },
  );

/**
 * Read while `ShopEffects` is being constructed, when the module has already run to its end. A
 * static field of the class would need it earlier, before this constant exists.
 */
const chosen = (isStored: boolean) =>
  isStored ? ShopActions.setCurrentUserAndBranchCompleted() : ShopActions.setCurrentUserAndBranchError();
