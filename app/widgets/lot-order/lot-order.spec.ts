/*
 * Runs the filter and the move together, as the dialog does, and compares the input with a deep
 * copy taken beforehand.
 */
import { expect, it } from 'vitest';
import { liveLots, movedLot } from './lot-order';

it("numbers the live lots by their new places, and leaves the caller's lots alone", () => {
  const lots = [
    { _id: 'a', quantity: 5, orderIndex: 3 },
    { _id: 'empty', quantity: 0 },
    { _id: 'owed', quantity: 2, negative: true },
    { _id: 'deleted', quantity: 2, $deletedAt: '2026-03-01' },
    { quantity: 2 },
    { _id: 'b', quantity: 0.5, orderIndex: 7 },
    { _id: 'c', quantity: 1 },
  ];
  const before = structuredClone(lots);
  // Only a, b and c pass the filter, so index 2 is c; at place 0 it pushes a and b to 1 and 2.
  const moved = movedLot(liveLots(lots), 2, 0);
  expect(moved.map(({ _id, orderIndex }) => `${orderIndex}${_id}`)).toEqual(['0c', '1a', '2b']);
  expect(lots).toEqual(before);
});
