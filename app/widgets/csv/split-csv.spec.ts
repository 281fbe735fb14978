/*
 * Runs splitCsv over small texts and checks the fields it returns together with the row it reports
 * for a faulty quote.
 */
import { expect, it } from 'vitest';
import { splitCsv } from './split-csv';

// Rows are written with a slash between them, fields with a bar.
it.each<[string, string, string, number?]>([
  ['every kind of line break', 'a,b\r\nc\rd\n', 'a|b/c/d/'],
  ['empty fields and lines', ',a,,\n\n""', '|a||//'],
  ['commas, breaks and quotes in quotes', '"a,\nb","5"" gauze",""""""""\nc', 'a,\nb|5" gauze|"""/c'],
  ['guarded barcodes', '=""0885"",=""007"","=""0123"""', '0885|007|0123'],
  ['guards around letters', '=""A1"","=""A1"""', '=""A1""|="A1"'],
  ['quotes within a field', '5" gauze, "a"', '5" gauze| "a"'],
  ['blanks after a closing quote', '"a" ,b', 'a|b'],
  ['text after a closing quote', 'h\n"a"x,b', 'h/a|b', 2],
  ['a quote that is never closed', 'h\na,"b,c\nd', 'h/a|"b|c/d', 2],
  ['an open quote that swallows a row', 'h\n"a,1\n"b",2', 'h/a,1\n|2', 2],
])('%s', (_, text, table, openQuoteRow) => {
  // Most cases leave the fourth entry out. toEqual treats an undefined property like a missing
  // one, so they also check that no row is reported.
  expect(splitCsv(text)).toEqual({ rows: table.split('/').map(row => row.split('|')), openQuoteRow });
});

// Empty content returns before a first row is made. A lone line break would give two rows of one
// empty field each.
it('finds no rows in no text', () => expect(splitCsv('')).toEqual({ rows: [] }));
