/*
 * Expects two codes to be renamed, and "report14", a capitalised code, a number and empty text to
 * return unchanged.
 */
import { expect, it } from 'vitest';
import { ReportTextPipe } from './report-text-pipe';

it('names the five registers and nothing else', () => {
  const values = ['report9', 'report13', 'report14', 'Report10', 10, ''];
  expect(values.map(value => new ReportTextPipe().transform(value))).toEqual(['ข.ย.9', 'ข.ย.13', ...values.slice(2)]);
});
