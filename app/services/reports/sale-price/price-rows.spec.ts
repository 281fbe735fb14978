/*
 * Checks priceRows with one product, its price records and its lots, all built in memory. Small
 * builders fill in a tablet of the main branch, so that each case spells out only what sets it
 * apart. The first test covers the rows of units, the second the rows of lots that follow them.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type PriceRecord, type StockLot } from '../../../../contracts/rules';
import { priceRows } from './price-rows';

const TABLET = { _id: 'tablet', name: 'เม็ด', barcode: '885', costPerUnit: 7, pricePerUnit: 9 };
const BOX = { _id: 'box', name: 'กล่อง' };
/**
 * The unit without a name must yield no row. Matching an array also compares its length, so a
 * third unit row would fail both tests.
 */
const ITEM = { _id: 'items:1', name: 'Cetirizine', units: [TABLET, BOX, { _id: 'nameless' }] };
const [HERE, THERE] = [{ branchId: MAIN_BRANCH }, { branchId: 'contacts:second' }];

const price = (customerType: string, pricePerUnit: number, more: PriceRecord = {}): PriceRecord => ({
  unitId: 'tablet',
  branch: HERE,
  customerType,
  pricePerUnit,
  ...more,
});
const lot = (lotNo: string, more: StockLot = {}): StockLot => ({
  unitId: 'tablet',
  branch: HERE,
  quantity: 5,
  lotNo,
  ...more,
});

it('gives each named unit the prices of its own branch, 0 among them', () => {
  const prices = [
    price('irregular_customer', 10),
    price('shopee', 0),
    price('lazada', 1, { branch: THERE }),
    price('grab', 2, { $deletedAt: '2026-01-01' }),
    price('wholesale_customer', 90, { unitId: 'box' }),
  ];
  // A price of 0 stays 0, while a price that is absent, deleted or of another branch leaves ''.
  expect(priceRows(ITEM, prices, [], MAIN_BRANCH)).toMatchObject([
    {
      unitName: 'เม็ด',
      barcode: '885',
      costPerUnit: 7,
      irregular_customer: 10,
      shopee: 0,
      lazada: '',
      grab: '',
      wholesale_customer: '',
    },
    { unitName: 'กล่อง', barcode: null, costPerUnit: '', irregular_customer: '', wholesale_customer: 90 },
  ]);
});

it('lists below a unit the lots that can be sold, in their order and at the price that the till asks', () => {
  const lots = [
    lot('second', { orderIndex: 2 }),
    lot('first', { orderIndex: 1, costPerUnit: 0, pricePerUnit: 8 }),
    lot('empty', { quantity: 0 }),
    lot('owed', { quantity: -2 }),
    lot('canceled', { canceledAt: '2026-01-01' }),
    lot('elsewhere', { branch: THERE }),
    lot('of a deleted unit', { unitId: 'gone', unitName: 'เม็ด' }),
  ];
  // The first lot keeps its own cost of 0 and price of 8. The second has neither: its cost is the
  // unit's 7, its price the recorded 10, not the unit's 9.
  expect(priceRows(ITEM, [price('irregular_customer', 10)], lots, MAIN_BRANCH)).toMatchObject([
    { type: 'item' },
    { type: 'inventory_stock', lotNo: 'first', quantity: 5, costPerUnit: 0, irregular_customer: 8 },
    { type: 'inventory_stock', lotNo: 'second', costPerUnit: 7, irregular_customer: 10 },
    { type: 'item' },
  ]);
});
