import type { ConfirmBeforeCloseOptions, HostToPage, PageToHost, PrintRequest } from '../contracts/channels';
import type { AppLogger } from './app-logger';
import type { AppStore } from './app-store';
import { CashDrawer, readCodes } from './hardware/cash-drawer';
import { Hardware } from './hardware/hardware';
import { DEFAULT_LANG_CODE, t, type LangCode, type TextKey } from './i18n';
import { menuTemplate, type MenuActions } from './menu';
import { isServed, readers, readRelay, relayWindow, type ServedChannel } from './messages';
import type { Printers } from './printing/printers';
import { ClosingScreen } from './windows/closing-screen';
import { SignOfLife } from './windows/sign-of-life';
import { SplashScreen } from './windows/splash-screen';
import { customerScreen, SubWindows, type SubWindowValues } from './windows/sub-windows';
import { WebWindow, type Desk } from './windows/web-window';

export interface MainAppParts extends Desk {
  store: AppStore;
  logger: AppLogger;
  /** The application data folder; ends in "/". */
  appPath: string;
  /** In a development run the displays are not looked at: the customer display is an ordinary window. */
  production: boolean;
  printing: { print(request: PrintRequest): Promise<void>; warm(): Promise<void> };
  printers: Printers;
  /** Ends the process, after what must be closed has been. */
  exit(): Promise<void>;
}

type Handlers = {
  [Channel in ServedChannel]: (payload: PageToHost[Channel], windowId: string) => void | Promise<void>;
};

const MAIN = 'main_app';
const CUSTOMER_DISPLAY = 'customer_display';
const SPLASH_LIMIT = 10_000;
const PRINTING_PAUSE = 10_000;

/** Notices that are Thai in both languages. */
const CLOSE = 'ปิด';
const NOTICE = 'แจ้งเตือน';
const NO_CUSTOMER_SCREEN = 'ไม่พบหน้าจอสำหรับลูกค้า โปรดตรวจสอบการเชื่อมต่อหน้าจออีกครั้ง';
const SIGN_IN_FIRST = 'โปรดเข้าสู่ระบบ เพื่อเริ่มต้นการใช้งานหน้าจอแสดงสินค้าสำหรับลูกค้า';

/** The running program: its windows, what the pages ask of it, and its end. */
export class MainApp {
  readonly mainWindow: WebWindow;
  /** What the host knows of the signed-in account; every sub window gets a copy. */
  sharedWindowObject: Record<string, unknown> = {};

  private readonly splashScreen: SplashScreen;
  private readonly subWindows: SubWindows;
  private readonly signOfLife: SignOfLife;
  private readonly drawers = new Map<string, Promise<unknown>>();
  private timeoutSplashScreen: NodeJS.Timeout | undefined;
  private printingTimer: NodeJS.Timeout | undefined;
  private isInit = true;
  private isConfirmBeforeClose = false;
  private confirmBeforeCloseOptions: ConfirmBeforeCloseOptions = {};
  private isAskingToClose = false;
  private silence: AbortController | undefined;
  private closingScreen: ClosingScreen | undefined;
  private isShuttingDown = false;
  private isReadyToExit = false;

  constructor(private readonly parts: MainAppParts) {
    this.mainWindow = new WebWindow(MAIN, parts);
    this.splashScreen = new SplashScreen(this.mainWindow);
    this.subWindows = new SubWindows(parts, () => this.sharedWindowObject);
    this.signOfLife = new SignOfLife({
      ask: () => this.send('app-alive'),
      silent: () => void this.offerForcedQuit(),
      back: () => this.silence?.abort(),
    });
  }

  get shutdownReady(): boolean {
    return this.isReadyToExit;
  }

  /** The language that the pages reported last: they may have stopped answering since. */
  get currentLang(): LangCode {
    return this.parts.store.get('app_language') === 'en-US' ? 'en-US' : DEFAULT_LANG_CODE;
  }

  init(): void {
    const { link } = this.parts.server;
    link.on('message', (windowId, channel, data) => this.receive(windowId, channel, data));
    link.on('gone', windowId => {
      // A page that has gone while the program closes has nothing left to save.
      if (windowId === MAIN && this.isShuttingDown) this.finishShutdown();
    });
    this.mainWindow.init({
      ready: () => this.mainPageReady(),
      closing: () => void this.close(),
      // The window went without asking, or the browser has ended: nothing is left to refuse.
      closed: () => this.beginSafeShutdown(),
    });
    this.splashScreen.init();
    this.startTimeoutSplashScreen();
  }

  /** A second start of the program brings the first one to the front. */
  comeForward(): void {
    this.mainWindow.show();
  }

  createOrPopupSubWindow(name: string, values: SubWindowValues, parentName?: string): WebWindow {
    return this.subWindows.createOrPopup(name, values, parentName);
  }

  closeAllSubWindows(): void {
    this.subWindows.closeAll();
  }

  async openCustomerDisplay(notice: boolean): Promise<WebWindow | undefined> {
    const screen = this.parts.production ? customerScreen(await this.parts.shell.displays()) : undefined;
    if (this.parts.production && !screen) {
      if (notice) this.notify(NO_CUSTOMER_SCREEN);
      return undefined;
    }
    const options = { database: false, auth: false, staff: false, sidebar: false };
    const window = this.createOrPopupSubWindow(CUSTOMER_DISPLAY, { options });
    if (screen) {
      window.setBounds(screen.workArea);
      window.fullScreen();
    }
    window.show();
    return window;
  }

  closeCustomerDisplay(): void {
    this.closeAllSubWindows();
  }

  /** Every way of quitting leads here: the main page closes its database before the process may end. */
  beginSafeShutdown(): void {
    if (this.isReadyToExit || this.isShuttingDown) return;
    this.isShuttingDown = true;
    this.log('shutdown: begin safe shutdown sequence');
    this.clearTimeoutSplashScreen();
    this.signOfLife.stop();
    this.silence?.abort();
    this.closeAllSubWindows();
    if (!this.mainWindow.hasPage) {
      this.log('shutdown: no main window webContents, finishing immediately');
      this.finishShutdown();
      return;
    }
    this.mainWindow.hide();
    this.closingScreen = new ClosingScreen(this.parts, () => this.forceQuit(), this.currentLang);
    this.closingScreen.init();
    this.send('app-before-quit');
  }

  finishShutdown(): void {
    if (this.isReadyToExit) return;
    this.isReadyToExit = true;
    this.log('shutdown: finalizing, exiting app');
    void this.closingScreen?.destroy();
    this.closingScreen = undefined;
    void this.mainWindow.destroy();
    void this.parts.exit();
  }

  private mainPageReady(): void {
    this.closeAllSubWindows();
    this.send('app-menu', this.createMenuTemplate());
    this.send('init', { isMainWindow: true, appPath: this.parts.appPath });
    this.signOfLife.start();
    if (!this.parts.production) this.mainWindow.openDevTools();
  }

  /** The close button never closes the main window by itself. */
  private async close(): Promise<void> {
    if (!this.isConfirmBeforeClose) return this.beginSafeShutdown();
    if (this.isAskingToClose || this.isShuttingDown) return;
    this.isAskingToClose = true;
    const { type, buttons, title, message } = this.confirmBeforeCloseOptions;
    const answer = await this.parts.shell.messageBox({
      type: type ?? 'question',
      title: title ?? this.text('confirm_close_title'),
      message: message ?? this.text('confirm_close_message'),
      buttons: buttons ?? [this.text('confirm_close_button_quit'), this.text('confirm_close_button_wait')],
    });
    this.isAskingToClose = false;
    if (answer !== 0) return;
    this.isConfirmBeforeClose = false;
    this.send('main-confirm-before-close');
  }

  private async offerForcedQuit(): Promise<void> {
    this.silence = new AbortController();
    const answer = await this.parts.shell.messageBox(
      {
        type: 'warning',
        title: this.text('force_quit_title'),
        message: this.text('not_answering_message'),
        detail: this.text('force_quit_detail'),
        buttons: [this.text('force_quit_button_quit'), this.text('force_quit_button_wait')],
        defaultId: 1,
        cancelId: 1,
      },
      this.silence.signal,
    );
    this.silence = undefined;
    if (answer === 0) this.forceQuit();
    else if (!this.isShuttingDown) this.signOfLife.start();
  }

  private forceQuit(): void {
    this.log('shutdown: user forced quit from closing screen (risk accepted)');
    this.finishShutdown();
  }

  private receive(windowId: string, channel: string, data: unknown): void {
    if (relayWindow(channel)) return this.relay(channel, data);
    if (!isServed(channel)) return;
    const payload = readers[channel](data);
    if (payload === null) return;
    const handle = this.handlers[channel] as (payload: unknown, windowId: string) => void | Promise<void>;
    Promise.resolve(handle(payload, windowId)).catch((error: unknown) =>
      console.error(`A message on ${channel} could not be handled`, error),
    );
  }

  /** A window's relay channel is served as long as the window is open. */
  private relay(channel: string, data: unknown): void {
    const from = relayWindow(channel);
    const message = readRelay(data);
    if (!message || !from || (from !== MAIN && !this.subWindows.get(from))) return;
    const target = message.subWindow === MAIN ? this.mainWindow : this.subWindows.get(message.subWindow ?? '');
    if (target) this.parts.server.link.send(target.id, target.ipcIdRequest, message);
  }

  private readonly handlers: Handlers = {
    init: account => {
      this.sharedWindowObject = account;
      const isFirst = this.isInit;
      this.isInit = false;
      if (isFirst && account.userUID && this.parts.store.get('customer_display_on_startup') === true)
        void this.openCustomerDisplay(false);
    },
    'main-init-api': ({ apiToken, token }) => {
      const { apiToken: _, token: __, ...account } = this.sharedWindowObject;
      this.sharedWindowObject = { ...account, ...(apiToken && { apiToken }), ...(token && { token }) };
    },
    'main-user-logout': () => {
      this.sharedWindowObject = {};
    },
    'app-language': ({ code }) => this.parts.store.set('app_language', code),
    'main-confirm-before-close': ({ isConfirmBeforeClose, options }) => {
      this.isConfirmBeforeClose = isConfirmBeforeClose;
      this.confirmBeforeCloseOptions = options ?? {};
    },
    'main-close': () => {
      this.isConfirmBeforeClose = false;
      this.confirmBeforeCloseOptions = {};
      this.beginSafeShutdown();
    },
    'main-close-sub-windows': ({ name }) => this.subWindows.close(name),
    'main-close-all-sub-windows': () => this.closeAllSubWindows(),
    'renderer-db-closed': (payload, windowId) => {
      if (!this.isShuttingDown || this.isReadyToExit || windowId !== MAIN) return;
      this.log('shutdown: renderer confirmed database closed', payload);
      this.finishShutdown();
    },

    // Backups and updates are not possible yet; whoever asks is told so in their own words.
    'main-backup': () => {
      const { userUID, apiToken } = this.sharedWindowObject;
      const message = userUID && apiToken ? null : 'userUID or apiToken are unknown';
      this.send('main-uploaded-backup', { action: 'backup-failed', message });
    },
    'main-download-backup': () => {
      const { userUID, apiToken } = this.sharedWindowObject;
      const action = userUID && apiToken ? 'backup-file-not-exists' : 'unknown-user-uid-or-token';
      this.send('main-downloaded-backup', { action });
    },
    'main-ready-to-backup-extract': () => undefined,
    'app-checking-for-update': () => {
      this.send('app-updater', { action: 'checking-for-update', message: 'Checking for update...' });
      this.send('app-updater', { action: 'update-not-available', message: 'Update not available.' });
    },
    'app-update': () => this.send('app-updater', { action: 'error', message: 'Update not available.' }),

    'app-dev-tools': () => this.mainWindow.openDevTools(),
    'app-alert': ({ message, type = 'warning', title = NOTICE }) => {
      void this.parts.shell.messageBox({ type, title, message, buttons: [CLOSE] });
    },
    'app-external-window': ({ url }) => this.parts.shell.openExternal(url),
    'app-port': async (_, windowId) => {
      const answer = (reply: HostToPage['app-port']) => this.parts.server.link.send(windowId, 'app-port', reply);
      try {
        answer({ action: 'got', message: await Hardware.getPorts() });
      } catch (error) {
        console.warn('get ports error', error);
        answer({ action: 'error', message: reason(error) });
      }
    },
    'app-cash-drawer': async ({ portName = '', byUSB = false, command }, windowId) => {
      const answer = (reply: HostToPage['app-cash-drawer']) =>
        this.parts.server.link.send(windowId, 'app-cash-drawer', reply);
      try {
        await this.openDrawer(portName, byUSB, readCodes(command));
        answer({ action: 'opened' });
      } catch (error) {
        answer({ action: 'error', message: reason(error) });
      }
    },
    'app-get-printers': async (_, windowId) => {
      const printers = await this.parts.printers.list().catch((error: unknown) => {
        console.warn('The printers could not be listed', error);
        return [];
      });
      this.parts.server.link.send(windowId, 'app-printer', { action: 'got-printers', message: printers });
    },
    'app-print': async (request, windowId) => {
      const answer = (reply: HostToPage['app-printer']) => this.parts.server.link.send(windowId, 'app-printer', reply);
      try {
        await this.parts.printing.print(request);
        answer({ action: 'printed' });
      } catch (error) {
        console.error('Print method error', reason(error));
        answer({ action: 'print-error', message: reason(error) });
      }
    },

    'finished-splash-screen': () => {
      this.clearTimeoutSplashScreen();
      this.splashScreen.finish();
      this.mainWindow.maximize();
      this.mainWindow.show();
      this.warmPrinting();
    },
    'show-splash-screen': () => this.splashScreen.show(),
    'hide-splash-screen': () => {
      this.splashScreen.finish();
      this.mainWindow.show();
    },
    'app-menu': ({ id }) => {
      if (Object.hasOwn(this.menuActions, id)) this.menuActions[id as keyof MenuActions]();
    },
    'app-alive': (_, windowId) => {
      if (windowId === MAIN) this.signOfLife.answered();
    },
  };

  /** The first receipt must not wait for the print browser, nor the first page for a browser that nobody needs yet. */
  private warmPrinting(): void {
    const warm = () =>
      void this.parts.printing.warm().catch((error: unknown) => console.warn('Printing is not possible', error));
    this.printingTimer ??= setTimeout(warm, PRINTING_PAUSE).unref();
  }

  private readonly menuActions: MenuActions = {
    quit: () => this.beginSafeShutdown(),
    openCustomerDisplay: () => this.withAccount(() => void this.openCustomerDisplay(true)),
    closeCustomerDisplay: () => this.withAccount(() => this.closeCustomerDisplay()),
    toggleCustomerDisplay: () => this.withAccount(() => void this.subWindows.get(CUSTOMER_DISPLAY)?.toggleFullScreen()),
    showOnStartup: () => {
      const { store } = this.parts;
      if (store.get('customer_display_on_startup') === true) store.delete('customer_display_on_startup');
      else store.set('customer_display_on_startup', true);
      this.send('app-menu', this.createMenuTemplate());
    },
  };

  private createMenuTemplate() {
    return menuTemplate(this.parts.store.get('customer_display_on_startup') === true);
  }

  private withAccount(action: () => void): void {
    if (this.sharedWindowObject['userUID']) action();
    else this.alertAuth();
  }

  private alertAuth(): void {
    this.notify(SIGN_IN_FIRST);
  }

  private notify(message: string): void {
    void this.parts.shell.messageBox({ type: 'warning', title: NOTICE, message, buttons: [CLOSE] });
  }

  /** One pulse at a time for each port: a second one would find the port taken. */
  private openDrawer(portName: string, byUSB: boolean, codes: number[]): Promise<object> {
    const opened = (this.drawers.get(portName) ?? Promise.resolve()).then(async () => {
      const drawer = new CashDrawer();
      await drawer.init(portName);
      return drawer.openCashDrawer(codes, byUSB);
    });
    this.drawers.set(
      portName,
      opened.catch(() => undefined),
    );
    return opened;
  }

  private startTimeoutSplashScreen(): void {
    this.clearTimeoutSplashScreen();
    this.timeoutSplashScreen = setTimeout(() => {
      this.splashScreen.finish();
      this.mainWindow.show();
    }, SPLASH_LIMIT);
  }

  private clearTimeoutSplashScreen(): void {
    clearTimeout(this.timeoutSplashScreen);
  }

  private send<Channel extends keyof HostToPage>(channel: Channel, ...data: [HostToPage[Channel]?]): void {
    this.parts.server.link.send(MAIN, channel, ...(data as [never]));
  }

  private text(key: TextKey): string {
    return t(this.currentLang, key);
  }

  private log(...values: unknown[]): void {
    this.parts.logger.log(...values);
  }
}

/** An error as a page can read it: errors themselves have no fields that travel. */
function reason(error: unknown): unknown {
  return error instanceof Error ? { name: error.name, message: error.message } : error;
}
