/*
 * Tours one newly registered shop twice, the second time after its stored language is switched and
 * the pages are reloaded.
 */
import { expect, it } from 'vitest';
import { Till } from '../support';
import { tourOfAllPages } from './tour';

it('opens every page of a shop that has nothing yet, in Thai and in English', async () => {
  const till = await Till.newShop();
  expect((await tourOfAllPages(till, 'empty-th')).faults).toEqual([]);
  await till.inEnglish();
  expect((await tourOfAllPages(till, 'empty-en')).faults).toEqual([]);
}, 600_000);
