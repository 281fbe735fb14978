import type { AppStore } from '../app-store';
import type { Shell } from '../shell';
import { customerScreen, type SubWindows } from './sub-windows';
import type { WebWindow } from './web-window';

export interface CustomerDisplayParts {
  shell: Shell;
  store: AppStore;
  /** In a development run the displays are not looked at: the customer display is an ordinary window. */
  production: boolean;
}

const NAME = 'customer_display';

/** Set when the display is to open at the first sign-in. */
const ON_STARTUP = 'customer_display_on_startup';

const SCREEN_INTERVAL = 1_000;

const OPTIONS = { database: false, auth: false, staff: false, sidebar: false };

/** Notices that are Thai in both languages. */
const CLOSE = 'ปิด';
const NOTICE = 'แจ้งเตือน';
const NO_SCREEN = 'ไม่พบหน้าจอสำหรับลูกค้า โปรดตรวจสอบการเชื่อมต่อหน้าจออีกครั้ง';
const SIGN_IN_FIRST = 'โปรดเข้าสู่ระบบ เพื่อเริ่มต้นการใช้งานหน้าจอแสดงสินค้าสำหรับลูกค้า';

/** The window that shows the customer the present sale, on the last of several displays. */
export class CustomerDisplay {
  private watch: NodeJS.Timeout | undefined;
  private isAway = false;

  constructor(
    private readonly parts: CustomerDisplayParts,
    private readonly mainWindow: WebWindow,
    private readonly windows: SubWindows,
    private readonly isSignedIn: () => boolean,
  ) {}

  get opensOnStartup(): boolean {
    return this.parts.store.get(ON_STARTUP) === true;
  }

  toggleOnStartup(): void {
    if (this.opensOnStartup) this.parts.store.delete(ON_STARTUP);
    else this.parts.store.set(ON_STARTUP, true);
  }

  async openCustomerDisplay(notice: boolean): Promise<WebWindow | undefined> {
    const { production, shell } = this.parts;
    const screen = production ? customerScreen(await shell.displays()) : undefined;
    if (production && !screen) {
      if (notice) this.notify(NO_SCREEN);
      return undefined;
    }
    const window = this.windows.createOrPopupSubWindow(NAME, { options: OPTIONS });
    if (screen) {
      window.setBounds(screen.workArea);
      window.fullScreen();
      this.isAway = false;
      this.watch ??= setInterval(() => void this.followScreen(), SCREEN_INTERVAL).unref();
    }
    await window.show();
    // It has come by itself: the keyboard and the scanner stay with the sale.
    if (!notice) void this.mainWindow.show();
    return window;
  }

  closeCustomerDisplay(): void {
    this.windows.closeAllSubWindows();
  }

  async toggleFullScreen(): Promise<void> {
    await this.windows.get(NAME)?.toggleFullScreen();
  }

  /** The menu offers the display at all times; without an account there is nothing to show on it. */
  withAccount(action: () => unknown): void {
    if (this.isSignedIn()) void action();
    else this.alertAuth();
  }

  /** The window of a display that is unplugged, or asleep, would come to cover the sale on the till's own. */
  private async followScreen(): Promise<void> {
    const window = this.windows.get(NAME);
    if (!window) return;
    const displays = await this.parts.shell.displays();
    if (this.isAway && customerScreen(displays)) await this.openCustomerDisplay(false);
    if (this.isAway || displays.length !== 1) return;
    this.isAway = true;
    window.hide();
  }

  private alertAuth(): void {
    this.notify(SIGN_IN_FIRST);
  }

  private notify(message: string): void {
    void this.parts.shell.messageBox({ type: 'warning', title: NOTICE, message, buttons: [CLOSE] });
  }
}
