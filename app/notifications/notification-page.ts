/*
 * Lists the branch's notifications from the store and fetches them page by page through
 * `nextPage`. Each entry to the page starts over with `getNotifications`, while scrolling calls
 * `loadData` for older ones. `state` follows the first page only; a later page that fails is told
 * in a toast and leaves the list standing.
 */
import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { notificationsOutline } from 'ionicons/icons';
import { ToastService } from '../platform/alerts';
import { AppServices } from '../platform/host';
import { SidebarService } from '../platform/sidebar';
import { I18nService } from '../platform/texts';
import { NotificationServices, type NotificationRecord } from '../services/notifications';
import { report } from '../services/shared';
import { NotificationActions, Requests, selectNotifications } from '../store';
import { Loading } from '../widgets/loading';
import { ScrollViewportComponent } from '../widgets/scroll-list';
import { SharedCommonModule } from '../widgets/shared';
import { NotificationRow } from './notification-row';

addIcons({ notificationsOutline });

/** Every notification of the branch, newest first; older ones come as the list is scrolled. */
@Component({
  selector: 'sv-notification-page',
  imports: [SharedCommonModule, Loading, NotificationRow, ScrollViewportComponent],
  templateUrl: './notification-page.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationPage {
  private readonly app = inject(AppServices);
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly services = inject(NotificationServices);
  private readonly router = inject(Router);
  private readonly sidebar = inject(SidebarService);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly list = viewChild(ScrollViewportComponent);

  protected readonly notifications$ = this.store.select(selectNotifications);
  protected readonly notifications = this.store.selectSignal(selectNotifications);
  protected readonly state = signal<'loading' | 'failed' | 'shown'>('loading');
  protected readonly isMarking = signal(false);

  /**
   * Ionic calls this at each entry, also when it kept the page alive, which a constructor would
   * miss.
   */
  ionViewWillEnter(): void {
    this.app.view = 'notifications';
    this.sidebar.setMenuIndex('notifications', 0);
    this.sidebar.hideSidebar(false);
    void this.getNotifications();
  }

  /**
   * Worked out at each use, so the text follows the connection as it is at that moment.
   */
  protected get failure(): string {
    return this.app.appStage.stage === 'online' ? 'app.something_wrong' : 'app.only_online_mode';
  }

  /** From the newest again: the bell has counted what came since the last visit. */
  protected async getNotifications(): Promise<void> {
    // The store is emptied before the request, so that the first page isn't added to the old list.
    // A successful answer marked `isLate` leaves `state` alone, but a failure always sets it.
    this.state.set('loading');
    this.store.dispatch(NotificationActions.resetNotifications());
    const page = await this.nextPage();
    if (!page.ok || !page.isLate) this.state.set(page.ok ? 'shown' : 'failed');
  }

  protected async loadData(): Promise<void> {
    const page = await this.nextPage();
    // True goes to the viewport when the read failed or the answer has no `latestItem`. The list
    // may not be drawn, hence the optional call.
    this.list()?.updateScroll(!page.ok || !page.answer.latestItem);
    if (!page.ok) void this.toast.danger(`${this.i18n.text(this.failure)} ${page.code}`);
  }

  protected async readAll(): Promise<void> {
    // A second press while the first is under way does nothing; `finally` lifts the block after
    // success and failure alike.
    if (this.isMarking()) return;
    this.isMarking.set(true);
    try {
      const readAt = await this.services.readAll(this.app.branch?._id);
      // Reached only once the service has succeeded, and with the time it gave back, so a failure
      // leaves the listed notifications as they were.
      this.store.dispatch(NotificationActions.notificationReadAll({ readAt }));
    } catch (error) {
      // Offline, a failure is expected and only told to the user; online, it is reported as well.
      if (this.app.appStage.stage === 'online') report('[158.001]', error);
      void this.toast.danger(this.i18n.text(this.failure));
    } finally {
      this.isMarking.set(false);
    }
  }

  protected async onClickNotification(notification: NotificationRecord): Promise<void> {
    // Not awaited, so opening the link doesn't wait for the mark. Without a link the page stays.
    void this.services.readNotification(notification);
    if (notification.link) await this.router.navigateByUrl(notification.link, { replaceUrl: true });
  }

  private nextPage() {
    const request = NotificationActions.requestNotifications({ branchId: this.app.branch?._id });
    return this.requests.ask(request, NotificationActions.requestedNotifications);
  }
}
