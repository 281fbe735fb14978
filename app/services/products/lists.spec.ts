/*
 * Fills a test shop with thirteen products and checks how they are searched, listed page by page
 * and filtered, and what happens when they can't be read. The products are written once before the
 * tests and none of the tests changes them, so the expectations count on the whole set. The last
 * test closes the database and takes the shop offline, and restores both before it asserts.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop } from '../../testing';
import { InventoryServices, type PageOptions, type SearchOptions } from '.';

/**
 * Name, barcode, item type and common name; what a row leaves out is stored as undefined. 'apricot
 * oil' begins with a small letter, so a sort that minds case would put it behind 'Sara'.
 */
const NAMES = [
  ['Apple vinegar', '9001', 'food_drink'],
  ['apricot oil', '9002'],
  ['Paracetamol 500', '8850001', 'medicine', 'paracetamol'],
  ['Paracetamol 650', '8850002', 'medicine', 'paracetamol'],
  ['Paracetamol 325 (เด็ก)', '8850006', 'medicine', 'paracetamol'],
  ['Sara', '8850003', 'medicine', 'paracetamol'],
  ['พาราเซตามอล 500', '8850004', 'medicine', 'paracetamol'],
  ['ยาแก้ไอน้ำดำ', '8850005', 'medicine'],
  // Several suppliers, one name.
  ...Array.from({ length: 5 }, (_, index) => ['Saline', `770${index}`]),
] as const;

const PARACETAMOL = ['Paracetamol 325 (เด็ก)', 'Paracetamol 500', 'Paracetamol 650'];

let shop: TestShop;
let items: InventoryServices;

beforeAll(async () => {
  shop = await openTestShop();
  items = shop.get(InventoryServices);
  const docs = NAMES.map(([name, barcode, itemType, commonName], index) => ({
    _id: `items:${String(index).padStart(2, '0')}`,
    ...{ type: 'item', name, displayName: name, commonName, itemType },
    ...{ barcodes: [barcode], keywords: `${name}:${barcode}`.toLowerCase() },
    status: name === 'Sara' ? 'private' : 'public',
    category: { _id: name === 'Saline' ? 'categories:2' : 'categories:1', name: 'ก' },
    units: [{ _id: `u${index}`, name: 'ขวด', unitPOSDisplay: name !== 'apricot oil' }],
  }));
  await shop.db.bulkDocs('items', docs);
});
afterAll(() => shop.close());

const names = (rows: { name?: string }[]) => rows.map(({ name }) => name);

const search = async (text: string, options: SearchOptions = { limit: 4 }, itemStatus?: string) => {
  const page = await items.findProductsV1(text, options, { itemStatus }, true);
  return [page.methodType, ...names(page.items)];
};

// Every barcode from 8850001 to 8850006 contains "500". So 'para 500' fits all paracetamol
// products, and only the order shows that a hit in the name outranks one in the barcode. 'Sara' is
// found by its common name. Five products are called 'Saline', one more than the page of four
// holds.
it.each([
  ['names that begin with the text first', 'PARA', 'by_db_method', [...PARACETAMOL, 'Sara']],
  [
    'a number in names before barcodes',
    'para 500',
    'by_db_method',
    ['Paracetamol 500', 'Paracetamol 650', 'Paracetamol 325 (เด็ก)', 'Sara'],
  ],
  ['a whole name with its brackets', 'paracetamol 325 (เด็ก)', 'by_db_method', ['Paracetamol 325 (เด็ก)']],
  ['Thai', 'พารา', 'by_db_method', ['พาราเซตามอล 500']],
  ['Thai inside a name', 'แก้ไอ', 'by_db_method', ['ยาแก้ไอน้ำดำ']],
  ['a part of a barcode', '8850003', 'by_db_method', ['Sara']],
  ['a full page at once', 'sal', 'by_name_index_0', Array(4).fill('Saline')],
  ['nothing', 'xyz', 'by_db_method', []],
])('finds %s', async (_, text, method, found) => {
  expect(await search(text)).toEqual([method, ...found]);
});

// Of the five 'Saline' the first page takes three. The second gets their ids and the next index,
// and must bring just the other two, numbered 3 and 4.
it('goes on behind what is listed, and finds no private product for the counter', async () => {
  const { items: first } = await items.findProductsV1('sal', { limit: 3 });
  const listed = first.map(({ _id }) => _id);
  const { items: others } = await items.findProductsV1('sal', { limit: 3, listed, startIndex: 3 });
  expect(others.map(({ _id, index }) => [listed.includes(_id), index])).toEqual([
    [false, 3],
    [false, 4],
  ]);
  expect(await search('para', { limit: 3 }, 'public')).not.toContain('Sara');
});

it('finds a product by exactly its barcode', async () => {
  expect(names(await items.getItemsByBarcode('8850001'))).toEqual(['Paracetamol 500']);
  // Six products share this beginning, yet a beginning is no match.
  expect(await items.getItemsByBarcode('885000')).toEqual([]);
});

const pages = async (
  limit: number,
  list: (options: PageOptions) => ReturnType<typeof items.getItems_parseValidReturnObject>,
) => {
  const found = [];
  // Each page is spread into the next request, which carries on whatever the page says about where
  // to continue. Only an empty page ends the loop; a short one does not.
  for (let page = await list({ limit }); page.items.length; page = await list({ limit, ...page }))
    found.push(...page.items);
  return found;
};

it('lists every product once, page by page, and marks where a letter begins', async () => {
  const rows = await pages(2, options =>
    items.getItems_parseValidReturnObject([], null, [], undefined, [], [], options, true),
  );
  // The names alone can't tell five different 'Saline' from one listed five times, so the ids are
  // counted too.
  expect(new Set(rows.map(({ _id }) => _id)).size).toBe(NAMES.length);
  expect(names(rows)).toEqual(
    [...NAMES].map(([name]) => name).sort((a, b) => (a.toLowerCase() < b.toLowerCase() ? -1 : 1)),
  );
  // 'S' is handed in as a letter already marked, so neither 'Saline' nor 'Sara' gets one. 'apricot
  // oil' has none either, as 'Apple vinegar' before it bears the A.
  const { items: all } = await items.getItems(['S']);
  expect(all.flatMap(({ charIndex, name }) => (charIndex ? [[charIndex, name]] : []))).toEqual([
    ['A', 'Apple vinegar'],
    ['P', PARACETAMOL[0]],
    ['พ', 'พาราเซตามอล 500'],
    ['ย', 'ยาแก้ไอน้ำดำ'],
  ]);
});

it('fills a page in spite of filters', async () => {
  // Pages of two are what makes this strict: 'Sara' stands far behind the first two names, so a
  // filter applied after cutting the page would give an empty first page and end `pages` at once.
  const list = (...[category, statuses, types, mode]: [string | null, string[], string[], 'pos'?]) =>
    pages(2, options =>
      items.getItems_parseValidReturnObject([], category, statuses, undefined, types, [], options, true, false, mode),
    );
  expect(names(await list(null, ['private'], []))).toEqual(['Sara']);
  expect(names(await list(null, [], ['food_drink']))).toEqual(['Apple vinegar']);
  expect(await list('categories:2', [], [])).toHaveLength(5);
  // Only 'apricot oil' drops out, as its one unit is not displayed at the counter.
  expect(await list(null, [], [], 'pos')).toHaveLength(NAMES.length - 1);
  const range = { startkey: 'item:para', endkey: 'item:para\uffff' };
  const medicines = await items.getItems([], null, [], 'commonName', ['medicine'], [], range);
  expect(medicines.items).toHaveLength(5);
});

it('does not pass a list that could not be read for an empty one', async () => {
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  await shop.db.close();
  await shop.goOffline();
  // Settled rather than awaited one by one, so that the rejections don't keep the shop from being
  // reconnected below.
  const reads = await Promise.allSettled([
    items.getItems(),
    items.getItems_parseValidReturnObject(),
    items.findProductsV0('para'),
    items.getItemHistoriesByOnline('items:00', null, { start: new Date(), end: new Date() }),
  ]);
  await shop.db.reconnect();
  await shop.goOnline();
  expect(reads.map(({ status }) => status)).toEqual(Array(4).fill('rejected'));
});
