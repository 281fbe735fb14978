/*
 * Exercises PosItem without a database: how it picks the counter price, warns of a low one,
 * chooses and filters lots, totals a line and words the drug label. The pricing cases build an
 * item through itemWith around one shared unit, call a method, then check both its return value
 * and the fields it leaves on the item. Those side effects matter because the price methods record
 * the charged price and cost on the item itself.
 */
import { describe, expect, it, vi } from 'vitest';
import type { PriceRecord, StockLot } from '../../../contracts/rules';
import { fillModel } from '../records';
import { PosItem } from './pos-item';

const tablet = { _id: 'item_units:1', name: 'TAB', costPerUnit: 60 };
/**
 * The overrides are spread last, so a case can empty a lot or blank its price while it still
 * belongs to the tablet unit.
 */
const lot = (fields: StockLot): StockLot => ({ unitId: tablet._id, unitName: 'TAB', quantity: 5, ...fields });
const listPrice: PriceRecord = { unitName: 'TAB', customerType: 'irregular_customer', pricePerUnit: 100 };

interface Shelf {
  stocks?: StockLot[];
  stock?: StockLot;
  prices?: PriceRecord[];
}

/**
 * Lots are assigned directly, because setStocks would drop the empty ones that some cases need.
 */
function itemWith({ stocks = [], stock, prices = [] }: Shelf): PosItem {
  const item = new PosItem();
  item.setUnit(tablet);
  item.setPrices(prices);
  item.stocks = stocks;
  item.stock = stock;
  return item;
}

describe('the price at the counter', () => {
  const emptyLot = lot({ lotNo: 'A', quantity: 0, pricePerUnit: 120 });
  const fullLot = lot({ lotNo: 'B', pricePerUnit: 110 });

  // The last column is the expected cost. It comes from the source of the price: 7 from the dated
  // lot, 60 from the unit when the list price applies, null when the lot carries none.
  it.each<[string, Shelf, Partial<PriceRecord> | null, number | null]>([
    [
      'the first lot in stock sets it',
      { stocks: [emptyLot, fullLot], prices: [listPrice] },
      { name: 'B', customerType: 'stock_price', pricePerUnit: 110 },
      null,
    ],
    [
      'the chosen lot comes first',
      { stock: lot({ lotNo: 'C', pricePerUnit: 105 }), stocks: [fullLot] },
      { name: 'C' },
      null,
    ],
    [
      'a lot without a number is named by its date',
      { stocks: [lot({ pricePerUnit: 9, date: '2024-12-21T03:04:05.678Z', costPerUnit: 7 })] },
      { name: 'สต๊อก 21/12/24' },
      7,
    ],
    [
      'lots without a price leave it to the list',
      { stocks: [lot({ pricePerUnit: '' })], prices: [listPrice] },
      listPrice,
      60,
    ],
    ['prices of another unit count for nothing', { prices: [{ ...listPrice, unitName: 'BX' }] }, null, null],
  ])('%s', (_, shelf, price, cost) => {
    const item = itemWith(shelf);
    const found = item.findPOSPrice();
    if (price) expect(found).toMatchObject(price);
    else expect(found).toBeNull();
    // Even when null is returned, the item gets a placeholder price of 0, so pos is never left
    // over from an earlier search.
    expect(item.pos).toEqual(found ?? { name: 'UNKNOWN', customerType: 'unknown', pricePerUnit: 0, isDefault: false });
    expect(item.defaultPOS).toBe(item.pos);
    expect(item.costPerUnitPOS).toBe(cost);
  });

  // The third row is above its list price of 50 but still low, since 60 does not exceed the unit
  // cost of 60.
  it.each([
    ['nothing', 0, 100, true],
    ['less than the walk-in price', 99, 100, true],
    ['no more than the cost', 60, 50, true],
    ['the walk-in price', 100, 100, false],
  ])('checks %s: %d baht on a list price of %d, low: %s', (_, charged, pricePerUnit, isLower) => {
    const item = itemWith({ prices: [{ ...listPrice, pricePerUnit }] });
    item.pos = { pricePerUnit: charged };
    expect(item.checkPriceIsLower()).toBe(isLower);
  });

  it('offers the prices of the lots, then those of the list', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // Unlike the counter price, the picker also offers lots with no stock left. The first lot has
    // neither number nor date, hence its UNKNOWN name and the single warning.
    const item = itemWith({ stocks: [lot({ pricePerUnit: 120, quantity: 0 }), fullLot], prices: [listPrice] });
    expect(item.findPrices().map(({ name, pricePerUnit }) => [name, pricePerUnit])).toEqual([
      ['สต๊อก UNKNOWN', 120],
      ['B', 110],
      [undefined, 100],
    ]);
    expect(console.warn).toHaveBeenCalledOnce();
    vi.restoreAllMocks();
  });
});

it('sells from the first lot in stock, else from the one that is overdrawn', () => {
  const item = itemWith({ stocks: [lot({ _id: 'a', quantity: -3, negative: true, costPerUnit: '' })] });
  // The blank cost is filled from the unit, 60.
  expect(item.findDefaultStock()).toMatchObject({ _id: 'a', costPerUnit: 60 });
  // Added last, yet it wins: any lot with a positive quantity goes before an overdrawn one, and a
  // quantity held as text counts too.
  item.stocks?.push(lot({ _id: 'b', quantity: '2' as never }));
  expect(item.findDefaultStock()?._id).toBe('b');
  expect(itemWith({}).findDefaultStock()).toBeNull();
});

it('takes the lots of its unit that are in stock', () => {
  const item = new PosItem();
  const lots = [lot({ _id: 'a' }), lot({ _id: 'b', quantity: 0 }), { _id: 'c', unitName: 'BX', quantity: 4 }];
  expect(item.setStocks(lots, '', 'TAB')).toBe(true);
  expect(item.stocks?.map(({ _id }) => _id)).toEqual(['a']);
  // The lots are copied, so filling in a cost later leaves the caller's records unchanged.
  expect(item.stocks?.[0]).not.toBe(lots[0]);
  // Without a unit id or name the result is false and the earlier lots are cleared.
  expect(item.setStocks(lots)).toBe(false);
  expect(item.stocks).toEqual([]);
});

it.each([
  ['VAT included', true, true, 107, { total: 214, subtotal: 200, vat: 14 }],
  ['VAT on top', true, false, 100, { total: 214, subtotal: 200, vat: 14 }],
  ['no VAT', false, true, 100, { total: 200, subtotal: 200, vat: 0 }],
] as const)('computes a line of two pieces, %s', (_, hasVAT, includeVAT, pricePerUnit, sums) => {
  const item = fillModel(new PosItem(), { pricePerUnit, quantity: 2 });
  // Amounts are not rounded, so 214 / 1.07 is compared within a tolerance.
  expect(item.calculate(hasVAT, includeVAT)).toBeCloseTo(sums.total, 8);
  expect(item.subtotal).toBeCloseTo(sums.subtotal, 8);
  expect(item.vat).toBeCloseTo(sums.vat, 8);
});

it('shows no percentage for an offer that the shelf price has already reached', () => {
  const promotion = {
    promotionType: 'discount',
    prices: { irregular_customer: { discountedPrice: 90, discountedPercentage: 10 } },
  };
  // 80 - 90 is negative, so the discount and its percentage both become 0 and the shelf price
  // stands.
  const item = fillModel(new PosItem(), { pricePerUnit: 80, quantity: 1, promotion });
  item.calculate();
  expect(item).toMatchObject({ discountPrice: 0, discountPercent: 0, total: 80 });
});

it('puts the drug label into words', () => {
  const item = new PosItem();
  expect([item.takeDescription1, item.takeDescription2]).toEqual(['', '']);
  item.dosageUnitName = 'เม็ด';
  item.remarks = { customer: 'ดื่มน้ำมากๆ' };
  item.stock = { expiredDate: '2027-01-31T00:00:00.000Z' };
  item.content = {
    dosage: '2',
    times: '3',
    hours: 4,
    afterMeals: true,
    numBreakfast: 1,
    numBeforeBed: 1,
    beforeBed: true,
  };
  // Copies the advice, dosage unit and expiry date into content, keeping the doses already there;
  // the expiry text below is read from content alone.
  item.setContent();
  expect(item.content).toMatchObject({ suggestion: 'ดื่มน้ำมากๆ', unit: 'เม็ด', exp: '31/01/2027' });
  expect(item.takeDescription1).toBe('ทานครั้งละ 2 เม็ด หลังอาหาร เช้า ก่อนนอน ก่อนนอน');
  expect(item.takeDescription2).toBe('วันละ 3 ครั้ง ทานทุกๆ 4 ชั่วโมง (หมดอายุ: 31/01/2027)');
  // A dash or a zero means no dose at that time, while words and fractions count as one.
  item.content = { numBreakfast: 'ครึ่ง', numLunch: '-', numDinner: '1/2', numBeforeBed: '0' };
  expect(item.takeDescription1).toBe('เช้า เย็น');
});

it('has a name in any case', () => {
  const item = new PosItem(0, 'ก');
  expect(item.name).toBe('ไม่ได้ระบุชื่อ');
  // The setter writes displayName, which is read only when the constructor received no name.
  item.name = 'ยาแก้ไอ';
  expect(item).toMatchObject({ displayName: 'ยาแก้ไอ', name: 'ยาแก้ไอ' });
  expect(new PosItem(0, 'ก', 'ยาหม่อง').name).toBe('ยาหม่อง');
});
