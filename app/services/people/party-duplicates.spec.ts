/*
 * Checks which stored contact, if any, clashes with what somebody enters. One shop is opened and
 * filled once, and the cases only read from it, so they don't depend on their order. Each row
 * gives the entered fields, the expected clash and, where a record is being edited, its id.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestShop, type TestShop } from '../../testing';
import { PartyDuplicates } from '.';

let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
  await shop.db.commit([
    { _id: 'contacts:b', name: 'Siam Pharma', taxId: 10555000123, email: 'Sales@siam.test' },
    { _id: 'contacts:a', name: 'มาลี ใจดี', phoneNumber: '021', email: 'sales@siam.test', contactType: 'user' },
    { _id: 'contacts:c', name: 'Thara', phoneNumber: '022', branchName: 'Bangna' },
    { _id: 'contacts:d', name: 'Closed down', $deletedAt: '2026-01-01' },
    { _id: 'customers:a', name: 'Somchai' },
  ]);
});
afterAll(() => shop.close());

// In the third case `contacts:b` matches by name and email, `contacts:a` by email alone. Id order
// puts a first, so its email is reported and not the name of b.
it.each<[string, object, string | false, string?]>([
  ['capitals and blanks make no difference', { name: ' SIAM pharma ' }, 'name of contacts:b'],
  ['a stored number is compared as text', { taxId: '10555000123' }, 'taxId of contacts:b'],
  [
    'the first record wins over the first field',
    { name: 'Siam Pharma', email: 'sales@siam.test' },
    'email of contacts:a',
  ],
  ['within a record the first field', { email: 'sales@siam.test', phoneNumber: '021' }, 'phoneNumber of contacts:a'],
  ['the record that is edited is no double', { name: 'Siam Pharma' }, false, 'contacts:b'],
  ['but it hides no other', { email: 'sales@siam.test' }, 'email of contacts:b', 'contacts:a'],
  ['another branch of the company', { name: 'Siam Pharma', branchName: 'Bangna' }, false],
  ['the head office of a stored branch', { name: 'Thara', phoneNumber: '022' }, false],
  ['the same branch', { phoneNumber: '022', branchName: 'bangna ' }, 'phoneNumber of contacts:c'],
  ['somebody who was removed', { name: 'Closed down' }, false],
  ['a customer is no contact', { name: 'Somchai' }, false],
  ['empty fields are not alike', { name: '', email: ' ' }, false],
])('%s', async (_, entered, clash, exceptId) => {
  const found = await shop.get(PartyDuplicates).find('contacts', entered, exceptId);
  // `find` gives false when nothing clashes, and `&&` passes that on, so one assertion serves both
  // outcomes.
  expect(found && `${found.field} of ${found.customers[0]?._id}`).toBe(clash);
});
