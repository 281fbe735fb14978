/*
 * Checks that both language tables hold the groups of `groups.json`, in the same order.
 */
import { expect, it } from 'vitest';
import groups from '../../../assets/i18n/groups.json';
import { TranslationTables } from './translation-tables';

it.each(['th-TH', 'en-US'])('holds every group of texts in %s', async code => {
  expect(Object.keys(await TranslationTables.table(code))).toEqual(groups);
});
