/*
 * Checks the import's rules from the text of a file up to the plan that would be written. Files
 * are built from a valid strip of tablets with single cells replaced, so a case fails or passes
 * for the cell it names. Some cases stop at the reader, while others pass its rows on to valuesOf
 * or importFaults. The grid cases skip the reader and give rows directly, which lets them hold
 * text that a file would lose on the way. The two stored products are shared and are not changed
 * by the tests.
 */
import { expect, it } from 'vitest';
import { readProductFile } from './import-file';
import { importFaults, prepareData, type Catalogue } from './import-plan';
import { valuesOf } from './product-cells';
import { FILE_FIELDS, createCSVTemplate, type ProductRow } from './product-columns';

const HEADER = createCSVTemplate();
/**
 * A complete new product: it has the four needed cells and a unit of size 1.
 */
const STRIP: ProductRow = { displayName: 'Aspirin', pricePerUnit: '9', unitName: 'แผง', contains: '1' };
/**
 * Shares the strip's name, so both rows together make one product. Alone it lacks a unit of size
 * 1.
 */
const BOX: ProductRow = { ...STRIP, unitName: 'กล่อง(10)', contains: '10', pricePerUnit: '80' };

/**
 * Puts the cells in the order of the file's columns and leaves those not given empty.
 */
const line = (cells: ProductRow = {}) => FILE_FIELDS.map(field => ({ ...STRIP, ...cells })[field] ?? '');
const many = (length: number) => Array.from({ length }, (_, index) => line({ displayName: `Drug ${index}` }));

const items = ['Zinc', 'Iron'].map(displayName => ({
  _id: `items:${displayName}`,
  displayName,
  units: [{ name: 'แผง', contains: 1 }],
}));
/**
 * With no prices stored, an export of these products would show a price of 0.
 */
const catalogue: Catalogue = {
  items,
  categories: [],
  named: new Map(items.map(item => [item._id, { item, prices: [], lots: [] }])),
};
/**
 * Matches the stored unit by name and size, so it is a valid update. Its price of 9 differs from
 * the exported 0 and counts as a change.
 */
const ZINC: ProductRow = { ...STRIP, _id: 'items:Zinc', displayName: 'Zinc' };

// The last entry is the value told in the message. For row faults it is the line's place below the
// header, with blank lines counted: in "a further column" the blank line is 1 and the faulty one
// 2.
it.each<[string, string[][], string, unknown?]>([
  ['nothing', [], 'toast.missingHeader'],
  ['an empty first line', [[''], HEADER], 'toast.invalidHeader', 'ID'],
  ['the header alone', [HEADER], 'toast.invalid'],
  ['empty lines alone', [HEADER, ['']], 'toast.notFoundItems'],
  ['a further column', [[...HEADER, 'x'], [''], [...line(), '']], 'alert.invalid', 2],
  ['neither name nor price', [HEADER, line({ displayName: ' ', pricePerUnit: '' })], 'alert.nameOrUnitName', 1],
  ['a price with a comma', [HEADER, line({ pricePerUnit: '1,250' })], 'alert.pricePerUnit', 1],
  ['no pack size', [HEADER, line({ contains: '' })], 'alert.contains', 1],
  ['one unit twice', [HEADER, line(), line({ contains: '2' })], 'toast.duplicate', 'Aspirin (แผง)'],
  ['one size twice', [HEADER, line(), line({ unitName: 'ซอง' })], 'toast.containsDuplicate', 'แผง(1) "Aspirin'],
  ['a row too many', [HEADER, ...many(2001)], 'alert.max', 2000],
])('refuses a file with %s', (_, file, key, value) => {
  // The value is compared only where the case gives one.
  expect(readProductFile(file)).toMatchObject({ key, ...(value !== undefined && { values: { value } }) });
});

it('names the other rows that a file would be refused for', () => {
  const file = [HEADER, line(), line({ contains: '' }), [''], line({ pricePerUnit: '฿5' }), line().slice(1)];
  expect(readProductFile(file)).toEqual({ key: 'alert.contains', values: { value: 2 }, otherRows: [4, 5] });
});

// Cases without a key must pass: "1/2" is a dose, while "1/2/2026" is a date made from one.
it.each<[keyof typeof STRIP, string, string?]>([
  ['dosage', '2-Jan', 'toast.date'],
  ['dosage', '1/2/2026', 'toast.date'],
  ['hours', '04-มิ.ย.', 'toast.date'],
  ['times', '2026-03-04', 'toast.date'],
  ['dosage', '1/2'],
  ['dosage', '1 1/2'],
  ['hours', '4-6 ชม.'],
  ['barcode', '#ERROR!', 'toast.sheetError'],
  ['barcode', 'Err:509', 'toast.sheetError'],
  ['costPerUnit', '#N/A', 'toast.sheetError'],
  ['commonName', '#REF!', 'toast.sheetError'],
  ['shortName', '#2'],
  ['sku', '8.85E+12', 'toast.roundedBarcode'],
])('knows whether a spreadsheet has spoilt %s %j', (field, cell, key) => {
  const rows = readProductFile([HEADER, line({ ...ZINC, [field]: cell })]) as ProductRow[];
  // An empty array matches only an empty array, so the cases without a key prove that there are no
  // faults at all.
  expect(importFaults(rows, catalogue)).toMatchObject(key ? [{ field, key }] : []);
});

// The limit itself is still accepted; the table above refuses 2001.
it('reads two thousand rows', () => expect(readProductFile([HEADER, ...many(2000)])).toHaveLength(2000));

// The cells pass through gridCell and then valuesOf, so these are the results of both. In "90,30,
// 30,45" the repeated 30 and the unlisted 45 fall away, and "45" alone leaves the usual 90. A flag
// counts as set for any text, even "0" or a space.
it.each<[keyof typeof STRIP, string, unknown]>([
  ['noticeExpireBeforeDays', '90,30, 30,45', [90, 30]],
  ['noticeExpireBeforeDays', '45', [90]],
  ['reports', ' report13,9,14', ['report9', 'report13']],
  ['weightUnit', ' g.', 'g'],
  ['weightUnit', 'กรัม', 'g'],
  ['weightUnit', 'G', ''],
  ['beforeMeals', '0', true],
  ['beforeMeals', ' ', true],
  ['itemType', 'อาหาร/เครื่องดื่ม', 'food_drink'],
  ['status', ' private', 'public'],
  ['vatType', 'vat0', 'vat0'],
  ['vatType', '', 'vat7'],
  ['costPerUnit', '0', null],
  ['quantity', '-3', -3],
  ['dosage', '1/2', '1/2'],
  ['dosage', '0', ''],
  ['barcode', '="0012"', '0012'],
])('reads %s %j', (field, cell, value) => {
  const [row] = readProductFile([HEADER, line({ [field]: cell })]) as ProductRow[];
  expect(valuesOf(row!)).toHaveProperty(field, value);
});

// Expected faults read as row, field and key, with rows counted from 0. In "a price alone" the
// blank row 0 is skipped, so the faults are at 1. When two products get one new name, only the
// second is marked.
it.each<[string, ProductRow[], string[]]>([
  [
    'a price alone',
    [{}, { pricePerUnit: '5' }],
    ['1 displayName required', '1 unitName required', '1 contains contains'],
  ],
  ['a price with a comma', [{ ...ZINC, pricePerUnit: '1,250' }], ['0 pricePerUnit number']],
  ['a price below zero', [{ ...STRIP, pricePerUnit: '-1' }], ['0 pricePerUnit min']],
  [
    'other mistyped numbers',
    [{ ...STRIP, costPerUnit: '1,2', quantity: '1,000' }],
    ['0 costPerUnit number', '0 quantity number'],
  ],
  ['a rounded barcode', [{ ...ZINC, barcode: '8.85123E+12' }], ['0 barcode roundedBarcode']],
  ['half a strip in stock', [{ ...STRIP, quantity: '1.5' }], ['0 quantity pattern_number']],
  [
    'names out of bounds',
    [{ ...STRIP, displayName: 'ยา', unitName: 'a b' }],
    ['0 displayName minlength', '0 unitName specialChars'],
  ],
  ['sizes out of bounds', [{ ...STRIP, contains: '0', min: '100001' }], ['0 contains min', '0 min max']],
  ['no unit of size 1', [BOX], ['0 contains notFoundItemsContains']],
  ['a stored name', [{ ...STRIP, displayName: 'ZINC' }], ['0 displayName exists']],
  ['another product’s name', [{ ...ZINC, displayName: 'Iron' }], ['0 displayName exists']],
  [
    'one new name for two products',
    [
      { ...STRIP, _id: 'items:Zinc' },
      { ...STRIP, _id: 'items:Iron' },
    ],
    ['1 displayName duplicate'],
  ],
  ['an unknown ID', [{ ...STRIP, _id: 'items:gone' }], ['0 _id notFoundItemsToUpdate']],
  ['another pack size', [{ ...ZINC, contains: '2' }], ['0 unitName notFoundItemsUnitToUpdate']],
  ['stock below zero', [{ ...STRIP, quantity: '-3' }, {}], []],
])('checks a grid with %s', (_, rows, expected) => {
  const faults = importFaults(rows, catalogue);
  // Compared as a whole and in order, so an extra fault fails the case too.
  expect(faults.map(({ row, field, key }) => `${row} ${field} ${key.replace('toast.', '')}`)).toEqual(expected);
});

// The box stands first, at place 1, so it gives the ID its 0001 and the product its short name.
// The strip comes later but leads the units, because they are sorted by size. Its stock of 4 is
// added, while the box's empty cell stays null. The Zinc row between them has an ID and goes to
// the updates.
it('joins the rows of a product wherever they stand, the smallest unit first', () => {
  const rows = [{}, { ...BOX, shortName: 'first' }, ZINC, { ...STRIP, shortName: 'second', quantity: '4' }];
  expect(prepareData(rows, catalogue, 'T')).toMatchObject({
    created: [
      {
        _id: 'items:T:0001',
        shortName: 'first',
        units: [
          { name: 'แผง', isDefault: true, pricePerUnit: 9, addedQuantity: 4 },
          { name: 'กล่อง(10)', isDefault: false, pricePerUnit: 80, addedQuantity: null },
        ],
      },
    ],
    updated: [{ _id: 'items:Zinc', units: [{ name: 'แผง', pricePerUnit: 9 }] }],
  });
});
