import { Injectable, Injector, inject } from '@angular/core';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { KeypressService } from '../../platform/keyboard';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';

const DRAWER_FAULTS = {
  'no-port': ['app.warning_cash_drawer', '[101.1001]'],
  failed: ['app.something_wrong', '[101.1002]'],
  'not-usb': ['app.warning_cash_drawer', '[101.1003]'],
  'outside-host': ['app.warning_cash_drawer', '[101.1004]'],
};

/** The two keys that work from anywhere: F9 goes to the sidebar, F12 opens the cash drawer. */
@Injectable({ providedIn: 'root' })
export class GlobalKeys {
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly injector = inject(Injector);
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
    // The printouts bring the libraries for their codes, which the first page doesn't need.
    const { CashDrawer, PrintServices } = await import('../../printouts');
    // The drawer's settings stand with those of the receipt printer.
    const config = await this.injector.get(PrintServices).getConfig('receipt', this.app.branch?._id);
    const outcome = await this.injector.get(CashDrawer).open(config);
    if (outcome === 'opened' || outcome === 'busy') return;
    const [text, code] = DRAWER_FAULTS[outcome];
    await this.toast.danger(`${this.i18n.text(text)} ${code}`);
  }
}
