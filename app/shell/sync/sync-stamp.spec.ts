/*
 * Pins the 15-second window of isUnderWay at its edges, and the way paidDates turns payment times
 * into distinct local days.
 */
import { expect, it } from 'vitest';
import { isUnderWay } from './sync-stamp';
import { paidDates } from './collection-sync';

const NOW = Date.parse('2026-01-05T03:00:15.000Z');

it.each([
  ['no run', '', false],
  ['a run of exactly 15 s', '2026-01-05T03:00:00.000Z', true],
  ['a run that stopped renewing its stamp', '2026-01-05T02:59:59.999Z', false],
  ['a stamp from a clock that went ahead', '2026-01-05T04:00:00.000Z', false],
  ['a stamp that is no time', 'yesterday', false],
])('%s', (_, stamp, underWay) => expect(isUnderWay(stamp, NOW)).toBe(underWay));

it('asks for each local day once', () => {
  // 23:30 and 00:30 in Thailand are two days, though one day in UTC.
  const times = ['2026-01-05T16:30:00.000Z', '2026-01-05T17:30:00.000Z', '2026-01-05T17:45:00.000Z', '', undefined];
  // At UTC+7 16:30Z is still the 5th, while 17:30Z and 17:45Z both fall on the 6th; empty times
  // give no day.
  expect(paidDates(times.map(paidAt => ({ paidAt })))).toEqual(['2026-01-05', '2026-01-06']);
});
