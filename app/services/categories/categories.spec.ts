/*
 * Runs CategoryServices against a test shop, and assignCategoryIntoItem on plain values. The first
 * test takes categories from creation through renumbering to deletion; its steps build on each
 * other, so their order matters. The table after it touches no stored data.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openTestShop, type TestShop } from '../../testing';
import { assignCategoryIntoItem, CategoryServices } from '.';

let shop: TestShop;
let categories: CategoryServices;
beforeAll(async () => {
  shop = await openTestShop();
  categories = shop.get(CategoryServices);
});
afterAll(() => shop.close());

it('lists categories in the shop’s order and counts their public products', async () => {
  const names = async (find?: string) => (await categories.getCategories(find)).map(({ name }) => name);
  expect(await categories.getNumProductsCategory()).toEqual([]);
  const [drugs, food, gone] = await Promise.all(
    ['ยา', 'อาหาร', 'เลิกใช้'].map((name, orderIndex) => categories.createCategory({ name, orderIndex })),
  );
  // Marks the category as deleted but keeps its record, which getCategories then filters out by
  // $deletedAt.
  await categories.updateCategory(gone!._id, { $deletedAt: '2026-06-01' } as object);
  expect(await names()).toEqual(['ยา', 'อาหาร']);
  await categories.updateCategoriesOrderIndex([
    { _id: drugs!._id, orderIndex: 1 },
    { _id: 'categories:unknown', orderIndex: 2 },
    { _id: food!._id, orderIndex: 0, name: 'An older name' },
  ]);
  // An empty text lists everything, just as no text does. Food at 0 now precedes drugs at 1, the
  // unknown id was skipped, and the older name sent along with food was not written.
  expect([await names(''), await names('ยา'), await names('เลิก')]).toEqual([['อาหาร', 'ยา'], ['ยา'], []]);

  const product = { type: 'item', status: 'public', category: { _id: drugs!._id } };
  await shop.db.bulkDocs('items', [product, product, { ...product, status: 'private' }, { ...product, category: {} }]);
  // Two of the four products count: one is private and one has no category id. Food gets no row,
  // rather than a zero.
  expect(await categories.getNumProductsCategory()).toEqual([{ key: `item:public:${drugs!._id}`, value: 2 }]);

  expect(await categories.deleteCategory(food!._id)).toMatchObject({ name: 'อาหาร' });
  await expect(categories.getCategory(food!._id)).rejects.toMatchObject({ status: 404 });
});

it.each([
  ['its id', { _id: 'categories:1', name: 'old' }, { _id: 'categories:1', name: 'ยา' }],
  ['its name', ' ยา ', { _id: 'categories:1', name: 'ยา' }],
  ['nothing known', { name: 'ยา' }, { name: 'ยา' }],
])('gives a record its category as it is called now, by %s', (_, category, expected) => {
  expect(assignCategoryIntoItem({ category }, [{ _id: 'categories:1', name: 'ยา' }])).toEqual({ category: expected });
});
