/*
 * Checks how `unpackInto` covers a shortage, with no store involved: short texts are turned into
 * lots and handed over with a fixed list of units. The table compares what the changed lots hold,
 * the rest and the sums. The two tests after it look at what the rest takes over from its pack,
 * and at a lot whose unit is gone.
 */
import { expect, it } from 'vitest';
import type { UnitRecord } from '../../contracts/rules';
import type { Lot } from './lots';
import { unpackInto } from './unpacking';

/**
 * Neither of 4 and 6 divides the other, so fours are opened in threes: three of them make two
 * whole sixes.
 */
const units: UnitRecord[] = [
  { _id: 'u1', name: 'Tablet', contains: 1 },
  { _id: 'u10', name: 'Strip', contains: 10 },
  { _id: 'u100', name: 'Box', contains: 100 },
  { _id: 'u4', name: 'Four', contains: 4 },
  { _id: 'u6', name: 'Six', contains: 6 },
];

/** "Tablet -3 Strip 2": the first lot is the one to cover. */
function lotsOf(text: string): Lot[] {
  // The index keeps the ids of two lots of one unit apart, as `unpackInto` leaves out the lot to
  // cover by its id.
  return [...text.matchAll(/(\w+) (-?[\d.]+)/g)].map(([, name, quantity], index) => ({
    _id: `${String(name)} ${index}`,
    unitName: name,
    unitId: units.find(unit => unit.name === name)?._id,
    quantity: Number(quantity),
    negative: index === 0,
    lotNo: `lot ${index}`,
    costPerUnit: 50,
  }));
}

// After the title and the stock come the totals of the changed lots by unit, the rest, and the
// sums in the order of opening. For 12 missing tablets the strip gives 10; the box gives 100 for
// the last 2, so 98 remain and tablets gain 110.
it.each([
  ['opens a pack and keeps the rest', 'Tablet -3 Strip 1', { Tablet: 0, Strip: 0 }, 7, 'Strip -1 Tablet +10'],
  [
    'opens the smallest pack that is larger',
    'Tablet -3 Box 1 Strip 1',
    { Tablet: 0, Strip: 0 },
    7,
    'Strip -1 Tablet +10',
  ],
  [
    'goes on with the next size',
    'Tablet -12 Box 1 Strip 1',
    { Tablet: 0, Strip: 0, Box: 0 },
    98,
    'Strip -1 Box -1 Tablet +110',
  ],
  ['opens several lots', 'Tablet -25 Strip 1 Strip 4', { Tablet: 0, Strip: 2 }, 5, 'Strip -3 Tablet +30'],
  ['takes its own unit first', 'Tablet -3 Tablet 2 Strip 1', { Tablet: 0, Strip: 0 }, 9, 'Strip -1 Tablet +10'],
  ['moves nothing between units when its own suffices', 'Tablet -3 Tablet 5 Strip 1', { Tablet: 2 }, undefined, ''],
  ['joins smaller packs', 'Strip -2 Tablet 25', { Strip: 0, Tablet: 5 }, undefined, 'Tablet -20 Strip +2'],
  [
    'covers a part when there is no more',
    'Strip -2 Tablet 15',
    { Strip: -1, Tablet: 5 },
    undefined,
    'Tablet -10 Strip +1',
  ],
  ['makes whole pieces only', 'Six -1 Four 5', { Six: 0, Four: 2 }, 1, 'Four -3 Six +2'],
  ['finds nothing', 'Box -1 Strip 9', {}, undefined, ''],
  ['covers half a pack', 'Strip -0.5 Tablet 10', { Strip: 0, Tablet: 0 }, 0.5, 'Tablet -10 Strip +1'],
])('%s: %s', (_, text, left, rest, sums) => {
  const lots = lotsOf(text);
  const result = unpackInto(lots[0]!, lots, units);

  // Untouched lots are not in `changed`, so a total also tells which lots gave: three strips out
  // of 1 and 4 must leave 0 and 2.
  const changed = new Map<string, number>();
  for (const { unitName = '', quantity = 0 } of result.changed)
    changed.set(unitName, (changed.get(unitName) ?? 0) + quantity);
  expect(Object.fromEntries(changed)).toEqual(left);
  expect(result.rest?.quantity).toBe(rest);
  expect(result.sums.map(({ unit, quantity }) => `${unit.name} ${quantity > 0 ? '+' : ''}${quantity}`).join(' ')).toBe(
    sums,
  );
});

it('gives the rest the lot number, the dates and its share of the costs', () => {
  const [negative, strip] = lotsOf('Tablet -3 Strip 1') as [Lot, Lot];
  const { rest } = unpackInto(negative, [negative, { ...strip, expiredDate: '2027-01-31' }], units);
  // A strip at 50 holds ten tablets, so each costs 5; three cover the need and seven remain.
  expect(rest).toMatchObject({
    unitId: 'u1',
    lotNo: 'lot 1',
    expiredDate: '2027-01-31',
    costPerUnit: 5,
    addedQuantity: 7,
  });
});

// The lot is still named Box, but its id fits no unit, so nothing is taken and the shortage stays
// unchanged too.
it('opens no lot of a deleted unit as if it were of the new one that bears its name', () => {
  const [negative, boxes] = lotsOf('Tablet -3 Box 5');
  expect(unpackInto(negative!, [negative!, { ...boxes!, unitId: 'deleted' }], units).changed).toEqual([]);
});
