/*
 * Feeds hand-made key events to digitOfKey. A typed digit counts at once; otherwise the key's
 * position decides, unless Shift is held or the key has a name such as "Home".
 */
import { expect, it } from 'vitest';
import { digitOfKey } from './pin-keys';

it.each([
  ['a digit', { key: '4', code: 'Digit4', shiftKey: false }, '4'],
  ['the same key while Thai is switched on', { key: 'ภ', code: 'Digit4', shiftKey: false }, '4'],
  ['the number block', { key: '7', code: 'Numpad7', shiftKey: false }, '7'],
  ['the number block without its lock', { key: 'Home', code: 'Numpad7', shiftKey: false }, ''],
  ['a sign above a digit', { key: '$', code: 'Digit4', shiftKey: true }, ''],
  ['a letter', { key: 'a', code: 'KeyA', shiftKey: false }, ''],
])('%s', (_, key, digit) => expect(digitOfKey(key)).toBe(digit));
