/*
 * Checks that what one till changes in its promotions reaches another, and that older data there
 * doesn't overwrite it. Both tests share one shop, so records of the first are still there in the
 * second. A till sees the other's changes once `pulled` has synced it, so the places where that
 * call is made, or left out, decide which till is out of date.
 */
import { addDays } from 'date-fns';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { InventoryServices } from '../products';
import { PromotionServices } from '.';

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * The dates lie two days either side of the real clock, so these promotions are active whenever
 * the tests run.
 */
const form = (name: string, discountedPrice: number) => ({
  name,
  date: { startDate: addDays(new Date(), -2), endDate: addDays(new Date(), 2) },
  branchId: 'contacts:profile',
  promotionType: 'discount',
  items: [{ _id: 'items:1', discountedPrice }],
});

async function pulled(till: TestTill): Promise<string[]> {
  await till.dbCloud.sync('promotions', [['$syncedAt', '>', '']]);
  const running = await till.get(PromotionServices).getPromotions(null, null, null, 'active');
  // Shows only the price of the first item, as in `a 30`.
  return running.map(({ name, items }) => `${name} ${items?.[0]['discountedPrice']}`);
}

it('brings prices, order and deletions to another till, whose stale list undoes none of them', async () => {
  const other = await shop.openTill();
  const [here, there] = [shop.get(PromotionServices), other.get(PromotionServices)];
  for (const name of ['a', 'b', 'c']) await here.createPromotion(form(name, 30));
  await pulled(shop);
  expect(await pulled(other)).toEqual(['a 30', 'b 30', 'c 30']);

  const [a, b, c] = await here.getPromotions();
  await here.updatePromotion({ ...form('a', 25), _id: a._id });
  await here.deletePromotion(b._id);
  // The position in the array becomes the index: `c` gets 0 and `a` gets 1, so `c` is listed
  // first.
  await here.updatePromotionsOrderIndex([c, a].map(({ _id }, orderIndex) => ({ _id, orderIndex })));
  // Only this till syncs here. The other one still holds `a`, `b` and `c` at 30 when it stores its
  // statuses below.
  await pulled(shop);
  // Opening the list stores the statuses of what this till still holds.
  await there.updateStatus(await there.getPromotions());

  expect(await pulled(other)).toEqual(['c 30', 'a 25']);
  expect(await pulled(shop)).toEqual(['c 30', 'a 25']);
});

it('follows a unit to its new name, with another till’s newer price, and leaves no price behind for the next unit of that name', async () => {
  const [items, promotions] = [shop.get(InventoryServices), shop.get(PromotionServices)];
  const item = await items.createItem({ name: 'Para', displayName: 'Para', defaultUnitName: 'แผง' });
  const box = await items.addUnit(item, { name: 'กล่อง', contains: 10 });
  // The key contains the unit's name, so a rename has to change `key`, `unitName` and `unit.name`
  // together.
  const entry = (_id: string, name: string) => ({ _id, key: `${_id}_${name}`, unitName: name, unit: { name } });
  // Neither of these may follow the rename: one is another unit of the same product, the other has
  // the same unit name on another product.
  const others = [entry(item._id, 'แผง'), entry('items:other', 'กล่อง')];
  const { _id } = (await promotions.createPromotion({
    ...form('box', 0),
    items: [entry(item._id, 'กล่อง'), ...others],
  })) as { _id: string };

  await pulled(shop);
  const other = await shop.openTill();
  await pulled(other);
  // Replaces the element in the array itself, so both `changed` and the expectations further down
  // carry the price of 25. This till doesn't sync before the rename, yet it must keep that price.
  others[0] = { ...others[0], ...{ discountedPrice: 25 } };
  const changed = { ...form('box', 0), _id, items: [entry(item._id, 'กล่อง'), ...others] };
  await other.get(PromotionServices).updatePromotion(changed);
  await pulled(other);

  await items.updateUnit(item, { _id: box._id, name: 'แพ็ก' });
  expect(await promotions.getPromotion(_id)).toMatchObject({ items: [entry(item._id, 'แพ็ก'), ...others] });
  // `box` still has the name from before the rename, while the promotion's entry already has the
  // new one. The entry must go all the same.
  await items.deleteUnit(item, box);
  expect(await promotions.getPromotion(_id)).toMatchObject({ items: others });
  await promotions.deletePromotion(_id);
});
