/*
 * Checks which status, order and members promotions show, against a new test database for each
 * test. The clock is set to 15 June 2026, so the numbers given to `day` lie before, on or after
 * today. `names` joins a list into one string, so one comparison covers both who is in it and in
 * what order.
 */
import { endOfDay, startOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../testing';
import { PromotionServices, statusOn } from '.';

let test: TestDatabase;
let promotions: PromotionServices;
beforeEach(async () => {
  // Only Date is faked, so real timers go on running for whatever waits on them. From UTC−3
  // eastwards 03:00 UTC is already 15 June by local time, which the tests need because `day`
  // builds local midnights.
  vi.useFakeTimers({ now: new Date('2026-06-15T03:00:00.000Z'), toFake: ['Date'] });
  test = await openTestDatabase();
  promotions = test.get(PromotionServices);
});
afterEach(async () => {
  await test.close();
  vi.useRealTimers();
});

/**
 * Months count from 0, so 5 is June, and `day(15)` is the local midnight with which the 15th
 * begins.
 */
const day = (date: number) => new Date(2026, 5, date);
const form = (name: string, startDate: Date, endDate: Date) => ({
  name,
  date: { startDate, endDate },
  branchId: 'contacts:profile',
  promotionType: 'discount',
  items: [{ _id: 'items:1' }],
});
const names = (list: { name?: string }[]) => list.map(({ name }) => name).join(' ');

// The end is a moment, not a whole day. With an end of `day(15)`, the start of the 15th has
// already reached it, so the answer is completed.
it.each([
  ['before its first day', 16, 20, 'pending'],
  ['on its first day', 15, 20, 'active'],
  ['when its last moment has come', 1, 15, 'completed'],
])('%s', (_, start, end, status) =>
  expect(statusOn(day(15), { startDate: day(start), endDate: day(end) })).toBe(status),
);

it('goes by the dates that a promotion has now, whatever its id and its stored word say', async () => {
  const extended = await promotions.createPromotion(form('extended', day(1), day(10)));
  await promotions.createPromotion(form('over', day(1), day(14)));
  await promotions.createPromotion(form('later', day(20), day(30)));
  if (!extended) throw new Error('not created');
  // The first dates ended on the 10th, which is past by the 15th. The new end on the 25th has to
  // make the same record active again.
  await promotions.updatePromotion({ ...form('extended', day(1), day(25)), _id: extended._id });

  expect(names(await promotions.getPromotions(null, null, { start: day(15) }, 'active'))).toBe('extended');
  expect(names(await promotions.getPromotions(null, null, { start: day(15) }))).toBe('extended later');
  expect(names(await promotions.getPromotions(null, null, { end: day(15) }))).toBe('over');
  expect(await promotions.createPromotion({ ...form('no type', day(1), day(2)), promotionType: '' })).toBe(false);
});

it('writes a new order and statuses, and nothing that is right already', async () => {
  const [a, b] = [
    await promotions.createPromotion(form('a', day(1), day(20))),
    await promotions.createPromotion(form('b', day(1), day(20))),
  ];
  if (!a || !b) throw new Error('not created');
  await promotions.updatePromotionsOrderIndex([{ ...b, orderIndex: 5 }]);
  expect(names(await promotions.getPromotions())).toBe('b a');
  // `a` comes with a name that isn't the stored one. Only the order may be taken from this list,
  // so the next read must still say `a`.
  await promotions.updatePromotionsOrderIndex([
    { ...a, name: 'old name', orderIndex: 2 },
    { ...b, orderIndex: 1 },
  ]);
  const list = await promotions.getPromotions();
  expect(names(list)).toBe('b a');
  await promotions.updateStatus([...list, { _id: 'promotions:gone', status: 'active' }]);
  // Read after the first `updateStatus` has stored the statuses. The second call gets the same
  // list, so an unchanged `_rev` shows that it wrote nothing.
  const { _rev } = await test.db.one(a._id);
  await promotions.updateStatus(list);
  expect(await test.db.one(a._id)).toMatchObject({ _rev, status: 'active' });
  expect(await promotions.deletePromotion(a._id)).toMatchObject({ promotion: { name: 'a' } });
  expect(await promotions.deletePromotion(a._id)).toBe(false);
});

it('runs from its first day to the end of its last, though nobody has opened a list since it was made', async () => {
  await promotions.createPromotion(form('tomorrow', day(16), endOfDay(day(16))));
  const runsAt = async (time: Date) => {
    vi.setSystemTime(time);
    return (await promotions.getPromotions(null, null, startOfDay(time), 'active')).length > 0;
  };
  // The end is 23:59:59.999 on the 16th and is compared with the start of the day asked for. The
  // 16th therefore stays active to its last moment, and the 17th is the first day that begins
  // after the end.
  expect(await runsAt(endOfDay(day(15)))).toBe(false);
  expect(await runsAt(day(16))).toBe(true);
  expect(await runsAt(endOfDay(day(16)))).toBe(true);
  expect(await runsAt(day(17))).toBe(false);
});

it('changes the secondary products of an add-on when it is given some', async () => {
  const addOn = { ...form('gift', day(1), day(20)), promotionType: 'add-on' };
  const created = await promotions.createPromotion({ ...addOn, secondaryItems: [{ _id: 'items:2' }] });
  if (!created) throw new Error('not created');
  await promotions.updatePromotion({ ...addOn, _id: created._id, secondaryItems: [{ _id: 'items:3' }] });
  // An update without `secondaryItems` must leave the stored ones alone, so `items:3` from the
  // call before remains.
  await promotions.updatePromotion({ ...addOn, _id: created._id });
  expect(await promotions.getPromotions()).toMatchObject([{ secondaryItems: [{ _id: 'items:3' }] }]);
});
