/*
 * Ties the product list to its search box, initials, options and picking. A search or an initial
 * calls the list's `getItems` with the current options, and `showAll` starts over with an empty
 * search. Loading and watching follow the page's being entered and left rather than created, since
 * Ionic can keep a page alive behind another. What `ionViewWillEnter` starts, `ionViewWillLeave`
 * has to end.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { addIcons } from 'ionicons';
import { funnel } from 'ionicons/icons';
import type { PosItem } from '../../core/documents';
import { ToastService } from '../../platform/alerts';
import { PopoverServices } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import type { ItemRow } from '../../services/products';
import { CategoryActions, InventoryActions, Requests, Rights } from '../../store';
import { CharIndexes } from '../../widgets/char-index';
import { SharedCommonModule } from '../../widgets/shared';
import { SearchBox, openRecordId } from '../../widgets/page-parts';
import { ViewMemory } from '../view/view-memory';
import { NO_OPTIONS, StoredInventoryOptions, haveOptions } from './inventory-options';
import { InventoryOptionsComponent, type InventoryOptionsChoice } from './inventory-options-component';
import { ItemInventoryListComponent } from './item-inventory-list-component';
import { ProductPicking } from './product-picking';
import { StockWatch } from './stock-watch';

addIcons({ funnel });

/** The product list with its search, options and initials, beside whichever product or task is open. */
@Component({
  selector: 'sv-inventory',
  imports: [SharedCommonModule, RouterOutlet, CharIndexes, SearchBox, ItemInventoryListComponent],
  providers: [ProductPicking, StockWatch],
  templateUrl: './inventory-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  styles: `
    .filtered {
      margin: -16px 4px 0 -6px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class InventoryPage {
  protected readonly rights = inject(Rights);
  protected readonly picking = inject(ProductPicking);
  protected readonly currentItemId = openRecordId();
  /**
   * Without limits until the stored options have been read on entering.
   */
  protected readonly options = signal(NO_OPTIONS);
  protected readonly haveOptions = computed(() => haveOptions(this.options()));

  private readonly list = viewChild.required(ItemInventoryListComponent);
  private readonly search = viewChild.required(SearchBox);
  /**
   * Not required, unlike the two above, so it may be undefined when a search wants to clear it.
   */
  private readonly initials = viewChild(CharIndexes);
  private readonly app = inject(AppServices);
  private readonly sidebar = inject(SidebarService);
  private readonly router = inject(Router);
  private readonly requests = inject(Requests);
  private readonly popovers = inject(PopoverServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly stored = inject(StoredInventoryOptions);
  private readonly memory = inject(ViewMemory);
  private readonly watch = inject(StockWatch);
  /**
   * True while the page is in front. Work that finishes late checks it to learn whether the user
   * has left.
   */
  private isEntered = false;

  constructor() {
    // New products appear by loading the list again. While the page is not in front this is
    // skipped, as the next entering loads it anyway.
    inject(Actions)
      .pipe(ofType(InventoryActions.createdItem, InventoryActions.createdItems), takeUntilDestroyed())
      .subscribe(() => this.isEntered && this.showAll());
  }

  async ionViewWillEnter(): Promise<void> {
    this.isEntered = true;
    this.app.view = 'inventory';
    this.sidebar.setMenuIndex('inventory', 2);
    // Done on entering as well as in `ItemNothingComponent`, so a visit starts without the view
    // remembered from the last one.
    this.memory.forget();
    this.options.set(await this.stored.getInventoryOptions());
    // The user may have left while the options were being read. Going on would fill the list and
    // start the watch after `ionViewWillLeave` had already reset and stopped them.
    if (!this.isEntered) return;
    this.showAll();
    await this.watch.start();
  }

  ionViewWillLeave(): void {
    // Falls first, so that an entering still waiting for its options, or a product created from
    // now on, no longer loads the list.
    this.isEntered = false;
    this.search().show('');
    this.picking.selectMode({ bool: false });
    this.list().resetItems();
    this.watch.stop();
  }

  protected onSearchItems(find: string): void {
    // A search takes the place of a chosen initial, so the mark on the initial has to go.
    this.initials()?.clear();
    void this.list().getItems({ options: this.options(), find });
  }

  protected onCharIndexesSubmit(charIndex: string): void {
    // Sends the initial without a search text; the options hold here too.
    void this.list().getItems({ options: this.options(), charIndex });
  }

  protected async openInventoryOptions(event: Event): Promise<void> {
    // If the categories can't be read, the popover still opens with none to choose from, and the
    // other options remain usable.
    const read = await this.requests.ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories);
    const componentProps = { options: this.options(), categories: read.ok ? read.answer.categories : [] };
    const popover = { component: InventoryOptionsComponent, componentProps, event, showBackdrop: false };
    const choice = await this.popovers.create<InventoryOptionsChoice>(popover, 'inventory-options-component');
    // Closed without a choice: the list and the stored options stay as they are.
    if (!choice?.submit) return;
    this.options.set(choice.data);
    this.showAll();
    // Comes last because the list doesn't need it: storing serves the next entering, and a failure
    // is only logged.
    await this.stored.updateInventoryOptions(choice.data);
  }

  /**
   * What a click does depends on the state, checked in this order: a deleted product gives a
   * notice even during picking, then picking ticks the row, and only then does a product open.
   * With `/inventory/view/a` open, on whichever tab, a click on row `a` does nothing, so the tab
   * stays.
   */
  protected onSelectItemMethod(row: ItemRow & Pick<PosItem, 'isDeleted'>): void {
    if (row.isDeleted) void this.toast.danger(this.i18n.text('inventory.page.toast.already_removed'));
    else if (this.picking.isSelectMode()) this.picking.toggle(row);
    else if (!this.router.url.startsWith(`/inventory/view/${row._id}`)) this.open(this.memory.addressOf(row._id));
  }

  protected open(address: string): void {
    // Replaces the address in the browser's history, so going back doesn't step through the
    // products looked at.
    void this.router.navigateByUrl(address, { replaceUrl: true });
  }

  private showAll(): void {
    this.search().seek('');
  }
}
