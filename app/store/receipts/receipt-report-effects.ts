/*
 * Fetches receipts for an export and sends them back in one action, which also serves for
 * failures. Whoever waits for requestedReceipts therefore has to check it for an error before
 * using the receipts.
 */
import { Injectable, inject } from '@angular/core';
import { failureText, ReceiptReport } from '../../services/sale';
import { report } from '../../services/shared';
import { requestServer } from '../frame';
import { ReceiptActions, type ExportedReceipts } from './receipt-actions';

/** The receipts of a range of days for the export. */
@Injectable()
export class ReceiptReportEffects {
  private readonly services = inject(ReceiptReport);
  private readonly serve = requestServer();

  readonly receipts = this.serve.read(ReceiptActions.requestReceipts, {
    code: '[154.001]',
    // The catch belongs to the service call, so a failure becomes a normal answer with no receipts
    // and a message.
    work: ({ type, date, branch }) =>
      this.services.getReceipts(date, branch).catch((error: unknown): ExportedReceipts => {
        report('[154.001]', error, { action: type });
        return { receipts: [], error: true, message: JSON.stringify(failureText(error)) };
      }),
    answer: answer => ReceiptActions.requestedReceipts({ ...answer }),
  });
}
