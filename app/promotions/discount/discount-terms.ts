import { signal, type WritableSignal } from '@angular/core';
import { WALK_IN } from '../../core/records';
import { Offer } from '../form/offer';
import { ProductRows, type ChosenUnit } from '../form/product-rows';
import type { StoredTerms, Terms } from '../form/terms';
import type { PriceEntry } from '../promotion-kinds';

/** What one type of customer is offered of one unit. */
export interface PriceLine {
  customerType: string;
  /** The selling price's own, if it has one. */
  name?: string;
  isSelected: WritableSignal<boolean>;
  offer: Offer;
}

/** Walk-in customers come first, wherever their price is stored. */
const placeOf = ({ customerType }: PriceLine): number => (customerType === WALK_IN ? 0 : 1);

/** The counter knows one price for each type of customer: the first. */
function linesOf({ prices = [] }: ChosenUnit): PriceLine[] {
  const lines = new Map<string, PriceLine>();
  for (const { customerType, name, selected, ...price } of prices)
    if (customerType && !lines.has(customerType))
      lines.set(customerType, { customerType, name, isSelected: signal(selected !== false), offer: new Offer(price) });
  return [...lines.values()].sort((one, other) => placeOf(one) - placeOf(other));
}

/** A line without its tick is stored without a discount, whatever was typed into it before. */
function entryOf({ customerType, isSelected, offer }: PriceLine): PriceEntry {
  const { pricePerUnit } = offer;
  return isSelected()
    ? { selected: true, customerType, ...offer.stored() }
    : { selected: false, customerType, pricePerUnit, discountedPrice: pricePerUnit, discountedPercentage: '' };
}

/** A promotional price for each unit and type of customer. */
export class DiscountTerms implements Terms {
  readonly kind = 'discount';
  readonly products = new ProductRows(unit => ({ lines: linesOf(unit) }));

  fill({ items }: StoredTerms): void {
    this.products.choose(items);
  }

  check(): string | undefined {
    const rows = this.products.rows();
    if (!rows.length) return 'no_items';
    const ticked = rows.flatMap(({ lines }) => lines).filter(({ isSelected }) => isSelected());
    if (ticked.map(({ offer }) => offer.check()).includes(false)) return 'invalid_items';
    return ticked.length ? undefined : 'invalid_selected_price';
  }

  stored(): StoredTerms {
    const priced = this.products.rows().filter(({ lines }) => lines.length);
    return { items: priced.map(({ product, lines }) => ({ ...product, prices: lines.map(entryOf) })) };
  }
}
