/*
 * Checks the order, numbering and day marks of the rows that `historyRows` makes.
 */
import { expect, it } from 'vitest';
import type { CustomerHistory } from '../../services/people';
import { historyRows } from './history-rows';

const bought = (day: number, hour: number, ...names: (string | null)[]) =>
  ({
    createdAt: new Date(2026, 2, day, hour).toISOString(),
    items: names.map(name => name && { name }),
  }) as CustomerHistory;

it('puts the lines under their purchase, and begins each day once', () => {
  const rows = historyRows([
    bought(13, 9),
    bought(12, 23, 'A', null, 'B'),
    null,
    bought(12, 0, null),
    bought(11, 23, 'C'),
  ]);
  expect(
    rows.map(row => (row.isItem ? `(${row.no}) ${row.name}${row.isLatest ? '.' : ''}` : row.isGroupBy && row.date)),
  ).toEqual(['20260312', '(1) A', '(3) B.', false, '20260311', '(1) C.']);
});
