/*
 * Checks the stock alert rules from plain lots to the wording of the bell. Rows of made-up lots go
 * through `unitStocks`, then through one of the two generators, and `createNotifications` turns
 * the resulting entries into messages. The clock and the branch are fixed in `check`, so expected
 * days and keys don't depend on when or where the tests run.
 */
import { expect, it } from 'vitest';
import {
  createNotifications,
  generateExpiredDateStocks,
  generateOutOfStocks,
  unitStocks,
  type ItemRecord,
  type StockCheck,
  type StockLot,
  type UnitRecord,
} from '.';

// 10:00 on 1 March in Thailand.
const check: StockCheck = { branchId: 'b', inventoryStockMin: false, now: new Date('2026-03-01T03:00:00.000Z') };
/**
 * Midnight in Thailand, 17:00 UTC the evening before, that many days after 1 March: `day(14)` is
 * 15 March there.
 */
const day = (after: number) => new Date(Date.UTC(2026, 1, 28 + after, 17)).toISOString();

/**
 * Each row's own fields are spread last, so a row can replace the default branch, unit or id. The
 * slashes in the unit's name and the lot ids are there for the key test.
 */
function stocks(unit: object, lots: StockLot[], item: ItemRecord = {}) {
  const units = [{ _id: 'u', name: 'แผง/10', ...unit } as UnitRecord];
  const whole = lots.map((lot, place) => ({ _id: `lot/${place}`, unitId: 'u', branch: { branchId: 'b' }, ...lot }));
  return unitStocks({ _id: 'items:1', name: 'Aspirin', units, ...item }, whole, 'b');
}

// A pending sale counts with its negative quantity: 7 - 2 = 5 reaches the minimum of 5. An
// undefined title means that nothing was listed.
it.each<[string, unknown, StockLot[], boolean, string | undefined]>([
  ['at the minimum', 5, [{ quantity: 5 }], false, 'สินค้าใกล้หมด'],
  ['above it', 5, [{ quantity: 6 }], false, undefined],
  ['a minimum typed as text', '3', [{ quantity: 3 }], false, 'สินค้าใกล้หมด'],
  ['a minimum of 0', 0, [], false, 'สินค้าหมด'],
  ['no minimum', null, [], false, undefined],
  ['no minimum, where the branch wants to know', '', [{ quantity: -1 }], true, 'สินค้าหมด'],
  ['a minimum below 0', -1, [{ quantity: -2 }], true, undefined],
  ['a sale that waits', 5, [{ quantity: 7 }, { quantity: -2, stockType: 'pending' }], false, 'สินค้าใกล้หมด'],
  ['a lot that names its branch by _id', 5, [{ quantity: 9, branch: { _id: 'b' } }], false, undefined],
  ['stock of another branch', 5, [{ quantity: 9, branch: { _id: 'c' } }], false, 'สินค้าหมด'],
  ['a lot of a cancelled delivery', 5, [{ quantity: 9, canceledAt: day(0) }], false, 'สินค้าหมด'],
])('running out: %s', (_, min, lots, inventoryStockMin, title) => {
  const list = generateOutOfStocks(stocks({ min }, lots), new Map(), { ...check, inventoryStockMin });
  expect(createNotifications([...list.values()], check, 'shop')[0]?.title).toBe(title);
});

// Day 91 starts 90 days and 14 hours after `now`; less the 90 days of notice, the remainder is cut
// to 0 and the lot is listed. Day 92 leaves 1.
it.each<[string, ItemRecord['noticeExpireBeforeDays'], StockLot, boolean]>([
  ['91 days ahead', [90], { expiredDate: day(91) }, true],
  ['92 days ahead', [90], { expiredDate: day(92) }, false],
  ['already past', 90, { expiredDate: day(-400) }, true],
  ['within the longer of two periods', [180, 30], { expiredDate: day(100) }, true],
  ['half a unit', [90], { expiredDate: day(1), quantity: 0.5 }, true],
  ['nothing left', [90], { expiredDate: day(1), quantity: 0 }, false],
  ['no date', [90], { expiredDate: 'soon' }, false],
  ['no period', [], { expiredDate: day(1) }, false],
])('expiring: %s', (_, noticeExpireBeforeDays, lot, isListed) => {
  const held = stocks({}, [{ quantity: 1, ...lot }], { noticeExpireBeforeDays });
  expect(generateExpiredDateStocks(held, new Map(), check).size).toBe(Number(isListed));
});

it('names an expiring lot by its day in the shop, without slashes in its key', () => {
  const held = stocks({}, [{ quantity: 2, expiredDate: day(14), lotNo: 'A1' }], { noticeExpireBeforeDays: [90] });
  const list = generateExpiredDateStocks(held, new Map(), check);
  expect([...list.keys()]).toEqual(['b:items:1:แผง_10:lot_0']);
  expect(createNotifications([...list.values()], check, 'shop')).toMatchObject([
    {
      _id: 'notifications:b:2026-03-01T03:00:00.000Z:0',
      message: '**Aspirin (แผง_10)** ใกล้หมดอายุแล้ว (EXP: 15/03/2026) ล็อตผลิต A1',
      link: '/inventory/view/items:1/stocks',
    },
  ]);
  // This product has no notice period, so the known entry stays untouched, even its `lotNo`, which
  // the lot passed here lacks.
  expect(generateExpiredDateStocks(stocks({}, [{ quantity: 2, expiredDate: day(14) }]), list, check)).toEqual(list);
});
