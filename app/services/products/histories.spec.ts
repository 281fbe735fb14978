/*
 * Covers three helpers behind the product histories: cutting a time range into windows,
 * remembering windows that are over, and recording which fields a change touched. The tests share
 * nothing but the `march` helper, and none of them opens a shop.
 */
import { expect, it } from 'vitest';
import { addDays, FinishedWindows } from '../shared';
import { itemHistory } from './histories';
import { buildDateWindows } from './item-histories';

/**
 * Months count from zero, so 2 is March.
 */
const march = (day: number) => new Date(2026, 2, day);

// Neighbouring windows share a border, so all but the last exclude their end with `<`; otherwise a
// record exactly on day 6 would be taken twice. The last one includes its end, which is why 1 to
// 11 needs two windows and no third for day 11 itself.
it.each([
  [
    'a rest',
    march(1),
    march(12),
    [
      [1, 6, '<'],
      [6, 11, '<'],
      [11, 12, '<='],
    ],
  ],
  [
    'an end on a step',
    march(1),
    march(11),
    [
      [1, 6, '<'],
      [6, 11, '<='],
    ],
  ],
  ['a moment', march(1), march(1), [[1, 1, '<=']]],
  ['no time at all', march(2), march(1), []],
  ['no end', march(1), null, []],
])('cuts a range with %s into windows of five days', (_, start, end, windows) => {
  const expected = windows.map(([from, to, endOp]) => ({
    startJSON: march(from as number).toISOString(),
    endJSON: march(to as number).toISOString(),
    endOp,
  }));
  expect(buildDateWindows(start, end, 5)).toEqual(expected);
});

it('remembers what lies wholly in the past, for one account only', async () => {
  let account = 'a';
  let reads = 0;
  const windows = new FinishedWindows<number>(() => account);
  // The counter goes up only when the callback runs, so a repeated [1] means that the second
  // answer came from memory.
  const read = (end: Date) => windows.read('key', end, async () => [++reads]);
  const past = addDays(new Date(), -2);
  expect([await read(past), await read(past)]).toEqual([[1], [1]]);
  account = 'b';
  expect(await read(past)).toEqual([2]);
  // A window that ends today can still gain records, so the second callback has to run too.
  const today = new Date();
  expect([
    await windows.read('now', today, async () => [1]),
    await windows.read('now', today, async () => [2]),
  ]).toEqual([[1], [2]]);
});

it('tells who changed which fields, and falls back to the main branch', () => {
  const history = itemHistory(
    {
      item: { _id: 'items:1' },
      branch: false,
      unit: { name: 'เม็ด', min: 0 },
      props: { quantity: 0 },
      sumInStock: -2,
      oldData: { price: 10, days: [30, 90], cost: 0, note: null },
      newData: { price: 12, days: [30, 90], cost: '', note: undefined },
    },
    { _id: 'contacts:1', name: 'สมหญิง' },
    '2026-06-01T00:00:00.000Z',
  );
  expect(history).toMatchObject({
    key: 'items:1:contacts:profile:2026-06-01T00:00:00.000Z',
    fields: { price: [10, 12], cost: [0, ''] },
    unit: { unitId: '', name: 'เม็ด', min: '' },
    quantity: 0,
    pricePerUnit: '',
    sumInStock: -2,
    user: { _id: 'contacts:1', name: 'สมหญิง' },
  });
  // `toMatchObject` lets extra keys pass, so they are checked here: `days` must be missing
  // although its two arrays are different objects, and `note` because null and undefined both
  // count as empty.
  expect(Object.keys(history.fields)).toEqual(['price', 'cost']);
});
