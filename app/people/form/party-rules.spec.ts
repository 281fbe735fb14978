/*
 * Runs mayEditContact once per row of a table, always with contacts:me as the user, while the
 * role, the contact's id and its type vary.
 */
import { expect, it } from 'vitest';
import { mayEditContact } from './party-rules';

it.each([
  ['leader', { _id: 'contacts:profile', contactType: 'branch' }, true],
  ['staff', { _id: 'contacts:profile', contactType: 'branch' }, false],
  ['staff', { _id: 'contacts:other', contactType: 'user' }, false],
  ['staff', { _id: 'contacts:me', contactType: 'user' }, true],
  ['staff', { _id: 'contacts:supplier' }, true],
])('lets a %s change %j: %s', (role, contact, expected) => {
  expect(mayEditContact({ _id: 'contacts:me', role }, contact)).toBe(expected);
});
