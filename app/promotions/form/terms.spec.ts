/*
 * Tests the rules for typing, checking and storing a promotion without drawing a form. It begins
 * with the arithmetic of a single `Offer`, then drives the terms of each kind as a user would:
 * units are chosen, figures typed, and `check` names the first fault or gives undefined. What
 * `stored` returns is also filled into fresh terms, to show that an edit starts from the same
 * values.
 */
import { describe, expect, it } from 'vitest';
import { AddOnTerms } from '../add-on/add-on-terms';
import { BundleTerms } from '../bundle/bundle-terms';
import { DiscountTerms } from '../discount/discount-terms';
import { Offer } from './offer';

const WALK_IN = 'irregular_customer';
/**
 * Each unit is sold by the same strip, so keys differ by name alone, as in `items:para_แผง`.
 * Unless prices are given, its one price is for walk-in customers.
 */
const unit = (name: string, pricePerUnit: number, prices = [{ customerType: WALK_IN, pricePerUnit }]) => ({
  ...{ _id: `items:${name}`, displayName: name, unit: { _id: 'strip', name: 'แผง' } },
  ...{ pricePerUnit, prices },
});

// Half of 1.005 is 0.5025, stored as 0.503 because prices keep three decimals. One percent off
// 0.01 leaves 0.0099, which rounds back to 0.01; nothing is taken off, so it is refused.
it.each([
  // From its rounded percentage this would be 20.001, and 21 in a shop that rounds up.
  [33, '20', [20, 39.39]],
  [99.99, '10%', [89.991, 10]],
  [1.005, '50%', [0.503, 50]],
  [1000, '995', [995, 0.5]],
  [35, '', false],
  [35, '%', false],
  [35, '35', false],
  [35, '36', false],
  [35, '100%', false],
  [0.01, '1%', false],
  [0, '5%', false],
])('offers %d baht at "%s"', (pricePerUnit, typed, outcome) => {
  const offer = new Offer({ pricePerUnit });
  if (typed.endsWith('%')) offer.typePercentage(typed.slice(0, -1));
  else offer.typePrice(typed);
  const { discountedPrice, discountedPercentage } = offer.stored();
  // A refused offer yields false in place of the pair, so one column can hold both outcomes.
  expect(offer.check() && [discountedPrice, discountedPercentage]).toEqual(outcome);
});

describe('a discount', () => {
  // Four prices make two lines: the one without a customer type is dropped, and of the two for
  // walk-in customers the first, 35, is kept over 99.
  const para = unit('para', 35, [
    { customerType: WALK_IN, pricePerUnit: 35 },
    { customerType: '', pricePerUnit: 1 },
    { customerType: 'grab', pricePerUnit: 40 },
    { customerType: WALK_IN, pricePerUnit: 99 },
  ]);

  it('stores one entry for each type, nothing off where the tick is gone, and the same after an edit', () => {
    const terms = new DiscountTerms();
    terms.products.choose([para]);
    const [walkIn, grab] = terms.products.rows()[0].lines;
    walkIn.offer.typePrice('30');
    grab.offer.typePercentage('50');
    grab.isSelected.set(false);
    // Choosing again must not lose the 30 typed for `para`, even though it now stands second. The
    // unit without prices is passed over in what is stored.
    terms.products.choose([unit('unpriced', 0, []), para]);

    expect(terms.check()).toBeUndefined();
    // Five off 35 is 14.2857 percent, kept as 14.29. The line without its tick goes back to its
    // full 40 and an empty percentage, in spite of the 50 typed before.
    expect(terms.stored().items).toEqual([
      {
        ...{ _id: 'items:para', key: 'items:para_แผง', displayName: 'para', unitName: 'แผง' },
        unit: { _id: 'strip', name: 'แผง', barcode: null, sku: null },
        prices: [
          { selected: true, customerType: WALK_IN, pricePerUnit: 35, discountedPrice: 30, discountedPercentage: 14.29 },
          { selected: false, customerType: 'grab', pricePerUnit: 40, discountedPrice: 40, discountedPercentage: '' },
        ],
      },
    ]);
    const edited = new DiscountTerms();
    edited.fill(terms.stored());
    expect([edited.check(), edited.stored()]).toEqual([undefined, terms.stored()]);
  });

  // A unit fresh from the picker has nothing taken off yet, which is a different fault from having
  // no price to reduce. The title shows the row's index, as the units are objects.
  it.each([
    [[], 'no_items'],
    [[para], 'invalid_items'],
    [[unit('unpriced', 0, [])], 'invalid_selected_price'],
  ])('is refused as it comes from the picker (%#)', (units, fault) => {
    const terms = new DiscountTerms();
    terms.products.choose(units);
    expect(terms.check()).toBe(fault);
  });
});

describe('a bundle', () => {
  // Reads `2:5 5:10` as 5 percent from two pieces and 10 percent from five. New terms already have
  // one tier, so `addTier` is called from the second on.
  function bundle(tiers: string): BundleTerms {
    const terms = new BundleTerms();
    terms.products.choose([unit('zinc', 100)]);
    for (const [index, tier] of tiers.split(' ').entries()) {
      if (index) terms.addTier();
      const [quantity, percentage] = tier.split(':');
      terms.tiers()[index].quantity.type(quantity);
      terms.tiers()[index].percentage.type(percentage);
    }
    return terms;
  }

  // A tier needs at least two pieces, and both quantity and percentage must rise from one tier to
  // the next. A missing percentage and one that is too high have messages of their own.
  it.each([
    ['2:5 5:10', undefined],
    ['144:99', undefined],
    ['1:5', 'invalid_data'],
    ['2:5 5:', 'invalid_data'],
    ['2:99.5', 'invalid_percentage'],
    ['2:10 5:5', 'invalid_range'],
    ['3:5 3:10', 'invalid_range'],
  ])('with the tiers %s: %s', (tiers, fault) => expect(bundle(tiers).check()).toBe(fault));

  it('is for walk-in customers too, and comes back into its form as it was stored', () => {
    const terms = bundle('2:5 3:7 5:10');
    // Index 1 is the middle tier, `3:7`; those around it must keep their figures and order.
    terms.removeTier(1);
    const [walkIn, regular] = terms.customerTypes;
    regular.isTicked.set(true);
    const edited = new BundleTerms();
    edited.fill(terms.stored());
    expect(edited.stored()).toMatchObject({
      items: [{ _id: 'items:zinc', pricePerUnit: 100 }],
      customerTypes: [WALK_IN, 'regular_customer'],
      data: [
        { quantity: 2, percentage: 5 },
        { quantity: 5, percentage: 10 },
      ],
    });
    // Regular customers are still ticked, so the refusal shows that walk-in customers cannot be
    // left out. They were ticked from the start, as the stored types above show.
    walkIn.isTicked.set(false);
    expect(terms.check()).toBe('invalid_customer_type');
  });
});

it('asks for the parts of an add-on in their order, and keeps a unit that is in both lists apart', () => {
  const terms = new AddOnTerms();
  const steps = [
    () => terms.main.choose([unit('zinc', 100)]),
    () => terms.main.rows()[0].quantity.type('2'),
    () => terms.secondary.choose([unit('zinc', 100)]),
    () => terms.secondary.rows()[0].offer.typePrice('60'),
  ];
  // Each check comes before its step, so a step mends just the fault found before it, and the next
  // check has to name the following one.
  const faults = steps.map(step => {
    const fault = terms.check();
    step();
    return fault;
  });
  expect(faults).toEqual(['no_main_items', 'invalid_main_items', 'no_secondary_items', 'invalid_secondary_items']);

  const edited = new AddOnTerms();
  edited.fill(terms.stored());
  expect(edited.check()).toBeUndefined();
  // Both lists hold the same key, yet one keeps the quantity and the other the reduction: 60 in
  // place of 100 is 40 percent off.
  expect(edited.stored()).toMatchObject({
    items: [{ key: 'items:zinc_แผง', quantity: 2 }],
    secondaryItems: [{ key: 'items:zinc_แผง', pricePerUnit: 100, discountedPrice: 60, discountedPercentage: 40 }],
  });
});
