/*
 * Checks the helpers for searching, counting, copying, grouping and converting values, and the
 * bounds of a day. The functions are called directly with small inputs, mostly edge cases such as
 * empty text, null and absent fields. The bounds of the day expect a computer clock at UTC+7.
 */
import { expect, it } from 'vitest';
import {
  DayBound,
  base64ToBlob,
  chunkArray,
  countRepeats,
  deepClone,
  fieldContainsText,
  groupBy,
  hasSpecialCharacter,
  isNumeric,
  jsonClone,
  randomCode,
  randomColor,
  readDate,
} from '.';

it.each([
  ['500', true],
  ['extra paracetamol', true], // the second word alone
  ['Paracetamol', false], // the text is compared as it is typed
  ['ibuprofen ', false], // the blank at its end finds nothing by itself
  ['', true],
])('searches a field for "%s"', (text, found) => {
  expect(fieldContainsText({ name: 'Paracetamol 500' }, 'name', text)).toBe(found);
  // An absent field ends the search before any comparison, so even the empty text isn't found in
  // it.
  expect(fieldContainsText({}, 'name', text)).toBe(false);
});

it('searches numbers too', () => expect(fieldContainsText({ sum: 0 }, 'sum', '0')).toBe(true));

it('counts what a scanner sent several times', () => {
  const code = '8850123456789';
  // The 39 characters are one word, so they are cut into three pieces of 13, which are equal.
  expect(countRepeats(code.repeat(3), 13)).toEqual({ [code]: 3 });
  // "constructor" occurs once and must not appear: counting in a Map keeps names that plain
  // objects inherit from being taken for earlier counts.
  expect(countRepeats('A b  a constructor')).toEqual({ a: 2 });
  expect(countRepeats(5)).toEqual({});
});

it.each([
  [5, true],
  [' 1.5 ', true],
  ['0x1F', true],
  ['12ab', false],
  ['', false],
  [null, false],
])('%j is numeric: %s', (value, numeric) => expect(isNumeric(value)).toBe(numeric));

it('cuts a list into pieces and empties it', () => {
  const list = Array.from({ length: 501 }, (_, index) => index);
  expect(chunkArray(list, 500).map(({ length }) => length)).toEqual([500, 1]);
  expect(list).toEqual([]);
});

it('copies records', () => {
  const date = new Date(0);
  const source = { date, list: [{ a: 1 }], none: undefined };
  const copy = deepClone(source);
  expect(copy).toEqual({ date, list: [{ a: 1 }], none: null });
  // The date is shared between source and copy, while the rows of the list are new objects.
  expect([copy.date === date, copy.list[0] === source.list[0]]).toEqual([true, false]);
  expect(jsonClone(source)).toEqual({ date: date.toJSON(), list: [{ a: 1 }], none: null });
});

it('groups rows in the order of their first', () => {
  const rows = [
    { of: 'b', n: 1 },
    { of: 'a', n: 2 },
    { of: 'b', n: 3 },
  ];
  // Compared as entries, since `toEqual` on objects would not notice a different order of the
  // keys.
  expect(Object.entries(groupBy(rows, 'of'))).toEqual([
    ['b', [rows[0], rows[2]]],
    ['a', [rows[1]]],
  ]);
});

it('makes codes, colours and files', async () => {
  expect(randomCode(200)).toMatch(/^[A-Z0-9]{200}$/);
  expect(randomColor()).toMatch(/^#[0-9a-f]{1,6}$/);
  expect([hasSpecialCharacter('a\\b'), hasSpecialCharacter('ยา1'), hasSpecialCharacter('a b', '?')]).toEqual([
    true,
    false,
    false,
  ]);
  // The length is 2, so the text has 1001 characters and is decoded in two slices, of 512 and 489,
  // that must join without a gap.
  const blob = base64ToBlob(btoa('กข'.length + 'x'.repeat(1000)), 'text/plain');
  expect([blob.type, await blob.text()]).toEqual(['text/plain', `2${'x'.repeat(1000)}`]);
});

it('finds the bounds of a day', () => {
  const noon = new Date('2024-12-21T05:00:00.000Z');
  // 05:00 UTC is noon at UTC+7, where the day began at 17:00 UTC on the day before.
  expect(DayBound.help(noon, 'start')).toEqual(new Date('2024-12-20T17:00:00.000Z'));
  expect(DayBound.help(noon.toISOString(), 'end')).toEqual(new Date('2024-12-21T16:59:59.999Z'));
  expect(['no date', null, undefined].map(value => DayBound.help(value))).toEqual(['no date', null, undefined]);
  expect(readDate({ seconds: noon.getTime() / 1000 })).toEqual(noon);
});
