/*
 * Shows a product unit and, for each of its price lines, a checkbox, the normal price and the
 * fields for the offer. The checkbox writes straight into the line's isSelected signal, which also
 * switches the offer fields on or off; the offer keeps its figures meanwhile. A price without a
 * name of its own is labelled by its customer type, and a unit without lines gets a note instead.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { SharedCommonModule } from '../../widgets/shared';
import { OfferFields } from '../form/offer-fields';
import { PromotedProduct } from '../promoted-product';
import type { UnitReference } from '../promotion-kinds';
import type { PriceLine } from './discount-terms';

/** One unit of a discount, with a line for each of its selling prices. */
@Component({
  selector: 'sv-discount-row',
  imports: [SharedCommonModule, OfferFields, PromotedProduct],
  template: `
    <sv-promoted-product [product]="product()">{{ product().unitName }}</sv-promoted-product>
    @for (line of lines(); track line) {
      @let name = line.name || (line.customerType | customerTypeText) | translate;
      <div class="line" [attr.data-customer-type]="line.customerType">
        <label>
          <input #tick type="checkbox" [checked]="line.isSelected()" (change)="line.isSelected.set(tick.checked)" />
          <span class="name">{{ name }}</span>
          <span class="sv-amount sv-quiet">{{
            line.offer.pricePerUnit | currency: 'THB' : 'symbol-narrow' : '1.2-4'
          }}</span>
        </label>
        <sv-offer-fields
          [offer]="line.offer"
          [label]="product().displayName + ' ' + name"
          [disabled]="!line.isSelected()"
          [position]="position()"
          [count]="count()"
        />
      </div>
    } @empty {
      <span class="sv-note sv-bad">{{ 'promotion.discount.form.no_price' | translate }}</span>
    }
  `,
  styleUrl: './discount-row.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DiscountRow {
  readonly product = input.required<UnitReference>();
  readonly lines = input.required<readonly PriceLine[]>();
  /**
   * Counted from zero and used with count for the tab order. With 3 products, the second has
   * position 1: its price fields get tab index 2 and its percentage fields 1 + 3 + 1 = 5.
   */
  readonly position = input.required<number>();
  readonly count = input.required<number>();
}
