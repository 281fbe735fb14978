/*
 * Runs the sale screen by joining the shelf, cart, buyer panel and receipt slots to the services
 * provided with the component. Entering the page opens a `visit`, a subscription that holds what
 * the page listens to; `enter` then loads settings and promotions, opens the receipts, and only
 * after that listens to keys and sets `ready`. Scans that arrive earlier wait for it. Leaving
 * closes the visit, and work that is still waiting looks at `visit.closed` to learn that it should
 * stop. Keys go through `onKey`, and the keyboard focus is handed back to the item list after most
 * actions.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type OnDestroy,
  computed,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { warning } from 'ionicons/icons';
import { Subscription } from 'rxjs';
import { PictureCache } from '../core/attachments';
import type { DocumentLine } from '../core/documents';
import { Logger } from '../core/logger';
import { AlertServices } from '../platform/alerts';
import { AuthServices } from '../platform/auth';
import { BuildSettings } from '../platform/build-settings';
import { ModalService } from '../platform/dialogs';
import { AppServices } from '../platform/host';
import { KeypressService, type KeyItem } from '../platform/keyboard';
import { ScannerService, type ScanReport } from '../platform/scanner';
import { SidebarService } from '../platform/sidebar';
import { I18nService } from '../platform/texts';
import { InventoryActions, selectCurrentUserAndBranch } from '../store';
import { ContactComponent, type ContactChoice } from '../widgets/contact-picker';
import { SharedCommonModule } from '../widgets/shared';
import { SelectedItems } from './cart/selected-items';
import { Buyer } from './counter/buyer';
import { CounterPromotions } from './counter/counter-promotions';
import { CustomerDisplayBridge } from './counter/customer-display-bridge';
import { OpenReceipts } from './counter/open-receipts';
import { Paying } from './counter/paying';
import { RingUp } from './counter/ring-up';
import { SaleDate } from './counter/sale-date';
import { SaleNotes } from './counter/sale-notes';
import { SaleSettings } from './counter/sale-settings';
import { Scanning } from './counter/scanning';
import { StockWatch } from './counter/stock-watch';
import { Turns } from './counter/turns';
import { PosTooltipModal } from './grid';
import { PriceInformation, type PriceUpdate } from './price-panel/price-information';
import { ProductShelf } from './search/product-shelf';
import { ReceiptBar } from './slots/receipt-bar';

addIcons({ warning });

/** Marks the window while this page is shown, for the place of the toasts. */
const AT_COUNTER = 'sv-at-counter';

/**
 * For these the browser's own action is suppressed, such as reloading on F5. The two arrows have
 * no case in `onKey`: here only their default is taken away.
 */
const OWN_KEYS = ['F1', 'F2', 'F3', 'F4', 'F5', 'F6', 'F10', 'F11', 'ArrowUp', 'ArrowDown'];

/**
 * Changes to products that may make the lines of open receipts out of date; `listen` turns them
 * into a notice.
 */
const ITEM_CHANGES = [
  InventoryActions.updatedPriceItem,
  InventoryActions.updatedUnitItem,
  InventoryActions.updatedStockItem,
  InventoryActions.createdItems,
];

/** The sale screen. It wires products, cart, buyer, bill and slots to the classes of `counter/`, and has the keys. */
@Component({
  selector: 'sv-pos',
  imports: [ContactComponent, PriceInformation, ProductShelf, ReceiptBar, SelectedItems, SharedCommonModule],
  providers: [
    Buyer,
    CounterPromotions,
    OpenReceipts,
    Paying,
    RingUp,
    SaleDate,
    SaleNotes,
    SaleSettings,
    Scanning,
    StockWatch,
    Turns,
  ],
  templateUrl: './pos.html',
  styleUrl: './pos.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    '[attr.aria-busy]': '!ready()',
    '(window:pagehide)': 'open.flush()',
    '(window:blur)': 'displayCost.set(false)',
  },
})
export class Pos implements OnDestroy {
  protected readonly open = inject(OpenReceipts);
  protected readonly buyer = inject(Buyer);
  protected readonly date = inject(SaleDate);
  /**
   * False while `enter` is loading, and for the whole visit when staff or branch is missing. Until
   * it is true, `pay` does nothing.
   */
  protected readonly ready = signal(false);
  /**
   * Turned on by F6 with Ctrl or Cmd, off by an empty key event or when the window loses the
   * focus.
   */
  protected readonly displayCost = signal(false);
  protected readonly notification = signal('');
  /**
   * `revision()` is read only for the dependency: it makes the lock be looked up again when the
   * same receipt object has changed.
   */
  protected readonly isLocked = computed(() => (this.open.revision(), this.open.isLocked(this.open.current())));

  protected readonly promotions = inject(CounterPromotions);
  private readonly paying = inject(Paying);
  private readonly scanning = inject(Scanning);
  private readonly settings = inject(SaleSettings);
  private readonly notes = inject(SaleNotes);
  private readonly stockWatch = inject(StockWatch);
  private readonly display = inject(CustomerDisplayBridge);
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly alerts = inject(AlertServices);
  private readonly modals = inject(ModalService);
  private readonly i18n = inject(I18nService);
  private readonly keypress = inject(KeypressService);
  private readonly scanner = inject(ScannerService);
  private readonly sidebar = inject(SidebarService);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly actions = inject(Actions);
  private readonly staff = this.store.selectSignal(selectCurrentUserAndBranch);

  private readonly shelf = viewChild.required(ProductShelf);
  private readonly cart = viewChild.required(SelectedItems);
  private readonly contact = viewChild.required(ContactComponent);
  private readonly slots = viewChild.required(ReceiptBar);
  /** What the page listens to while it is shown. */
  private visit: Subscription | undefined;

  constructor() {
    this.open.shown.pipe(takeUntilDestroyed()).subscribe(receipt => void this.buyer.show(receipt));
    inject(RingUp)
      .added.pipe(takeUntilDestroyed())
      .subscribe(({ line }) => {
        this.cart().showAdded(line);
        // Only for a product whose picture isn't cached yet; otherwise each added piece would
        // start a load.
        if (!(line._id! in PictureCache.ProductPictures)) void this.loadPictures([line]);
      });
    this.paying.pricesAccepted.pipe(takeUntilDestroyed()).subscribe(() => this.notify(''));
    this.paying.finished.pipe(takeUntilDestroyed()).subscribe(() => this.focusItemList());
    // Promotions begin and end at midnight, also at a till that is never switched off.
    effect(() => {
      // Read only so that the effect runs again when the day changes.
      this.date.today();
      // Untracked, so that `ready` and whatever `getPromotions` reads don't trigger the effect.
      // Before `ready`, `enter` loads the promotions itself.
      untracked(() => this.ready() && void this.promotions.getPromotions(this.app.branch?._id));
    });
  }

  ionViewWillEnter(): void {
    this.app.view = 'pos';
    this.sidebar.hideSidebar(false);
    this.sidebar.setMenuIndex('pos', 1);
    // The buyer gets its panel before `enter` begins to open receipts.
    this.buyer.panel = this.contact();
    document.body.classList.add(AT_COUNTER);

    // If the page is entered again without having been left, the former visit ends here, and an
    // `enter` still running for it stops at its next check.
    this.visit?.unsubscribe();
    // A new object for each visit: `closed` then tells a waiting step about its own visit, even if
    // another has begun since.
    const visit = (this.visit = new Subscription());
    const entered = this.enter(visit);
    // A scan that is quicker than the page waits for it.
    const scans = this.scanner.start(BuildSettings.reactToPaste);
    // All scans wait on the same promise. If the page didn't become ready, they are dropped.
    visit.add(scans.subscribe(scan => void entered.then(isReady => (isReady ? this.onScan(scan) : undefined))));
  }

  ionViewWillLeave(): void {
    this.shelf().grid().resetItems();
    this.leave();
  }

  ngOnDestroy(): void {
    // After `ionViewWillLeave` the visit is already closed and this does nothing; it matters when
    // the page is destroyed without that event.
    this.leave();
  }

  protected pay(): void {
    this.focusItemList();
    if (this.ready()) void this.paying.pay();
  }

  protected selectSlot(index: number): void {
    // The receipt being paid must stay the current one, so the slot doesn't change meanwhile.
    if (!this.paying.isPaying()) this.open.select(index);
    this.focusItemList();
  }

  /** In the very moment of the choice: an F4 or a change of slot right behind it must find the buyer on the receipt. */
  protected onCustomerSelect({ model }: ContactChoice): void {
    this.focusItemList();
    void this.buyer.choose(model);
  }

  /** The picture has been read by the time the panel is done with a buyer. */
  protected showBuyerPicture(): void {
    if (!this.visit?.closed) this.display.setCustomer(this.open.current().to);
  }

  protected onPriceInformationUpdate({ receipt, customerRemark }: PriceUpdate): void {
    // Undefined means that the remark wasn't touched; an empty one is a change and is passed on.
    if (customerRemark !== undefined) this.buyer.updateCustomerRemark(receipt, customerRemark);
    this.open.changed(receipt);
    this.focusItemList();
  }

  /** The notice about a changed product goes with that product's line. */
  protected onItemRemoved({ _id }: DocumentLine): void {
    // The removal of another product's line leaves the notice standing.
    if (this.app.sharedObject?.['existPOSItemId'] !== _id) return;
    this.app.sharedObject = {};
    this.notify('');
  }

  protected notify(message: string): void {
    // Also kept on the app service, from which `enter` shows it again at the next visit.
    this.notification.set((this.app.notificationMessage = message));
  }

  protected focusItemList(): void {
    this.shelf().grid().focus();
  }

  /**
   * Tells whether the page became ready: false without staff or branch, or when the page was left
   * during loading.
   */
  private async enter(visit: Subscription): Promise<boolean> {
    this.ready.set(false);
    const { currentUser: user, currentBranch: branch } = this.staff();
    if (!user?._id || !branch?._id) {
      Logger.warn('sale screen without staff or branch');
      return false;
    }
    this.shelf().refresh();
    await Promise.all([this.settings.load(branch._id), this.promotions.getPromotions(branch._id)]);
    // The visit is checked before and after opening the receipts, since the page can be left
    // during either wait.
    if (!visit.closed) await this.open.initialReceipts(user, branch);
    if (visit.closed) return false;

    // Only now, so that no key acts on receipts that aren't open yet.
    this.listen(visit);
    this.notification.set(this.app.notificationMessage);
    this.ready.set(true);
    this.focusItemList();
    // Neither the stock nor the pictures are waited for; the sale can begin without them.
    void this.stockWatch.watchItemStocks(branch._id);
    void this.loadPictures(this.open.receipts().flatMap(({ items }) => items));
    // The question about the branch name comes before the key help. The help's flag then stays in
    // storage for a later visit.
    if (!branch.name && this.auth.user && !this.auth.user.isAnonymous) this.askForBranchName();
    else if (localStorage.getItem('show_tooltip') !== null) this.openKeyHelp();
    return true;
  }

  private async loadPictures(lines: DocumentLine[]): Promise<void> {
    await this.shelf().grid().loadItemPictures(lines);
    // Taken after the wait, because the slot may have changed while the pictures were loading.
    const receipt = this.open.current();
    // `includes` compares objects: a line replaced or removed meanwhile is left out, as is one
    // whose picture didn't come.
    const shown = lines.filter(line => PictureCache.ProductPictures[line._id ?? ''] && receipt.items.includes(line));
    if (this.visit?.closed) return;
    for (const line of shown) this.display.addOrUpdateItem(line);
    this.open.redraw();
  }

  private listen(visit: Subscription): void {
    visit.add(this.keypress.watch('pos').subscribe(key => this.onKey(key)));
    visit.add(this.display.cartRequests.subscribe(() => this.display.showReceipt(this.open.current())));
    visit.add(
      this.actions.pipe(ofType(...ITEM_CHANGES)).subscribe(() => {
        // Without any lines in the open receipts a changed product concerns nobody here.
        if (this.open.receipts().some(({ hasItems }) => hasItems)) this.notify('pos.toast.item_changed');
      }),
    );
    // While the slots have the keyboard, the first digit of a barcode would pick one.
    visit.add(
      this.scanner.undoScans(() => {
        // Remembers the slot as it is now, so that the returned function can go back to it. With
        // the focus elsewhere there is nothing to undo.
        const index = this.open.currentIndex();
        return document.activeElement?.matches('sv-receipts') ? () => this.selectSlot(index) : undefined;
      }),
    );
  }

  private leave(): void {
    // Both ways of leaving lead here, and the steps below are to run once for each visit.
    if (!this.visit || this.visit.closed) return;
    // First, as this marks the visit closed for everything that still waits.
    this.visit.unsubscribe();
    document.body.classList.remove(AT_COUNTER);
    void this.open.flush();
    this.stockWatch.unwatchItemStocks();
    this.notes.toastInfoDismiss();
    this.display.showNothing();
  }

  private async onScan(scan: ScanReport): Promise<void> {
    // The focus isn't taken from an open alert or from another view. The scan itself is passed on
    // in either case.
    if (this.app.view === 'pos' && !(await this.alerts.getTop())) this.focusItemList();
    await this.scanning.onScan(scan);
  }

  private onKey(event: KeyItem): void {
    // An empty event ends the display of the cost.
    if (!event) return this.displayCost.set(false);
    if (!event.key || !OWN_KEYS.includes(event.key)) return;
    // Before the check below: a held F5, or one during paying, must not reload the page either.
    event.preventDefault();
    if (event.repeat || this.paying.isPaying()) return;
    const isCommand = event.ctrlKey || event.metaKey;
    switch (event.key) {
      case 'F1':
        return this.openKeyHelp();
      case 'F2':
        this.buyer.beginChoice();
        return void this.contact().toggleContact();
      case 'F3':
        return this.shelf().searchBar().focus();
      case 'F4':
        return this.pay();
      case 'F5':
        return void this.askToReset();
      case 'F6':
        // F6 alone turns the cost off; with Ctrl or Cmd it shows only if the sale settings allow
        // it.
        return this.displayCost.set(isCommand && this.settings.rules().displayCostPerUnit);
      case 'F10':
        return this.shelf().grid().markLast();
      case 'F11':
        return (isCommand ? this.slots() : this.cart()).activate();
    }
  }

  private openKeyHelp(): void {
    // The flag is used up by opening, so the help doesn't open by itself at every visit.
    localStorage.removeItem('show_tooltip');
    void this.modals.create({ component: PosTooltipModal }, 'pos-tooltip-modal');
  }

  private async askToReset(): Promise<void> {
    // Held over the question, so that the receipt that was asked about is reset even if another
    // has become current.
    const receipt = this.open.current();
    // Without lines and without a buyer there is nothing to reset, and no question is asked.
    if (!receipt.hasItems && !receipt.to?._id) return;
    this.focusItemList();
    const agreed = await this.alerts.ask({
      message: this.i18n.text(this.open.paymentOf(receipt) ? 'pos.unstored.reset' : 'pos.toast.reset_all_cart'),
      submit: this.i18n.text('pos.toast.reset_all_cart_submit'),
      danger: true,
    });
    if (agreed) this.open.resetReceipt(receipt);
    this.focusItemList();
  }

  private askForBranchName(): void {
    // `replaceUrl` puts the profile page in place of the sale screen in the browser's history.
    const openProfile = () => void this.router.navigateByUrl('/setting/profile', { replaceUrl: true });
    void this.alerts.warning(this.i18n.text('pos.toast.main_branch'), 'ok', openProfile);
  }
}
