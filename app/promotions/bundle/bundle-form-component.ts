/*
 * Sets up the page on which a bundle promotion is edited. It provides one BundleTerms per form
 * under the Terms token, and the products, customer types and tiers live in that object and not in
 * the component, which only hands it to its template.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonCheckbox } from '@ionic/angular';
import { SharedCommonModule } from '../../widgets/shared';
import { FigureField } from '../form/figure-field';
import { ProductSection } from '../form/product-section';
import { PromotionFormComponent } from '../form/promotion-form';
import { Terms } from '../form/terms';
import { PromotedProduct } from '../promoted-product';
import { BundleTerms } from './bundle-terms';

@Component({
  selector: 'sv-bundle-form-component',
  imports: [SharedCommonModule, IonCheckbox, FigureField, ProductSection, PromotedProduct, PromotionFormComponent],
  providers: [{ provide: Terms, useFactory: () => new BundleTerms() }],
  templateUrl: './bundle-form-component.html',
  styles: `
    .sv-fields {
      row-gap: 0;
      padding-bottom: 8px;
    }

    ion-checkbox {
      min-height: var(--sv-touch);
    }

    .tier {
      gap: 8px;
      font-size: var(--sv-size-row);
    }

    .tier > button {
      margin-left: auto;
      color: var(--sv-bad);
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BundleFormComponent {
  /**
   * The cast rests on the provider above; if that builds another kind of terms, the compiler will
   * not notice here.
   */
  protected readonly terms = inject(Terms) as BundleTerms;
}
