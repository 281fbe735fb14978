/*
 * Reads the catalogue page by page through the store's requests, turns each answer into priced
 * rows and hands them to the table. A new search or a retry goes through `getItems`, which empties
 * the list first; scrolling goes straight to `readPage`, which appends. Failures travel as code
 * strings in place of rows.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { report } from '../../services/shared';
import { InventoryActions, Requests } from '../../store';
import { SearchBox } from '../../widgets/page-parts';
import { STOCK_COLUMNS } from './picker-columns';
import { PRICES_FAILED, PickerGoods } from './picker-goods';
import { stockLines, type PickerRow } from './picker-rows';
import { TableScrollViewportComponent } from './picker-table';

/** Every unit of the catalogue, page by page. */
@Component({
  selector: 'sv-search-item-selector-component',
  imports: [SearchBox, TableScrollViewportComponent],
  template: `
    <div class="sv-tools"><sv-search-box placeholder="ค้นหาสินค้า..." (sought)="onSearchItems($event)" /></div>
    <sv-table-scroll-viewport-component
      emptyText="ไม่พบรายการสินค้า"
      [rows]="rows()"
      [columns]="columns"
      [reading]="reading()"
      [failure]="failure()"
      [hasMore]="hasMore()"
      [searchText]="find()"
      (loadData)="failure() === undefined ? readPage('further') : getItems()"
      (retry)="getItems()"
      (ticked)="setSearchbarFocus()"
    />
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SearchItemSelectorComponent {
  readonly table = viewChild.required(TableScrollViewportComponent);

  protected readonly columns = STOCK_COLUMNS;
  protected readonly rows = signal<PickerRow[]>([]);
  protected readonly find = signal('');
  protected readonly reading = signal<'first' | 'further' | undefined>('first');
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly hasMore = signal(false);
  private readonly search = viewChild.required(SearchBox);
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly goods = inject(PickerGoods);
  /**
   * Number of the latest read, by which `readPage` recognises answers that have been overtaken.
   */
  private reads = 0;

  constructor() {
    void this.getItems();
    // The items lie in the store, which outlives this component, so they are cleared when it goes.
    inject(DestroyRef).onDestroy(() => this.store.dispatch(InventoryActions.resetInventoryItems()));
  }

  setSearchbarFocus(): void {
    this.search().focus();
  }

  protected onSearchItems(text: string): void {
    // Enter also ticks the marked row, which a new list would lose.
    if (text === this.find()) return;
    this.find.set(text);
    void this.getItems();
  }

  protected getItems(): Promise<void> {
    this.store.dispatch(InventoryActions.resetInventoryItems());
    // `readPage` appends to what is listed, so without this the results of two searches would mix.
    this.rows.set([]);
    return this.readPage('first');
  }

  protected async readPage(page: 'first' | 'further'): Promise<void> {
    const turn = ++this.reads;
    this.reading.set(page);
    this.failure.set(undefined);
    const rows = await this.nextRows();
    // If "a" is read as turn 1 and "ab" as turn 2, the answer to turn 1 finds `reads` at 2 and is
    // dropped, be it rows or a failure.
    if (turn !== this.reads) return;
    this.reading.set(undefined);
    // Rows already listed stay. While `failure` is set, the table's `loadData` starts again from
    // the first page instead of going on.
    if (typeof rows === 'string') return this.failure.set(rows);
    // Pages may overlap, and a row's `_id` must stay unique in the list, so rows already listed
    // are left out.
    const listed = new Set(this.rows().map(({ _id }) => _id));
    this.rows.update(before => [...before, ...rows.filter(({ _id }) => !listed.has(_id))]);
    // Counted before repeats are dropped: a page of nothing but repeats still lets reading go on,
    // and an empty one ends it.
    this.hasMore.set(rows.length > 0);
  }

  /** Or the code of the failure. */
  private async nextRows(): Promise<PickerRow[] | string> {
    // Categories that couldn't be read arrive as an empty list and don't stop the page. Prices
    // that couldn't be read do: the whole page is given up for `PRICES_FAILED`.
    const request = InventoryActions.requestInventoryItems({ find: this.find() });
    const read = await this.requests.ask(request, InventoryActions.requestedInventoryItems);
    if (!read.ok) return read.code;
    return this.goods.priced(stockLines(read.answer.items, await this.goods.categories)).catch((error: unknown) => {
      report(PRICES_FAILED, error);
      return PRICES_FAILED;
    });
  }
}
