/*
 * Checks the rules for ids, drug keywords, shop days, amounts, lots and ownership against exact
 * results. The functions come through the folder's index, so one dropped from its exports fails
 * here too. The cases share no state.
 */
import { expect, it } from 'vitest';
import {
  collectionOf,
  isOfBranch,
  isOfUnit,
  kebabCase,
  keyOf,
  sellableLots,
  shopDay,
  shopDayOf,
  sumQuantity,
  toNumber,
  toSatang,
  type StockLot,
} from '.';

it('splits an id at its first colon', () => {
  // The key has colons of its own, in the branch id and in the time, so a split at each colon
  // would cut it short.
  const id = 'receipts:contacts:profile:2024-12-21T03:04:05.678Z';
  expect([collectionOf(id), keyOf(id)]).toEqual(['receipts', 'contacts:profile:2024-12-21T03:04:05.678Z']);
  expect([collectionOf('receipts'), keyOf('receipts')]).toEqual(['receipts', '']);
  expect([collectionOf(''), keyOf(''), keyOf(undefined), keyOf(null)]).toEqual(['', '', undefined, null]);
});

it.each([
  ['Paracetamol 500 mg', 'paracetamol-500-mg'],
  ['paracetamol500MG', 'paracetamol-500-mg'],
  ['  Co-Amoxiclav (Amoxicillin/Clavulanate) ', 'co-amoxiclav-amoxicillin-clavulanate'],
  ['vitaminB12', 'vitamin-b-12'],
  ['IBUPROFEN', 'ibuprofen'],
  ['ยาแก้แพ้ น้ำเชื่อม60มล.', 'ยาแก้แพ้-น้ำเชื่อม-60-มล'],
  ["St. John's wort", 'st-johns-wort'],
  ['—', ''],
  [null, ''],
])('writes %s in kebab case', (text, keyword) => {
  // IBUPROFEN stays whole because a break between letters needs a small one before the capital.
  expect(kebabCase(text)).toBe(keyword);
});

it("finds the shop's day, whatever the computer's clock", () => {
  // Midnight at UTC+7 is 17:00 UTC of the day before; the end is the day's last millisecond.
  const day = {
    name: '2024-12-21',
    start: new Date('2024-12-20T17:00:00.000Z'),
    end: new Date('2024-12-21T16:59:59.999Z'),
  };
  expect(shopDay(day.start)).toEqual(day);
  expect(shopDay(day.end)).toEqual(day);
  expect(shopDayOf('2024-12-21')).toEqual(day);
  expect(shopDay(new Date(day.start.getTime() - 1)).name).toBe('2024-12-20');
});

it('adds quantities as numbers, and amounts in whole satang', () => {
  // Plain adding would join the text 5 instead of summing it. The cancelled 7 stays out: 5 - 2 + 0
  // = 3.
  const lots = [{ quantity: '5' as never }, { quantity: -2 }, { quantity: 7, canceledAt: 'yesterday' }, {}];
  expect(sumQuantity(lots)).toBe(3);
  expect([toNumber('2.5'), toNumber(''), toNumber('two'), toNumber(undefined)]).toEqual([2.5, 0, 0, 0]);
  // 1.005 * 100 gives 100.49999999999999; without the noise it is 100.5, which rounds up to 101.
  expect([1.005, 94.9905, 0.1 + 0.2].map(toSatang)).toEqual([101, 9499, 30]);
});

it('sells from the lots in the order the shop has set, then the oldest first', () => {
  const lots: StockLot[] = [
    { _id: 'new', quantity: 1, date: '2026-02-01' },
    { _id: 'old', quantity: 1, date: '2026-01-01' },
    { _id: 'second', quantity: 1, orderIndex: 1 },
    { _id: 'first', quantity: 1, orderIndex: 0 },
    { _id: 'empty', quantity: 0 },
    { _id: 'sold', quantity: 1, stockType: 'pending' },
    { _id: 'gone', quantity: 1, _deleted: true },
  ];
  // An orderIndex goes before any date, and 0 counts as one.
  expect(sellableLots(lots).map(({ _id }) => _id)).toEqual(['first', 'second', 'old', 'new']);
});

it('knows whose a record is', () => {
  expect(isOfUnit({ unitName: 'TAB' }, { _id: 'b', name: 'TAB' })).toBe(true);
  // Differing unit ids outweigh equal names.
  expect(isOfUnit({ unitId: 'a', unitName: 'TAB' }, { _id: 'b', name: 'TAB' })).toBe(false);
  expect(isOfUnit({ unitId: '', unitName: '' }, { _id: '', name: '' })).toBe(false);
  expect(isOfBranch({ branch: { branchId: 'contacts:2' } }, 'contacts:2')).toBe(true);
  // A record that names no branch falls to the main one.
  expect([isOfBranch({}, 'contacts:profile'), isOfBranch({}, 'contacts:2')]).toEqual([true, false]);
});
