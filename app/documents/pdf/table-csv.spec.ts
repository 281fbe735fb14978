/*
 * Checks how cells are written as CSV fields and which cells of a row are kept.
 */
import { expect, it } from 'vitest';
import type { Cell } from './description';
import { csvBarcode, tableCsv } from './table-csv';

it.each<[Cell, string]>([
  ['2,500.75', '2500.75'],
  ['-1,200.50', '-1200.50'],
  ['-', ''],
  [0, '0'],
  [null, ''],
  ['PO: 1\r\nGR: 2', 'PO: 1 GR: 2'],
  ['=1+1', "'=1+1"],
  ['-2+cmd', "'-2+cmd"],
  ['"=1+1"', `'"=1+1"`],
  ['=""&A1&""', `'=""&A1&""`],
  [csvBarcode(' 885 '), '=""885""'],
])('writes %j as %j', (value, field) => expect(tableCsv([{ value: 'V' }], [{ value }])).toBe(`\ufeffV\n${field}`));

// `b` is still a key of the head, so its 2 stays in the row; `d` is in no head row, so its 4 is
// dropped.
it('leaves no place for an empty head cell, and drops what has no column', () => {
  const head = [{ a: { content: 'A' }, b: { content: '' }, c: 'C,c' }];
  expect(tableCsv(head, [{ a: 1, b: 2, c: 3, d: 4 }])).toBe('\ufeffA,Cc\n1,2,3');
});
