/*
 * Checks from which lot or unit costRows takes a line's cost, and how withCosts writes edited
 * costs back. Rows are compared as quantity and cost.
 */
import { expect, it } from 'vitest';
import type { StoredReceiptLine } from '../../../contracts/rules';
import { costRows, withCosts } from './cost-rows';

/**
 * Without lots, a line falls back on its own 5 at 9.
 */
const line = (fields: object) =>
  ({
    name: 'Para',
    quantity: 5,
    unit: { name: 'แผง', costPerUnit: 9 },
    stock: null,
    stocks: [],
    ...fields,
  }) as unknown as StoredReceiptLine;
/**
 * The quantity is negative by default, and the row shows it without the sign: -2 reads as 2.
 */
const lot = (fields: object = {}) => ({
  _id: 'a',
  quantity: -2,
  costPerUnit: 7,
  unitName: 'แผง',
  fromUnitName: 'แผง',
  ...fields,
});
/**
 * The chosen lot costs 4, a used lot 7 and the unit 9, so the number in a row tells its source.
 */
const settled = (...useStocks: object[]) =>
  line({ stockStatus: 'done', useStocks, stock: lot({ _id: 'chosen', costPerUnit: 4 }) });

it.each([
  ['two settled lots', settled(lot(), lot({ quantity: 3, costPerUnit: 0 })), ['2 at 7', '3 at 0']],
  ['opened from a box', settled(lot({ fromUnitName: 'กล่อง' })), ['2 at 9']],
  ['sold beyond the stock', settled(lot({ fromUnitName: '', negative: true, costPerUnit: '' })), ['2 at 4']],
  ['a lot of another unit', settled(lot({ unitName: 'กล่อง' })), ['5 at 9']],
  ['not settled: the chosen lot', line({ useStocks: [lot()], stock: lot({ costPerUnit: 4 }) }), ['5 at 4']],
  ['not settled: the pending lots', line({ stocks: [lot()] }), ['2 at 7']],
  ['no lots', line({}), ['5 at 9']],
  ['no unit', line({ unit: {} }), []],
])('rows of a line: %s', (_, sold, rows) =>
  expect(costRows([sold]).map(row => `${row.quantity} at ${row.costPerUnit}`)).toEqual(rows),
);

it('writes each cost to its own line, also where two lines share a lot', () => {
  // The first line has no unit and so no row: the edits 20, 21 and 22 belong to the other three.
  // The two lots share an id yet keep separate costs, and the line without lots still shows 9.
  const lines = [line({ unit: {} }), settled(lot()), settled(lot()), line({})];
  const edits = costRows(lines).map((row, index) => ({ ...row, costPerUnit: 20 + index }));
  expect(costRows(withCosts(lines, edits)).map(row => row.costPerUnit)).toEqual([20, 21, 9]);
  expect(lines[1]).toEqual(settled(lot()));
});

it('gives a cost that was typed before the line was settled to all its lots', () => {
  const [row] = costRows([line({ stocks: [lot({ _id: 'pending' })] })]);
  // The edit was made on the lot 'pending', which the settled line doesn't have; its lots 'a' and
  // 'b' both get the 3.
  const changed = withCosts([settled(lot(), lot({ _id: 'b' }))], [{ ...row, costPerUnit: 3 }]);
  expect(costRows(changed).map(({ costPerUnit }) => costPerUnit)).toEqual([3, 3]);
});
