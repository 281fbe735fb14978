import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { CategoryActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { MultipleCategorySelector, MultipleItemTypeSelector, type ItemTypeEntry } from '../../widgets/selectors';
import { ReportSection } from './report-section';

type CategoryLink = { _id: string; name: string };

export interface GoodsChoice {
  /** The ticked ones; "categories:none" stands for products without a category. */
  categories: CategoryLink[];
  itemTypes: ItemTypeEntry[];
  /** All that were offered. */
  allCategories: CategoryLink[];
}

const linkTo = ({ _id = '', name = '' }: Partial<CategoryLink>): CategoryLink => ({ _id, name });

/** The sections of a report's form for categories and item types. All start ticked. */
@Component({
  selector: 'sv-report-goods',
  imports: [LoadState, MultipleCategorySelector, MultipleItemTypeSelector, ReportSection],
  template: `
    <sv-report-section name="category">
      @if (isRead()) {
        <sv-multiple-category-selector
          noCategory
          showNumItems
          [formGroup]="categoryBoxes"
          (onReady)="tickAll(categoryBoxes)"
        />
      } @else {
        <sv-load-state [failure]="failure()" (retry)="read()" />
      }
    </sv-report-section>
    <sv-report-section name="item_type">
      <sv-multiple-item-type-selector [formGroup]="typeBoxes" (onReady)="tickAll(typeBoxes)" />
    </sv-report-section>
  `,
  styles: `
    :host {
      display: contents;
    }

    sv-multiple-category-selector,
    sv-multiple-item-type-selector {
      padding: var(--sv-gap) var(--sv-gutter);
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportGoods {
  protected readonly categoryBoxes = new FormGroup({});
  protected readonly typeBoxes = new FormGroup({});
  /** Until then the store may hold what a search has left of the categories. */
  protected readonly isRead = signal(false);
  protected readonly failure = signal<string | undefined>(undefined);

  private readonly categories = viewChild(MultipleCategorySelector);
  private readonly itemTypes = viewChild.required(MultipleItemTypeSelector);
  private readonly requests = inject(Requests);

  constructor() {
    void this.read();
  }

  /** What is ticked, or the key of what is missing. */
  chosen(): GoodsChoice | string {
    const categories = this.categories()?.getSelectedData() ?? [];
    const itemTypes = this.itemTypes().getSelectedData();
    if (!categories.length) return 'reports.no_category';
    if (!itemTypes.length) return 'reports.no_item_type';
    return {
      categories: categories.map(linkTo),
      itemTypes,
      allCategories: this.categories()!.getCategories().map(linkTo),
    };
  }

  protected async read(): Promise<void> {
    this.failure.set(undefined);
    const read = await this.requests.ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories);
    if (read.ok) this.isRead.set(true);
    else this.failure.set(read.code);
  }

  /** A box that the user has changed stays as it is when the categories are read anew. */
  protected tickAll(boxes: FormGroup): void {
    for (const box of Object.values(boxes.controls)) if (box.pristine) box.setValue(true);
  }
}
