/*
 * Checks the controls and the record together, the way a user meets them: the form is made,
 * changes are entered one after another, and the faults and the finished record are read at the
 * end. The cases are lists of changes because the item type and the meal timings react to what was
 * entered before. The days of notice are tested on their own.
 */
import { expect, it } from 'vitest';
import type { ItemRecord } from '../../../contracts/rules';
import { productControls } from './product-controls';
import { productRecord, toggledNotice, type ProductValues } from './product-values';

/**
 * The least that a new medicine needs. The blanks around the name and the unit are there to be
 * trimmed.
 */
const FILLED = { displayName: ' Para 500 ', unitName: ' แผง ', pricePerUnit: 35 };

/**
 * Each change is a patch of its own, so the listeners run between them. The faults come in the
 * order of the fields in formValues, and the expected lists must follow it.
 */
function entered(changes: Partial<ProductValues>[], stored?: ItemRecord) {
  const form = productControls(stored);
  for (const change of changes) form.patchValue(change);
  const faults = Object.entries(form.controls).flatMap(([name, { invalid }]) => (invalid ? name : []));
  return { faults, record: productRecord(form.getRawValue(), stored) };
}

// Only the listed fields are compared. The cost stays an empty string because a medicine may be
// saved without one.
it('makes a new medicine of a name, a unit and a price', () => {
  expect(entered([FILLED])).toMatchObject({
    faults: [],
    record: {
      ...{ name: 'Para 500', displayName: 'Para 500', defaultUnitName: 'แผง', defaultPrice: 35, costPerUnit: '' },
      ...{ status: 'public', vatType: 'vat7', reports: ['report9'], noticeExpireBeforeDays: [90] },
      content: { displayDosageTable: true, numBreakfast: '' },
      isPrintLabelAfterPaid: true,
    },
  });
});

// Five blanks lie within 4 to 80 characters, so by length alone they would pass. The unit of one
// character misses the minimum of 2 and the barcode of three the minimum of 4. The remark `abc` is
// too short for a medicine, but its rule goes when cost goods are picked, and a required cost
// comes instead.
it.each<[string, Partial<ProductValues>[], string[]]>([
  ['nothing', [], ['displayName', 'unitName', 'pricePerUnit']],
  ['a name of blanks', [FILLED, { displayName: '     ' }], ['displayName']],
  ['values beyond their limits', [FILLED, { unitName: 'ก', barcode: '123' }], ['unitName', 'barcode']],
  [
    'cost goods, with a fault that is hidden now',
    [{ displayName: 'Bags', remark: 'abc' }, { itemType: 'cost_goods' }],
    ['costPerUnit'],
  ],
  [
    'a medicine again',
    [{ displayName: 'Bags', itemType: 'cost_goods' }, { itemType: 'medicine' }],
    ['unitName', 'pricePerUnit'],
  ],
])('finds the faults of %s', (_, changes, faults) => expect(entered(changes).faults).toEqual(faults));

// Picking cost goods twice in the last case shows that the second pick does not overwrite the
// remembered `public` with `private`.
it.each<[string, Partial<ProductValues>[], string]>([
  ['stays when a category is picked', [{ status: 'private' }, { category: 'categories:1' }], 'private'],
  ['stays when another kind of goods is picked', [{ status: 'private' }, { itemType: 'food_drink' }], 'private'],
  ['is private for cost goods', [{ itemType: 'cost_goods' }], 'private'],
  [
    'comes back afterwards',
    [{ itemType: 'cost_goods' }, { itemType: 'cost_goods' }, { itemType: 'medicine' }],
    'public',
  ],
])('the status %s', (_, changes, status) => expect(entered(changes).record.status).toBe(status));

it('carries what it has no field for through an edit, and leaves the cost and the units alone', () => {
  const carried = { refCode: 'A', openStatus: true, treatmentClasses: ['ตา'], noticeExpireBeforeDays: [45] };
  // The cost of 2e6 brings no fault, as an edited medicine has no rule for its cost. The notice is
  // stored as the bare number 45 in the next line and has to come out as a list.
  const stored = { _id: 'items:1', displayName: 'Eye drops', costPerUnit: 2e6, content: { lunch: true }, ...carried };
  const { faults, record } = entered([], { ...stored, noticeExpireBeforeDays: 45 });
  expect(faults).toEqual([]);
  // A stored product without reports keeps none; report9 is preset for new products only.
  expect(record).toMatchObject({ _id: 'items:1', ...carried, reports: [], content: { lunch: true } });
  // An edit must not even contain these keys, so the names are checked and not the values.
  expect(Object.keys(record).filter(field => /^(default|cost|sku|units)/.test(field))).toEqual([]);
});

// The third case is the reason for testing with `in`: a removed picture has the key, but its value
// is undefined.
it.each([
  ['', [], false],
  ['blob:stored', [], false],
  ['blob:stored', [{ pictureURL: undefined }], true],
  ['', [{ pictureURL: 'data:image/jpeg;base64,AA' }], true],
])('with the picture "%s" and the changes %j the record speaks of the picture: %s', (pictureURL, changes, speaks) =>
  expect('pictureURL' in entered(changes, { _id: 'items:1', pictureURL }).record).toBe(speaks),
);

// A dose that reads as a number becomes one, words stay text and an empty field stays empty. The
// second change ticks another timing, which has to clear the first.
it('keeps a dose in words, and one time of the meal', () => {
  const doses = { content_num_breakfast: 'ครึ่ง', content_num_lunch: '1.5', content_before_meals: true };
  expect(entered([doses, { content_after_meals: true }]).record.content).toMatchObject({
    ...{ numBreakfast: 'ครึ่ง', numLunch: 1.5, numDinner: '' },
    ...{ beforeMeals: false, afterMeals: true },
  });
});

// 45 is not among the days on offer and is still kept. In the first case the last day is taken
// away, and the usual 90 comes back.
it.each([
  [[90], 90, [90]],
  [[45, 240], 30, [30, 45, 240]],
  [[30, 90], 90, [30]],
])('days of notice %j, with a tap on %d', (days, tapped, expected) =>
  expect(toggledNotice(days, tapped)).toEqual(expected),
);
