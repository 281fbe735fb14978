/*
 * Starts a window: it waits for the platform, asks the host which window this is, and takes the
 * main or the auxiliary path. In the main window each sign-in state passes one at a time through
 * `onSignInState`, which opens the account's database and moves on to the sync page. A finished
 * sync then sets off `handOver`, which puts staff and branch in place and shows the sale screen,
 * or the profile page when nobody is remembered. `currentUID` and `ready` carry the state between
 * these steps, and `attempt` keeps a failed step from ending the chain.
 */
import { Component, HostListener, type OnDestroy, type OnInit, computed, inject, signal } from '@angular/core';
import {
  NavController,
  Platform,
  IonApp,
  IonRouterOutlet,
  IonContent,
  IonIcon,
  IonButton,
  IonSpinner,
} from '@ionic/angular';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { concatMap } from 'rxjs';
import type { MainWindowInit, SubWindowInit, SubWindowOptions } from '../../../contracts/channels';
import { DeviceInfo } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AuthServices, type CloudUser } from '../../platform/auth';
import { BuildSettings } from '../../platform/build-settings';
import {
  AppServices,
  type Branch,
  DesktopBridge,
  MenuBarComponent,
  programVersion,
  type StaffUser,
} from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { SidebarService } from '../../platform/sidebar';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ShopActions, type StaffOrBranch } from '../../store';
import { ContactSelector } from '../../widgets/contact-selector';
import { Preloader } from '../preloader';
import { Sidebar } from '../sidebar';
import { AuthUIService } from '../sign-in';
import { AccountStart } from './account-start';
import { AdminConsoleCommand } from './admin-console-command';
import { deviceId } from './device-id';
import { GlobalKeys } from './global-keys';
import { LanguageStart } from './language-start';
import { NetworkStage } from './network-stage';
import { Quit } from './quit';
import { RollbackNotice } from './rollback-notice';
import { StaffChoice } from './staff-choice';
import { UpdateOffers } from './update-offers';

/**
 * Milliseconds the main window waits for the host's `init` message before it starts without one.
 */
const INIT_LIMIT = 3000;
const OUTSIDE =
  'ซาวันโตทำงานในหน้าต่างของโปรแกรมเท่านั้น โปรดเปิดจากโปรแกรม\n\nSavanto runs in its own window only. Please start the program, or build the pages for development.';
/**
 * The main window keeps these values; an auxiliary window lays its own over them. A message with
 * `{ sidebar: false }` still gets database, auth and staff.
 */
const EVERYTHING: Required<SubWindowOptions> = { database: true, auth: true, staff: true, sidebar: true };

/** The first component of every window: it finds out which window it is, and starts it. */
// An `OnPush` root would keep the pages that change a receipt in place from being checked.
// eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
@Component({
  selector: 'sv-root',
  templateUrl: './root.html',
  styleUrl: './root.css',
  imports: [
    MenuBarComponent,
    IonApp,
    Sidebar,
    IonRouterOutlet,
    ContactSelector,
    IonContent,
    IonIcon,
    IonButton,
    Preloader,
    IonSpinner,
    TranslatePipe,
  ],
})
export class Root implements OnInit, OnDestroy {
  readonly options = signal(EVERYTHING);
  /**
   * False while an account is being changed, which also takes the sidebar away through
   * `shownSidebar`.
   */
  readonly ready = signal(false);
  readonly ipcReady = signal(false);
  /**
   * Set just before the database is opened, and cleared on sign-out and on a failed opening, so
   * that the same account can be opened again afterwards.
   */
  currentUID: string | undefined;

  readonly app = inject(AppServices);
  readonly auth = inject(AuthServices);
  readonly spinner = inject(SpinnerService);
  private readonly bridge = inject(DesktopBridge);
  private readonly authUI = inject(AuthUIService);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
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
  private readonly rollback = inject(RollbackNotice);
  private readonly keys = inject(GlobalKeys);
  private readonly admin = inject(AdminConsoleCommand);

  readonly shownSidebar = computed(() => this.ready() && !this.sidebar.isHide);
  /**
   * Started early and awaited late: `openAccount` must not read the stage before the first network
   * check is through.
   */
  private networkKnown: Promise<unknown> | undefined;

  ngOnInit(): void {
    void this.attempt('window', this.initializeApp());
  }

  ngOnDestroy(): void {
    this.app.resetSyncStatus();
  }

  async initializeApp(): Promise<void> {
    await this.platform.ready();
    // A production build in a plain browser stops here: no listener is set, no account opened, and
    // `ipcReady` stays false.
    if (!this.bridge.isDesktopHost && BuildSettings.production) return alert(OUTSIDE);
    this.initialPlatform();
    // Not awaited, so the question to the host doesn't wait for the network.
    this.networkKnown = this.network.initialNetworkMonitor();
    const init = await this.hostInit();
    if (init && !init.isMainWindow) await this.attempt('auxiliary window', this.initialSubApp(init));
    else this.initialMainApp(init?.appPath);
    // For an auxiliary window this comes after its whole start, even a failed one; for the main
    // window as soon as its listeners stand, before any account is open.
    this.ipcReady.set(true);
  }

  /**
   * The listeners for a finished sync are in place before the first sign-in state can set one off.
   * Each state runs inside `attempt`, so an account that fails doesn't end the subscription, and
   * the next sign-in is still handled.
   */
  initialMainApp(appPath?: string): void {
    this.bridge.name = 'main';
    this.spinner.show();
    this.quit.initialAppBeforeClose();
    this.app.syncSubject.subscribe(() => void this.attempt('hand-over', this.handOver()));
    this.rollback.follow();
    // A change of account that arrives while the last one is still being handled waits for it.
    this.auth
      .initial()
      .pipe(concatMap(user => this.attempt('sign-in state', this.onSignInState(user, appPath))))
      .subscribe();
  }

  /**
   * The page comes first, the account after it. The identity is taken over from the message, so
   * nobody signs in or chooses staff here.
   */
  async initialSubApp(message: SubWindowInit): Promise<void> {
    const { name, stageName, parentName, userUID, token, user, branch, data } = message;
    if (!name) return;
    this.bridge.name = name;
    this.bridge.parentName = parentName;
    const options = { ...EVERYTHING, ...message.options };
    this.options.set(options);
    this.ready.set(true);
    // Before the navigation, so that the page finds its data when it is created.
    this.app.sharedWindowsData = data ?? {};
    await this.navigation.navigateRoot(`/${name}`, { replaceUrl: true });
    // Without the full identity the window just shows its page: no database, no cloud, and no
    // `shopReady`.
    if (!stageName || !userUID || !token || !user || !branch) return;
    // The database is opened before the cloud is started and before `shopReady` tells the store
    // that work can begin.
    if (options.database) await this.account.initialDatabase(userUID, true);
    if (options.auth) {
      this.auth.initial().subscribe();
      await this.account.initialApi();
      await this.account.initialCloud(userUID);
    }
    if (options.staff) this.setStaff(user as StaffOrBranch, branch as StaffOrBranch);
    this.store.dispatch(ShopActions.shopReady());
  }

  openAuthModal(): void {
    this.sidebar.hideSidebar(true);
    void this.authUI.openAuthModal();
  }

  openDevTools(): void {
    this.bridge.hostChannel?.send('app-dev-tools');
  }

  /**
   * The desktop host gets no browser question here. In a browser, `preventDefault` makes the
   * browser ask before the page is left, as long as `isConfirm` is set.
   */
  @HostListener('window:beforeunload', ['$event'])
  onBeforeUnload(event: BeforeUnloadEvent): boolean {
    this.app.resetSyncStatus();
    if (this.bridge.isDesktopHost || !this.app.isConfirm) return true;
    event.preventDefault();
    return false;
  }

  /** The window grows only when the logo has left it: its last picture stays in the corner until the next is drawn. */
  private finishSplash(): void {
    document.documentElement.classList.add('started');
    // The first callback runs before the next picture is drawn, the second one frame later. By
    // then a picture with the class `started` has been drawn, and the host may act on it.
    requestAnimationFrame(() => requestAnimationFrame(() => this.bridge.hostChannel?.send('finished-splash-screen')));
  }

  /**
   * Has to run before any account is opened: `openAccount` sends `DeviceInfo.uuid` to the host.
   */
  private initialPlatform(): void {
    const uuid = deviceId();
    DeviceInfo.uuid = uuid;
    this.app.deviceId = { uuid };
    this.app.info = { platform: 'desktop', userAgent: navigator.userAgent, language: navigator.language };
    this.app.isTablet = false;
    this.app.appVersion = programVersion();
  }

  /** Which window the host says this is. Its word may be lost: the main window then starts without it. */
  private hostInit(): Promise<MainWindowInit | SubWindowInit | undefined> {
    // The first `resolve` counts. If the message comes after 3.5 seconds, the main window has
    // already started with `undefined`, and the late word changes nothing.
    return new Promise(resolve => {
      const { hostChannel, isMainWindow } = this.bridge;
      if (!hostChannel) return resolve(undefined);
      hostChannel.once('init', (_event, message) => resolve(message));
      // An auxiliary window has no such limit: without the message it knows neither its name nor
      // its account.
      if (isMainWindow) setTimeout(() => resolve(undefined), INIT_LIMIT);
    });
  }

  /**
   * Clears away the former account before anything of the next one is opened. `null` means signed
   * out and ends at the login dialog; a user goes on to `openAccount`. An error there leads to the
   * same message as a database that won't open.
   */
  private async onSignInState(user: CloudUser | null, appPath?: string): Promise<void> {
    // Told twice of the same account: its database is open, and its open sales must not be cleared away.
    if (user && user.uid === this.currentUID && this.account.isOpen(user.uid)) return;
    this.sidebar.hideSidebar(true);
    this.ready.set(false);
    this.account.forgetFormerAccount();
    if (this.auth.isNewUser) {
      // By-products of a registration: the user signs in with the new account afterwards.
      localStorage.setItem('show_tooltip', 'true');
      // The splash screen has to end on this way out too, since neither `openAccount` nor the
      // sign-out is reached.
      this.finishSplash();
      return;
    }
    this.account.resetAllData();
    if (user) this.preloader.present();
    this.spinner.hide();
    // A navigation that fails is logged, and the account is opened all the same.
    await this.attempt('start page', this.navigation.navigateRoot('/preload', { replaceUrl: true }));
    if (!user) return this.forceLogoutAndDestroyDatabase();
    try {
      await this.openAccount(user.uid, appPath);
    } catch (error) {
      Logger.error('account not opened', error);
      await this.failToOpen();
    }
  }

  private forceLogoutAndDestroyDatabase(): void {
    // Without this, the same user signing in again could be taken for a repeated message and
    // skipped.
    this.currentUID = undefined;
    this.account.dropDatabase();
    this.preloader.dismiss();
    this.finishSplash();
    this.bridge.hostChannel?.send('main-user-logout');
    this.bridge.hostChannel?.send('main-first-page');
    void this.authUI.openAuthModal('login', false);
  }

  private async openAccount(account: string, appPath?: string): Promise<void> {
    await this.authUI.dismissAuthModal();
    this.ready.set(true);
    this.finishSplash();
    await this.networkKnown;
    // A function, not a value: the stage can change during every `await` below, so it is read
    // afresh each time.
    const isOnline = () => this.app.appStage.stage === 'online';
    // Asked again after the wait: if the line drops while the sync status is being read, the
    // second look gives false and the offline step is left out.
    if (isOnline() && !(await this.account.hasSyncStatus(account)) && isOnline()) {
      this.preloader.dismiss();
      // Nobody may be there to answer: a new version must not lose its trial over that.
      this.bridge.hostChannel?.send('main-first-page');
      await this.account.forceToOfflineMode();
    }
    // Set before the opening, so that a second message about this account can be recognised;
    // `failToOpen` takes it back.
    this.currentUID = account;
    this.bridge.hostChannel?.send('init', { userUID: account, deviceId: DeviceInfo.uuid });
    this.app.setConfirmToClose(true);
    // An opening can fail by answering false or by throwing. False ends here, an error in the
    // `catch` of `onSignInState`, and both reach `failToOpen`.
    if (!(await this.account.initialDatabase(account, false, appPath))) return this.failToOpen();
    this.bridge.hostChannel?.send('main-first-page');
    // Once more: the shop's picture can be read now.
    this.preloader.present();
    // Neither missing texts nor an unreachable cloud closes the account: the database is open, and
    // the start goes on.
    await this.attempt('texts', this.language.initialTranslate(account));
    await this.attempt('cloud', this.account.initialCloud(account));
    // The pull goes its own way through the host; the REST API's token is there when the first call needs it.
    if (isOnline()) void this.account.initialApi(true);
    if (BuildSettings.sync) await this.navigation.navigateRoot('/database_sync', { replaceUrl: true });
  }

  private async failToOpen(): Promise<void> {
    this.currentUID = undefined;
    this.preloader.dismiss();
    // Taken back before the window is closed or reloaded below, which happens once the message has
    // been answered.
    this.app.setConfirmToClose(false);
    await this.alerts.error(`${this.i18n.text('app.sync_error', { name: '' })} [101.2001]`);
    if (this.bridge.hostChannel) this.bridge.hostChannel.send('main-close');
    else location.reload();
  }

  /** The database is up to date: to the sale screen, or first to the question who works here. */
  private async handOver(): Promise<void> {
    this.store.dispatch(ShopActions.requestProfile());
    try {
      const choice = await this.staff.checkUserProfileToOpenBranchModal();
      // Only an explicit `false` asks again; a branch where `rememberStaff` is undefined goes
      // straight to the sale screen. The `return` below still passes through `finally`.
      if (!choice || choice.branch.rememberStaff === false) {
        this.sidebar.hideSidebar(true);
        await this.navigation.navigateRoot('/profile', { replaceUrl: true });
        return;
      }
      // Staff and branch are set before the navigation, so the sale screen opens with both known.
      this.setStaff(choice.user, choice.branch);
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
    // True for the first hand-over only. Later ones, after a change of account for instance, must
    // not register the keys and the update listener a second time.
    if (this.updates.initialApp) {
      this.updates.initialApp = false;
      this.keys.initialGlobalKeyPress();
      this.updates.initialAppUpdater();
    }
    this.store.dispatch(ShopActions.shopReady());
    this.preloader.dismiss();
  }

  /**
   * The two are kept in two places, the app service and the store, and have to change together.
   */
  private setStaff(user: StaffOrBranch, branch: StaffOrBranch): void {
    this.app.setUserAndBranch(user as StaffUser, branch as Branch);
    this.store.dispatch(ShopActions.setCurrentUserAndBranch({ user, branch }));
  }

  /** A step whose failure must not end the start. */
  private async attempt<Result>(what: string, work: Promise<Result>): Promise<Result | undefined> {
    try {
      return await work;
    } catch (error) {
      Logger.warn(what, error);
      return undefined;
    }
  }
}
