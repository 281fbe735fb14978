/*
 * Checks which rows a held mouse reports as it moves.
 */
import { expect, it } from 'vitest';
import { Sweep } from './sweep';

it.each<[string, Record<number, string>, string]>([
  ['a trembling click', { 101: 'A', 110: 'A' }, ''],
  ['a long way on one row', { 101: 'A', 140: 'A', 150: 'A' }, 'A'],
  ['onto the next row and back', { 101: 'A', 110: 'B', 120: 'B', 130: 'A' }, 'ABA'],
])('%s', (_, rowAt, reported) => {
  // The threshold is 0.4 * 78 = 31.2 pixels: y 110 is within it, 140 beyond.
  const sweep = new Sweep(100, 78);
  const ids = Object.entries(rowAt).flatMap(([y, id]) => sweep.move(id, Number(y)));
  expect(ids.join('')).toBe(reported);
});
