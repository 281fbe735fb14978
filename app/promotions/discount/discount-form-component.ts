/*
 * Lists the chosen products of a discount promotion, one row for each, inside the common promotion
 * form. The rows come from the DiscountTerms that the component provides under the Terms token, so
 * the form around them and this list share one object.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { ProductSection } from '../form/product-section';
import { PromotionFormComponent } from '../form/promotion-form';
import { Terms } from '../form/terms';
import { DiscountRow } from './discount-row';
import { DiscountTerms } from './discount-terms';

@Component({
  selector: 'sv-discount-form-component',
  imports: [PromotionFormComponent, ProductSection, DiscountRow],
  providers: [{ provide: Terms, useFactory: () => new DiscountTerms() }],
  template: `
    <sv-promotion-form>
      <sv-promotion-products texts="promotion.discount.form" [products]="products">
        @for (row of products.rows(); track row) {
          <sv-discount-row
            data-product
            [product]="row.product"
            [lines]="row.lines"
            [position]="$index"
            [count]="$count"
          />
        }
      </sv-promotion-products>
    </sv-promotion-form>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DiscountFormComponent {
  /**
   * Tracking by row object lets Angular keep a row's elements, and with them the focus, when other
   * rows come or go.
   */
  protected readonly products = (inject(Terms) as DiscountTerms).products;
}
