/*
 * Keeps the two product lists of an add-on promotion, fills them from stored terms and turns them
 * back into such terms. A check returns the key of the first fault, or undefined when there is
 * none, and looks at the main products before the secondary ones.
 */
import { Figure, touch } from '../form/figure';
import { Offer } from '../form/offer';
import { ProductRows } from '../form/product-rows';
import type { StoredTerms, Terms } from '../form/terms';

/** Main products to be bought in some quantity, and secondary ones that are offered with them. */
export class AddOnTerms implements Terms {
  readonly kind = 'add-on';
  /** A stored main product has no price. */
  readonly main = new ProductRows(({ pricePerUnit, quantity }) => ({
    pricePerUnit,
    quantity: new Figure(1, 100, quantity),
  }));
  /**
   * The zero comes before the spread, so a unit that brings its own percentage replaces it.
   */
  readonly secondary = new ProductRows(unit => ({ offer: new Offer({ discountedPercentage: 0, ...unit }) }));

  fill({ items, secondaryItems }: StoredTerms): void {
    this.main.choose(items);
    this.secondary.choose(secondaryItems);
  }

  checkMain(): string | undefined {
    const quantities = this.main.rows().map(({ quantity }) => quantity);
    if (!quantities.length) return 'no_main_items';
    touch(quantities);
    return quantities.some(({ value }) => value() < 1) ? 'invalid_main_items' : undefined;
  }

  check(): string | undefined {
    return this.checkMain() ?? this.checkSecondary();
  }

  stored(): StoredTerms {
    return {
      items: this.main.rows().map(({ product, quantity }) => ({ ...product, quantity: quantity.value() })),
      secondaryItems: this.secondary.rows().map(({ product, offer }) => ({ ...product, ...offer.stored() })),
    };
  }

  private checkSecondary(): string | undefined {
    // Checks each offer before judging the list; stopping at the first bad one would leave the
    // later offers unchecked.
    const areSound = this.secondary.rows().map(({ offer }) => offer.check());
    if (!areSound.length) return 'no_secondary_items';
    return areSound.includes(false) ? 'invalid_secondary_items' : undefined;
  }
}
