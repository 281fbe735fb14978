/*
 * Holds what is entered for a bundle promotion: its products, the ticked customer types and the
 * tiers of quantity and percentage. Stored terms come in through fill, and check judges the result
 * of stored, so what is tested is what would be saved. Faults come back as keys, the first one
 * found winning.
 */
import { signal } from '@angular/core';
import { toNumber, type PromotionTier } from '../../../contracts/rules';
import { CUSTOMER_TYPES, WALK_IN } from '../../core/records';
import { Figure, touch } from '../form/figure';
import { ProductRows } from '../form/product-rows';
import type { StoredTerms, Terms } from '../form/terms';

const LEAST_QUANTITY = 2;
/** More would give the goods away. */
const MOST_PERCENTAGE = 99;

/**
 * Called without a tier, it gives two empty fields, which is how a new line starts.
 */
const tierLine = ({ quantity, percentage }: PromotionTier = {}) => ({
  quantity: new Figure(LEAST_QUANTITY, 100, quantity),
  percentage: new Figure(1, MOST_PERCENTAGE, percentage),
});

/** The more pieces on one line of a sale, the higher the percentage off. */
export class BundleTerms implements Terms {
  readonly kind = 'bundle';
  readonly products = new ProductRows(({ pricePerUnit }) => ({ pricePerUnit: toNumber(pricePerUnit) }));
  readonly customerTypes = CUSTOMER_TYPES.map(type => ({ ...type, isTicked: signal(type.value === WALK_IN) }));
  readonly tiers = signal([tierLine()]);

  addTier(): void {
    this.tiers.update(tiers => [...tiers, tierLine()]);
  }

  removeTier(index: number): void {
    this.tiers.update(tiers => tiers.filter((_, other) => other !== index));
  }

  fill({ items, customerTypes, data }: StoredTerms): void {
    this.products.choose(items);
    // Ticks are only added here: walk-in customers, ticked from the start, stay ticked.
    for (const { value, isTicked } of this.customerTypes) if (customerTypes?.includes(value)) isTicked.set(true);
    // Tiers lacking a quantity or percentage, or with a zero in either, are dropped. If none
    // remain, the present tiers stay.
    const tiers = (data ?? []).filter(({ quantity, percentage }) => quantity && percentage);
    if (tiers.length) this.tiers.set(tiers.map(tierLine));
  }

  check(): string | undefined {
    const { items, customerTypes, data } = this.stored();
    if (!items.length) return 'no_items';
    if (!customerTypes.includes(WALK_IN)) return 'invalid_customer_type';
    touch(this.tiers().flatMap(({ quantity, percentage }) => [quantity, percentage]));
    if (data.some(({ quantity, percentage }) => quantity < LEAST_QUANTITY || percentage <= 0)) return 'invalid_data';
    if (data.some(({ percentage }) => percentage > MOST_PERCENTAGE)) return 'invalid_percentage';
    // After slice(1), the index before points at the preceding tier in data. Both figures must
    // grow: 2 pieces at 5% then 5 at 10% pass, but 2 at 10% then 5 at 10% do not. A single tier
    // passes.
    const rises = data
      .slice(1)
      .every(
        ({ quantity, percentage }, before) => quantity > data[before].quantity && percentage > data[before].percentage,
      );
    return rises ? undefined : 'invalid_range';
  }

  stored() {
    return {
      items: this.products.rows().map(({ product, pricePerUnit }) => ({ ...product, pricePerUnit })),
      customerTypes: this.customerTypes.filter(({ isTicked }) => isTicked()).map(({ value }) => value),
      data: this.tiers().map(tier => ({ quantity: tier.quantity.value(), percentage: tier.percentage.value() })),
    };
  }
}
