/*
 * Takes one pass through issue and use; each expectation depends on the calls before it.
 */
import { expect, it } from 'vitest';
import { LockPass } from './lock-pass';

it('lets through once, and only to where it was issued for', () => {
  const pass = new LockPass();
  expect(pass.use('/profile/user')).toBe(false);
  pass.issue('/profile/user');
  expect(pass.use('/profile/user')).toBe(true);
  expect(pass.use('/profile/user')).toBe(false);
  pass.issue('/profile/user');
  // The wrong address uses the pass up as well, so the right one fails afterwards.
  expect(pass.use('/user/manage/contacts:owner')).toBe(false);
  expect(pass.use('/profile/user')).toBe(false);
});
