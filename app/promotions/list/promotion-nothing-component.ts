/*
 * Offers a card each for starting a discount and a bundle, and holds back once too many promotions
 * are open. A card passes its kind to `create`, which either goes to the form for that kind or
 * shows a warning.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { selectPromotions } from '../../store';
import { NavCardComponent } from '../../widgets/navigation-cards';

/** Of those that run or are still to come. */
const MOST_PROMOTIONS = 10;

/** What stands beside the promotions while none is open. An add-on changes no price, and so has no card. */
@Component({
  selector: 'sv-promotion-nothing-component',
  imports: [NavCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
  template: `<div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators()" /></div>`,
})
export class PromotionNothingComponent {
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly router = inject(Router);
  private readonly promotions = inject(Store).selectSignal(selectPromotions);

  /**
   * The outer list holds a single group, made of the two cards.
   */
  protected readonly navigators = computed(() => [
    ['discount', 'bundle'].map(kind => ({
      title: this.i18n.text(`promotion.nothing.${kind}_title`),
      name: this.i18n.text(`promotion.nothing.${kind}_name`),
      leaderAndMainBranch: true,
      method: () => this.create(kind),
    })),
  ]);

  private create(kind: string): void {
    // Counted from the store at the moment of the click, not when the cards were drawn. Promotions
    // with another status take up no place.
    const open = this.promotions().filter(({ status }) => status === 'pending' || status === 'active');
    // With nine open a tenth can still be begun; with ten the warning names the limit.
    if (open.length < MOST_PROMOTIONS) void this.router.navigateByUrl(`/promotion/${kind}/create`);
    else void this.toast.warning(this.i18n.text('promotion.nothing.toast.max_promotions', { value: MOST_PROMOTIONS }));
  }
}
