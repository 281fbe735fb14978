/*
 * Checks the rules for typed, shown and limited days. The expected stamps lie at 17:00 UTC on the
 * day before, so these cases need a local time zone seven hours ahead of UTC.
 */
import { expect, it } from 'vitest';
import { dayText, firstDayFrom, isTooLong, maskedDay, periodText, typedDay } from './date-rules';

/**
 * The upper limit falls in mid-afternoon: midnight of 15 April lies before it, while midnight of
 * 16 April is nine whole hours past it and refused.
 */
const window = { min: new Date('2022-01-01T00:00'), max: new Date('2026-04-15T14:30') };

it.each([
  ['15/03/2024', '2024-03-14T17:00:00.000Z'],
  ['01/01/2022', '2021-12-31T17:00:00.000Z'],
  ['15/04/2026', '2026-04-14T17:00:00.000Z'],
  ['', ''],
  ['31/12/2021', null],
  ['16/04/2026', null],
  ['31/02/2024', null],
  ['15/03/24', null],
  ['1', null],
])('reads the typed day "%s" as %j', (text, value) => expect(typedDay(text, window)).toBe(value));

it.each([
  ['2026-03-15T00:59', '15/03/2026'],
  ['2026-03-15T01:00', '16/03/2026'],
])('from %s on, the calendar and the box both begin with %s', (moment, first) => {
  // At 00:59 midnight is zero whole hours before the limit and the day still counts; at 01:00 it
  // is one, and the next day is first.
  const min = new Date(moment);
  expect(dayText(firstDayFrom(min))).toBe(first);
  expect(typedDay('15/03/2026', { min }) !== null).toBe(first === '15/03/2026');
});

it('lets only digits into the box and sets the slashes', () => {
  const texts = ['1', '15/', '150', '15-03-2026', '150320269'];
  expect(texts.map(maskedDay)).toEqual(['1', '15', '15/0', '15/03/2026', '15/03/2026']);
});

it('shows the local day of a stamp, and the year of the day around New Year', () => {
  // 18:00 UTC is already 01:00 on the 31st here. A week-based year would print 2025.
  expect(dayText({ seconds: Date.parse('2024-12-30T18:00:00Z') / 1000 })).toBe('31/12/2024');
});

it.each([
  ['2026-01-31', 31, false],
  ['2026-02-01', 31, true],
  ['2027-02-01', 0, false],
])('from 1 January to %s with a limit of %i days: too long is %s', (end, limit, expected) => {
  // To the end of 31 January there are 30 whole days, plus one makes 31, which fits; 1 February
  // makes 32.
  expect(isTooLong(new Date('2026-01-01T00:00'), new Date(`${end}T23:59:59.999`), limit)).toBe(expected);
});

it('words a period, a single day and no period', () => {
  expect(periodText('2026-03-01T00:00', '2026-03-09T23:59')).toBe('01/03/2026 - 09/03/2026');
  expect(periodText('2026-03-01T00:00', '2026-03-01T23:59')).toBe('01/03/2026');
  expect(periodText('', '')).toBe(' - ');
});
