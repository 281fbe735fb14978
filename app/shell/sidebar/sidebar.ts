/*
 * Shows the bar of main pages with its notification and receipt badges, and carries the user
 * between them. The order of ENTRIES ties the parts together: menuIndex is a position in that
 * list, shared by pointer and keyboard, while currentView holds the name of the page shown.
 * Choosing an entry goes through onClickNav to goto, and the entry is marked once the change of
 * page has succeeded. The id of the current branch drives the two watches, which end and begin
 * anew when it changes. Their counts come back as signals, and the notification count also goes
 * into the window title.
 */
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  type OnDestroy,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Title } from '@angular/platform-browser';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { barChart, cart, grid, medkit, notifications, pricetags, receipt, server, settings } from 'ionicons/icons';
import { distinctUntilChanged, map } from 'rxjs';
import { AlertServices } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { PopoverServices } from '../../platform/dialogs';
import { AppServices, DesktopBridge, siteAddress } from '../../platform/host';
import { type SidebarBar, SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import { NotificationServices } from '../../services/notifications';
import { ReceiptActions, selectCurrentBranch, selectNumTodayReceipts } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { AuthUIService } from '../sign-in';
import { ENTRIES, type SidebarEntry, badgeText, entryOfAddress, navigatorSlugList } from './entries';
import { ProfileBadge } from './profile-badge';

addIcons({ barChart, cart, grid, medkit, notifications, pricetags, receipt, server, settings });

/** The notification service's own limit: a bell beyond it says "99+" anyway. */
const MANY_NOTIFICATIONS = 200;
/**
 * Slugs that a right click opens in a separate window on the desktop host; other entries open in
 * place.
 */
const OWN_WINDOW = ['category', 'receipts', 'database'];
/**
 * Keys the bar takes for itself; any other key is left to the browser and to outer handlers.
 */
const MENU_KEYS = ['ArrowDown', 'ArrowUp', 'F9', 'Enter'];

/** The bar at the left: the way between the main pages, by finger, mouse or keyboard. */
@Component({
  selector: 'sv-sidebar',
  templateUrl: './sidebar.html',
  styleUrl: './sidebar.css',
  host: {
    '(keydown)': 'onKeyUpEvent($event)',
    '(focus)': 'updateMenu()',
    '(focusout)': 'onFocusOut($event)',
    '(document:click)': 'activeKey.set(false); tip.set(undefined)',
  },
  imports: [SharedCommonModule, ProfileBadge],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Sidebar implements SidebarBar, AfterViewInit, OnDestroy {
  /**
   * These slices fix the meaning of positions in ENTRIES: 0 is the bell, 1 to 6 form the top
   * group, 7 onwards the bottom one. Inserting or moving an entry can therefore shift others from
   * one group to the other.
   */
  readonly navigatorsTop = ENTRIES.slice(1, 7);
  readonly navigatorsBottom = ENTRIES.slice(7);
  readonly bell = ENTRIES[0]!;

  readonly currentView = signal('pos');
  /**
   * A position in the whole of ENTRIES, not within one group; 1 is the first entry after the bell.
   */
  readonly menuIndex = signal(1);
  /**
   * True while the keys move the mark. A click anywhere in the document or focus leaving the bar
   * ends it.
   */
  readonly activeKey = signal(false);
  readonly numNotifications = signal(0);
  readonly numTodayReceipts = signal(0);
  /** The name of the entry under the pointer, and how far down it stands. */
  readonly tip = signal<{ text: string; top: number } | undefined>(undefined);
  readonly notificationBadge = computed(() => badgeText(this.numNotifications()));
  readonly receiptBadge = computed(() => badgeText(this.numTodayReceipts()));

  readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly auth = inject(AuthServices);
  private readonly authUI = inject(AuthUIService);
  private readonly alerts = inject(AlertServices);
  private readonly popovers = inject(PopoverServices);
  protected readonly i18n = inject(I18nService);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly notifications = inject(NotificationServices);
  private readonly sidebar = inject(SidebarService);
  private readonly windowTitle = inject(Title);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly destroyed = inject(DestroyRef);
  private readonly profile = viewChild(ProfileBadge);
  /**
   * Each flag stops a second watch from starting beside a running one. Both are cleared in unwatch
   * alone, so a new branch has to pass through there first.
   */
  private isWatchNotifications = false;
  private isWatchTodayReceipts = false;

  /**
   * Runs after the view exists because updateTitle reads the profile badge from it.
   */
  ngAfterViewInit(): void {
    this.sidebar.setComponent(this);
    this.store
      .select(selectNumTodayReceipts)
      .pipe(this.until())
      .subscribe(count => this.numTodayReceipts.set(count));
    // Reducing the branch to its id keeps the watches running when other fields of the same branch
    // change.
    this.store
      .select(selectCurrentBranch)
      .pipe(
        map(branch => branch?._id),
        distinctUntilChanged(),
        this.until(),
      )
      .subscribe(branchId => {
        // Must come before the two watch calls: their flags would still be set from the former
        // branch and both would return at once. Without a branch the bar stays unwatched.
        this.unwatch();
        if (!branchId) return;
        this.watchTodayReceipts(branchId);
        this.watchNotifications(branchId);
      });
    this.notifications
      .watch()
      .pipe(this.until())
      .subscribe(count => {
        this.numNotifications.set(Math.max(0, count));
        void this.updateTitle();
        // Beyond 200 the watch ends, yet its flag stays set, so watchNotifications does not start
        // it again until unwatch has run, for instance on a change of branch.
        if (count > MANY_NOTIFICATIONS) this.notifications.unwatchNotifications().subscribe();
      });
  }

  ngOnDestroy(): void {
    // Takes back the reference handed over in ngAfterViewInit, so that the service does not keep a
    // destroyed component.
    this.sidebar.setComponent();
    this.unwatch();
  }

  mark(view: string, index: number): void {
    this.currentView.set(view);
    this.menuIndex.set(index);
  }

  /**
   * Places the tip at the middle of the entry, measured from the top of the bar. An entry at 140
   * with height 40, in a bar that begins at 60, gives 140 + 20 - 60 = 100.
   */
  showTip(event: Event, text: string): void {
    const { top, height } = (event.currentTarget as HTMLElement).getBoundingClientRect();
    // The tip is placed within the pages' frame, which begins below the menu bar, as the sidebar does.
    this.tip.set({ text, top: top + height / 2 - this.element.nativeElement.getBoundingClientRect().top });
  }

  focus(): void {
    this.element.nativeElement.focus();
    this.activeKey.set(true);
  }

  /**
   * Does nothing while a payment is under way. The mark waits for goto to resolve true, so a
   * refused navigation, a dialog or the external statistics page leaves currentView as it was.
   */
  async onClickNav(entry: SidebarEntry, _event?: Event): Promise<void> {
    if (this.sidebar.isPaying) return;
    if (await this.goto(entry)) this.mark(entry.slug, ENTRIES.indexOf(entry));
  }

  /** Asks for a window of its own where a page may have one. */
  onRightClick(entry: SidebarEntry, event: MouseEvent): void {
    // Suppresses the browser's context menu even where nothing else follows, as outside the
    // desktop host.
    event.preventDefault();
    if (!this.bridge.isDesktopHost) return;
    if (!OWN_WINDOW.includes(entry.slug)) return void this.goto(entry);
    if (!this.auth.user) return;
    // Read at the moment of the click, so the new window gets the tokens stored then; either is
    // null when its key is absent.
    const token = { token: localStorage.getItem('token'), inventoryToken: localStorage.getItem('inventory_token') };
    const at = { x: event.clientX, y: event.clientY };
    this.bridge.openSubWindow(entry.slug, token, {}, this.app.user, this.app.branch, at);
  }

  async openNotificationList(event: Event): Promise<void> {
    this.menuIndex.set(0);
    // Loaded on first use, which keeps the notification list out of the code that the sidebar
    // needs at start.
    const { Notification } = await import('../../notifications');
    const options = {
      component: Notification,
      event,
      side: 'right',
      alignment: 'start',
      showBackdrop: false,
      arrow: false,
    } as const;
    const closed = await this.popovers.create<{ viewAll?: boolean }>(options, 'notification-popover');
    if (closed?.viewAll) await this.gotoNotifications();
  }

  /**
   * Bound to keydown, where preventDefault still stops the arrows from scrolling. If the bar is
   * not yet active, the first key only activates it; the next one moves the mark or opens the
   * entry. F9 steps forward like ArrowDown.
   */
  onKeyUpEvent(event: KeyboardEvent): void {
    if (!MENU_KEYS.includes(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!this.activeKey()) this.activeKey.set(true);
    else if (event.key === 'ArrowUp') this.previousMenu();
    else if (event.key !== 'Enter') this.nextMenu();
    else this.openMarked();
  }

  onFocusOut(event: FocusEvent): void {
    // When focus goes to nothing, relatedTarget is null and contains answers false, so the keys
    // are released then too. Moving between elements inside the bar keeps them.
    if (!this.element.nativeElement.contains(event.relatedTarget as Node | null)) this.activeKey.set(false);
  }

  /** Marks the entry of the present address. */
  updateMenu(): void {
    const entry = entryOfAddress(this.router.url);
    if (entry) this.mark(entry.slug, entry.index);
  }

  nextMenu(): void {
    // Wraps from the last entry to 0. A negative index, as indexOf gives for a missing slug,
    // counts as 0 and leads to 1.
    this.menuIndex.update(index => (Math.max(0, index) + 1) % ENTRIES.length);
  }

  previousMenu(): void {
    // From 0 or below it wraps to ENTRIES.length - 1; from 3 it goes to 2.
    this.menuIndex.update(index => (index > 0 ? index : ENTRIES.length) - 1);
  }

  /**
   * Puts count, names and logo text together; an empty count or name drops out along with its
   * brackets or bar. Without a profile badge in the view the title stays untouched.
   */
  async updateTitle(): Promise<void> {
    const profile = this.profile();
    if (!profile) return;
    const count = badgeText(this.numNotifications());
    const names = profile.getTitle();
    const logo = this.i18n.text('app.logo');
    this.windowTitle.setTitle(`${count && `(${count}) `} ${names && `${names} | `}${logo}`);
  }

  watchTodayReceipts(branchId: string): void {
    const uid = this.auth.user?.uid;
    if (this.isWatchTodayReceipts || !uid) return;
    this.isWatchTodayReceipts = true;
    this.store.dispatch(ReceiptActions.watchTodayReceipts({ uid, branchId }));
  }

  watchNotifications(branchId: string): void {
    if (this.isWatchNotifications || !this.auth.user?.uid) return;
    this.isWatchNotifications = true;
    this.notifications.watchNotifications(branchId);
  }

  /**
   * Ends both watches and may be called when none is running. The flags clear at once, without
   * waiting for the notification service to answer.
   */
  unwatch(): void {
    this.notifications.unwatchNotifications().subscribe();
    this.store.dispatch(ReceiptActions.unwatchTodayReceipts());
    this.isWatchNotifications = this.isWatchTodayReceipts = false;
  }

  /**
   * Enter on the bell goes straight to the notifications page, not to the popover of
   * openNotificationList. A position outside ENTRIES opens nothing.
   */
  private openMarked(): void {
    const entry = ENTRIES[this.menuIndex()];
    if (entry === this.bell) void this.gotoNotifications();
    else if (entry) void this.onClickNav(entry);
  }

  private async gotoNotifications(): Promise<void> {
    if (await this.router.navigateByUrl('/notifications', { replaceUrl: true })) this.currentView.set('notifications');
  }

  /** Resolves true when the page has changed. */
  private async goto(entry: SidebarEntry): Promise<boolean> {
    // Stands before the check for a user because gotoSetting has its own answer for someone signed
    // out.
    if (entry.slug === 'setting') return this.gotoSetting();
    if (!this.auth.user) return false;
    if (entry.slug === 'stats') return this.gotoStats();
    // replaceUrl keeps moves between main pages from piling up in the history.
    const changed = await this.router.navigateByUrl(`/${entry.slug}`, { replaceUrl: true });
    if (changed) this.app.view = entry.view;
    return changed;
  }

  /**
   * Signed-out users get the sign-in dialog and anonymous ones the guest dialog. Neither is
   * awaited, and false tells onClickNav that no page has changed.
   */
  private async gotoSetting(): Promise<boolean> {
    if (!this.auth.user) void this.authUI.openAuthModal();
    else if (this.auth.user.isAnonymous) void this.authUI.openGuestModal();
    else return this.router.navigateByUrl('/setting', { replaceUrl: true });
    return false;
  }

  /**
   * Resolves false in every case, since the statistics open outside the app; that is why it moves
   * menuIndex itself. Without an address it only tells the user so, and without a host channel
   * nothing is sent.
   */
  private async gotoStats(): Promise<false> {
    this.menuIndex.set(navigatorSlugList.indexOf('stats'));
    const url = siteAddress('statistics');
    if (!url) {
      await this.alerts.tell(this.i18n.text('sidebar.stats_alert.not_available'));
      return false;
    }
    const agreed = await this.alerts.ask({
      header: this.i18n.text('sidebar.stats_alert.header'),
      message: this.i18n.text('sidebar.stats_alert.message'),
      submit: this.i18n.text('sidebar.stats_alert.submit'),
    });
    if (agreed) this.bridge.hostChannel?.send('app-external-window', { url });
    return false;
  }

  /**
   * The DestroyRef is passed explicitly because this runs in ngAfterViewInit, outside an injection
   * context, where takeUntilDestroyed could not find one itself.
   */
  private until<Value>() {
    return takeUntilDestroyed<Value>(this.destroyed);
  }
}
