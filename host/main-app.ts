/*
 * Connects what the pages say to what the host does. A message from the link enters `receive`,
 * which either relays it to another window or lets `readers` check it and passes the payload to
 * the channel's handler. The handlers share the account object, which sub windows and backups read
 * as well, and they ask `shutdown` before they show a window. The constructor only puts the parts
 * together; `init` has to follow, as it subscribes to the link, starts the main window and the
 * splash screen, and sets the timer that shows the main window if its page never reports.
 */
import type { HostToPage } from '../contracts/channels';
import type { Backups } from './backup';
import { Devices, type DeviceParts } from './devices';
import { DEFAULT_LANG_CODE, type LangCode } from './i18n';
import { createMenuTemplate, type MenuActions } from './menu';
import { isServed, readers, readRelay, relayWindow, type Handlers } from './messages';
import { SafeShutdown, type ShutdownParts } from './safe-shutdown';
import { CustomerDisplay, type CustomerDisplayParts } from './windows/customer-display';
import { SplashScreen } from './windows/splash-screen';
import { SubWindows } from './windows/sub-windows';
import { WebWindow } from './windows/web-window';

export interface MainAppParts extends ShutdownParts, CustomerDisplayParts, DeviceParts {
  /** The application data folder; ends in "/". */
  appPath: string;
  /** Makes printing ready ahead of the first receipt. */
  warmPrinting(): Promise<void>;
  backups: Backups['serve'];
}

const MAIN = 'main_app';
const SPLASH_LIMIT = 10_000;
const PRINTING_PAUSE = 10_000;

/** The running program: its windows and what the pages ask of it. */
export class MainApp {
  readonly mainWindow: WebWindow;
  readonly customerDisplay: CustomerDisplay;
  readonly shutdown: SafeShutdown;
  /** What the host knows of the signed-in account; every sub window gets a copy. */
  sharedWindowObject: Record<string, unknown> = {};

  private readonly splashScreen: SplashScreen;
  private readonly subWindows: SubWindows;
  private readonly handlers: Handlers;
  private timeoutSplashScreen: NodeJS.Timeout | undefined;
  private printingTimer: NodeJS.Timeout | undefined;
  /**
   * True until the first `init` message. Later ones replace the account but do not open the
   * customer display again.
   */
  private isInit = true;

  constructor(private readonly parts: MainAppParts) {
    const language = () => this.currentLang;
    this.mainWindow = new WebWindow(MAIN, parts);
    this.splashScreen = new SplashScreen(this.mainWindow);
    // The account is passed as a function because the handlers replace the object instead of
    // changing it; a stored reference would keep the old account after a sign-out.
    this.subWindows = new SubWindows(parts, () => this.sharedWindowObject);
    const isSignedIn = () => !!this.sharedWindowObject['userUID'];
    this.customerDisplay = new CustomerDisplay(parts, this.mainWindow, this.subWindows, isSignedIn);
    this.shutdown = new SafeShutdown(parts, this.mainWindow, this.subWindows, language);
    // `ownHandlers` is a field, so it exists before this body runs, and its functions reach
    // `shutdown` and the windows only when called. Its type leaves out the channels that Devices
    // serves, so the two sets complete each other and a channel without a handler is a type error.
    this.handlers = { ...this.ownHandlers, ...new Devices(parts, parts.server.link, language).handlers };
  }

  /** The language that the pages reported last: they may have stopped answering since. */
  get currentLang(): LangCode {
    return this.parts.store.get('app_language') === 'en-US' ? 'en-US' : DEFAULT_LANG_CODE;
  }

  /**
   * The link is subscribed to before the window starts, so the page's first message finds a
   * listener. `receive` catches its own errors, which is why its promise can be left alone.
   */
  init(): void {
    this.parts.server.link.on('message', (windowId, channel, data) => void this.receive(windowId, channel, data));
    this.mainWindow.init({
      ready: () => this.mainPageReady(),
      closing: () => void this.shutdown.closeButton(),
      // The window went without asking, or the browser has ended: nothing is left to refuse.
      closed: () => this.shutdown.beginSafeShutdown(),
    });
    this.splashScreen.init();
    this.startTimeoutSplashScreen();
  }

  /** A second start of the program brings the first one to the front. */
  comeForward(): void {
    if (!this.shutdown.hasBegun) void this.mainWindow.show();
  }

  /**
   * A page that has just loaded knows nothing yet, so the menu and the `init` data are sent from
   * here. Sub windows that are still open are closed first.
   */
  private mainPageReady(): void {
    this.subWindows.closeAllSubWindows();
    this.updateAppMenu();
    this.send('init', { isMainWindow: true, appPath: this.parts.appPath });
    this.shutdown.mainPageReady();
    if (!this.parts.production) this.mainWindow.openDevTools();
  }

  /** No message ends the program, whatever is in it. */
  private async receive(windowId: string, channel: string, data: unknown): Promise<void> {
    try {
      // Relay channels carry a window's name and are not among the `readers`, so they have to be
      // picked out before the check for served channels.
      if (relayWindow(channel)) return this.relay(channel, data);
      if (!isServed(channel)) return;
      const payload = readers[channel](data);
      // Only null ends here. Channels without a payload are read as undefined, which must still
      // reach the handler.
      if (payload === null) return;
      const handle = this.handlers[channel] as (payload: unknown, windowId: string) => void | Promise<void>;
      // Awaited so that a rejected handler ends in the catch below, just like one that throws.
      await handle(payload, windowId);
    } catch (error) {
      console.error(`A message on ${channel} could not be handled`, error);
    }
  }

  /** A window's relay channel is served as long as the window is open. */
  private relay(channel: string, data: unknown): void {
    // The channel names the sender and `subWindow` the receiver: "ipc-customer_display-request"
    // with subWindow "main_app" goes to the main window. The message is dropped when either of
    // them is not open.
    const from = relayWindow(channel);
    const message = readRelay(data);
    if (!message || !from || (from !== MAIN && !this.subWindows.get(from))) return;
    const target = message.subWindow === MAIN ? this.mainWindow : this.subWindows.get(message.subWindow ?? '');
    // The message leaves on the receiver's own request channel, not on the one it came in by.
    if (target) this.parts.server.link.send(target.id, target.ipcIdRequest, message);
  }

  private readonly ownHandlers: Omit<Handlers, keyof Devices['handlers']> = {
    init: account => {
      this.sharedWindowObject = account;
      // The flag is cleared even when this first account has no userUID, so a later `init` with a
      // user does not open the display; 'main-hand-over' still can.
      const isFirst = this.isInit;
      this.isInit = false;
      if (isFirst && account.userUID && this.customerDisplay.opensOnStartup)
        void this.customerDisplay.openCustomerDisplay(false);
    },
    'main-init-api': ({ apiToken, token }) => {
      // Both tokens are taken out and only those that the message brings are put back. With "a"
      // and "b" stored, a message with just token "c" leaves token "c" and no apiToken.
      const { apiToken: _, token: __, ...account } = this.sharedWindowObject;
      this.sharedWindowObject = { ...account, ...(apiToken && { apiToken }), ...(token && { token }) };
    },
    'main-user-logout': () => {
      this.sharedWindowObject = {};
    },
    'app-language': ({ code }) => this.parts.store.set('app_language', code),

    'main-confirm-before-close': ({ isConfirmBeforeClose, options }) =>
      this.shutdown.confirmBeforeClose(isConfirmBeforeClose ? (options ?? {}) : undefined),
    'main-close': () => {
      this.shutdown.confirmBeforeClose(undefined);
      this.shutdown.beginSafeShutdown();
    },
    'renderer-db-closed': (answer, windowId) => {
      // Only the main window's answer counts for the shutdown; the same message from a sub window
      // is ignored.
      if (windowId === MAIN) this.shutdown.databaseClosed(answer);
    },
    'app-alive': (_, windowId) => {
      if (windowId === MAIN) this.shutdown.mainPageAlive();
    },

    'main-close-sub-windows': ({ name }) => this.subWindows.close(name),
    'main-close-all-sub-windows': () => this.subWindows.closeAllSubWindows(),
    'main-hand-over': () => {
      if (this.sharedWindowObject.userUID && this.customerDisplay.opensOnStartup)
        void this.customerDisplay.openCustomerDisplay(false);
    },
    'finished-splash-screen': () => {
      // The timer is stopped first, even during a shutdown. Left running, it would call
      // showMainWindow later, although the page has already reported.
      clearTimeout(this.timeoutSplashScreen);
      if (this.shutdown.hasBegun) return;
      this.splashScreen.finish();
      this.mainWindow.maximize();
      void this.mainWindow.show();
      this.warmPrinting();
    },
    'show-splash-screen': () => {
      if (!this.shutdown.hasBegun) this.splashScreen.show();
    },
    'hide-splash-screen': () => this.showMainWindow(),
    'app-menu': ({ id }) => {
      // The id comes from a page. The own-property check keeps names such as "toString" from
      // reaching inherited methods, and ids without an action here, such as "edit-copy", do
      // nothing.
      if (Object.hasOwn(this.menuActions, id)) this.menuActions[id as keyof MenuActions]();
    },

    'app-dev-tools': () => this.mainWindow.openDevTools(),
    'app-alert': ({ message, type = 'warning', title = 'แจ้งเตือน' }) => {
      void this.parts.shell.messageBox({ type, title, message, buttons: ['ปิด'] });
    },
    'app-external-window': ({ url }) => this.parts.shell.openExternal(url),

    'main-backup': () => this.parts.backups('backUp', this.sharedWindowObject),
    'main-download-backup': () => this.parts.backups('download', this.sharedWindowObject),
    'main-ready-to-backup-extract': () => this.parts.backups('restore', this.sharedWindowObject),
  };

  private readonly menuActions: MenuActions = {
    quit: () => this.shutdown.beginSafeShutdown(),
    openCustomerDisplay: () => this.customerDisplay.withAccount(() => this.customerDisplay.openCustomerDisplay(true)),
    closeCustomerDisplay: () => this.customerDisplay.withAccount(() => this.customerDisplay.closeCustomerDisplay()),
    toggleCustomerDisplay: () => this.customerDisplay.withAccount(() => this.customerDisplay.toggleFullScreen()),
    // The check mark is fixed when the template is made, so the menu has to be built and sent
    // again after the switch.
    showOnStartup: () => {
      this.customerDisplay.toggleOnStartup();
      this.updateAppMenu();
    },
  };

  private updateAppMenu(): void {
    this.send('app-menu', createMenuTemplate(this.customerDisplay.opensOnStartup));
  }

  /** The first receipt must not wait for the print browser, nor the first page for a browser that nobody needs yet. */
  private warmPrinting(): void {
    const warm = () =>
      void this.parts.warmPrinting().catch((error: unknown) => console.warn('Printing is not possible', error));
    // The timer is kept after it has fired, so `??=` warms the printing once per run, 10 seconds
    // after the first report. `unref` keeps the wait from holding the process open.
    this.printingTimer ??= setTimeout(warm, PRINTING_PAUSE).unref();
  }

  private startTimeoutSplashScreen(): void {
    // If 'finished-splash-screen' does not arrive within 10 seconds, the main window is shown all
    // the same, without being maximized.
    this.timeoutSplashScreen = setTimeout(() => this.showMainWindow(), SPLASH_LIMIT);
  }

  /** At its ordinary size. A program that is closing keeps it hidden. */
  private showMainWindow(): void {
    // The splash timer and 'hide-splash-screen' both come through here, and either may arrive
    // after closing has begun.
    if (this.shutdown.hasBegun) return;
    this.splashScreen.finish();
    void this.mainWindow.show();
  }

  private send<Channel extends keyof HostToPage>(channel: Channel, ...data: [HostToPage[Channel]?]): void {
    this.parts.server.link.send(MAIN, channel, ...(data as [never]));
  }
}
