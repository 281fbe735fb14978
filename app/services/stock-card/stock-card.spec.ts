/*
 * Checks the stock card on two levels. The first tests run the statement service on movements made
 * by hand, and one feeds older records to buildStatementByUnitMigration. The others open a test
 * shop, stock and sell an item, and ask the snapshot service for the opening balance, which must
 * leave out sales made since. Each of these opens its own shop and closes it at the end.
 */
import { addDays } from 'date-fns';
import { describe, expect, it, vi } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { openTestShop } from '../../testing';
import { InventoryMovementService } from '../movements';
import { BOX, lotOf, paid, sell, stocked } from '../../testing/counter';
import {
  buildStatementByUnitMigration,
  InventoryBalanceSnapshotService,
  InventoryStatementService,
  SnapshotSource,
  type BalanceSnapshot,
  type StatementMovement,
} from '.';

/**
 * The service has no dependencies and no state, so one instance made without Angular serves all
 * these tests.
 */
const card = new InventoryStatementService();
/**
 * Months count from 0, so 5 is June; the hour is local time.
 */
const at = (hour: number) => new Date(2026, 5, 15, hour);
/**
 * The direction follows the sign unless fields says otherwise. They are spread last, so a test can
 * set a direction that contradicts the quantity or blank out the unit.
 */
const move = (_id: string, hour: number, quantity: number, fields: StatementMovement = {}): StatementMovement => ({
  _id,
  occurredAt: at(hour),
  quantity,
  direction: quantity < 0 ? 'out' : 'in',
  unitId: 'u1',
  unitName: 'กล่อง',
  ...fields,
});
/**
 * The cast allows a snapshot with only some of its fields; the balance of 5 and the start at hour
 * 0 are what the first test builds on.
 */
const snapshot = { _id: 's', balance: 5, asOf: at(0), unitId: 'u1' } as BalanceSnapshot;

describe('the stock card', () => {
  it('runs from the opening balance through the movements after it, in the order of time', () => {
    // From 5, 'a' adds 10 despite its minus because its direction is 'in', giving 15; 'b' takes 3,
    // giving 12; 'c' takes 2 despite its plus, giving 10. 'b' and 'c' share an hour and are
    // ordered by id. The movement at the snapshot's own hour is left out, as is the deleted one.
    const movements = [
      move('c', 9, 2, { direction: 'out' }),
      move('b', 9, -3),
      move('a', 8, -10, { direction: 'in' }),
      move('deleted', 8, 7, { _deleted: true }),
      move('at the snapshot', 0, 7),
    ];
    const rows = card.getStatementWithOpeningSnapshot(movements, snapshot);
    expect(rows.map(({ refId, qtyIn, qtyOut, balance }) => [refId, qtyIn, qtyOut, balance])).toEqual([
      ['s', 0, 0, 5],
      ['a', 10, 0, 15],
      ['b', 0, 3, 12],
      ['c', 0, 2, 10],
    ]);
    expect(rows[0]).toMatchObject({ isOpeningBalance: true, remark: 'ยอดยกมาจากระบบเดิม' });
  });

  it.each([
    ['a word', { keyword: ' SALE ' }, 'a'],
    ['an inclusive time', { dateFrom: at(9), dateTo: at(10) }, 'b c'],
    ['the newest two', { sortOrder: 'desc' as const, page: 1, limit: 2 }, 'd c'],
    ['a page without a size', { page: 2 }, 'a b c d'],
    ['a unit by its name', { unitId: 'u9', unitName: ' แผง' }, 'd'],
  ])('filters by %s', (_, filter, ids) => {
    // Only 'd' lacks a unit id, so the filter for 'u9' can find it by name alone, after the space
    // is trimmed.
    const movements = [
      move('a', 8, -1, { movementType: 'sale' }),
      move('b', 9, 1),
      move('c', 10, 1),
      move('d', 11, 1, { unitId: null, unitName: 'แผง' }),
    ];
    expect(
      card
        .filterMovements(movements, filter)
        .map(({ _id }) => _id)
        .join(' '),
    ).toBe(ids);
  });

  it('keeps movements of one unit together, whether they tell its id or only its name', () => {
    const named = { unitId: null, unitName: 'Box ' };
    // 'a' and 'b' start under different keys, 'u1__box' and 'no-id__box'. The shared name joins
    // them under 'u1', where 5 - 1 leaves 4. 'c' tells no unit and appears nowhere.
    const groups = card.getStatementGroupedByUnit([
      move('a', 1, 5, { unitName: 'box' }),
      move('b', 2, -1, named),
      move('c', 3, 1, { unitId: null, unitName: null }),
      move('d', 4, 9, { unitId: 'u2', unitName: 'แผง' }),
    ]);
    expect(Object.entries(groups).map(([unit, rows]) => [unit, rows.at(-1)?.balance])).toEqual([
      ['u1', 4],
      ['u2', 9],
    ]);
  });
});

it('runs a balance over older records, each unit by itself', () => {
  const record = (date: string, quantity: unknown, unitName: string, _deleted = false) => ({
    date,
    quantity,
    unitName,
    _deleted,
  });
  // The records have no unit id, so the trimmed, lower-case name is the key. The first two stand
  // in reverse order: 5 has to come before -2 for the balances 5 and 3. The deleted record without
  // a number keeps its row and leaves the balance at 3.
  const rows = buildStatementByUnitMigration([
    record('2026-05-02', -2, 'Box '),
    record('2026-05-01', '5', 'box'),
    record('2026-05-03', 'no number', 'box', true),
    record('2026-05-01', 1, 'แผง'),
  ]);
  expect(Object.entries(rows).map(([unit, list]) => [unit, ...list.map(({ balance }) => balance)])).toEqual([
    ['box', 5, 3, 3],
    ['แผง', 1],
  ]);
  expect(rows['box']?.at(-1)).toMatchObject({ deleted: true });
});

it('counts the opening balance back from the stock of now, and keeps it for the day', async () => {
  const shop = await openTestShop();
  const item = await stocked(shop, [5, 4]);
  // A canceled lot must not count, so the opening below is 5 + 4 = 9 without it.
  await shop.db.commit([{ ...lotOf(item, 3, 7), canceledAt: '2026-06-01' }]);
  await sell(shop, paid([[item, 2]]));
  await shop.get(InventoryMovementService).saveMovements([]);
  const query = { itemId: item._id, branchId: MAIN_BRANCH, unitId: BOX._id, startDate: new Date() };
  const snapshots = shop.get(InventoryBalanceSnapshotService);
  const opening = await snapshots.getOrCreateOpeningSnapshot(query);
  // The sale left 7, and adding its 2 back gives 9. A box holds 10 of the smallest unit, hence 90.
  expect(opening).toMatchObject({
    balance: 9,
    baseBalance: 90,
    unitName: BOX.name,
    source: SnapshotSource.LEGACY_INVENTORY_STOCK,
  });
  // The same id and moment on a second call show that the stored snapshot is used again, not a new
  // one made.
  const kept = { _id: opening._id, asOf: opening.asOf };
  expect(await snapshots.getOrCreateOpeningSnapshot(query)).toMatchObject(kept);

  // Sold yesterday by a till without a network, which brings it only now.
  const movements = shop.get(InventoryMovementService);
  const late = { itemId: item._id, branchId: MAIN_BRANCH, unitId: BOX._id, quantity: -1, contains: 10 };
  // The movement is dated a day before the opening, so it belongs in that balance: 9 - 1 = 8 boxes
  // and 90 - 10 = 80 smallest units, under the same id and moment.
  await movements.saveMovements([movements.createMovement({ ...late, occurredAt: addDays(new Date(), -1) })]);
  expect(await snapshots.getOrCreateOpeningSnapshot(query)).toMatchObject({ ...kept, balance: 8, baseBalance: 80 });
  await shop.close();
});

it('opens with what the demo had, whose lots the cloud doesn’t know', async () => {
  const demo = await openTestShop({ guest: true });
  const item = await stocked(demo, [5, 4]);
  await sell(demo, paid([[item, 2]]));
  const query = { itemId: item._id, branchId: MAIN_BRANCH, unitId: BOX._id };
  // Here too the 2 sold are counted back, so the opening is the full 5 + 4.
  const opening = await demo.get(InventoryBalanceSnapshotService).getOrCreateOpeningSnapshot(query);
  expect(opening).toMatchObject({ balance: 9, baseBalance: 90 });
  await demo.close();
});

it('counts no sale twice that is made while the opening balance is read', async () => {
  const shop = await openTestShop();
  const item = await stocked(shop, [5]);
  const snapshots = shop.get(InventoryBalanceSnapshotService);
  // Bound before the spy is set, so the mock can still do the real reading with the right this.
  const read = snapshots.findCurrentStock.bind(snapshots);
  vi.spyOn(snapshots, 'findCurrentStock').mockImplementationOnce(async query => {
    const lots = await read(query);
    // The sale falls between reading the lots and working out the opening. The lots still show 5,
    // so adding the 2 back would wrongly give 7; the expected balance stays 5.
    await sell(shop, paid([[item, 2]]));
    return lots;
  });
  const query = { itemId: item._id, branchId: MAIN_BRANCH, unitId: BOX._id };
  expect(await snapshots.getOrCreateOpeningSnapshot(query)).toMatchObject({ balance: 5, baseBalance: 50 });
  await shop.close();
});
