/*
 * Pins down which keys the keypad accepts, how each one changes the typed text, and how that text
 * reads as a number.
 */
import { expect, it } from 'vitest';
import { type KeypadKey, keypadKey, textAfter, typedValue } from './typed-number';

it.each<[string, KeypadKey, string | undefined]>([
  ['0', '5', '5'],
  ['0', '0', '0'],
  ['0.', '0', '0.0'],
  ['', 'dot', '0.'],
  ['1.5', 'dot', '1.5'],
  ['1.25', '7', undefined],
  ['1.25', 'backspace', '1.2'],
  ['', 'backspace', ''],
])('with two decimals, "%s" and the key %s give %s', (text, key, expected) => {
  // With room for 2 decimals, "1.25" plus 7 gives undefined, while a second point hands "1.5" back
  // unchanged.
  expect(textAfter(text, key, 2)).toBe(expected);
});

it('reads what was typed so far as a number of 0 or more', () => {
  // Empty text parses to NaN and falls back to 0; -3 is raised to 0.
  expect(['', '0.', '12.', '12.50', '-3'].map(typedValue)).toEqual([0, 0, 12, 12.5, 0]);
});

it.each([
  ['a digit', { key: '7', keyCode: 55 }, '7'],
  ['the digit row of the Thai layout', { key: '-', keyCode: 51 }, '3'],
  ['its point', { key: 'ใ', keyCode: 190 }, 'dot'],
  ['the point of the numeric pad', { key: '.', keyCode: 110 }, 'dot'],
  ['the minus sign', { key: '-', keyCode: 189 }, undefined],
  ['the space bar', { key: ' ', keyCode: 32 }, undefined],
  ['a shortcut', { key: '0', keyCode: 48, ctrlKey: true }, undefined],
])('knows %s', (_, event, key) => expect(keypadKey(event)).toBe(key));
