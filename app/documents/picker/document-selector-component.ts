/*
 * Lists document lines of one kind, page by page, for picking. `source` chooses a family of
 * actions and selectors; `readPage` asks for a page through them, and the documents come back by
 * way of the store, from which `rows` is computed. The base class supplies the date, search text,
 * loading state and retry that the template binds to, and works with the reset and page request
 * defined here.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import { from } from 'rxjs';
import { DOCUMENT_SOURCES, Requests, type DocumentSourceKind } from '../../store';
import { SearchBox } from '../../widgets/page-parts';
import { DocumentListBase, PeriodButton, type ListPeriod, type ListQuery } from '../list';
import { DOCUMENT_COLUMNS } from './picker-columns';
import { PickerGoods } from './picker-goods';
import { documentRows, type PickerRow } from './picker-rows';
import { TableScrollViewportComponent } from './picker-table';

/** The lines of the branch's documents of one kind, by period or by number. */
@Component({
  selector: 'sv-document-selector-component',
  imports: [PeriodButton, SearchBox, TableScrollViewportComponent],
  template: `
    <div class="sv-tools">
      <sv-search-box [placeholder]="'ค้นหาเลขที่' + noun() + '...'" (sought)="onSearchItems($event)" />
      <sv-period-button [date]="date()" (picked)="showPeriod($event)" />
    </div>
    <sv-table-scroll-viewport-component
      [emptyText]="'ไม่พบรายการ' + noun()"
      [isOffline]="isOffline()"
      [rows]="rows()"
      [columns]="columns"
      [reading]="reading()"
      [failure]="failure()"
      [hasMore]="hasMore()"
      [searchText]="searchText()"
      (loadData)="loadData()"
      (retry)="reload()"
    />
  `,
  styles: `
    .sv-tools {
      flex-direction: row;
    }

    sv-search-box {
      flex: 1;
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentSelectorComponent extends DocumentListBase<PickerRow> {
  readonly source = input.required<DocumentSourceKind>();
  /** What the kind is called. */
  readonly noun = input.required<string>();

  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly search = viewChild.required(SearchBox);
  /**
   * Computed, because a required input throws when it is read before it has been set, as it would
   * be in a field initialiser.
   */
  private readonly family = computed(() => DOCUMENT_SOURCES[this.source()]);
  /**
   * Empty until the categories arrive; `rows` is then computed a second time with them.
   */
  private readonly categories = toSignal(from(inject(PickerGoods).categories), { initialValue: [] });
  /**
   * The selector is wrapped in a function so that `family` is first read when the signal is, and a
   * change of `source` switches the documents too.
   */
  private readonly documents = this.store.selectSignal(state => this.family().selectors.documents(state));

  protected readonly columns = DOCUMENT_COLUMNS;
  readonly rows = computed(() => documentRows(this.source(), this.documents(), this.categories()));
  readonly hasMore = this.store.selectSignal(state => this.family().selectors.hasMore(state));

  protected showPeriod(date: ListPeriod): void {
    // The box and the `searchText` signal hold the text separately, so both are emptied, and
    // before the date changes: a period is not combined with an earlier search.
    this.search().show('');
    this.searchText.set('');
    this.updateDate(date);
  }

  protected resetList(): void {
    this.store.dispatch(this.family().actions.resetList());
  }

  protected readPage(query: ListQuery, isLoading: boolean) {
    const { requestList, requestedList } = this.family().actions;
    // `branch` and `isLoading` stand after the spread, so they win over fields of the same name in
    // `query`.
    return this.requests.ask(requestList({ ...query, branch: this.app.branch, isLoading }), requestedList);
  }
}
