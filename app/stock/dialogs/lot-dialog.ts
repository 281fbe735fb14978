import { Directive, inject, input, signal } from '@angular/core';
import type { BehaviorSubject } from 'rxjs';
import type { BranchLink, ItemRecord } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { I18nService } from '../../platform/texts';
import { StockOperations } from '../../services/stock';

/** What a dialog of the stock tab closes with, besides `submit`. */
export type LotDialogResult = { deleted?: boolean; error?: unknown };

export const STOCK_TEXTS = 'inventory.item_stock';

export function askToDelete(alerts: AlertServices, i18n: I18nService): Promise<boolean> {
  const [message = '', submit = ''] = ['message', 'submit'].map(key =>
    i18n.text(`${STOCK_TEXTS}.form.confirm.delete.${key}`),
  );
  return alerts.ask({ message, submit, danger: true });
}

/** A dialog that changes a lot: one operation at a time, and no way out while it is under way. */
@Directive()
export abstract class LotDialog {
  readonly item = input.required<ItemRecord>();
  /** The branch whose stock is shown. */
  readonly branch = input.required<BranchLink>();
  readonly canDismissSubject = input<BehaviorSubject<boolean>>();

  protected readonly isBusy = signal(false);
  protected readonly operations = inject(StockOperations);
  protected readonly modals = inject(ModalService);
  protected readonly alerts = inject(AlertServices);
  protected readonly toast = inject(ToastService);
  protected readonly i18n = inject(I18nService);

  protected text(key: string, values?: Record<string, unknown>): string {
    return this.i18n.text(`${STOCK_TEXTS}.${key}`, values);
  }

  protected setBusy(isBusy: boolean): void {
    this.isBusy.set(isBusy);
    this.canDismissSubject()?.next(!isBusy);
  }

  /** Closes with the result once the work is done. A failure has written nothing, and leaves the dialog as it was. */
  protected async run(work: () => Promise<unknown>, result: LotDialogResult = {}): Promise<void> {
    if (this.isBusy()) return;
    this.setBusy(true);
    try {
      await work();
    } catch (error) {
      Logger.warn('The stock lot could not be changed', error);
      this.setBusy(false);
      return this.failed(error);
    }
    await this.modals.modalSubmit(result);
  }

  protected async failed(_error: unknown): Promise<void> {
    await this.toast.danger(this.text('toast.unknown'));
  }
}
