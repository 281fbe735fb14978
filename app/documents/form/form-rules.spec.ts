/*
 * Checks the rules behind the form's header, lines and foot as plain functions, without building a
 * component. The line tests run picked goods through linesFor and then add, replace or remove
 * rows; the foot tests go on through itemLine and priceDocument to a grand total. The small
 * helpers fill in whatever a case doesn't care about, so the values written in a case are the ones
 * that it turns on.
 */
import { describe, expect, it } from 'vitest';
import { PriceType, TradeDocument } from '../../core/documents';
import { getBillPrices } from '../../services/sale/bill-prices';
import type { PickedLine } from '../picker';
import { billPricesOf, firstChoices, type FootChoices } from './foot-rules';
import { dueDateOf, headerData } from './header-rules';
import { itemLine, linesFor, priceSource, withLot, withoutLine, type FormLine } from './line-rules';
import { priceDocument } from './price-document';

/**
 * Not picked anew unless a case says so, which matters because isNew decides whether a held price
 * of 0 survives and where a price comes from.
 */
const picked = (name: string, more: PickedLine = {}): PickedLine => ({
  _id: `items:${name}`,
  displayName: name,
  unit: { name: 'box' },
  pricePerUnit: 100,
  ...more,
});

describe('the head', () => {
  it('is dated the chosen day at the time of the save, and due at the start of a day', () => {
    const date = new Date(2024, 4, 1).toISOString();
    const to = { _id: 'customers:1', name: 'Malee', remark: 'not for documents' };
    const values = { date, dueDate: dueDateOf(date, 30), creditSaleDays: 30, sentDate: '', refNo: ' A1 ', refNo2: '' };
    // The 59 seconds are there to be dropped: the document is expected at 9:30 sharp. Day 1 of a
    // month with 31 days plus 30 credit days gives day 31, at midnight.
    const data = headerData({ ...values, to, from: { name: 'nobody' } }, new Date(2024, 5, 9, 9, 30, 59));
    expect(data).toMatchObject({
      date: new Date(2024, 4, 1, 9, 30).toISOString(),
      dueDate: new Date(2024, 4, 31).toISOString(),
      sentDate: null,
      refNo: 'A1',
      to: { _id: 'customers:1', name: 'Malee', taxId: '' },
    });
    // A party without an _id comes out as an empty record, even with a name, and a field outside
    // PARTY_FIELDS is left out.
    expect([data.from, data.shipTo, data.to.remark]).toEqual([{}, {}, undefined]);
    // Without credit days there is no due date, although the field still holds one.
    expect(headerData({ ...values, creditSaleDays: 0 }, new Date()).dueDate).toBeNull();
  });
});

describe('the lines', () => {
  const brief = (lines: FormLine[]) =>
    lines.map(line => [line.displayName, line.childItem, line.lotNo, line.pricePerUnit]);

  it('keep their lots and a price of 0 when more is picked, and go with their product', () => {
    // Four are picked and two rows come out: the second a is the same product and unit as the
    // first, and x has no unit.
    const [a, b] = linesFor([picked('a', { lotNo: 'L1' }), picked('b'), picked('a'), picked('x', { unit: null })], []);
    const held = withLot([{ ...a, pricePerUnit: 0 }, b], a.key);
    // The new pick leaves out b, so its row goes. The first a keeps its lot, its price of 0 and
    // its key, and brings its blank lot along; c has a quantity of 0, which becomes 1.
    const lines = linesFor([picked('c', { isNew: true, quantity: 0 }), picked('a', { lotNo: 'L1' })], held);
    expect(brief(lines)).toEqual([
      ['c', false, '', 100],
      ['a', false, 'L1', 0],
      ['a', true, '', 0],
    ]);
    expect([lines[0].quantity, lines[1].key]).toEqual([1, a.key]);
  });

  it('become the expiring lot that is picked in the place of another', () => {
    const lot = (lotNo: string, quantity: number) =>
      picked('a', { isNew: true, selectorType: 'expired', stockId: lotNo, lotNo, quantity });
    // The held quantity is lowered to 1, so that a kept row can be told from a new one, which
    // would have 2.
    const held = [{ ...linesFor([lot('L1', 2)], [])[0], quantity: 1 }];
    // The same stockId keeps the row as typed. Another lot replaces it, quantity included, and so
    // does the same product found by search, which has no stockId and leaves the lot number empty.
    expect(linesFor([lot('L1', 2)], held)).toMatchObject([{ lotNo: 'L1', quantity: 1 }]);
    expect(linesFor([lot('L2', 3)], held)).toMatchObject([{ lotNo: 'L2', quantity: 3 }]);
    expect(linesFor([picked('a', { isNew: true, selectorType: 'search' })], held)).toMatchObject([{ lotNo: '' }]);
  });

  it('are stored with what the drug registers ask of them', () => {
    const registered = { reports: ['report11'], manufacturer: 'GPO' };
    const lines = linesFor([picked('a', registered)], []).map(itemLine);
    expect(priceDocument(new TradeDocument(), lines, { billPrices: [] }).getItemData()).toMatchObject([registered]);
  });

  it('lose the very row that is removed', () => {
    const stored = [picked('a', { lotNo: 'L1' }), picked('a', { lotNo: 'L2', childItem: true, pricePerUnit: 5 })];
    const lines = linesFor(stored, stored as FormLine[]);
    // Removing the further lot leaves the first row as it was. Removing the first row makes the
    // second one the product's first, so childItem turns false while its lot and its price of 5
    // stay.
    expect(brief(withoutLine(lines, lines[1].key))).toEqual([['a', false, 'L1', 100]]);
    expect(brief(withoutLine(lines, lines[0].key))).toEqual([['a', false, 'L2', 5]]);
  });

  // Goods bought before are offered to a customer at the shop's price, and a customer's price
  // gives way to a cost on the buying side. The fourth case has isNew false, which settles it as
  // the line's own price before the kind is looked at.
  it.each([
    ['goodsReceipt', 'purchaseOrder', true, 'line'],
    ['purchaseOrder', 'quotation', true, 'productCost'],
    ['purchaseReturnOrder', 'deliveryNote', true, 'unitCost'],
    ['purchaseOrder', 'search', false, 'line'],
    ['quotation', 'goodsReceipt', true, 'shop'],
    ['billingNote', 'quotation', true, 'line'],
    ['deliveryNote', 'purchaseOrder', true, 'line'],
  ])('of a %s, picked from %s (anew: %s), are priced by the %s', (kind, selectorType, isNew, source) =>
    expect(priceSource(kind, { selectorType, isNew })).toBe(source),
  );
});

describe('the foot', () => {
  const priced = (lines: PickedLine[], choices: FootChoices) =>
    priceDocument(new TradeDocument(), linesFor(lines, []).map(itemLine), {
      billPrices: billPricesOf(getBillPrices(), choices),
    });
  const tenOff = (includeVAT: boolean | null, discountType = PriceType.PERCENTAGE) => ({
    discount: 10,
    discountType,
    includeVAT,
  });
  // The first line falls back to vat7 and the second is vat0, which makes two VAT types in one
  // document.
  const mixed = [picked('a'), picked('b', { vatType: 'vat0' })];

  // The totals by hand: 100 less 10% is 90, and 7% on top gives 96.3. A price of 107 with VAT
  // inside, less 10 baht, is 97. The mixed lines make 107 + 100 = 207 without a discount; with VAT
  // off they are 200 less 10%, which is 180.
  it.each([
    ['VAT on top', [picked('a')], tenOff(false), 10, 96.3],
    ['VAT included, 10 baht off', [picked('a', { pricePerUnit: 107 })], tenOff(true, PriceType.PRICE), 10, 97],
    ['two VAT types take no discount', mixed, tenOff(false), null, 207],
    ['unless VAT is off', mixed, tenOff(null), 10, 180],
  ])('%s', (_, lines, choices, discount, total) => {
    const document = priced(lines, choices);
    expect(document.grandTotal).toBeCloseTo(total, 6);
    expect(document.getBillPriceData()[0].value).toBe(discount);
  });

  it.each([null, false, true])('of a stored document keeps its VAT (%s), whatever the shop charges', includeVAT => {
    const billPrices = priced([picked('a')], tenOff(includeVAT)).getBillPriceData();
    // The document's own hasVAT and includeVAT are fixed and disagree with its bill prices in
    // every case, and the shop differs too, so only the VAT entry among the bill prices can give
    // the expected choice.
    const stored = { _id: 'quotations:1', hasVAT: false, includeVAT: true, billPrices };
    expect(firstChoices(stored, { hasVAT: true, includeVAT: !includeVAT })).toEqual(tenOff(includeVAT));
  });

  it("of a new document starts with the shop's VAT", () => {
    // In order: no shop settings and a missing hasVAT both mean no VAT; with hasVAT, prices
    // include it unless includeVAT is exactly false.
    const shops = [undefined, { includeVAT: true }, { hasVAT: true }, { hasVAT: true, includeVAT: false }];
    expect(shops.map(shop => firstChoices(undefined, shop).includeVAT)).toEqual([null, null, true, false]);
  });
});
