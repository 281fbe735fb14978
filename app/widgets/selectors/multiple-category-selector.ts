/*
 * Offers the store's categories as checkboxes whose controls live in the host's form. Each list
 * from the store goes through `take`, which drops repeated names, adds the controls until a list
 * with categories has come, and then tells the host. The boxes are computed from the listed
 * entries, the product counts and the controls held by `Choices`. The host reads the ticked
 * entries back with `getSelectedData`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type OnInit,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { FormGroup } from '@angular/forms';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { NO_CATEGORY_ID, type Category, type CategoryFields } from '../../core/records';
import { CategoryServices } from '../../services/categories';
import { selectCategories } from '../../store/categories';
import { CheckboxGrid } from './checkbox-grid';
import { Choices } from './choices';

export interface CategoryEntry extends CategoryFields {
  _id?: string;
  children?: Category[];
  numItems: number;
}

const NO_CATEGORY = { _id: NO_CATEGORY_ID, name: '', code: '', description: '', orderIndex: -1, children: [] };

/** A checkbox for each category in the store, inside the host's form. The host asks the store for the list. */
@Component({
  selector: 'sv-multiple-category-selector',
  imports: [CheckboxGrid, TranslatePipe],
  template: `
    @if (entries().length) {
      <sv-checkbox-grid [boxes]="boxes()" />
    } @else {
      <p class="sv-hint">{{ 'multiple_category_selector.not_found_category' | translate }}</p>
    }
  `,
  styles: ':host { display: block; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MultipleCategorySelector implements OnInit {
  /** Gets the controls "category_1" and so on. */
  readonly formGroup = input<FormGroup>();
  /** The names of the entries that start ticked. */
  readonly selectedCategories = input<readonly string[]>();
  /** Leads with an entry for products without a category. */
  readonly noCategory = input(false, { transform: booleanAttribute });
  readonly showNumItems = input(false, { transform: booleanAttribute });
  /** After every list of the store, an empty one included. */
  readonly onReady = output<FormGroup | undefined>();

  private readonly listed = signal<Omit<CategoryEntry, 'numItems'>[]>([]);
  private readonly counts = signal<ReadonlyMap<string, number> | undefined>(undefined);
  /**
   * Counts are looked up by a key such as 'item:public:' plus the category's id, and are 0 until
   * they have been read.
   */
  protected readonly entries = computed<CategoryEntry[]>(() =>
    this.listed().map(entry => ({ ...entry, numItems: this.counts()?.get(`item:public:${entry._id}`) ?? 0 })),
  );
  /**
   * `choices` is no signal, so adding controls alone doesn't recompute this. `take` therefore sets
   * the list and adds the controls in one synchronous run.
   */
  protected readonly boxes = computed(() =>
    this.choices.of(this.entries()).map(({ entry, control }) => ({
      control,
      name: entry.name ?? '',
      count: entry.numItems,
      noneText: entry._id === NO_CATEGORY._id ? 'multiple_category_selector.none_category' : undefined,
    })),
  );
  private readonly choices = new Choices<CategoryEntry>('category_', ({ _id }) => _id ?? '');
  private readonly store = inject(Store);
  private readonly categoryServices = inject(CategoryServices);
  /**
   * Handed to `takeUntilDestroyed` because `ngOnInit` runs outside an injection context.
   */
  private readonly destroyed = inject(DestroyRef);
  private hasCategoryControls = false;

  ngOnInit(): void {
    this.store
      .select(selectCategories)
      .pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(categories => this.take(categories));
  }

  getCategories(): CategoryEntry[] {
    return this.entries();
  }

  /**
   * Empty without a form group, since no entry has a control then.
   */
  getSelectedData(): CategoryEntry[] {
    return this.choices.ticked(this.entries());
  }

  private take(categories: readonly Category[]): void {
    const all = [...(this.noCategory() ? [NO_CATEGORY] : []), ...categories];
    // The first entry of a name wins: A, B, A becomes A, B.
    this.listed.set(all.filter((entry, index) => all.findIndex(({ name }) => name === entry.name) === index));
    const group = this.formGroup();
    // The store's list is empty until it has been read: the entry for "none" alone doesn't settle the controls.
    if (group && !this.hasCategoryControls) {
      // May run more than once; an entry that already has a control keeps it and its tick, and the
      // start selection counts only for new ones.
      this.choices.addTo(group, this.entries(), ({ name = '' }) => this.selectedCategories()?.includes(name) ?? false);
      this.hasCategoryControls = categories.length > 0;
    }
    // Asked for only while no counts are held, so later lists reuse them.
    if (this.showNumItems() && categories.length && !this.counts()) void this.setupNumItemInCategories();
    this.onReady.emit(group);
  }

  private async setupNumItemInCategories(): Promise<void> {
    const rows = await this.categoryServices.getNumProductsCategory();
    // Without rows the counts stay unset, and the next list from the store asks again.
    if (rows) this.counts.set(new Map(rows.map(({ key, value }) => [key, value || 0])));
  }
}
