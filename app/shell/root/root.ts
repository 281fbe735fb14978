import {
  Component,
  HostListener,
  type OnDestroy,
  type OnInit,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { NavController, Platform } from '@ionic/angular';
import { Store } from '@ngrx/store';
import type { MainWindowInit, SubWindowInit, SubWindowOptions } from '../../../contracts/channels';
import { DeviceInfo } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AuthServices, type CloudUser } from '../../platform/auth';
import { BuildSettings } from '../../platform/build-settings';
import { MenuService } from '../../platform/dialogs';
import { AppServices, type Branch, DesktopBridge, type StaffUser } from '../../platform/host';
import { KeypressService } from '../../platform/keyboard';
import { PreloaderService } from '../../platform/preloader';
import { SidebarService } from '../../platform/sidebar';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ShopActions, type StaffOrBranch } from '../../store';
import { Sidebar } from '../sidebar';
import { AuthUIService } from '../sign-in';
import { AccountStart } from './account-start';
import { AdminConsoleCommand } from './admin-console-command';
import { CashDrawerKey } from './cash-drawer-key';
import { deviceId } from './device-id';
import { LanguageStart } from './language-start';
import { LatestOnly } from './latest-only';
import { NetworkStage } from './network-stage';
import { Quit } from './quit';
import { StaffChoice } from './staff-choice';
import { UpdateOffers } from './update-offers';

const VERSION = '1.0.0';
const INIT_LIMIT = 3000;
const OUTSIDE =
  'ซาวันโตทำงานในหน้าต่างของโปรแกรมเท่านั้น โปรดเปิดจากโปรแกรม\n\nSavanto runs in its own window only. Please start the program, or build the pages for development.';
const EVERYTHING: Required<SubWindowOptions> = { database: true, auth: true, staff: true, sidebar: true };

/** The first component of every window: it finds out which window it is, and starts it. */
@Component({ selector: 'sv-root', standalone: false, templateUrl: './root.html', styleUrl: './root.css' })
export class Root implements OnInit, OnDestroy {
  readonly options = signal(EVERYTHING);
  readonly ready = signal(false);
  readonly ipcReady = signal(false);
  currentUID: string | undefined;
  ipcToInitTimeout: ReturnType<typeof setTimeout> | undefined;

  readonly app = inject(AppServices);
  readonly spinner = inject(SpinnerService);
  private readonly bridge = inject(DesktopBridge);
  private readonly auth = inject(AuthServices);
  private readonly authUI = inject(AuthUIService);
  private readonly alerts = inject(AlertServices);
  private readonly db = inject(LocalDatabase);
  private readonly i18n = inject(I18nService);
  private readonly keypress = inject(KeypressService);
  private readonly menus = inject(MenuService);
  private readonly navigation = inject(NavController);
  private readonly platform = inject(Platform);
  private readonly preloader = inject(PreloaderService);
  private readonly sidebar = inject(SidebarService);
  private readonly store = inject(Store);
  private readonly staff = inject(StaffChoice);
  private readonly language = inject(LanguageStart);
  private readonly network = inject(NetworkStage);
  private readonly account = inject(AccountStart);
  private readonly quit = inject(Quit);
  private readonly updates = inject(UpdateOffers);
  private readonly drawer = inject(CashDrawerKey);
  private readonly admin = inject(AdminConsoleCommand);
  private readonly shownSidebarElement = viewChild(Sidebar);

  readonly shownSidebar = computed(() => this.ready() && !this.sidebar.isHide);

  private mainStarted = false;
  private firstReady = true;
  private networkKnown: Promise<unknown> = Promise.resolve();
  // A change of account that arrives while the last one is still being handled waits for it; of several only the
  // newest counts.
  private readonly signInStates = new LatestOnly<{ user: CloudUser | null; appPath?: string }>(({ user, appPath }) =>
    this.onSignInState(user, appPath),
  );

  get spinnerText(): string {
    return this.app.spinnerText ?? '';
  }

  ngOnInit(): void {
    this.initializeApp().catch((error: unknown) => Logger.error('window not started', error));
  }

  ngOnDestroy(): void {
    this.app.resetSyncStatus();
  }

  async initializeApp(): Promise<void> {
    await this.platform.ready();
    this.app.syncSubject.subscribe(finished => {
      if (finished) this.handOver().catch((error: unknown) => Logger.error('hand-over', error));
    });
    const channel = this.bridge.hostChannel;
    if (channel) {
      this.startIPCToInitTimeout();
      channel.once('init', (_event, message) => void this.onInit(message));
    } else if (BuildSettings.production) {
      alert(OUTSIDE);
      return;
    } else {
      this.ipcReady.set(true);
      this.initialMainApp();
    }
    this.menus.initial(['contactSelector']);
    this.sidebar.hideSidebar(true);
  }

  /** The host's `init` may be lost: the window then starts as the main one. */
  startIPCToInitTimeout(): void {
    this.ipcToInitTimeout ??= setTimeout(() => {
      if (!this.ipcReady()) {
        this.ipcReady.set(true);
        this.initialMainApp();
      }
      this.ipcToInitTimeout = undefined;
    }, INIT_LIMIT);
  }

  initialMainApp(appPath?: string): void {
    if (this.mainStarted) return;
    this.mainStarted = true;
    void this.attempt('texts', this.language.initialTranslate());
    this.spinner.show();
    this.networkKnown = this.attempt('network', this.network.initialNetworkMonitor());
    this.quit.initialAppBeforeClose();
    this.initialPlatform();
    this.initialAppVersion();
    this.initialAuth().subscribe({
      next: user => this.signInStates.push({ user, appPath }),
      error: (error: unknown) => {
        Logger.error('sign-in state', error);
        this.signInStates.push({ user: null, appPath });
      },
    });
  }

  async initialSubApp(message: SubWindowInit): Promise<void> {
    if (!message.name) return;
    await this.attempt('texts', this.language.initialTranslate());
    this.initialPlatform();
    this.initialAppVersion();
    void this.attempt('network', this.network.initialNetworkMonitor());
    const options = { ...EVERYTHING, ...message.options };
    this.options.set(options);
    this.ready.set(true);
    this.app.sharedWindowsData = message.data ?? {};
    await this.navigation.navigateRoot(`/${message.name}`, { replaceUrl: true });
    const { stageName, userUID, token, user, branch } = message;
    if (!stageName || !userUID || !token || !user || !branch) return;
    if (options.database) await this.account.initialDatabase(userUID, this.db.secondaryWindow);
    if (options.auth) {
      this.initialAuth().subscribe();
      await this.account.initialApi();
      await this.account.initialCloud(userUID);
    }
    if (options.staff) {
      this.app.setUserAndBranch(user as StaffUser, branch as Branch);
      this.store.dispatch(
        ShopActions.setCurrentUserAndBranch({ user: user as StaffOrBranch, branch: branch as StaffOrBranch }),
      );
    }
    if (options.sidebar) this.menus.initial(['contactSelector']);
    this.store.dispatch(ShopActions.shopReady());
  }

  initialAuth() {
    return this.auth.initial();
  }

  initialPlatform(): void {
    const uuid = deviceId();
    DeviceInfo.uuid = uuid;
    this.app.deviceId = { uuid };
    this.app.info = { platform: 'desktop', userAgent: navigator.userAgent, language: navigator.language };
    this.app.isTablet = false;
  }

  initialAppVersion(): void {
    this.app.appVersion = VERSION;
  }

  openAuthModal(): void {
    this.sidebar.hideSidebar(true);
    void this.authUI.openAuthModal();
  }

  openDevTools(): void {
    this.bridge.hostChannel?.send('app-dev-tools');
  }

  @HostListener('window:beforeunload', ['$event'])
  onBeforeUnload(event: BeforeUnloadEvent): boolean {
    this.app.resetSyncStatus();
    if (this.bridge.isDesktopHost || !this.app.isConfirm) return true;
    event.preventDefault();
    return false;
  }

  private async onInit(message: MainWindowInit | SubWindowInit): Promise<void> {
    if (message.isMainWindow) {
      this.ipcReady.set(true);
      this.bridge.name = 'main';
      this.initialMainApp(message.appPath);
      return;
    }
    clearTimeout(this.ipcToInitTimeout);
    this.bridge.name = message.name;
    this.bridge.parentName = message.parentName;
    await this.attempt('auxiliary window', this.initialSubApp(message));
    this.ipcReady.set(true);
  }

  private async onSignInState(user: CloudUser | null, appPath?: string): Promise<void> {
    // Told twice of the same account: its database is open, and its open sales must not be cleared away.
    if (user && user.uid === this.currentUID && this.db.userUID === user.uid) return;
    this.sidebar.hideSidebar(true);
    this.ready.set(false);
    this.account.forgetFormerAccount();
    if (this.auth.isNewUser) {
      // By-products of a registration: the user signs in with the new account afterwards.
      localStorage.setItem('show_tooltip', 'true');
      this.bridge.hostChannel?.send('finished-splash-screen');
      return;
    }
    this.account.resetAllData();
    await this.attempt('start page', this.navigation.navigateRoot('/preload', { replaceUrl: true }));
    if (!user) return this.showSignIn();
    try {
      await this.openAccount(user.uid, appPath);
    } catch (error) {
      Logger.error('account not opened', error);
      await this.failToOpen();
    }
  }

  private showSignIn(): void {
    this.currentUID = undefined;
    this.db.clearInstance();
    this.preloader.dismiss();
    this.bridge.hostChannel?.send('finished-splash-screen');
    this.bridge.hostChannel?.send('main-user-logout');
    setTimeout(() => {
      void this.authUI.openAuthModal('login', false);
      this.spinner.hide();
    }, 300);
  }

  private async openAccount(account: string, appPath?: string): Promise<void> {
    await this.authUI.dismissAuthModal();
    this.preloader.present();
    this.spinner.hide();
    this.ready.set(true);
    this.bridge.hostChannel?.send('finished-splash-screen');
    await this.networkKnown;
    const isOnline = () => this.app.appStage.stage === 'online';
    if (isOnline() && !(await this.account.hasSyncStatus(account)) && isOnline()) {
      this.preloader.dismiss();
      await this.account.forceToOfflineMode();
      this.preloader.present();
    }
    this.currentUID = account;
    this.bridge.hostChannel?.send('init', { userUID: account });
    this.app.setConfirmToClose(true);
    if (!(await this.account.initialDatabase(account, undefined, appPath))) return this.failToOpen();
    await this.attempt('texts', this.language.initialTranslate(account));
    await this.attempt('cloud', this.account.initialCloud(account));
    // The pull goes its own way through the host; the REST API's token is there when the first call needs it.
    if (isOnline()) void this.account.initialApi(true);
    if (BuildSettings.sync) await this.navigation.navigateRoot('/database_sync', { replaceUrl: true });
  }

  private async failToOpen(): Promise<void> {
    this.currentUID = undefined;
    this.preloader.dismiss();
    this.app.setConfirmToClose(false);
    await this.alerts.error(`${await this.i18n.getText('app.sync_error', { name: '' })} [101.2001]`);
    if (this.bridge.hostChannel) this.bridge.hostChannel.send('main-close');
    else location.reload();
  }

  /** The database is up to date: to the sale screen, or first to the question who works here. */
  private async handOver(): Promise<void> {
    this.store.dispatch(ShopActions.requestProfile());
    try {
      const choice = await this.staff.checkUserProfileToOpenBranchModal();
      if (!choice || choice.branch.rememberStaff === false) {
        this.sidebar.hideSidebar(true);
        await this.navigation.navigateRoot('/profile', { replaceUrl: true });
        return;
      }
      this.app.setUserAndBranch(choice.user, choice.branch);
      this.store.dispatch(ShopActions.setCurrentUserAndBranch(choice));
      await this.navigation.navigateRoot('/pos', { replaceUrl: true });
      this.sidebar.hideSidebar(false);
      this.admin.install();
    } finally {
      // Whatever comes of it, the window takes clicks again.
      this.appReady();
    }
  }

  private appReady(): void {
    this.ready.set(true);
    this.updates.initialApp = false;
    if (this.firstReady) {
      this.initialGlobalKeyPress();
      this.updates.initialAppUpdater();
    }
    this.firstReady = false;
    this.store.dispatch(ShopActions.shopReady());
    setTimeout(() => this.preloader.dismiss(), 300);
    this.updates.checkOnce();
  }

  private initialGlobalKeyPress(): void {
    this.keypress.watch().subscribe(event => {
      if (!event || (event.key !== 'F9' && event.key !== 'F12')) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'F12') return void this.attempt('cash drawer', this.drawer.openCashDrawer());
      this.shownSidebarElement()?.focus();
      this.shownSidebarElement()?.activeKey.set(true);
    });
  }

  private async attempt<Result>(what: string, work: Promise<Result>): Promise<Result | undefined> {
    try {
      return await work;
    } catch (error) {
      Logger.warn(what, error);
      return undefined;
    }
  }
}
