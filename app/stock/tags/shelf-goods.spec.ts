/*
 * Checks how prices, lots and barcodes are picked for each unit of a product, and how a tag words
 * them. One product with two units, seen from the branch 'north', serves the tests of units; each
 * test adds only the prices and lots it needs.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type PriceRecord, type StockLot } from '../../../contracts/rules';
import { priceParts, weightText, wrapped } from './price-tag-drawing';
import { barcodeItems, priceTagItems, shelfUnits } from './shelf-goods';

/**
 * Contains 1, which makes it the smallest unit. It has only a list of codes, while the strip has a
 * single one.
 */
const tablet = { _id: 'tablet', name: 'เม็ด', contains: 1, weight: 500, weightUnit: 'mg', barcodes: ['111'] };
const strip = { _id: 'strip', name: 'แผง', contains: 10, barcode: '222' };
const product = { _id: 'items:1', displayName: ' Paracetamol ', units: [tablet, strip] };
/**
 * Results follow the order of the units: the tablet is at 0 and the strip at 1.
 */
const shelf = (prices: PriceRecord[] = [], lots: StockLot[] = []) => shelfUnits([product], prices, lots, 'north');
/**
 * Ties a price or lot to the strip, so the tablet stays without either.
 */
const at = (branchId: string) => ({ itemId: 'items:1', unitId: 'strip', unitName: 'แผง', branch: { branchId } });
const price = (branchId: string, pricePerUnit: number, customerType = 'irregular_customer') => ({
  ...at(branchId),
  pricePerUnit,
  customerType,
});

// The leading empty text is the tablet, which has no price. In the first case the member price of
// 8 is passed over and 12 wins over the main branch's 10.
it.each([
  ["the branch's own", [price(MAIN_BRANCH, 10), price('north', 8, 'member'), price('north', 12)], 12],
  ["the main branch's before another's, as the counter charges", [price('south', 99), price(MAIN_BRANCH, 10)], 10],
  ['none, when there is only a member price', [price('north', 8, 'member')], ''],
])('prints %s', (_, prices, expected) => expect(shelf(prices).map(unit => unit.pricePerUnit)).toEqual(['', expected]));

// With 5 in stock the lot's 14 beats the list's 12; with 0 the list price returns. The southern
// lot's 99 must not count, though it comes first.
it("prints a lot's own price while the branch has that lot in stock, as the counter charges", () => {
  const lots = (quantity: number) => [
    { ...at('south'), orderIndex: 0, quantity: 5, pricePerUnit: 99 },
    { ...at('north'), orderIndex: 1, quantity, pricePerUnit: 14 },
  ];
  expect([5, 0].map(quantity => shelf([price('north', 12)], lots(quantity))[1].pricePerUnit)).toEqual([14, 12]);
});

// 'first' wins with index 4, since the lots with a lower index are empty, cancelled or in another
// branch. It is listed after 'later', so the order of input can't decide.
it('reports the lot that the branch sells first', () => {
  const lot = (lotNo: string, orderIndex: number, fields = {}) => ({
    ...at('north'),
    lotNo,
    orderIndex,
    quantity: 5,
    ...fields,
  });
  const lots = [
    lot('later', 5),
    lot('first', 4),
    lot('empty', 0, { quantity: 0 }),
    lot('cancelled', 1, { canceledAt: 'x' }),
    lot('south', 2, at('south')),
  ];
  expect(shelf([], lots).map(({ lot }) => lot?.lotNo)).toEqual([undefined, 'first']);
});

// The tablet's '111' is in its list alone, so the barcode label gets null.
it("falls back to a unit's list of codes on a tag, and not on a barcode label", () => {
  expect(priceTagItems(shelf(), new Date()).map(({ barcode }) => barcode)).toEqual(['111', '222']);
  expect(barcodeItems(shelf()).map(({ barcode }) => barcode)).toEqual([null, '222']);
});

// The strip has no weight of its own, so it shows the smallest unit's weight times its 10 tablets.
// 0.999 rounds up into the whole part, and a word longer than 9 characters is cut.
it('words weight, price and a long name for the tag', () => {
  expect(priceTagItems(shelf(), new Date()).map(weightText)).toEqual(['/500mg', '/500mgx10เม็ด']);
  expect([1000.5, '', 0.999].map(price => priceParts(price).join(' '))).toEqual(['1,000 .50', '0 .00', '1 .00']);
  expect(wrapped('ยาแก้ไอน้ำดำ Dextromethorphan', line => line.length <= 9)).toEqual([
    'ยาแก้ไอ',
    'น้ำดำ Dex',
    'tromethor',
    'phan',
  ]);
});
