/*
 * Checks which keyword a typed drug gets and when the form has to ask for the drug.
 */
import { expect, it } from 'vitest';
import { allergyEntry, lacksDrug } from './allergy-entry';

it.each([
  [' Vitamin B12 ', 'vitamin-b-12'],
  ['เพนิซิลลิน วี', 'เพนิซิลลิน-วี'],
  ['', undefined],
  ['- ?', undefined],
])('files an allergy to "%s" under %s', (drug, keyword) => {
  // allergyEntry gives null without a keyword, and the optional chaining turns that into the
  // undefined of the table.
  expect(allergyEntry(drug, 'ผื่นคัน', '')?.keyword).toBe(keyword);
});

it.each([
  ['', ' ', '', false],
  ['Aspirin', '', '', false],
  ['-', '', '', true],
  ['', 'ผื่นคัน', '', true],
  ['', '', 'อันตรายถึงชีวิต', true],
])('asks for the drug of "%s", "%s", "%s": %s', (drug, symptom, seriousness, asks) => {
  expect(lacksDrug(drug, symptom, seriousness)).toBe(asks);
});
