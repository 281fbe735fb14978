import { Injectable, inject } from '@angular/core';
import { ReceiptReports } from './receipt-reports';

/** The receipts as the pages know them: one door, each group of operations in a file of its own. */
@Injectable({ providedIn: 'root' })
export class ReceiptServices {
  private readonly reports = inject(ReceiptReports);
  readonly createReports = this.reports.createReports.bind(this.reports);
  readonly updateReceipts = this.reports.updateReceipts.bind(this.reports);
  readonly getNoArchivedReceiptsByAllDocs = this.reports.getNoArchivedReceiptsByAllDocs.bind(this.reports);
  readonly updateNoArchivedReceiptsToCreateReport = this.reports.updateNoArchivedReceiptsToCreateReport.bind(
    this.reports,
  );
  readonly updateReceiptsByReceiptReports = this.reports.updateReceiptsByReceiptReports.bind(this.reports);
  readonly updateNumberOfTodayReceipts = this.reports.updateNumberOfTodayReceipts.bind(this.reports);
}
