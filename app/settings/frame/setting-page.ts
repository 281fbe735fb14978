/*
 * Frames the settings pages with the current branch, its picture, the menu and the logout. The
 * menu marks its entry from finished navigations, not from clicks, and each choice goes through
 * the router. The picture follows the branch in the store. Logging out passes a fixed chain of
 * checks, the last of which asks the page open in the outlet about its unsaved changes.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterOutlet } from '@angular/router';
import type { ViewDidEnter } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { storefrontOutline } from 'ionicons/icons';
import { filter, map } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { AccountExit } from '../../access';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import { ShopServices } from '../../services/people';
import { selectCurrentBranch } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { SettingsFormPage } from '../form';
import { type SettingNav, createNavs } from './setting-navigation';

addIcons({ storefrontOutline });

const SIDEBAR_POSITION = 8;

/** The branch, the menu and the way out, beside the settings page that the address names. */
@Component({
  selector: 'sv-setting-page',
  imports: [SharedCommonModule, RouterOutlet],
  templateUrl: './setting-page.html',
  styleUrl: './setting-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingPage implements ViewDidEnter {
  private readonly router = inject(Router);
  private readonly app = inject(AppServices);
  private readonly shop = inject(ShopServices);
  private readonly sidebar = inject(SidebarService);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly exit = inject(AccountExit);
  /**
   * Filled once the view exists, and a read before that throws; it is read only on the way out.
   */
  private readonly outlet = viewChild.required(RouterOutlet);

  protected readonly settingNavGroups = createNavs();
  protected readonly userName = inject(AuthServices).user?.email ?? '';
  protected readonly branch = inject(Store).selectSignal(selectCurrentBranch);
  /**
   * False while no branch is known, although the picture below then falls back to the main branch.
   */
  protected readonly isMainBranch = computed(() => this.branch()?._id === MAIN_BRANCH);
  protected readonly picture = signal('');
  /** Follows the address, so an entry whose way a guard has refused is never marked. */
  protected readonly currentSettingLink = toSignal(
    this.router.events.pipe(
      filter(event => event instanceof NavigationEnd),
      map(({ urlAfterRedirects }) => linkOf(urlAfterRedirects)),
    ),
    { initialValue: linkOf(this.router.url) },
  );

  constructor() {
    // Runs again when the branch changes. The cleanup first marks the old request as outdated, so
    // a late answer cannot replace the newer picture, and then waits for its address before
    // revoking it, since an address that arrives late would otherwise stay in memory.
    effect(onCleanup => {
      let isCurrent = true;
      const loaded = this.shop.loadAvatarURL({ _id: this.branch()?._id ?? MAIN_BRANCH });
      void loaded.then(address => isCurrent && this.picture.set(address));
      onCleanup(() => {
        isCurrent = false;
        void loaded.then(address => URL.revokeObjectURL(address));
      });
    });
  }

  /**
   * Ionic calls this on each entry, also when it shows a kept page again and no constructor runs.
   */
  ionViewDidEnter(): void {
    this.sidebar.setMenuIndex('setting', SIDEBAR_POSITION);
  }

  protected async selectSettingMethod({ link }: SettingNav): Promise<void> {
    // Replaces the history entry, so going back does not step through the settings pages visited
    // before.
    await this.router.navigateByUrl(`/${link}`, { replaceUrl: true });
  }

  /**
   * The order matters: connection, question, unsaved changes, and only then the exit. By that time
   * dropChanges has reloaded a changed form, so after a failed exit the move to /setting finds
   * nothing unsaved to ask about.
   */
  protected async logout(): Promise<void> {
    if (this.app.appStage.stage !== 'online')
      return void this.toast.danger('โปรดเชื่อมต่ออินเทอร์เน็ต ก่อนดำเนินการออกจากระบบ');
    if (!(await this.logoutConfirmation()) || !(await this.mayLeaveOpenPage())) return;
    if (await this.exit.leave()) return;
    void this.toast.danger(`${this.i18n.text('main_profile.alert.please_try_again_later')} [116.004]`);
    await this.router.navigateByUrl('/setting', { replaceUrl: true });
  }

  private logoutConfirmation(): Promise<boolean> {
    return this.alerts.ask({
      header: 'ออกจากระบบ',
      message: 'คุณต้องการออกจากระบบการใช้งานซาวันโตใช่หรือไม่?',
      submit: 'ออกจากระบบ',
      danger: true,
    });
  }

  /** Asked before anything is undone: whoever stays with unsaved changes stays signed in. */
  private async mayLeaveOpenPage(): Promise<boolean> {
    const outlet = this.outlet();
    // Reading the outlet's component throws while no page is active.
    const page = outlet.isActivated ? outlet.component : undefined;
    // Pages without a form, such as the policies, have nothing to lose.
    return page instanceof SettingsFormPage ? page.dropChanges() : true;
  }
}

/**
 * Brings an address into the form of SettingNav.link: "/setting/pos?tab=1#top" becomes
 * "setting/pos".
 */
const linkOf = (address: string) =>
  address
    .replace(/[?#].*/, '')
    .split('/')
    .filter(Boolean)
    .join('/');
