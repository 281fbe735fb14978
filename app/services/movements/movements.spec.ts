/*
 * Checks the direction and quantities that the mapper works out, then saves movements in a test
 * shop and reads them back through the date windows. The shop is opened once for the file and
 * closed at the end.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestShop, type TestShop } from '../../testing';
import { buildMovementWindows, InventoryMovementService, MovementMapper } from '.';

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

// Each row expects direction, quantity and base quantity, in this order.
it.each([
  ['a sale in dozens', { movementType: 'sale', quantity: -2, contains: 12 }, ['out', -2, -24]],
  ['a cancelled sale', { movementType: 'sale_cancel', quantity: -3 }, ['in', -3, -3]],
  ['a count below the book', { movementType: 'stock_count_adjustment', quantity: -2, contains: 0 }, ['out', -2, -2]],
  ['a count as the book says', { movementType: 'stock_count_adjustment', quantity: 0 }, ['in', 0, 0]],
  ['what is no quantity', { movementType: 'direct_stock_in', quantity: 'abc' }, ['in', 0, 0]],
] as const)('counts %s', (_, input, expected) => {
  const { direction, quantity, baseQuantity } = MovementMapper.toMovement(input);
  expect([direction, quantity, baseQuantity]).toEqual(expected);
});

it('reads a range in windows that touch, each movement once and in order', async () => {
  const movements = shop.get(InventoryMovementService);
  // Months count from zero, so 4 is May. The days begin at local midnight.
  const day = (date: number, hour = 0) => new Date(2026, 4, date, hour);
  expect(buildMovementWindows(day(1), day(13), 5).map(({ lower, upper }) => [lower, upper])).toEqual([
    [day(1), day(6)],
    [day(6), day(11)],
    [day(11), day(13)],
  ]);

  const itemId = 'items:1';
  // 53 movements. The one on day 1 lies exactly on the excluded start, which leaves 52. The fifty
  // on day 2 repeat their hours after 24, so many share a moment. Day 6 is the edge between two
  // windows and must turn up once.
  const times = [day(1), ...Array.from({ length: 50 }, (_, index) => day(2, index % 24)), day(6), day(12)];
  const inputs = times.map(occurredAt => ({ itemId, branchId: 'contacts:profile', occurredAt, addedQuantity: '' }));
  const [saved] = await movements.saveMovements(movements.createManyMovements(inputs));
  expect(await movements.saveMovements([])).toEqual([]);

  // One bound is a Date and the other ISO text, as the query takes both.
  const read = async (fields: object = {}) =>
    (await movements.getMovementsByDateRange({ itemId, startAfter: day(1), endAt: day(13).toISOString(), ...fields }))
      .docs;
  const found = (await read()).map(doc => doc.data()!);
  expect(found).toHaveLength(52);
  // Only day 12 comes after it. The empty addedQuantity has become null, not 0.
  expect(found.at(-2)).toMatchObject({ occurredAt: day(6), addedQuantity: null, syncStatus: 'pending' });
  expect(found.at(-1)!._id).toBe(`inventory_movements:${(await read()).at(-1)!.key}`);
  expect(await read({ branchId: 'contacts:second' })).toEqual([]);
  expect(saved?.doc._id).toBe(`inventory_movements:${saved?.docRef.key}`);
});
