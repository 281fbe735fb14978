import { expect, it } from 'vitest';
import { allergyEntry } from './allergy-entry';

it.each([
  [' Vitamin B12 ', 'vitamin-b-12'],
  ['เพนิซิลลิน วี', 'เพนิซิลลิน-วี'],
  ['', undefined],
  ['- ?', undefined],
])('files an allergy to "%s" under %s', (drug, keyword) => {
  expect(allergyEntry(drug, 'ผื่นคัน', '')?.keyword).toBe(keyword);
});
