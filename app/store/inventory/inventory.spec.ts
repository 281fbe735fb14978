/*
 * Checks the inventory slice, the sale screen's tiles and the inventory selectors. Some tests run
 * requests through a test store filled once with products, where page() dispatches a request and
 * waits for its answer. Others need no server: they fold actions through the reducer or call
 * selectors on a handmade state. The store is shared, so the inventory list is reset before each
 * test, while the rest of the state carries over from one test to the next.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { InventoryServices } from '../../services/products';
import type { Lot } from '../../services/stock';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { ItemActions } from '../items';
import {
  InventoryActions,
  inventoryReducer,
  selectItemHistories,
  selectItemPricesInUnit,
  selectUnitStocks,
  type InventoryState,
} from '.';

let pages: TestStore;
/**
 * A function, because the state object is replaced with every change and has to be read anew.
 */
const slice = () => pages.state().inventory;
const page = (request = {}) =>
  pages.ask(InventoryActions.requestInventoryItems(request), InventoryActions.requestedInventoryItems);
const names = () => slice().items.map(({ name }) => name);

/**
 * Starting at 100 keeps the number at three digits, so the ids sort as text in the order of the
 * products.
 */
const idOf = (index: number) => `items:2026-06-01T00:00:00.${100 + index}Z`;
/**
 * Forty products of one name are more than a page of 32, so a page limit falls among equal names,
 * where a cursor made of the name alone would skip or repeat rows.
 */
const PRODUCTS = ['Aspirin', 'Bandage', ...Array<string>(40).fill('Saline'), 'Zinc'];

beforeAll(async () => {
  pages = await openTestStore();
  // Only the first product, Aspirin, is private, since index 0 is falsy; the sale screen test
  // relies on that.
  await pages.shop.get(InventoryServices).createItems(
    PRODUCTS.map((displayName, index) => ({
      _id: idOf(index),
      displayName,
      status: index ? 'public' : 'private',
      category: { _id: 'categories:1' },
      units: [{ _id: `u${index}`, name: 'ชิ้น', contains: 1, pricePerUnit: 1 }],
    })),
  );
});
beforeEach(() => pages.store.dispatch(InventoryActions.resetInventoryItems()));
afterAll(() => pages.close());

it('lists and finds every product once, however many bear one name', async () => {
  // The body is empty on purpose: each request continues where the last page ended, until an
  // answer brings no items.
  while ((await page()).items.length);
  expect(names()).toEqual(PRODUCTS);
  expect(slice()).toMatchObject({ charIndexes: ['S', 'Z'], isListLoading: false });

  pages.store.dispatch(InventoryActions.resetInventoryItems());
  while ((await page({ find: 'saline' })).items.length);
  // The names are all alike, so distinct ids show that all forty were found.
  expect(new Set(slice().items.map(({ _id }) => _id)).size).toBe(40);

  pages.store.dispatch(InventoryActions.resetInventoryItems());
  // No reset lies between the two letters, so the second page is added behind the first: the order
  // is that of the requests, not of the alphabet.
  await page({ charIndex: 'Z' });
  await page({ charIndex: 'B' });
  expect(names()).toEqual(['Zinc', 'Bandage']);
});

it('fills the sale screen by sixteen and then by eight, without private products', async () => {
  const next = async () => {
    const request = ItemActions.requestPOSItems({ status: 'public' });
    return (await pages.ask(request, ItemActions.requestedPOSItems)).items.length;
  };
  const bandage = () => pages.state().item.items[0];
  // The awaits run from left to right. The first request finds no cursor in the state and gets 16;
  // the second finds one and gets 8.
  expect([await next(), await next()]).toEqual([16, 8]);
  expect(bandage()).toMatchObject({ name: 'Bandage', charIndex: 'B', category: { _id: 'categories:1' } });

  // The receipt takes the category from the tile, whenever the categories have come.
  pages.store.dispatch(ItemActions.setCategories({ categories: [{ _id: 'categories:1', name: 'ยา' }] }));
  // The reset empties the tiles but keeps the categories, so the next page can name them.
  pages.store.dispatch(ItemActions.resetPOSItems());
  await next();
  expect(bandage()).toMatchObject({ category: { _id: 'categories:1', name: 'ยา' } });
});

it('shows a promotion’s products under its name, each with the unit that is promoted', async () => {
  const [first, second] = PRODUCTS.map((_, index) => ({ _id: idOf(index), unit: { name: 'ชิ้น' } }));
  // An id without a record: it stands first in promotion A, so the header has to move on to the
  // next product.
  const gone = { _id: 'items:gone', unit: { name: 'ชิ้น' } };
  const promotions = [
    { name: 'A', promotionType: 'discount', items: [gone, first!, { ...second!, unit: { name: 'ลัง' } }, second!] },
    { name: 'B', promotionType: 'add-on', items: [first!, second!] },
  ];
  const request = ItemActions.requestPOSItemsByPromotion({ promotions });
  const { items } = await pages.ask(request, ItemActions.requestedPOSItemsByPromotion);
  // The index counts all promoted entries, shown or not. Entry 0 has no record and entry 2 asks
  // for a unit that Bandage lacks, which leaves 1 and 3 for A. B is an add-on, so both of its
  // tiles bear the name.
  expect(items.map(({ index, name, headerText }) => [index, name, headerText])).toEqual([
    [1, 'Aspirin', 'A'],
    [3, 'Bandage', null],
    [4, 'Aspirin', 'B'],
    [5, 'Bandage', 'B'],
  ]);
});

it('keeps the lots of the product shown as they are now, and no other product’s', () => {
  const lot = (name: string, fields: Partial<Lot> = {}): Lot => ({
    _id: name,
    itemId: 'items:1',
    quantity: 1,
    ...fields,
  });
  // This pending lot and the next differ in their creation time alone; the later one is kept and
  // the earlier one counts as leaked.
  const pending = { stockType: 'pending', $createdAt: '2026-04-01T00:00:00.000Z' };
  const leaked = { stockType: 'pending', $createdAt: '2026-03-31T00:00:00.000Z' };
  // Folded from undefined, so the reducer starts with its own initial state. The product is set
  // first, as the merge of lots needs its id.
  const after = [
    InventoryActions.setItemAndBranch({ itemId: 'items:1', branchId: null }),
    InventoryActions.requestedItemStocks({
      stocks: [lot('a'), lot('b'), lot('p', pending), lot('l', leaked)],
      rawStocks: [],
    }),
    InventoryActions.updatedItemStocks({
      itemStocks: [lot('a', { quantity: 7 }), lot('b', { _deleted: true }), lot('c'), lot('d', { itemId: 'items:2' })],
    }),
    InventoryActions.syncedPendingItemStocks({ data: [lot('p', { status: 'done', $deletedAt: '2026-06-01' })] }),
  ].reduce<InventoryState | undefined>(inventoryReducer, undefined)!;
  // Lot a keeps its place with the new quantity, b is deleted, and l was dropped on arrival. Lot p
  // is flagged by the sync but stays, c is new for this product, and d belongs to another one.
  expect(after.stocks.map(({ _id, quantity, _deleted }) => [_id, quantity, _deleted])).toEqual([
    ['a', 7, undefined],
    ['p', 1, true],
    ['c', 1, undefined],
  ]);
});

it('changes products in the list in place', async () => {
  await page();
  const [aspirin, bandage] = slice().items;
  const box = { _id: 'box', name: 'กล่อง' };
  // The changes build on each other: the unit box is added to the renamed row, and then the
  // original unit u0 is taken away, which leaves box alone.
  pages.store.dispatch(InventoryActions.updatedItem({ item: { _id: aspirin!._id, displayName: 'Aspirin 81' } }));
  pages.store.dispatch(InventoryActions.updatedUnitItem({ item: aspirin!, unit: box }));
  pages.store.dispatch(InventoryActions.updatedUnitItem({ item: aspirin!, unit: { _id: 'u0' }, _deleted: true }));
  pages.store.dispatch(InventoryActions.deletedItem({ item: [bandage!._id] }));
  // Both rows are still at their places, the deleted one with a mark.
  expect(slice().items.slice(0, 2)).toMatchObject([
    { name: 'Aspirin 81', units: [box], hasUpdated: true },
    { name: 'Bandage', isDeleted: true },
  ]);
});

it('selects what belongs to a unit and a branch', () => {
  const state = { ...slice(), prices: [], stocks: [], histories: [] } as InventoryState;
  // The selectors look up the slice under its feature key, so a root object with inventory alone
  // is enough.
  const select = <Result>(selector: (state: object) => Result, part: object) =>
    selector({ inventory: { ...state, ...part } });
  const branch = (branchId: string) => ({ branch: { branchId } });
  const unit = { name: 'กล่อง' };

  const stocks = [
    { _id: 'a', unitName: 'กล่อง', quantity: 1 },
    { _id: 'b', unitId: 'u2', unitName: 'เม็ด', quantity: 1 },
    { _id: 'c', unitName: 'กล่อง', quantity: 0 },
    { _id: 'd', unitName: 'กล่อง', quantity: 2, ...branch('contacts:second') },
  ];
  // Only a remains: b is of another unit, c is empty and d lies in another branch. Lot a has no
  // branch and so fits the main one.
  const lots = select(selectUnitStocks({ unit, branch: { _id: MAIN_BRANCH } }), { stocks });
  expect(lots.map(({ _id }) => _id)).toEqual(['a']);

  const prices = [
    { _id: 'a', unitName: 'กล่อง', ...branch(MAIN_BRANCH) },
    { _id: 'b', unitName: 'กล่อง' },
    { _id: 'c', unitName: 'เม็ด' },
    { _id: 'd', unitName: 'กล่อง', branch: { _id: MAIN_BRANCH } },
  ];
  const found = select(selectItemPricesInUnit({ unit, branch: { _id: 'contacts:second' } }), { prices });
  // Joins the ids per list, in the order unit, branch, main branch. Price b has no branch: it is
  // the only one for the second branch and is missing from the main list.
  expect(Object.values(found).map(list => list.map(({ _id }) => _id).join(''))).toEqual(['abd', 'b', 'ad']);

  const histories = [
    { _id: 'b', createdAt: '2', ...branch('') },
    { _id: 'a', createdAt: '1', branch: false },
    { _id: 'c', createdAt: '3', ...branch('contacts:second') },
  ];
  const listed = select(selectItemHistories({ branchId: MAIN_BRANCH }), { histories });
  // Entry b has an empty branchId and counts as main, a fits everywhere, and sorting by createdAt
  // puts a first.
  expect(listed.map(({ _id }) => _id)).toEqual(['a', 'b']);
});
