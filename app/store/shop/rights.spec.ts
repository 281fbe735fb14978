/*
 * Checks `isAllowed` with a table of people and branches, comparing the deeds each pair is granted
 * with those expected.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { isAllowed, type Deed } from './rights';

/**
 * `filter` keeps this order, so the expected lists in the table must follow it too.
 */
const DEEDS: Deed[] = [
  'changeProducts',
  'changePrices',
  'changeLots',
  'addCategories',
  'orderCategories',
  'changeCategories',
];
const owner = { _id: 'contacts:owner', role: 'leader' };
const staff = { _id: 'contacts:staff', role: '' };
const main = { _id: MAIN_BRANCH };
/**
 * Has the inventory option set, to show that it gives staff nothing away from the main branch.
 */
const second = { _id: 'contacts:second', inventory: true };

it.each([
  ['the owner at the main branch', owner, main, DEEDS],
  ['the owner elsewhere', owner, second, ['changePrices', 'changeLots', 'changeCategories']],
  ['staff at the main branch', staff, main, []],
  ['staff whom the main branch lets keep the catalogue', staff, { ...main, inventory: true }, ['changeProducts']],
  ['staff elsewhere, whatever that branch has set', staff, second, []],
  ['nobody', undefined, { ...main, inventory: true }, []],
])('%s', (_, user, branch, allowed) => {
  expect(DEEDS.filter(deed => isAllowed(deed, user, branch))).toEqual(allowed);
});
