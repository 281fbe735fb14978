/*
 * Checks the arithmetic and the stored shape of a trade document by running the real model, with
 * no mocks but a fixed clock. For the foot of a bill, a short description of a sale is turned into
 * a document, calculated once, and compared field by field with amounts worked out by hand. The
 * other groups call the document step by step, and there the order matters: later expectations
 * build on the lines, buyer or discount that earlier calls left behind.
 */
import { describe, expect, it, vi } from 'vitest';
import type { ItemPromotion } from '../../../contracts/rules';
import { fillModel } from '../records';
import { BillPrice, PriceType } from './bill-price';
import { PosItem } from './pos-item';
import { TradeDocument, type ThaiBahtCalculation } from './trade-document';

/**
 * A line without a vatType counts as taxed at 7 %: in `mixed` the 107 baht line yields 7 baht of
 * VAT, while its neighbour marked vat0 yields none.
 */
interface Line {
  price: number;
  quantity?: number;
  vatType?: string;
  promotion?: ItemPromotion;
}

interface Sale {
  /** Prices include VAT ('in'), VAT comes on top ('on top'), or there is none. */
  VAT?: 'in' | 'on top';
  lines: Line[];
  /** "10%", "20" baht, or "=-7" set from outside. */
  discount?: string;
  rounding?: ThaiBahtCalculation;
  /**
   * The customer type that promotions go by. Without it the document gets no buyer at all, which
   * is the walk-in case.
   */
  buyer?: string;
  /**
   * Leaves out the VAT line as well as the discount, so a `discount` given beside it has no
   * effect.
   */
  noFoot?: boolean;
}

/**
 * The shared default id makes two plain calls the same product to `findItem`; a test that needs a
 * second product has to pass its own `_id`.
 */
const product = (fields: object = {}) => fillModel(new PosItem(), { _id: 'items:1', ...fields });

/**
 * Turns the short notation into a foot entry: "10%" becomes value 10 as a percentage, "20" becomes
 * value 20 in baht. For "=-7" the amount goes into `price`, with its minus sign, since parseFloat
 * can't read a number behind the equals sign.
 */
function discountLine(discount: string): Partial<BillPrice> {
  const assigned = discount.startsWith('=') ? Number(discount.slice(1)) : undefined;
  const priceType = discount.endsWith('%') ? PriceType.PERCENTAGE : PriceType.PRICE;
  const common = { slug: 'discount', isDiscount: true, enabled: true, value: parseFloat(discount) };
  // Compared with undefined rather than tested for truth, so that "=0" would still be an assigned
  // price of 0.
  return assigned === undefined
    ? { ...common, priceType }
    : { ...common, priceType: PriceType.ASSIGN, price: assigned };
}

/**
 * Builds the whole document before its single `calculate`, because adding a line or setting VAT
 * updates no totals. The VAT line is in the foot even for a sale without VAT; the cases with
 * `thirds` rely on it adding nothing while `hasVAT` is false.
 */
function documentOf({ VAT, lines, discount, rounding, buyer, noFoot }: Sale): TradeDocument {
  const document = new TradeDocument();
  if (buyer) document.setTo({ _id: 'customers:1', customerType: buyer });
  // 'in' gives (true, true), 'on top' gives (true, false), and no VAT gives (false, true).
  document.setVAT(!!VAT, VAT !== 'on top');
  const VATLine = { slug: 'vat7', priceType: PriceType.PERCENTAGE, value: 7, enabled: true };
  // The null that stands for no discount is dropped by `setBillPrices`.
  document.setBillPrices(noFoot ? [] : [discount ? discountLine(discount) : null, VATLine]);
  document.thaiBahtCalculation = rounding;
  // An id of its own for each line keeps `addItem` from merging two lines of a case into one.
  for (const [index, { price, quantity = 1, vatType, promotion }] of lines.entries())
    document.addItem(product({ _id: `items:${index}`, pricePerUnit: price, vatType }), quantity, { promotion });
  document.calculate();
  return document;
}

/**
 * The highest tier reached sets the price of all the pieces, not just of those above the limit: 4
 * pieces cost 4 × 95, and 6 cost 6 × 90. Wholesale customers are left out on purpose, for the case
 * in which the bundle must not apply.
 */
const bundle: ItemPromotion = {
  promotionType: 'bundle',
  customerTypes: ['irregular_customer', 'regular_customer'],
  data: [
    { quantity: 3, percentage: 5 },
    { quantity: 6, percentage: 10 },
  ],
};
/**
 * A customer type without an entry here pays the irregular customer's 90, as the 'grab' case
 * shows. The offer may only lower a price: a shelf price of 70 stays 70.
 */
const offer: ItemPromotion = {
  promotionType: 'discount',
  prices: {
    irregular_customer: { discountedPrice: 90, discountedPercentage: 10 },
    wholesale_customer: { discountedPrice: 80, discountedPercentage: 20 },
  },
};

/**
 * The same goods as in `onTop`, with VAT inside the price: 2 × 107 + 53.50 = 267.50, which is 250
 * without VAT. That is why 10 % off leads to 240.75 in both ways of reckoning.
 */
const included = [{ price: 107, quantity: 2 }, { price: 53.5 }];
const onTop = [{ price: 100, quantity: 2 }, { price: 50 }];
const mixed = [{ price: 107 }, { price: 20, quantity: 2, vatType: 'vat0' }];
const thirds = [{ price: 33.33, quantity: 3 }];

describe('the foot of a bill', () => {
  it.each<[string, Sale, Partial<Record<keyof TradeDocument | 'discount', number>>]>([
    [
      'goods without VAT, 10 % off',
      { VAT: 'in', lines: [{ price: 100, quantity: 2, vatType: 'vat0' }], discount: '10%' },
      { vat: 0, taxableValue: 0, nonTaxableValue: 180, grandTotal: 180 },
    ],
    [
      'goods without VAT, 15 baht off',
      { VAT: 'on top', lines: [{ price: 100, quantity: 2, vatType: 'vat0' }], discount: '15' },
      { vat: 0, taxableValue: 0, nonTaxableValue: 185, grandTotal: 185 },
    ],
    [
      'VAT included, 10 % off', // 267.50 − 26.75 = 240.75, of which 240.75 × 7 / 107 = 15.75 VAT
      { VAT: 'in', lines: included, discount: '10%' },
      { subtotal: 250, totalBeforeDiscount: 267.5, discount: -26.75, totalAfterDiscount: 240.75 },
    ],
    [
      'VAT included, 10 % off: its VAT',
      { VAT: 'in', lines: included, discount: '10%' },
      { vat: 15.75, taxableValue: 225, nonTaxableValue: 0, grandTotal: 240.75 },
    ],
    [
      'VAT on top, 20 baht off', // (250 − 20) × 1.07
      { VAT: 'on top', lines: onTop, discount: '20' },
      { totalBeforeDiscount: 250, totalAfterDiscount: 230, vat: 16.1, taxableValue: 230, grandTotal: 246.1 },
    ],
    [
      'VAT on top, 10 % off', // 250 × 0.9 = 225; 225 × 0.07 = 15.75
      { VAT: 'on top', lines: onTop, discount: '10%' },
      { totalAfterDiscount: 225, vat: 15.75, grandTotal: 240.75 },
    ],
    [
      'VAT included, 10 baht off', // 97 − 97 / 1.07
      { VAT: 'in', lines: [{ price: 107 }], discount: '10' },
      { grandTotal: 97, vat: 6.3458, taxableValue: 90.6542 },
    ],
    [
      'mixed VAT types, 0 % off', // 107 × 7 / 107; 2 × 20 untaxed
      { VAT: 'in', lines: mixed, discount: '0%' },
      { vat: 7, taxableValue: 100, nonTaxableValue: 40, grandTotal: 147 },
    ],
    [
      'mixed VAT types, 0 baht off: the same',
      { VAT: 'in', lines: mixed, discount: '0' },
      { vat: 7, taxableValue: 100, nonTaxableValue: 40, grandTotal: 147 },
    ],
    [
      'a discount set from outside', // 107 − 7 = 100; 100 × 7 / 107
      { VAT: 'in', lines: [{ price: 107 }], discount: '=-7' },
      { totalAfterDiscount: 100, vat: 6.5421, taxableValue: 93.4579, grandTotal: 100 },
    ],
    [
      'a discount above the taxed value', // 10.70 − 30 < 0: no VAT, never a negative one
      { VAT: 'in', lines: [{ price: 10.7 }, { price: 50, vatType: 'non_vat' }], discount: '30' },
      { vat: 0, taxableValue: 0, nonTaxableValue: 30.7, grandTotal: 30.7 },
    ],
    [
      'VAT without a foot', // VAT reaches the bill only through its own line
      { VAT: 'in', lines: mixed, noFoot: true },
      { vat: 0, taxableValue: 0, nonTaxableValue: 40, grandTotal: 147 },
    ],
    ['no VAT, 5 % off', { lines: thirds, discount: '5%' }, { grandTotal: 94.9905, vat: 0, taxableValue: 0 }], // 99.99 × 0.95
    ['… to quarters of a baht', { lines: thirds, discount: '5%', rounding: true }, { grandTotal: 95 }],
    [
      'rounded up, without the noise of binary fractions', // 1,900 × 1.07 = 2,033, computed as 2033.0000000000002
      { VAT: 'on top', lines: [{ price: 1900 }], rounding: 'roundUp' },
      { grandTotal: 2033 },
    ],
    ['half a piece', { lines: [{ price: 10, quantity: 2.5 }] }, { grandTotal: 25 }],
    ['bundle, too few', { lines: [{ price: 100, quantity: 2, promotion: bundle }] }, { grandTotal: 200 }],
    ['bundle, first tier', { lines: [{ price: 100, quantity: 4, promotion: bundle }] }, { grandTotal: 380 }], // 4 × 95
    ['bundle, second tier', { lines: [{ price: 100, quantity: 6, promotion: bundle }] }, { grandTotal: 540 }], // 6 × 90
    [
      'bundle, customer type not listed',
      { buyer: 'wholesale_customer', lines: [{ price: 100, quantity: 6, promotion: bundle }] },
      { grandTotal: 600 },
    ],
    ['offer, walk-in', { lines: [{ price: 100, promotion: offer }] }, { grandTotal: 90 }],
    [
      'offer, wholesale',
      { buyer: 'wholesale_customer', lines: [{ price: 100, promotion: offer }] },
      { grandTotal: 80 },
    ],
    ['offer, type without a price', { buyer: 'grab', lines: [{ price: 100, promotion: offer }] }, { grandTotal: 90 }],
    ['offer above a lowered shelf price', { lines: [{ price: 70, promotion: offer }] }, { grandTotal: 70 }],
  ])('%s', (_, sale, foot) => {
    const document = documentOf(sale);
    // After `calculate` the entry's `price` holds the discount in baht as a negative amount, for
    // example −26.75 for 10 % of 267.50.
    const discount = document.billPrices.find(({ slug }) => slug === 'discount')?.price;
    // Read through `toJSON`, which adds the totals under their plain names. The discount is put
    // beside them because it belongs to a foot entry, not to the document.
    const found = { ...document.toJSON(), discount } as Record<string, number>;
    // Four decimals, since only the grand total is ever rounded: the VAT in 97 baht is 97 × 7 /
    // 107 = 6.345794…, given as 6.3458. Fields that a case doesn't name go unchecked.
    for (const [field, amount] of Object.entries(foot)) expect(found[field], field).toBeCloseTo(amount, 4);
  });

  it('rounds to quarters of a baht', () => {
    // The pairs lie on both sides of the limits 13, 38, 63 and 88 satang. 100.12 reaches none and
    // gives 100; 100.88 reaches all four, so 100 + 4 / 4 = 101. A negative amount is rounded by
    // its size and gets its sign back: −100.38 becomes −100.50.
    const steps = [100.12, 100.13, 100.37, 100.38, 100.62, 100.63, 100.87, 100.88, 100.125, -100.38];
    const document = new TradeDocument();
    const rounded = steps.map(amount => document.calculateDecimal(amount, 'satang'));
    expect(rounded).toEqual([100, 100.25, 100.25, 100.5, 100.5, 100.75, 100.75, 101, 100.25, -100.5]);
    expect([100.01, 100].map(amount => document.calculateDecimal(amount, 'roundUp'))).toEqual([101, 100]);
    expect(document.calculateDecimal(100.99, 'roundDown')).toBe(100);
  });

  it('locks the discount while the lines are of several VAT types', () => {
    const document = documentOf({ VAT: 'in', lines: mixed, discount: '10%' });
    // Keeps the entry itself, not a copy, so the later expectations see what the document changes
    // in it.
    const [discount] = document.billPrices;
    expect(document.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero()).toBe(false);
    expect(discount).toMatchObject({ value: 0, editable: false });
    expect(document.foundMultipleVATTypeItems).toBe(true);

    // Must be refused before the removal, because `splice` would take −1 as the last line.
    expect(document.cancelItemByIndex(-1)).toBe(false);
    // Removing the vat0 line runs the VAT type check again by itself. That unlocks the discount,
    // but its value stays 0: the former 10 % isn't brought back.
    expect(document.cancelItemByIndex(1)).toBe(true);
    expect(discount).toMatchObject({ value: 0, editable: true });
    expect(document.foundMultipleVATTypeItems).toBe(false);

    document.setVAT(false);
    expect(document.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero()).toBeNull();
  });
});

describe('the lines of a document', () => {
  const box = { _id: 'item_units:box', name: 'กล่อง', contains: 10 };

  it('adds to the line of the same product and unit', () => {
    const document = new TradeDocument();
    expect(document.addItem(product(), 2, { unit: box })).toBe(0);
    // Quantity and contents arrive as strings here. Both are converted before use, so the unit
    // still matches and 2 + '3' makes 5 rather than '23'.
    expect(document.addItem(product(), '3' as unknown as number, { unit: { ...box, contains: '10' as never } })).toBe(
      0,
    );
    expect(document.items[0].quantity).toBe(5);
    expect(document.addItem(product(), 1, { unit: { ...box, contains: 12 } })).toBe(1);
    expect(document.addItem(product(), 1, { unit: box }, true)).toBe(2);
    // 5 − 6 is below 1 and something was taken away, so the quantity stops at 0 and the line stays
    // in place. Of the two lines that match, 0 and 2, the first one is used.
    expect(document.addItem(product(), -6, { unit: box })).toBe(0);
    expect(document.items.map(line => line.quantity)).toEqual([0, 1, 1]);
    expect(document.addItem(product({ _id: 'items:2' }), 0)).toBe(-1);
    // Starts from the 0 left above: a sum below 1 is kept when the quantity was added, not taken
    // away.
    document.addItem(product(), 0.5, { unit: box });
    expect(document.items[0].quantity).toBe(0.5);
    document.isSyncing = true;
    expect(document.addItem(product({ _id: 'items:2' }))).toBe(-1);
    expect(document.numItems).toBe(3);
  });

  it('takes the lot and the price that the product is sold from', () => {
    const item = product({ pricePerUnit: 110, name: 'Paracetamol' });
    item.setUnit(box);
    item.setStocks([{ _id: 'lot', unitId: box._id, unitName: 'กล่อง', quantity: 5, pricePerUnit: 110 }], box._id);
    const document = new TradeDocument();
    document.addItem(item, 1, { unit: box });
    const [line] = document.items;
    expect(line).toMatchObject({ displayName: 'Paracetamol', itemType: 'medicine', vatType: 'vat7', unitName: 'กล่อง' });
    expect(line.stock).toMatchObject({ _id: 'lot' });
    // Product and lot both cost 110, so it is the customer type 'stock_price' that shows the price
    // came from the lot.
    expect(line.price).toMatchObject({ customerType: 'stock_price', pricePerUnit: 110 });
    expect(line.defaultPOS).toEqual(line.price);
  });

  it('warns of a drug that the buyer is allergic to, whatever its spelling', () => {
    const document = new TradeDocument();
    document.addItem(product({ commonName: 'Paracetamol 500 mg' }), 1, { unit: box });
    document.addItem(product({ _id: 'items:2', commonName: '' }), 1, { unit: box });
    const warned = () => document.items.map(line => line.foundDrugAllergy);
    document.setDrugAllergies([{ keyword: 'paracetamol' }, { keyword: '' }]);
    expect(warned()).toEqual([false, false]); // no buyer yet
    document.setTo({ _id: 'customers:1' });
    // Given once more because `setTo` doesn't look at the lines again; the flags change when the
    // allergies are set or a line is added.
    document.setDrugAllergies([{ keyword: 'paracetamol' }, { keyword: '' }]);
    expect(warned()).toEqual([true, false]);
    document.setDrugAllergies([{ keyword: 'paracetamol-500-mg-tablet' }]);
    expect(warned()).toEqual([true, false]);
    // An empty keyword must match nothing, not even the second line, whose common name is empty
    // too.
    document.setDrugAllergies([{ keyword: '' }]);
    expect(warned()).toEqual([false, false]);
  });
});

describe('the stored forms', () => {
  it('keeps 0 as null in the foot, and the flag under its old name', () => {
    const document = new TradeDocument();
    // The null is dropped on entry, while the entry without a slug stays in the document and is
    // left out only by `getBillPriceData`.
    document.setBillPrices([
      { slug: 'discount', value: 0, editable: false, isDiscount: true },
      { name: 'no slug' },
      null,
    ]);
    expect(document.getBillPriceData()).toEqual([
      {
        ...{ _id: expect.any(String), slug: 'discount', name: null, value: null, price: null, priceType: null },
        ...{ editabled: false, isDiscount: true, isInclude: false, enabled: true },
      },
    ]);
  });

  it('starts with the defaults of the foot when asked to', () => {
    const document = new TradeDocument();
    const entries = [
      { slug: 'discount', value: 5 },
      { slug: 'vat7', defaultValue: 7 },
    ];
    // Defaults replace the given values instead of filling gaps: the discount loses its 5 because
    // it has no default.
    expect(document.setBillPrices(entries, true).map(({ value }) => value)).toEqual([null, 7]);
  });

  it('fills missing fields of a party, and stores nothing of a party never set', () => {
    const document = new TradeDocument();
    expect(document.getTo()).toEqual({});
    document.setTo({ _id: 'customers:1', name: 'สมชาย', address: '1 ถนนสีลม', postalCode: '10500' });
    expect(document.getTo()).toMatchObject({ name: 'สมชาย', taxId: '', remark: null });
    expect(document.toFullAddress).toBe('1 ถนนสีลม 10500');
    document.setFrom({ customerType: 'grab' });
    expect(document.getFrom()).not.toHaveProperty('customerType');
  });

  it('leaves what exists in memory only behind', () => {
    const document = documentOf({ lines: [{ price: 10 }] });
    document._key = 'row';
    const stored = JSON.parse(JSON.stringify(document));
    expect(stored).toMatchObject({ grandTotal: 10, subtotal: 10 });
    // The totals are held in fields that begin with an underscore, so they must leave through
    // their plain names only; `_id` is the one such field that is stored.
    expect(Object.keys(stored).filter(field => field.startsWith('_'))).toEqual(['_id']);
  });

  it('numbers a document by its date', () => {
    const document = new TradeDocument();
    vi.useFakeTimers({ now: new Date('2026-05-03T05:00:00.000Z') });
    // A text that can't be read as a date falls back to the current day, just like no date at all,
    // hence the fixed clock.
    expect(document.generateDocumentNo('no date')).toMatch(/^260503-/);
    expect(document.generateDocumentNo()).toMatch(/^260503-/);
    vi.useRealTimers();
    expect(document.generateDocumentNo('2024-12-21T03:04:05.678Z')).toMatch(/^241221-[A-Z0-9]{8}$/);
    // 18:00 UTC on the 20th is already the 21st in Thailand. date-fns formats in the time zone of
    // the process, so this expectation depends on the tests running in Thai time.
    expect(document.generateDocumentNo('2024-12-20T18:00:00.000Z')).toMatch(/^241221-/); // 1 o'clock in Thailand
  });
});
