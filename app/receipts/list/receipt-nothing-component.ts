/*
 * Connects the export card to the period chosen on the receipt list. The card calls
 * exportReceipts, which reads that period's receipts through the store and passes them to the
 * receipt service. False tells the card that there was nothing to export, and a thrown error makes
 * it show its general failure message.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { AppServices } from '../../platform/host';
import { ReceiptReport, ReceiptServices } from '../../services/sale';
import { ReceiptActions, Requests } from '../../store';
import { ExportCard } from './export-card';
import { ReceiptPage } from './receipt-page';

/** Exports the receipts of the list's period. */
@Component({
  selector: 'sv-receipt-nothing-component',
  imports: [ExportCard],
  host: { class: 'sv-page' },
  template: `<sv-export-card
    texts="database.receipt.nothing"
    emptyText="database.receipt.list.no_receipt_yet"
    [save]="exportReceipts"
  />`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptNothingComponent {
  private readonly app = inject(AppServices);
  /**
   * The list page itself, found because the routes place this component beneath it.
   */
  private readonly page = inject(ReceiptPage);
  private readonly receipts = inject(ReceiptServices);
  private readonly report = inject(ReceiptReport);
  private readonly requests = inject(Requests);

  /**
   * An arrow function, since the card calls it detached and it still needs its own this.
   */
  protected readonly exportReceipts = async (): Promise<boolean> => {
    // Taken once, so the request and the export use the same period even if another is picked
    // while the read runs.
    const period = this.page.date();
    // Another till may have cancelled a receipt of days that were read before.
    this.report.forget();
    const date = { startDate: period.start, endDate: period.end };
    const request = ReceiptActions.requestReceipts({ date, branch: { _id: this.app.branch?._id } });
    const read = await this.requests.ask(request, ReceiptActions.requestedReceipts);
    // An answer can arrive and still carry an error, so both cases are checked before receipts is
    // used.
    if (!read.ok || read.answer['error']) throw new Error('The receipts of the period were not read.');
    const { receipts } = read.answer;
    if (receipts.length) this.receipts.exportReceipts(receipts, period);
    return receipts.length > 0;
  };
}
