/*
 * Opens the cash drawer through the desktop host, one request at a time. `openCashDrawer` raises a
 * busy flag, then checks the host, the USB setting and the port name before it sends the command.
 * Whatever stops it ends in `refuse`, which lowers the flag and shows a message with a code. The
 * flag lives in `AppServices`, so it is shared with whoever else uses that service.
 */
import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { I18nService } from '../../platform/texts';

export interface DrawerSettings {
  cashDrawerPortName?: string;
  cashDrawerByUSB?: boolean;
  cashDrawerCommand?: string;
}

const AFTER_OPENING = 500;

/** F12 opens the cash drawer from anywhere. */
@Injectable({ providedIn: 'root' })
export class CashDrawerKey {
  receiptConfig: DrawerSettings | undefined;
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly bridge = inject(DesktopBridge);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);

  get isCashDrawerOpening(): boolean {
    return this.app.isCashDrawerOpening === true;
  }

  set isCashDrawerOpening(busy: boolean) {
    this.app.isCashDrawerOpening = busy === true;
  }

  async openCashDrawer(): Promise<void> {
    if (this.isCashDrawerOpening) return;
    // Raised before the first `await`; otherwise a second press could pass the check while the
    // settings are being read.
    this.isCashDrawerOpening = true;
    if (!this.bridge.isDesktopHost) return this.refuse('warning_cash_drawer', '[101.1004]');
    const { cashDrawerPortName = '', cashDrawerByUSB, cashDrawerCommand = '' } = await this.getReceiptConfig();
    if (cashDrawerByUSB !== true) return this.refuse('warning_cash_drawer', '[101.1003]');
    if (!cashDrawerPortName) return this.refuse('warning_cash_drawer', '[101.1001]');
    try {
      await this.app.openCashDrawer(cashDrawerPortName, true, cashDrawerCommand);
      // After a success the flag stays up for another 500 ms, so a quickly repeated press is
      // ignored.
      setTimeout(() => (this.isCashDrawerOpening = false), AFTER_OPENING);
    } catch (error) {
      Logger.error('cash drawer', error);
      await this.refuse('something_wrong', '[101.1002]');
    }
  }

  /** The drawer's settings stand with those of the receipt printer: this device's copy, else the branch's. */
  async getReceiptConfig(): Promise<DrawerSettings> {
    const branch = this.app.branch?._id || 'contacts:profile';
    const uuid = this.app.deviceId?.uuid ?? '';
    // The first document found is taken whole; the two are not merged. With uuid `a1` and no
    // branch, the ids tried are `print:a1:contacts:profile:receipt` and
    // `print:contacts:profile:receipt`. If neither can be read, the empty object leads to the
    // refusal `[101.1003]`.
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
    // Lowered before the message is prepared, so the user can try again at once.
    this.isCashDrawerOpening = false;
    await this.toast.danger(`${await this.i18n.getText(`app.${text}`)} ${code}`);
  }
}
