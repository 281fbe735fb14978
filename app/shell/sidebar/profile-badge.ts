/*
 * Shows the staff member and the branch held in the store, and lets the counter change hands. Each
 * store change runs through `show`, which draws the record at once, adds its picture later and
 * reports the pair to the parent. `leaveProfile` doesn't touch the badge itself: it sets both to
 * null in the store, and the subscriptions empty the badge.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, type OnInit, inject, output, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { personCircle, storefrontOutline } from 'ionicons/icons';
import { AccountExit } from '../../access';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ShopServices } from '../../services/people';
import { ShopActions, type StaffOrBranch, selectCurrentBranch, selectCurrentUser } from '../../store';
import { NotificationServices } from '../../services/notifications';
import { SharedCommonModule } from '../../widgets/shared';

// Ionicons finds an icon by name only once it is registered, so this runs when the module is
// loaded.
addIcons({ personCircle, storefrontOutline });

interface Shown {
  record: StaffOrBranch | null;
  avatar: string;
}

const NOBODY: Shown = { record: null, avatar: '' };

/** Who works here and at which branch; a click lets somebody else take over. */
@Component({
  selector: 'sv-profile',
  templateUrl: './profile-badge.html',
  styleUrl: './profile-badge.css',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileBadge implements OnInit {
  readonly onUpdate = output<{ user: StaffOrBranch | null; branch: StaffOrBranch | null }>();
  readonly onNotFoundUser = output<object>();
  readonly onNotFoundBranch = output<object>();

  readonly user = signal(NOBODY);
  readonly branch = signal(NOBODY);

  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly shopServices = inject(ShopServices);
  private readonly notifications = inject(NotificationServices);
  private readonly exit = inject(AccountExit);
  private readonly sidebar = inject(SidebarService);
  private readonly spinner = inject(SpinnerService);
  private readonly destroyed = inject(DestroyRef);

  /**
   * The store hands over its present value on subscribing, so the badge is filled at once. The
   * branch comes first: if there is none, the first `onUpdate` goes out before the user has been
   * read.
   */
  ngOnInit(): void {
    this.store
      .select(selectCurrentBranch)
      .pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(branch => void this.show(this.branch, branch, () => this.onNotFoundBranch.emit({})));
    this.store
      .select(selectCurrentUser)
      .pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(user => void this.show(this.user, user, () => this.onNotFoundUser.emit({})));
  }

  /** The colour of the dot: the demo account, the cloud in reach, out of reach, not known yet. */
  get stage(): string {
    // The demo account comes before the stage: even when online it gives `demo`, and the tip reads
    // `sidebar.stage.demo`.
    if (this.auth.user?.isAnonymous) return 'demo';
    return this.app.appStage.stage ?? 'unknown';
  }

  /** What the badge is, and what its dot says. */
  get tip(): string {
    return `${this.i18n.text('sidebar.profile')} — ${this.i18n.text(`sidebar.stage.${this.stage}`)}`;
  }

  getTitle(): string {
    // A record without an id is left out along with its dash: staff "A" at branch "B" gives "A —
    // B", the branch alone gives "B".
    return [this.user().record, this.branch().record]
      .flatMap(record => (record?._id ? [record.name ?? ''] : []))
      .join(' — ');
  }

  async openProfile(): Promise<void> {
    const agreed = await this.alerts.ask({
      header: this.i18n.text('profile.component.alert.header'),
      message: this.i18n.text('profile.component.alert.message'),
      submit: this.i18n.text('profile.component.alert.submit'),
    });
    if (agreed) await this.leaveProfile();
  }

  /** The account stays signed in; only the person at the counter changes. */
  private async leaveProfile(): Promise<void> {
    // Holds just for the length of the change; `finally` takes it back even when a step fails.
    this.app.forceDeactivate = true;
    this.spinner.show();
    try {
      // First, because a failure here leaves the store as it was, and the same person stays on the
      // badge.
      await this.exit.forgetStaff();
      this.store.dispatch(ShopActions.setCurrentUserAndBranch({ user: null, branch: null }));
      this.notifications.resetNumNotification();
      await this.router.navigateByUrl('/profile', { replaceUrl: true });
      this.sidebar.hideSidebar(true);
    } finally {
      this.spinner.hide();
      this.app.forceDeactivate = false;
    }
  }

  /**
   * Runs separately for user and branch, and may overlap with an earlier call for the same place
   * while a picture is being read.
   */
  private async show(place: typeof this.user, record: StaffOrBranch | null, notFound: () => void): Promise<void> {
    if (!record?._id) {
      place.set(NOBODY);
      notFound();
    } else {
      // The name doesn't wait for the picture, and the former person's picture is gone at once.
      place.set({ record, avatar: '' });
      const avatar = await this.shopServices.loadAvatarURL(record).catch((error: unknown) => {
        Logger.warn('avatar not read', error);
        return '';
      });
      // Somebody else may have been chosen meanwhile.
      if (place().record === record) place.set({ record, avatar: typeof avatar === 'string' ? avatar : '' });
    }
    // Reads both signals afresh instead of passing on `record`, so a call that was overtaken still
    // reports who is shown now.
    this.onUpdate.emit({ user: this.user().record, branch: this.branch().record });
  }
}
