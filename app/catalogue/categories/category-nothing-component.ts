/*
 * Offers navigation cards in the space beside the category list. The cards are computed from the
 * translated texts and the user's rights, so without the right to add categories the page stays
 * empty.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { I18nService } from '../../platform/texts';
import { Rights } from '../../store';
import { NavCardComponent } from '../../widgets/navigation-cards';

/** What stands beside the categories while none is open. */
@Component({
  selector: 'sv-category-nothing-component',
  imports: [NavCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
  template: `<div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators()" /></div>`,
})
export class CategoryNothingComponent {
  private readonly i18n = inject(I18nService);
  private readonly rights = inject(Rights);

  protected readonly navigators = computed(() => {
    const title = this.i18n.text('category.nothing.add_new_category_title');
    const name = this.i18n.text('category.nothing.add_new_category_name');
    // A list of lists: one inner list with a single card, or an empty outer list without the
    // right.
    return this.rights.may('addCategories') ? [[{ title, name, url: '/category/create' }]] : [];
  });
}
