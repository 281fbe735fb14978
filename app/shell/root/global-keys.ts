import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { KeypressService } from '../../platform/keyboard';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';

export interface DrawerSettings {
  cashDrawerPortName?: string;
  cashDrawerByUSB?: boolean;
  cashDrawerCommand?: string;
}

const AFTER_OPENING = 500;

/** The two keys that work from anywhere: F9 goes to the sidebar, F12 opens the cash drawer. */
@Injectable({ providedIn: 'root' })
export class GlobalKeys {
  receiptConfig: DrawerSettings | undefined;
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly bridge = inject(DesktopBridge);
  private readonly i18n = inject(I18nService);
  private readonly keypress = inject(KeypressService);
  private readonly sidebar = inject(SidebarService);
  private readonly toast = inject(ToastService);

  initialGlobalKeyPress(): void {
    this.keypress.watch().subscribe(event => {
      if (!event || (event.key !== 'F9' && event.key !== 'F12')) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'F9') this.sidebar.focus();
      else this.openCashDrawer().catch((error: unknown) => Logger.error('cash drawer', error));
    });
  }

  async openCashDrawer(): Promise<void> {
    if (this.app.isCashDrawerOpening) return;
    this.app.isCashDrawerOpening = true;
    if (!this.bridge.isDesktopHost) return this.refuse('warning_cash_drawer', '[101.1004]');
    const { cashDrawerPortName = '', cashDrawerByUSB, cashDrawerCommand = '' } = await this.getReceiptConfig();
    if (cashDrawerByUSB !== true) return this.refuse('warning_cash_drawer', '[101.1003]');
    if (!cashDrawerPortName) return this.refuse('warning_cash_drawer', '[101.1001]');
    try {
      await this.app.openCashDrawer(cashDrawerPortName, true, cashDrawerCommand);
      setTimeout(() => (this.app.isCashDrawerOpening = false), AFTER_OPENING);
    } catch (error) {
      Logger.error('cash drawer', error);
      await this.refuse('something_wrong', '[101.1002]');
    }
  }

  /** The drawer's settings stand with those of the receipt printer: this device's copy, else the branch's. */
  async getReceiptConfig(): Promise<DrawerSettings> {
    const branch = this.app.branch?._id || 'contacts:profile';
    const uuid = this.app.deviceId?.uuid ?? '';
    this.receiptConfig =
      (await this.read(`print:${uuid}:${branch}:receipt`)) ?? (await this.read(`print:${branch}:receipt`)) ?? {};
    return this.receiptConfig;
  }

  private async read(id: string): Promise<DrawerSettings | undefined> {
    try {
      return await this.db.one<DrawerSettings>(id);
    } catch {
      // A missing document is the ordinary case: nobody has set the printer up.
      return undefined;
    }
  }

  private async refuse(text: string, code: string): Promise<void> {
    this.app.isCashDrawerOpening = false;
    await this.toast.danger(`${this.i18n.text(`app.${text}`)} ${code}`);
  }
}
