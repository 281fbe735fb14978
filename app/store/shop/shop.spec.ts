/*
 * Runs the shop's actions through a real test store and checks both the answering action and the
 * state it leaves behind. One store serves both tests, so the second begins with the state that
 * the first has left. Within the first test the order counts: the user is created and the lists
 * are loaded before a pair can be chosen from them.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { ShopServices } from '../../services/people';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { requestFailed } from '../frame';
import { ShopActions } from '.';

let pages: TestStore;
beforeAll(async () => {
  // Failures are provoked on purpose below, and their reports would otherwise fill the output.
  for (const kind of ['warn', 'error'] as const) vi.spyOn(Logger, kind).mockImplementation(() => {});
  pages = await openTestStore();
  // This one contact is expected below both as the profile and as the first branch.
  await pages.shop.db.add('contacts', { _id: 'contacts:profile', type: 'contact', name: 'ร้านค้า' });
});
afterAll(() => pages.close());
/**
 * Read anew at each call, because the reducer replaces the slice instead of changing it.
 */
const slice = () => pages.state().shop;

it('holds who works here and where, and remembers it on the device', async () => {
  const newUser = { name: 'Nok', pin: 'hash', role: 'leader' };
  await pages.ask(ShopActions.createUser({ newUser, contactType: 'user' }), ShopActions.createdUser);
  await pages.ask(ShopActions.requestUsers(), ShopActions.requestedUsers);
  await pages.ask(ShopActions.requestBranches(), ShopActions.requestedBranches);
  await pages.ask(ShopActions.requestProfile(), ShopActions.requestedProfile);
  const [user, branch] = [slice().users[0]!, slice().branches![0]!];
  expect([user, branch, slice().profile]).toMatchObject([newUser, { name: 'ร้านค้า' }, { name: 'ร้านค้า' }]);

  const choose = ShopActions.setCurrentUserAndBranch({ user, branch });
  await pages.ask(choose, ShopActions.setCurrentUserAndBranchCompleted);
  // The reducer has set the pair already; asking again overwrites it with what the services read
  // back, so the check covers what was remembered too.
  await pages.ask(ShopActions.requestUser(), ShopActions.requestedUser);
  await pages.ask(ShopActions.requestBranch(), ShopActions.requestedBranch);
  expect(slice()).toMatchObject({ currentUser: { _id: user._id }, currentBranch: { _id: branch._id } });

  const update = ShopActions.updateUser({ _id: user._id, user: { name: 'Nok 2', avatar: '' } });
  // The update names no pin, yet the old one has to survive: the fields are merged into the
  // record.
  expect(await pages.ask(update, ShopActions.updatedUser)).toMatchObject({ user: { name: 'Nok 2', pin: 'hash' } });
  await pages.ask(ShopActions.updateUser({ _id: 'contacts:gone', user: {} }), requestFailed);

  // Fails a single call; later ones reach the real method again.
  vi.spyOn(pages.shop.get(ShopServices), 'setCurrentBranch').mockRejectedValueOnce(new Error('disk full'));
  await pages.ask(ShopActions.setCurrentBranch({ branch: null }), ShopActions.setCurrentUserAndBranchError);
  // The reducer takes the null as soon as the action is dispatched, and the failed save does not
  // bring the old branch back.
  expect(slice().currentBranch).toBeNull();
});

it('runs what waits for the account’s password once', async () => {
  const run = vi.fn();
  pages.store.dispatch(ShopActions.setUnlockProfileMethod({ whenUnlockProfileCompleted: run }));
  // The first round clears the function with unlockedProfile, so the second finds null and has
  // nothing to run.
  for (let time = 0; time < 2; time++) await pages.ask(ShopActions.unlockProfile(), ShopActions.unlockedProfile);
  expect(run).toHaveBeenCalledOnce();
  expect(slice()).toMatchObject({ lockProfile: false, whenUnlockProfileCompleted: null });
});
