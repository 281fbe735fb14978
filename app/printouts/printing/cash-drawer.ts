import { Injectable, inject, signal } from '@angular/core';
import { Logger } from '../../core/logger';
import { AppServices, DesktopBridge } from '../../platform/host';
import type { DrawerConfig } from './print-config';

export type DrawerOutcome = 'opened' | 'busy' | 'outside-host' | 'not-usb' | 'no-port' | 'failed';

/** The drawer's coil isn't fired again while the drawer is still on its way out. */
const AFTER_OPENING = 500;

/** The one drawer of this till, whoever asks for it: its key, the after-sale dialog or the settings' test. */
@Injectable({ providedIn: 'root' })
export class CashDrawer {
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly opening = signal(false);
  readonly isOpening = this.opening.asReadonly();

  /** Never rejects; the caller has the words for each outcome. */
  async open({ cashDrawerByUSB, cashDrawerPortName, cashDrawerCommand }: DrawerConfig): Promise<DrawerOutcome> {
    if (this.app.isCashDrawerOpening) return 'busy';
    if (!this.bridge.isDesktopHost) return 'outside-host';
    if (cashDrawerByUSB !== true) return 'not-usb';
    if (!cashDrawerPortName) return 'no-port';
    this.setOpening(true);
    try {
      await this.app.openCashDrawer(cashDrawerPortName, true, cashDrawerCommand ?? '');
      setTimeout(() => this.setOpening(false), AFTER_OPENING);
      return 'opened';
    } catch (error) {
      Logger.error('cash drawer', error);
      this.setOpening(false);
      return 'failed';
    }
  }

  private setOpening(isOpening: boolean): void {
    this.app.isCashDrawerOpening = isOpening;
    this.opening.set(isOpening);
  }
}
