/*
 * Shows the tiles that `TileList` reads page by page and turns touches and keys into outputs for
 * the sale screen; it changes no receipt itself. Each new query goes through `show`, which empties
 * the list, returns to the top and loads the first page, and an effect asks for more as the last
 * row comes near. Keys pass from `press` through `GridKeys` to `move` or `act`, which work on the
 * marked tile. `isResting` keeps product and stock events from reading anything between
 * `resetItems` and the next query.
 */
import { CdkVirtualScrollViewport, ScrollingModule } from '@angular/cdk/scrolling';
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { addIcons } from 'ionicons';
import { alertCircleOutline, medkitOutline, searchOutline } from 'ionicons/icons';
import type { CategoryLink, ItemContent, ItemPromotion, UnitRecord } from '../../../contracts/rules';
import type { DocumentLine, PosItem } from '../../core/documents';
import { Logger } from '../../core/logger';
import { WALK_IN } from '../../core/records';
import { AppServices } from '../../platform/host';
import { KeypressService, type KeyItem } from '../../platform/keyboard';
import { ScannerService } from '../../platform/scanner';
import { InventoryActions, type ShownPromotion } from '../../store';
import { SharedListModule } from '../../widgets/shared';
import { GridKeys } from './grid-keys';
import { ItemRow } from './item-row';
import { LabelContents } from './label-contents';
import { TileList, type TileQuery } from './tile-list';
import {
  getItemPOSMaxColumns,
  movedMark,
  NO_TILE,
  tileRows,
  type ItemUnitKey,
  type PromotionMap,
  type Tile,
  type UnitStockSummary,
} from './tiles';

addIcons({ alertCircleOutline, medkitOutline, searchOutline });

export interface TileSelection {
  item: PosItem;
  /**
   * Can be negative: the keys "-" and Backspace send −1.
   */
  quantity: number;
  content?: ItemContent;
}

const TEXT_HEIGHT = 111.5;
/** Above the first row and below the last. */
const MARGIN = 8;
/** The next page is read while so many rows still lie below the visible ones. */
const ROWS_AHEAD = 3;
/** The parts of the sale screen that have keys of their own. */
const OTHER_KEYS = 'sv-receipts, sv-sidebar, sv-selected-items, sv-price-information, button, ion-button';

/**
 * Each of these reloads the list from its first page, whereas `updatedItemStocks` only refreshes
 * the stock of the units it names.
 */
const PRODUCT_CHANGES = [
  InventoryActions.createdItem,
  InventoryActions.createdItems,
  InventoryActions.updatedItem,
  InventoryActions.deletedItem,
  InventoryActions.updatedPriceItem,
  InventoryActions.updatedUnitItem,
  InventoryActions.updatedStockItem,
];

/** The products of the sale screen, a tile for each unit, picked by finger, mouse or keys. */
@Component({
  selector: 'sv-item-list',
  imports: [ItemRow, ScrollingModule, SharedListModule],
  providers: [TileList],
  templateUrl: './item-list.html',
  styleUrl: './item-list.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    tabindex: '1',
    '[attr.aria-busy]': 'isLoading()',
    '[style.--columns]': 'columns()',
    '[style.--picture.px]': 'pictureHeight()',
    '[style.--row.px]': 'itemHeight()',
    '(mousedown)': 'keepFocus($event)',
    '(wheel)': 'clearMark()',
    // The browser takes the pointer for itself when a finger begins to scroll.
    '(pointercancel)': 'clearMark()',
  },
})
export class ItemList {
  readonly customer = input<{ customerType?: string } | null>();
  readonly promotions = input<PromotionMap | null>();
  readonly displayPricePerUnit = input(true);
  readonly displayCostPerUnitInStaff = input(false);
  readonly displayCost = input(false);

  readonly onSelectItem = output<TileSelection>();
  readonly onRemoveItem = output<{ item: PosItem }>();
  readonly onRemarkItem = output<{ item: PosItem }>();
  readonly onPromotionItem = output<{ item: PosItem; promotion: ItemPromotion }>();
  readonly onItemStocksRefreshed = output<{ items: UnitStockSummary[] | false }>();

  currentCategory: CategoryLink | null = null;

  protected readonly app = inject(AppServices);
  protected readonly list = inject(TileList);
  protected readonly contents = new LabelContents();
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private readonly scanner = inject(ScannerService);
  private readonly viewport = viewChild.required(CdkVirtualScrollViewport);

  /**
   * Starting values until the first measurement; a height of 0 means that no row counts as visible
   * yet.
   */
  private readonly size = signal({ width: 712, height: 0, windowWidth: innerWidth });
  protected readonly firstRowInView = signal(0);
  protected readonly marked = signal(NO_TILE);
  /**
   * Outlives `clearMark`, so that `markLast` can return to the tile after a scroll. A new list
   * sets it back to 0.
   */
  private lastMarked = 0;
  /** Between `resetItems` and the next list nobody looks: the page has been left. */
  private isResting = true;

  protected readonly columns = computed(() => getItemPOSMaxColumns(this.size().windowWidth));
  /**
   * With a width of 712 and 4 columns: (712 − 24) / 4 − 16 = 156. The row is then 156 + 111.5,
   * rounded up to 268. The scroll sums in `mark` rely on that same row height.
   */
  protected readonly pictureHeight = computed(() => Math.round((this.size().width - 24) / this.columns() - 16));
  protected readonly itemHeight = computed(() => Math.ceil(this.pictureHeight() + TEXT_HEIGHT));
  protected readonly rows = computed(() => tileRows(this.list.tiles(), this.columns()));
  protected readonly isLoading = computed(() => this.list.state() === 'loading');
  protected readonly customerType = computed(() => this.customer()?.customerType || WALK_IN);
  protected readonly sought = computed(() => {
    const query = this.list.query();
    return 'promotions' in query ? { find: '', isAll: false } : { find: query.find?.trim(), isAll: !query.category };
  });

  private readonly keys = new GridKeys({
    isScanning: () => this.scanner.getIsScanner,
    leaveField: () => {
      this.focus();
      this.move('ArrowDown');
    },
    move: arrow => this.move(arrow),
    act: key => this.act(key),
  });

  constructor() {
    const actions = inject(Actions);
    // An event that comes while the list rests can be dropped, because the next query reads
    // afresh.
    actions.pipe(ofType(...PRODUCT_CHANGES), takeUntilDestroyed()).subscribe(() => this.isResting || this.reload());
    actions.pipe(ofType(InventoryActions.updatedItemStocks), takeUntilDestroyed()).subscribe(({ itemStocks }) => {
      const keys = itemStocks.map(({ itemId, unitId, unitName }) => ({ _id: itemId, unitId, unitName }));
      if (!this.isResting) this.refreshItemStocks(keys, true);
    });
    inject(KeypressService)
      .watch('pos')
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.press(key));

    const observer = new ResizeObserver(() => this.measure());
    // The element is observed once it is rendered; the observer then reports its size a first
    // time, which replaces the starting values.
    afterNextRender(() => observer.observe(this.element));
    inject(DestroyRef).onDestroy(() => {
      observer.disconnect();
      // A sign key may still be waiting for its silence, and would act on a list that is gone.
      this.keys.cancel();
    });

    // With a height of 800, rows of 268 and row 2 on top, the view ends at about 4.99. Adding 3
    // gives 7.99, so 7 rows ask for the next page and 8 don't. It runs again when rows are added,
    // until enough lie ahead or the state is no longer "open". `untracked` keeps signals read
    // inside `more` from triggering it too.
    effect(() => {
      const lastRowInView = this.firstRowInView() + this.size().height / this.itemHeight();
      const isNearEnd = lastRowInView + ROWS_AHEAD >= this.rows().length;
      if (isNearEnd && this.list.state() === 'open') untracked(() => void this.list.more());
    });
  }

  /** Gives up the list; nothing can be picked until the next one is asked for. */
  resetItems(): void {
    // Set first, so that an event during the clearing can't start a reload.
    this.isResting = true;
    this.contents.clear();
    this.marked.set(NO_TILE);
    this.list.reset();
  }

  /** A new list, from its first page. Without a category the current one stays. */
  getItems(find?: string | null, category?: CategoryLink | null): void {
    if (category?._id) this.currentCategory = category;
    this.show({ find, category: this.currentCategory?._id ?? null });
  }

  getItemsByPromotion(promotions: readonly object[]): void {
    this.show({ promotions: [...promotions] as ShownPromotion[] });
  }

  loadItemPictures(items: readonly DocumentLine[]): Promise<void> {
    return this.list.loadPictures(items);
  }

  refreshItemStocks(keys: readonly ItemUnitKey[], isMarked = false): void {
    // Without keys nothing is read and nothing is emitted.
    if (keys.length)
      void this.list.refreshStocks(keys, isMarked).then(items => this.onItemStocksRefreshed.emit({ items }));
  }

  getItemContent(item: DocumentLine, unit: UnitRecord | null | undefined): ItemContent {
    return this.contents.get(item, unit);
  }

  updateItemContent(item: DocumentLine, unit: UnitRecord | null | undefined, content: ItemContent): void {
    this.contents.update(item, unit, content);
  }

  refreshItemContents(productIds: readonly (string | undefined)[]): void {
    this.contents.forget(productIds);
  }

  focus(): void {
    this.element.focus({ preventScroll: true });
  }

  /** Takes the focus and marks the tile that was marked last, or the first. */
  markLast(): void {
    this.focus();
    // If tile 9 was marked last and only 5 tiles are left, the mark goes to index 4.
    this.mark(Math.min(this.lastMarked, this.list.tiles().length - 1));
  }

  clearMark(): void {
    this.marked.set(NO_TILE);
  }

  protected reload(): void {
    // The query is read before `show` resets the list. A reload works for a search, a category or
    // promotions alike, but loses the mark and the scroll position.
    this.show(this.list.query());
  }

  protected open(address: string): void {
    this.router.navigateByUrl(address, { replaceUrl: true }).catch((error: unknown) => Logger.warn(address, error));
  }

  /** The buttons of a tile never hold the focus, or the next Enter would press them a second time. */
  protected keepFocus(event: MouseEvent): void {
    if (!(event.target as Element).closest('sv-item-row')) return;
    // Cancelling the mouse press stops the browser from moving the focus to the button; the click
    // still follows.
    event.preventDefault();
    this.focus();
  }

  protected pick({ item, index }: Tile, quantity = 1): void {
    // While a first page loads, a tap or key is ignored rather than applied to a tile about to
    // change.
    if (this.isLoading()) return;
    this.marked.set((this.lastMarked = index));
    this.onSelectItem.emit({ item, quantity, content: this.contents.forSale(item) });
  }

  protected viewInformation({ item }: Tile): void {
    if (!this.isLoading()) this.onRemarkItem.emit({ item });
  }

  protected viewPromotion({ item, rowKey }: Tile): void {
    // The product's own promotion goes before the one that the sale screen passed in for this
    // tile.
    const promotion = item.promotion ?? this.promotions()?.[rowKey];
    if (promotion && !this.isLoading()) this.onPromotionItem.emit({ item, promotion });
  }

  protected readonly rowPlace = (place: number) => place;

  private show(query: TileQuery): void {
    // Comes before the next line, since `resetItems` puts the list to rest and `show` has to wake
    // it again.
    this.resetItems();
    this.isResting = false;
    this.lastMarked = 0;
    this.viewport().scrollToOffset(0);
    this.firstRowInView.set(0);
    void this.list.load(query);
  }

  private measure(): void {
    const { clientWidth: width, clientHeight: height } = this.element;
    // A page that has been left has no size, and comes back with its former one.
    if (!width) return;
    this.size.set({ width, height, windowWidth: innerWidth });
    // The virtual scroller keeps its own record of its size and must be told to measure anew, or
    // it would render rows for the former height.
    this.viewport().checkViewportSize();
  }

  private press(event: KeyItem): void {
    // Combinations with Ctrl, Meta or Alt belong to the browser or to other shortcuts.
    if (!event || !event.key || event.ctrlKey || event.metaKey || event.altKey) return;
    const { key, repeat, timeStamp, target } = event;
    if (target instanceof Element && target.closest(OTHER_KEYS)) return;
    // An empty string means an empty field, undefined means no field at all; `GridKeys` treats the
    // two differently.
    const fieldText = target instanceof HTMLInputElement ? target.value : undefined;
    this.keys.press({ key, repeat, timeStamp, fieldText });
  }

  private act(key: string): void {
    // Without a mark there is no tile, and the key does nothing.
    const tile = this.list.tiles()[this.marked()];
    if (!tile) return;
    if (key === 'Delete') this.onRemoveItem.emit({ item: tile.item });
    else if (key !== 'F8') this.pick(tile, key === 'Enter' || key === '+' ? 1 : -1);
    else if (tile.item.itemType) this.viewInformation(tile);
  }

  private move(arrow: string): void {
    if (this.isLoading()) return;
    // After scrolling by hand the keys go on from what is in view.
    const isFromView =
      this.marked() === NO_TILE && ['ArrowDown', 'ArrowRight'].includes(arrow) && this.firstRowInView();
    // Starts at the first tile of the top visible row, and `movedMark` goes on from there. With
    // the list at its top, row 0 is falsy and the mark itself is used.
    const from = isFromView ? (this.rows()[this.firstRowInView()]?.[0].index ?? NO_TILE) : this.marked();
    this.mark(movedMark(from, arrow, this.columns(), this.list.tiles().length));
  }

  private mark(index: number): void {
    this.marked.set(index);
    if (index === NO_TILE) return;
    this.lastMarked = index;
    // The first row whose last tile reaches the index holds the tile: if rows end at 3, 7 and 11,
    // index 9 lies in row 2.
    const top = this.rows().findIndex(row => row.at(-1)!.index >= index) * this.itemHeight();
    // `top` and `least` are the largest and smallest offsets that show the whole row. For row 4 of
    // 268 in a height of 800, `top` is 1072 and `least` is 1072 + 268 + 16 − 800 = 556. From
    // offset 0 it scrolls to 556, from 1200 to 1072, and anywhere between it stays, so the list
    // moves no further than it must.
    const least = top + this.itemHeight() + 2 * MARGIN - this.size().height;
    const now = this.viewport().measureScrollOffset();
    if (now > top || now < least) this.viewport().scrollToOffset(now > top ? top : least);
  }
}
