/*
 * Takes one row through the field writers, csvFile and splitCsv, and checks both the written
 * fields and what comes back.
 */
import { expect, it } from 'vitest';
import { splitCsv } from './split-csv';
import { csvFile, csvList, csvText } from './write-csv';

it('writes what the reader gives back, and quotes no more than it must', () => {
  const row = [...['a,b', 'two\r\nlines', '"Best" brand', '3" tape', null, 0].map(csvText), csvList(['x,y', '"z'])];
  expect(row).toEqual(['ab', '"two\r\nlines"', '"""Best"" brand"', '3" tape', '', '0', '"xy,""z"']);
  // slice(1) drops the leading mark, which would otherwise stick to the first field.
  expect(splitCsv(csvFile([row, row]).slice(1))).toEqual({
    rows: Array(2).fill(['ab', 'two\r\nlines', '"Best" brand', '3" tape', '', '0', 'xy,"z']),
  });
});
