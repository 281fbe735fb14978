/*
 * Leads through the two steps of an add-on promotion. The component provides its own AddOnTerms
 * under the Terms token, so it and the children that inject Terms work on one object, and both
 * steps keep their entries there. The step signal starts at the main products and moves on only
 * when their check finds no fault.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { SharedCommonModule } from '../../widgets/shared';
import { FigureField } from '../form/figure-field';
import { OfferFields } from '../form/offer-fields';
import { ProductSection } from '../form/product-section';
import { PromotionFormComponent } from '../form/promotion-form';
import { Terms } from '../form/terms';
import { PromotedProduct } from '../promoted-product';
import { AddOnTerms } from './add-on-terms';

/** In two steps: first the main products, then those that are offered with them. */
@Component({
  selector: 'sv-add-on-form-component',
  imports: [SharedCommonModule, FigureField, OfferFields, ProductSection, PromotedProduct, PromotionFormComponent],
  providers: [{ provide: Terms, useFactory: () => new AddOnTerms() }],
  templateUrl: './add-on-form-component.html',
  styles: '.sv-foot { justify-content: end }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AddOnFormComponent {
  protected readonly terms = inject(Terms) as AddOnTerms;
  protected readonly step = signal<'main' | 'secondary'>('main');

  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);

  /**
   * The fault is the last part of a translation key, so no_main_items is looked up as
   * promotion.add_on.form.toast.no_main_items. A new fault in checkMain needs a text there too.
   */
  protected mainSubmit(): void {
    const fault = this.terms.checkMain();
    if (fault) void this.toast.danger(this.i18n.text(`promotion.add_on.form.toast.${fault}`));
    else this.step.set('secondary');
  }
}
