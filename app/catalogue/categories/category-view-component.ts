/*
 * Shows one category for reading, found through the address. The routed record feeds the title,
 * the facts and the edit button; until there is a record, the load state stands in its place and
 * can start the loading again.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { Rights } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { PageBar, RecordFacts, type Fact } from '../../widgets/page-parts';
import { routedCategory } from '../shared';

/**
 * A category with $deletedAt is still shown, with the time in its title, but has no edit button
 * whatever the user's rights are.
 */
@Component({
  selector: 'sv-category-view-component',
  imports: [SharedCommonModule, PageBar, LoadState, RecordFacts],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
  template: `
    @let category = routed.record();
    <sv-page-bar back="/category">
      <h1 class="sv-cut">
        {{ category?.name || ('category.view.page_title' | translate) }}
        @if (category?.$deletedAt; as time) {
          <span class="sv-bad">({{ 'items.deleted' | translate }} {{ time | dateText: 'd/M/yy, HH:mm' }})</span>
        }
      </h1>
      @if (category && !category.$deletedAt && rights.may('changeCategories')) {
        <ion-button (click)="editCategory()">{{ 'category.view.button.edit' | translate }}</ion-button>
      }
    </sv-page-bar>
    <div class="sv-scroll sv-body sv-body-reading">
      @if (category) {
        <sv-record-facts [facts]="facts()" />
      } @else {
        <sv-load-state [failure]="routed.failure()" (retry)="routed.load()" />
      }
    </div>
  `,
})
export class CategoryViewComponent {
  protected readonly routed = routedCategory();
  protected readonly rights = inject(Rights);
  /**
   * Before the record arrives the empty object stands in, which gives three facts with undefined
   * values instead of an error.
   */
  protected readonly facts = computed((): Fact[] => {
    const { name, description, code } = this.routed.record() ?? {};
    return [
      { label: 'category.view.name', value: name },
      { label: 'category.view.description', value: description },
      { label: 'category.view.code', value: code },
    ];
  });

  private readonly router = inject(Router);

  protected editCategory(): void {
    // The editor takes this view's place in the history, so going back from it does not lead here
    // again.
    void this.router.navigateByUrl(`/category/edit/${this.routed.id}`, { replaceUrl: true });
  }
}
