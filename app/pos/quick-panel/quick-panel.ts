/*
 * Offers the categories as chips and reports which one is picked; the parent holds the selection
 * and hands it back through currentCategory. The list comes from the store, while the counts are
 * fetched apart from it and joined in items. An edit, deletion or reordering of categories makes
 * refresh request the list again. Each new list that isn't empty runs the effect, which passes it
 * on to the item store and reads the counts anew.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import type { CategoryLink } from '../../../contracts/rules';
import { CategoryServices } from '../../services/categories';
import { CategoryActions, ItemActions, selectCategories } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';

const CHANGES = [
  CategoryActions.updatedCategory,
  CategoryActions.deletedCategory,
  CategoryActions.updatedCategoriesOrderIndex,
];

/** The row of categories above the products, each with the number of products that are for sale in it. */
@Component({
  selector: 'sv-quick-panel',
  imports: [SharedCommonModule],
  template: `
    <button
      type="button"
      class="sv-chip"
      tabindex="-1"
      [disabled]="disabled()"
      [attr.aria-pressed]="!currentCategory()?._id"
      (click)="onSelectCategory(null)"
    >
      {{ 'pos.quick_panel.show_all' | translate }}
    </button>
    @for (entry of items(); track entry._id) {
      <button
        type="button"
        class="sv-chip"
        tabindex="-1"
        [disabled]="disabled()"
        [attr.aria-pressed]="entry._id === currentCategory()?._id"
        (click)="onSelectCategory(entry)"
      >
        {{ entry.name }}
        @if (entry.count) {
          <span class="sv-quiet">({{ entry.count | number }})</span>
        }
      </button>
    }
  `,
  styles: `
    /* Its scroll bar comes under the pointer, in the margin, and moves nothing. */
    :host {
      height: calc(var(--sv-touch) + 8px);
      margin: 0 calc(-1 * var(--sv-gap)) -8px 0;
      padding-right: var(--sv-gap);
      overflow: auto hidden;
    }

    :host(:not(:hover))::-webkit-scrollbar-thumb {
      background: none;
    }

    :disabled {
      opacity: 0.25;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-chips', '(mousedown)': '$event.preventDefault()', '(wheel)': 'onWheel($event)' },
})
export class QuickPanel {
  readonly disabled = input(false);
  /** Null for all products. */
  readonly currentCategory = input<CategoryLink | null>(null);
  readonly onSelectItem = output<{ item: CategoryLink | null }>();

  private readonly store = inject(Store);
  private readonly services = inject(CategoryServices);
  private readonly categories = this.store.selectSignal(selectCategories);
  /**
   * Keyed as the service names its counts, with the prefix that items puts before the category's
   * id.
   */
  private readonly countItemInCategories = signal(new Map<unknown, number>());

  /**
   * Names show before the counts have arrived: a missing count is undefined, and the template
   * leaves out the brackets for that as it does for 0.
   */
  protected readonly items = computed(() =>
    this.categories().map(({ _id, name }) => ({
      _id,
      name,
      count: this.countItemInCategories().get(`item:public:${_id}`),
    })),
  );

  constructor() {
    // takeUntilDestroyed without an argument needs an injection context, so this has to stay in
    // the constructor.
    inject(Actions)
      .pipe(ofType(...CHANGES), takeUntilDestroyed())
      .subscribe(() => this.refresh());
    effect(() => {
      const categories = this.categories();
      // Without untracked, signals read during the synchronous start of take would become triggers
      // of this effect as well.
      if (categories.length) untracked(() => void this.take(categories));
    });
  }

  refresh(): void {
    this.store.dispatch(CategoryActions.requestCategories({}));
  }

  protected onSelectCategory(item: CategoryLink | null): void {
    // Compares ids, not objects, since a reloaded list brings new objects. Null and no selection
    // both give undefined, so a click on "show all" while all are shown emits nothing.
    if (item?._id !== this.currentCategory()?._id) this.onSelectItem.emit({ item });
  }

  /** Most mice have one wheel, and this row has one direction. */
  protected onWheel({ currentTarget, deltaY }: WheelEvent): void {
    // The listener sits on the host, so currentTarget is the scrolling row and not the chip under
    // the pointer. A deltaY of 100 scrolls 100 pixels to the right, and the browser stops at the
    // ends.
    (currentTarget as HTMLElement).scrollLeft += deltaY;
  }

  private async take(categories: CategoryLink[]): Promise<void> {
    this.store.dispatch(ItemActions.setCategories({ categories }));
    const counts = await this.services.getNumProductsCategory();
    // A failed read that gives nothing keeps the former counts. The map is replaced, not filled,
    // because a signal doesn't notify when it is set to the same object.
    if (counts) this.countItemInCategories.set(new Map(counts.map(({ key, value }) => [key, value])));
  }
}
