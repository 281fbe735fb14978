/*
 * Shows the products of the current query and fetches them through the store page by page.
 * `getItems` empties the list, sets the query and reads the first page; `loadData` reads the
 * following ones, and pictures come in row by row after each page. The query object doubles as the
 * token of a list: each reset replaces it, and work that still holds the former object stops at
 * its next check. The rows themselves live in the store, so they are reset there too, also when
 * the component goes.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnDestroy,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { medkitOutline } from 'ionicons/icons';
import { PictureCache, type PictureMap } from '../../core/attachments';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { AppServices } from '../../platform/host';
import { InventoryServices, type ItemRow } from '../../services/products';
import { InventoryActions, Requests, selectInventoryItems } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import { NO_OPTIONS, haveOptions, type InventoryOptions } from './inventory-options';
import { ItemComponent } from './item-component';

addIcons({ medkitOutline });

export interface ProductQuery {
  options: InventoryOptions;
  find?: string;
  /** The list begins at this initial. */
  charIndex?: string;
}

/** The products that a query finds, page by page as the user scrolls. */
@Component({
  selector: 'sv-item-inventory-list',
  imports: [SharedCommonModule, ScrollViewportComponent, ItemComponent, LoadState],
  templateUrl: './item-inventory-list-component.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  styles: `
    /* Over the emptied list, which keeps its size meanwhile: measuring it anew would hold the rows back. */
    .over {
      position: absolute;
      inset: 0;
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemInventoryListComponent implements OnDestroy {
  readonly currentItemId = input<string>();
  readonly isSelectMode = input(false);
  readonly selectedItems = input.required<ReadonlySet<string>>();
  readonly canWrite = input(false);
  readonly onSelectItem = output<ItemRow>();
  readonly onCreateNewItem = output<true>();

  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly app = inject(AppServices);
  private readonly services = inject(InventoryServices);
  private readonly viewport = viewChild(ScrollViewportComponent);
  /**
   * Only its changing matters, not its number: `pictures` reads it and is worked out again after
   * each increase.
   */
  private readonly foundPictures = signal(0);

  protected readonly items$ = this.store.select(selectInventoryItems);
  protected readonly items = this.store.selectSignal(selectInventoryItems);
  protected readonly query = signal<ProductQuery>({ options: NO_OPTIONS });
  /**
   * True from the start, so the time before the first request doesn't pass for an empty list.
   */
  protected readonly isLoading = signal(true);
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly isNarrowed = computed(() => {
    const { find, charIndex, options } = this.query();
    return !!find || !!charIndex || haveOptions(options);
  });
  /** Only real pictures: a row without one gives its name the room. */
  protected readonly pictures = computed((): Partial<PictureMap> => {
    // Read for the dependency alone. A picture that arrives in the cache later doesn't change
    // `items`, so without this line the map would stay as it was.
    this.foundPictures();
    const known = this.items().map(({ _id }) => [_id, PictureCache.ProductPictures[_id]]);
    return Object.fromEntries(known.filter(([, picture]) => picture && picture !== PLACEHOLDER_PICTURE));
  });

  /** Begins a new list. */
  async getItems(query: ProductQuery): Promise<void> {
    // Comes first, so that the former list is over and the store is emptied before the new query
    // is asked for.
    this.resetItems();
    // A copy, because lists are told apart by identity: were the caller's own object kept, calling
    // twice with it would let the first call's late answer pass as current.
    this.query.set({ ...query });
    // Only the first page names the initial; `loadData` asks without it.
    await this.readPage(query.charIndex);
  }

  resetItems(): void {
    // A new object: whatever still works for the former list sees that it is over.
    this.query.update(query => ({ ...query }));
    this.isLoading.set(true);
    this.failure.set(undefined);
    this.viewport()?.reset();
    this.store.dispatch(InventoryActions.resetInventoryItems());
  }

  ngOnDestroy(): void {
    // Replacing the query ends a page request or a picture loop that is still under way: each
    // compares its own object with this one and returns.
    this.query.set({ options: NO_OPTIONS });
    this.store.dispatch(InventoryActions.resetInventoryItems());
  }

  protected loadData(): Promise<void> {
    return this.readPage();
  }

  private async readPage(charIndex?: string): Promise<void> {
    const query = this.query();
    const { find, options } = query;
    const request = InventoryActions.requestInventoryItems({ find, options, category: options.category, charIndex });
    const page = await this.requests.ask(request, InventoryActions.requestedInventoryItems);
    // Must stay ahead of the signals below: by now they may belong to a newer list, which a late
    // answer would mark as loaded or failed.
    if (query !== this.query()) return;
    this.isLoading.set(false);
    if (!page.ok) return this.failure.set(page.code);
    // True for a page without rows, false as soon as it has one.
    this.viewport()?.updateScroll(!page.answer.items.length);
    await this.loadPictures(page.answer.items, query);
  }

  private async loadPictures(rows: readonly ItemRow[], query: ProductQuery): Promise<void> {
    // One row at a time, with the check before each. If the query changes during the third of 20
    // rows, the other 17 aren't asked for.
    for (const row of rows) {
      if (query !== this.query()) return;
      const pictures = await this.services.loadProductPictures([row], {}, this.app.appStage.stage === 'online');
      // Counted only when a picture came back, so rows without one don't cause the map to be
      // rebuilt.
      if (pictures[row._id]) this.foundPictures.update(count => count + 1);
    }
  }
}
