import { ChangeDetectionStrategy, Component, inject, input, signal, viewChild } from '@angular/core';
import { FormGroup, type FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { NamedChoice } from '../../core/reports';
import { CategoryActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { MultipleCategorySelector, MultipleItemTypeSelector } from '../../widgets/selectors';

/** The sections of a report's form in which categories and item types are ticked. At first all of them are. */
@Component({
  selector: 'sv-goods-choice',
  imports: [TranslatePipe, LoadState, MultipleCategorySelector, MultipleItemTypeSelector],
  template: `
    <section class="sv-section">
      <div class="sv-heading">
        <h2>{{ texts() + '.nothing.category_title' | translate }}</h2>
        <p>{{ texts() + '.nothing.category_subtitle' | translate }}</p>
      </div>
      @if (hasCategories()) {
        <sv-multiple-category-selector noCategory showNumItems [formGroup]="boxes" (onReady)="tickNew()" />
      } @else {
        <sv-load-state [failure]="failure()" (retry)="readCategories()" />
      }
    </section>
    <section class="sv-section">
      <div class="sv-heading">
        <h2>{{ texts() + '.nothing.item_type_title' | translate }}</h2>
        <p>{{ texts() + '.nothing.item_type_subtitle' | translate }}</p>
      </div>
      <sv-multiple-item-type-selector [formGroup]="boxes" (onReady)="tickNew()" />
    </section>
  `,
  styles: `
    :host {
      display: contents;
    }

    sv-multiple-category-selector,
    sv-multiple-item-type-selector {
      padding: 0 var(--sv-gutter) var(--sv-gap);
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GoodsChoice {
  /** The group of the report's texts. */
  readonly texts = input.required<string>();

  protected readonly boxes = new FormGroup<Record<string, FormControl<boolean>>>({});
  protected readonly hasCategories = signal(false);
  protected readonly failure = signal<string | undefined>(undefined);

  private readonly categories = viewChild(MultipleCategorySelector);
  private readonly itemTypes = viewChild.required(MultipleItemTypeSelector);
  private readonly requests = inject(Requests);

  constructor() {
    void this.readCategories();
  }

  /** What is ticked, or the words for what is missing. */
  chosen(): { categories: NamedChoice[]; itemTypes: NamedChoice[] } | string {
    const categories = (this.categories()?.getSelectedData() ?? []).map(({ _id, name }) => ({ _id, name }));
    const itemTypes = this.itemTypes().getSelectedData();
    if (!categories.length) return 'โปรดระบุหมวดหมู่สินค้า';
    return itemTypes.length ? { categories, itemTypes } : 'โปรดระบุประเภทสินค้า';
  }

  /** The selector keeps to the first list it sees: with an old or a searched one, goods would be left out unseen. */
  protected async readCategories(): Promise<void> {
    this.failure.set(undefined);
    const read = await this.requests.ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories);
    if (read.ok) this.hasCategories.set(true);
    else this.failure.set(read.code ?? '');
  }

  /** The list is told again whenever a category changes: what the user has unticked stays so. */
  protected tickNew(): void {
    for (const box of Object.values(this.boxes.controls)) if (box.pristine) box.setValue(true);
  }
}
