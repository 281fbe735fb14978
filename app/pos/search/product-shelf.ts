/*
 * Ties the search bar, the category row and the product grid to what happens at the counter.
 * Scans, added goods, payments and a change of receipt arrive as streams in the constructor and
 * become calls on the grid and the search bar. A search, a category and the promotions each load
 * the grid in their own way, and isPromotionShown tells whether the promotions are on. Drug labels
 * belong to a receipt but are shown on the shared grid, so editedLabels remembers which tiles have
 * to be restored when another receipt is shown.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { pricetags } from 'ionicons/icons';
import { debounceTime } from 'rxjs';
import type { CategoryLink, ItemPromotion } from '../../../contracts/rules';
import type { DocumentLine, PosItem, Receipt } from '../../core/documents';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { SharedCommonModule } from '../../widgets/shared';
import { ItemRemarkViewerModal } from '../after-sale';
import { CounterPromotions } from '../counter/counter-promotions';
import { OpenReceipts } from '../counter/open-receipts';
import { Paying } from '../counter/paying';
import { RingUp } from '../counter/ring-up';
import { SaleSettings } from '../counter/sale-settings';
import { Scanning } from '../counter/scanning';
import { ItemList, PromotionDetailModal } from '../grid';
import { QuickPanel } from '../quick-panel/quick-panel';
import { SearchBar } from './search-bar';

addIcons({ pricetags });

/** A run of scans has the stock of its goods read once, after the last. */
const RECOUNT_PAUSE = 500;

/** The left of the sale screen: the products, narrowed down by a search, a category or the running promotions. */
@Component({
  selector: 'sv-product-shelf',
  imports: [ItemList, QuickPanel, SearchBar, SharedCommonModule],
  templateUrl: './product-shelf.html',
  styleUrl: './product-shelf.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductShelf {
  readonly displayCost = input(false);

  /**
   * A required view child throws when read before the view exists, so the constructor touches
   * these only inside its callbacks.
   */
  readonly grid = viewChild.required(ItemList);
  readonly searchBar = viewChild.required(SearchBar);

  protected readonly app = inject(AppServices);
  protected readonly ringUp = inject(RingUp);
  protected readonly promotions = inject(CounterPromotions);
  protected readonly rules = inject(SaleSettings).rules;
  protected readonly isPromotionShown = signal(false);
  protected readonly category = signal<CategoryLink | null>(null);
  /**
   * The customer changes inside the same receipt object, so revision is read just to make this run
   * again. A computed is evaluated late, which is why it may use open, assigned further down.
   */
  protected readonly customer = computed(() => (this.open.revision(), this.open.current().to));

  private readonly open = inject(OpenReceipts);
  private readonly modals = inject(ModalService);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly quickPanel = viewChild.required(QuickPanel);
  /** The search holds a scanned code, until one of its products has been picked. */
  private isBarcodeError = false;
  /**
   * Ids of the products whose tiles carry a label changed for the receipt on show.
   */
  private readonly editedLabels = new Set<string | undefined>();

  constructor() {
    const paying = inject(Paying);
    inject(Scanning)
      .ambiguous.pipe(takeUntilDestroyed())
      .subscribe(code => {
        // The search comes before the flag: onSearchItems clears the flag, so the other order
        // could lose it.
        this.searchBar().search(code);
        this.isBarcodeError = true;
      });
    this.ringUp.added.pipe(takeUntilDestroyed()).subscribe(() => this.isBarcodeError && this.searchBar().search(''));
    // Adds at 0, 200 and 400 ms lead to one read at 900 ms. It covers every product of the receipt
    // that came last, not just the one added.
    this.ringUp.added
      .pipe(debounceTime(RECOUNT_PAUSE), takeUntilDestroyed())
      .subscribe(({ receipt }) => this.grid().refreshItemStocks(receipt.getItemIds()));
    this.open.shown.pipe(takeUntilDestroyed()).subscribe(receipt => {
      // One Enter too many after a sale would hand its last tile to the next customer.
      this.grid().clearMark();
      this.showLabelsOf(receipt);
    });
    paying.stored.pipe(takeUntilDestroyed()).subscribe(receipt => this.grid().refreshItemStocks(receipt.getItemIds()));
    paying.finished.pipe(takeUntilDestroyed()).subscribe(() => this.searchBar().search(''));
  }

  /** All products again, as they are now. */
  refresh(): void {
    // Uses show and not search: onSelectCategory loads the grid itself, and a search would emit
    // sought on top of that.
    this.searchBar().show('');
    this.onSelectCategory(null);
    this.quickPanel().refresh();
  }

  /** Opens the drug label of a tile or a line. Saving it for a product that isn't in the cart puts one in. */
  async onRemarkItem(item: DocumentLine): Promise<void> {
    const { unit } = item;
    if (!item._id || !unit?.name) return;
    const receipt = this.open.current();
    // A function and not a number, because lines may be added or removed while the dialog is open.
    // It is asked again after the answer; a negative result means that the product isn't in the
    // cart.
    const place = () => receipt.findItem(item, { unit });
    // The label in the cart goes before the one on the tile. With no such line the index is
    // negative, the lookup gives undefined and the tile's content is taken.
    const content = receipt.items[place()]?.content ?? this.grid().getItemContent(item, unit);
    const componentProps = { item, content, customerName: receipt.to?.name ?? '' };
    const { submit, itemContent } = await this.modals.create<{ itemContent: NonNullable<PosItem['content']> }>(
      { component: ItemRemarkViewerModal, componentProps, escapeKey: 'F8' },
      'item-remark-viewer',
    );
    if (!submit || !itemContent) return;
    // Noted even if the product is not in the cart yet, so that showLabelsOf restores this tile
    // for the next receipt.
    this.editedLabels.add(item._id);
    this.grid().updateItemContent(item, unit, itemContent);
    if (place() >= 0) this.ringUp.updateItemContent(receipt, place(), itemContent);
    else await this.ringUp.onSelectItem({ item: item as PosItem, unit, quantity: 1, content: itemContent });
  }

  async showPromotionDetail({ item, promotion }: { item: DocumentLine; promotion: ItemPromotion }): Promise<void> {
    const dialog = { component: PromotionDetailModal, componentProps: { item, promotion } };
    await this.modals.create(dialog, 'promotion-detail-modal');
  }

  protected onSearchItems(text: string): void {
    this.isBarcodeError = false;
    // A search ends the promotion view but leaves the chosen category standing.
    this.isPromotionShown.set(false);
    this.grid().getItems(text);
  }

  protected onSelectCategory(category: CategoryLink | null): void {
    this.isPromotionShown.set(false);
    // The grid and the signal must hold the same category, and the grid needs it before getItems,
    // which isn't given one.
    this.category.set((this.grid().currentCategory = category));
    this.grid().getItems();
    this.grid().focus();
  }

  protected showPromotions(): void {
    const promotions = this.promotions.promotions();
    // A second call leaves the promotions and goes back to the category that was chosen before
    // them.
    if (this.isPromotionShown()) return this.onSelectCategory(this.category());
    if (!promotions.length) return void this.toast.warning(this.i18n.text('pos.toast.not_found_any_promotions'));
    this.searchBar().show('');
    this.isPromotionShown.set(true);
    this.grid().getItemsByPromotion(promotions);
    this.grid().focus();
  }

  /** A dose that was written for one customer is never offered for the next. */
  private showLabelsOf({ items }: Receipt): void {
    // The spread hands over a copy, since the set is emptied right after. If the last receipt had
    // changed the label of A and this one has its own for B, A is refreshed, B gets its label and
    // the set ends up holding B alone.
    this.grid().refreshItemContents([...this.editedLabels]);
    this.editedLabels.clear();
    for (const line of items) {
      if (!line.content?.hasUpdate) continue;
      this.editedLabels.add(line._id);
      this.grid().updateItemContent(line, line.unit, line.content);
    }
  }
}
