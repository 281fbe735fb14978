import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { openTestShop, type TestShop } from '../../testing';
import { InventoryMovementService } from '../movements';
import { ReceiptServices, Settlement } from '.';
import { paid, stocked, stockInCloud, stockOf, type Product } from './testing/counter';

let shop: TestShop;
beforeEach(async () => {
  shop = await openTestShop();
});
afterEach(() => shop.close());

const movementsOf = async (item: Product) => {
  const range = { itemId: item._id, branchId: MAIN_BRANCH, startAfter: new Date(0), endAt: new Date() };
  const { docs } = await shop.get(InventoryMovementService).getMovementsByDateRange(range);
  return docs.map(doc => [doc.data()!.movementType, doc.data()!.quantity]);
};

it('sells, takes back and sells again: the stock is right at every step', async () => {
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [5]);
  const sums: number[] = [];
  shop.get(Settlement).changed.subscribe(() => void stockOf(shop, item).then(sum => sums.push(sum)));

  const { newId = '' } = await receipts.sync(paid([[item, 3]]), 'online', true, { next: () => sums.push(-1) });
  expect(await stockOf(shop, item)).toBe(2);
  await vi.waitFor(() => expect(sums).toEqual(expect.arrayContaining([2, -1])));
  expect(await stockOf(shop, item)).toBe(2);
  expect(await movementsOf(item)).toEqual([['sale', -3]]);

  const stored = await firstValueFrom(receipts.getReceiptByOnline(newId));
  await receipts.cancel(stored, 'canceled_and_return');
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([5, 5]);
  await receipts.restore(stored);
  expect([await stockOf(shop, item), await stockInCloud(shop, item)]).toEqual([2, 2]);
  expect(await movementsOf(item)).toEqual([
    ['sale', -3],
    ['return_in', 3],
    ['return_out', -3],
  ]);
  expect(await shop.db.one(newId)).toMatchObject({ status: 'paid', canceledAt: null });
});
