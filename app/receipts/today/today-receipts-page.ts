/*
 * Shows the day's receipts and keeps them current while the page is in sight. An effect starts a
 * refresh when the page is entered, the branch changes or the connection goes or returns. A
 * refresh reads the local receipts and syncs with the server side by side, then reads again if the
 * sync brought something new. Rows reach the page through the store's slice; the reading and
 * failure signals describe the latest read.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { Store } from '@ngrx/store';
import { endOfDay, startOfDay } from 'date-fns';
import { addIcons } from 'ionicons';
import { clipboardOutline, cloudOfflineOutline } from 'ionicons/icons';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { ReceiptServices } from '../../services/sale';
import { ReceiptActions, Requests, selectReceipts, type ListedReceipt } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SearchBox, openRecordId } from '../../widgets/page-parts';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import { TodayReceiptComponent } from './today-receipt-component';

addIcons({ clipboardOutline, cloudOfflineOutline });

const SIDEBAR_POSITION = 5;

/** The branch's receipts of the day, the newest first: at once those on this computer, then those of the other tills. */
@Component({
  selector: 'sv-today-receipts',
  imports: [LoadState, RouterOutlet, ScrollViewportComponent, SearchBox, SharedCommonModule, TodayReceiptComponent],
  templateUrl: './today-receipts-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TodayReceiptsPage {
  private readonly app = inject(AppServices);
  private readonly receipts = inject(ReceiptServices);
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);
  private readonly sidebar = inject(SidebarService);
  private readonly store = inject(Store);

  protected readonly rows = this.store.selectSignal(selectReceipts);
  protected readonly rows$ = toObservable(this.rows);
  protected readonly openId = openRecordId();
  /**
   * Renewed at each read, so a page left open overnight moves to the new day with its next read.
   */
  protected readonly today = signal(new Date());
  protected readonly searchText = signal('');
  protected readonly isOffline = computed(() => this.app.appStage.stage !== 'online');
  protected readonly isReading = signal(true);
  protected readonly failure = signal<string | undefined>(undefined);
  /** The slice is shared with the receipt list: a page that is out of sight leaves it alone. */
  private readonly isShown = signal(false);

  constructor() {
    // A computed id lets the effect react to a different branch, not to a new object for the same
    // one.
    const branchId = computed(() => this.app.branch?._id);
    effect(() => {
      // This call and the next only register what the effect depends on; their values are not
      // used.
      branchId();
      this.isOffline();
      // Refresh reads further signals, such as the search text, before its first wait. Without
      // untracked they would become dependencies too, and each search would also start a sync.
      if (this.isShown()) untracked(() => void this.refresh());
    });
  }

  ionViewWillEnter(): void {
    this.app.view = 'receipts';
    this.sidebar.setMenuIndex('receipts', SIDEBAR_POSITION);
    this.sidebar.hideSidebar(false);
    // This starts the first read, and a new one each time the page is entered again, through the
    // effect.
    this.isShown.set(true);
  }

  ionViewWillLeave(): void {
    this.isShown.set(false);
  }

  protected onSearchReceipts(text: string): void {
    this.searchText.set(text);
    // A search repeats only the local read and does not sync.
    void this.getReceipts();
  }

  protected open({ _id }: ListedReceipt): void {
    void this.router.navigate(['/receipts/view', _id], { replaceUrl: true });
  }

  /** One read brings the whole day. */
  protected async getReceipts(): Promise<void> {
    // A refresh may still be waiting for its sync when the page is left. Its second read stops
    // here and does not touch the shared slice.
    if (!this.isShown()) return;
    const now = new Date();
    this.today.set(now);
    this.isReading.set(true);
    this.failure.set(undefined);
    // Empties the list at once, so rows of the previous search or branch do not stand there during
    // the read.
    this.store.dispatch(ReceiptActions.resetReceipts());
    // Both ends come from the same moment, so the range cannot straddle midnight.
    const date = { start: startOfDay(now), end: endOfDay(now) };
    const query = { find: this.searchText(), date, branch: this.app.branch, descending: true };
    const read = await this.requests.ask(
      ReceiptActions.requestLocalReceipts(query),
      ReceiptActions.requestedLocalReceipts,
    );
    // A late answer must not end the reading state or set a failure, as both now belong to a newer
    // read.
    if (read.ok && read.isLate) return;
    this.isReading.set(false);
    if (!read.ok) this.failure.set(read.code);
  }

  private async refresh(): Promise<void> {
    // Run together, so the local receipts appear without waiting for the server.
    const [, hasNews] = await Promise.all([this.getReceipts(), this.receipts.syncTodayReceipts()]);
    if (hasNews) await this.getReceipts();
  }
}
