/*
 * Turns the outcome emitted by the profile chooser into either a sign-in at the counter or a way
 * to a guarded page. Outcomes enter through onSubmit, which lets one run at a time and catches
 * failures; carryOut then picks the route by submitType. Sign-in writes the chosen user and branch
 * to the app and the store before it opens the sale screen. The other ways mostly pass the lock
 * page first, leaving a callback in the store that issues a pass and opens the target once
 * unlocking is completed.
 */
import { type AfterViewInit, ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute, Router, type UrlTree } from '@angular/router';
import { NavController } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { Requests, ShopActions } from '../../store';
import { SharedListModule } from '../../widgets/shared';
import { AccountExit } from '../account-exit';
import { LockPass } from '../lock-pass';
import { BranchComponent, type ProfileOutcome } from './branch-component';
import { isLeader } from './profiles';

/** Where a staff member takes over the counter, and from where profiles are managed. */
@Component({
  selector: 'sv-profile-page',
  templateUrl: './profile-page.html',
  imports: [SharedListModule, BranchComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfilePage implements AfterViewInit {
  readonly isLoading = signal(false);

  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly navigation = inject(NavController);
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly spinner = inject(SpinnerService);
  private readonly sidebar = inject(SidebarService);
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly pass = inject(LockPass);
  private readonly exit = inject(AccountExit);
  private readonly chooser = viewChild(BranchComponent);
  /**
   * True while an outcome is being carried out; a plain field, since the template has no need to
   * follow it.
   */
  private working = false;

  constructor() {
    this.bridge.hostChannel?.send('main-close-all-sub-windows', {});
  }

  ionViewWillEnter(): void {
    this.app.view = 'profile';
    this.sidebar.hideSidebar(true);
  }

  /**
   * The chooser is a view child, so it can be asked for its forms only from this hook on. Route
   * data of type 'user' or 'branch' opens the matching form; with other data the chooser stays as
   * it is.
   */
  ngAfterViewInit(): void {
    // Before anything is painted: the form must not come after a glimpse of the tiles.
    queueMicrotask(() => {
      const type = this.route.snapshot.data['type'];
      if (type === 'user') this.chooser()?.gotoAddUser();
      if (type === 'branch') this.chooser()?.gotoAddBranch();
    });
  }

  async onSubmit(outcome: ProfileOutcome): Promise<void> {
    // A second outcome, such as a double tap, is dropped rather than queued while the first is
    // still running.
    if (this.working) return;
    this.working = true;
    try {
      await this.carryOut(outcome);
    } catch (error) {
      Logger.error('staff page', outcome.submitType ?? 'sign in', error);
      // A failed sign-in leaves the loading state on, as signIn clears it only at its successful
      // end, so it has to be cleared here.
      this.isLoading.set(false);
      await this.toast.danger(this.i18n.text('profile.invalid.unknown'));
    } finally {
      this.working = false;
    }
  }

  async logout(): Promise<void> {
    // Leaving needs the 'online' stage; in any other stage a toast explains the refusal and no
    // question is asked.
    if (this.app.appStage.stage !== 'online')
      return void (await this.toast.danger(this.i18n.text('profile.page.toast.offline')));
    const agreed = await this.alerts.ask({
      header: this.i18n.text('profile.page.alert.header'),
      message: this.i18n.text('profile.page.alert.message'),
      submit: this.i18n.text('profile.page.alert.submit'),
      danger: true,
    });
    if (agreed) await this.exit.leave();
  }

  /**
   * Chooses by submitType: 'newpin' and 'manage' act on the given record, any other non-empty
   * value adds a profile, and a missing one means signing in.
   */
  private async carryOut({ submitType, user, branch }: ProfileOutcome): Promise<void> {
    if (submitType === 'newpin') {
      if (!user) return;
      const target = this.router.createUrlTree(['/user/newpin', user._id]);
      // An owner who has no PIN yet has nothing to protect; the page itself makes sure of that.
      if (isLeader(user) && !user.pin) await this.open(target);
      else await this.openThroughLock(target);
    } else if (submitType === 'manage') {
      // The user wins when both records are given: user 'u1' with branch 'b1' leads to
      // /user/manage/u1.
      const id = user?._id ?? branch?._id;
      if (id) await this.openThroughLock(this.router.createUrlTree(['/user/manage', id]));
      else Logger.warn('nothing to manage');
    } else if (submitType) {
      this.isLoading.set(true);
      await this.openThroughLock(
        this.router.createUrlTree([submitType === 'addProfile' ? '/profile/user' : '/profile/branch']),
      );
    } else await this.signIn({ user, branch });
  }

  private async signIn({ user, branch }: ProfileOutcome): Promise<void> {
    this.isLoading.set(true);
    this.spinner.show();
    try {
      // Without a chosen branch the sign-in falls back to a bare record holding just the main
      // branch's id.
      const place = branch ?? { _id: MAIN_BRANCH };
      this.app.setUserAndBranch(user, place);
      // The next start reads the choice: the sale screen opens when it is on disk.
      const choice = ShopActions.setCurrentUserAndBranch({ user: user ?? null, branch: place });
      // Waiting for the completed action keeps the sale screen from opening ahead of the stored
      // choice.
      await this.requests.ask(choice, ShopActions.setCurrentUserAndBranchCompleted);
      await this.open('/pos');
      this.bridge.hostChannel?.send('main-hand-over');
      this.isLoading.set(false);
    } finally {
      this.spinner.hide();
    }
  }

  /**
   * Opens the lock page first and registers the way onwards afterwards. If that navigation yields
   * false, no callback is left in the store and the loading state ends here.
   */
  private async openThroughLock(target: UrlTree): Promise<void> {
    if (!(await this.open('/lock'))) return this.isLoading.set(false);
    const whenUnlockProfileCompleted = () => {
      // The pass is issued for the exact serialized address before navigating, so it is already in
      // place when the target's guards run.
      this.pass.issue(this.router.serializeUrl(target));
      void this.open(target);
    };
    this.store.dispatch(ShopActions.setUnlockProfileMethod({ whenUnlockProfileCompleted }));
  }

  /**
   * Replaces the history entry, so going back does not return to the page that was left.
   */
  private open(target: string | UrlTree): Promise<boolean> {
    return this.navigation.navigateRoot(target, { replaceUrl: true });
  }
}
