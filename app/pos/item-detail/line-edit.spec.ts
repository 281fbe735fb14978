/*
 * Checks the rules by which a line is edited, without the dialog. One product with three units,
 * two classes of customer and three lots serves all cases; `line` turns a unit and a charged price
 * into an edit, and the functions under test return new edits from it.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type PriceRecord, type UnitRecord } from '../../../contracts/rules';
import { editOf, priceChoices, withBahtOff, withPercentOff, withPrice, withUnit, type Product } from './line-edit';

/**
 * The tablet gets neither price nor lot below, for the case of a unit without both.
 */
const [strip, box, tablet] = ['strip', 'box', 'tablet'].map(name => ({ _id: name, name }));
const price = (unit: UnitRecord, pricePerUnit: number, customerType = 'irregular_customer'): PriceRecord => ({
  ...{ unitId: unit._id, unitName: unit.name, pricePerUnit, customerType },
});
const lot = (_id: string, unit: UnitRecord, fields: object) => ({
  _id,
  unitId: unit._id,
  unitName: unit.name,
  ...fields,
});

/**
 * The lot `sold` stands first but has a negative quantity, so choosing `loose` shows that it is
 * passed over. `dear` carries its own price of 210 beside the box's list price of 200.
 */
const product: Product = {
  record: { _id: 'items:1', units: [tablet, strip, box] },
  branchId: MAIN_BRANCH,
  prices: [
    price(box, 200),
    price(box, 180, 'wholesale_customer'),
    price(strip, 25),
    price(strip, 20, 'wholesale_customer'),
  ],
  lots: [
    lot('sold', strip, { quantity: -2, stockType: 'pending' }),
    lot('loose', strip, { quantity: 9 }),
    lot('dear', box, { quantity: 3, pricePerUnit: 210, lotNo: 'L1' }),
  ],
};
const line = (unit: UnitRecord, charged: PriceRecord) =>
  editOf({ unit, price: charged, pricePerUnit: charged.pricePerUnit, quantity: 2 });

// The first line's price equals the lot's in amount, class and name, so nothing is added. 195
// matches none of the choices and is put in front.
it.each([
  ['a price on a lot', { name: 'L1', customerType: 'stock_price', pricePerUnit: 210 }, [200, 180, 210]],
  ['a price that has been changed since', price(box, 195), [195, 200, 180, 210]],
])("offers the line's own price once: %s", (_, charged, amounts) =>
  expect(priceChoices(product, box, line(box, charged)).map(({ pricePerUnit }) => pricePerUnit)).toEqual(amounts),
);

// The walk-in buyer gets 210 from the lot, not 200 from the list.
it.each([
  ['wholesale stays wholesale', line(box, price(box, 180, 'wholesale_customer')), strip, 20, 'loose'],
  ["a walk-in customer gets the tile's price", line(strip, price(strip, 25)), box, 210, 'dear'],
  ['a unit without price and stock', line(box, price(box, 200)), tablet, 0, undefined],
])('changes the unit: %s', (_, edit, unit, amount, lotId) => {
  const changed = withUnit(edit, unit, product);
  expect([changed.unit.name, changed.price.pricePerUnit, changed.stock?._id]).toEqual([unit.name, amount, lotId]);
});

// 40 off 200 is 20 percent, and 20 percent of the strip's 25 is 5.
it('gives no strip the baht that were taken off the box', () => {
  const discounted = withBahtOff(line(box, price(box, 200)), 40);
  expect(withUnit(discounted, strip, product)).toMatchObject({ discountPercent: 20, discountPrice: 5 });
});

// 5 percent of 200 is 10. `prices[1]` is the wholesale price of 180, a different one, so both
// discount fields return to 0.
it('drops the discount with another price, but not with the same', () => {
  const discounted = withPercentOff(line(box, price(box, 200)), 5);
  expect(withPrice(discounted, price(box, 200)).discountPrice).toBe(10);
  expect(withPrice(discounted, product.prices[1])).toMatchObject({ discountPercent: 0, discountPrice: 0 });
});
