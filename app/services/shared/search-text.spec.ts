/*
 * Checks the text that a typed search is reduced to, with blanks, marks, Thai words and null.
 */
import { expect, it } from 'vitest';
import { normalizedSearch } from './search-text';

it.each([
  ['  Para_cetamol (500mg)/10 ', 'para cetamol 500mg 10'],
  ['vitamin-c 2.5 %', 'vitamin-c 2.5 %'],
  ['ยา "แก้ไอ"', 'ยา แก้ไอ'],
  [null, ''],
])('searches for the words of %j', (typed, text) => {
  expect(normalizedSearch(typed)).toBe(text);
});
