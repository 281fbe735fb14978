/*
 * Builds receipts and drug labels as printouts, sends them and reports what went wrong. Each
 * public method waits for the outcome from `send` and passes it to `tell`, which stays silent on
 * success.
 */
import { Injectable, inject } from '@angular/core';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import type { DrugLabel } from '../label/drug-label';
import type { LabelHeader } from '../label/label-markup';
import { labelPrintout } from '../label/label-printout';
import { type ReceiptSlip, receiptPrintout } from '../receipt/receipt-slip';
import type { LabelPrintConfig, ReceiptPrintConfig } from './print-config';
import { PrintServices } from './print-services';
import type { PrintOutcome } from './printout';

/** Sends the counter's papers to their printers, and tells the cashier of every one that won't come. */
@Injectable({ providedIn: 'root' })
export class CounterPrinting {
  private readonly printServices = inject(PrintServices);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);

  async printReceipt(slip: ReceiptSlip, config: ReceiptPrintConfig, copies: number): Promise<void> {
    this.tell('receipt', await this.printServices.send(receiptPrintout(slip, config), config.printer?.name, copies));
  }

  /** As one job. */
  async printLabels(labels: readonly DrugLabel[], header: LabelHeader, config: LabelPrintConfig): Promise<void> {
    // Without this, a sale with no labels chosen would still go to the printer as an empty job.
    if (!labels.length) return;
    const printout = await labelPrintout(labels, header, config);
    this.tell('label', await this.printServices.send(printout, config.printer?.name));
  }

  /**
   * `paper` is also part of the translation keys, so a new kind needs its own `no_printer` and
   * `failed` texts.
   */
  private tell(paper: 'receipt' | 'label', outcome: PrintOutcome): void {
    if (outcome.ok) return;
    // A printer not yet chosen is only a warning. Other failures add the error's own message on a
    // second line, and `trim` drops the line break when there is none.
    if (outcome.reason === 'no-printer') void this.toast.warning(this.i18n.text(`pos.thankyou.${paper}.no_printer`));
    else void this.toast.danger(`${this.i18n.text(`pos.thankyou.${paper}.failed`)}\n${outcome.detail}`.trim());
  }
}
