/*
 * Gives the pages one injectable object through which receipts are sold, read, changed, copied,
 * exported and reported. It works nothing out itself: a call goes to one of six injected services
 * or to an imported function, with arguments and result passed on untouched. Class fields are
 * filled from top to bottom while the object is constructed, so each `inject` has to stand above
 * the fields that bind its methods.
 */
import { Injectable, inject } from '@angular/core';
import { getBillPrices } from './bill-prices';
import { ReceiptChanges } from './receipt-changes';
import { ReceiptCopies } from './receipt-copies';
import { receiptsCSV } from './receipt-csv';
import { ReceiptExport } from './receipt-export';
import { createReceiptInstance, fixReceiptVariablesInNewVersion } from './receipt-instances';
import { ReceiptReads } from './receipt-reads';
import { ReceiptReports } from './receipt-reports';
import { ReceiptSale } from './receipt-sale';

/** The receipts as the pages know them: one door, each group of operations in a file of its own. */
@Injectable({ providedIn: 'root' })
export class ReceiptServices {
  private readonly sale = inject(ReceiptSale);
  /**
   * Binding keeps `this` on the service that does the work, so a page may take the function off
   * this object and pass it on as a callback. The method is looked up once, at construction:
   * replacing `sync` on the `ReceiptSale` instance afterwards has no effect here.
   */
  readonly sync = this.sale.sync.bind(this.sale);
  readonly pay = this.sale.pay.bind(this.sale);
  readonly forceDeleteOldPendingStock = this.sale.forceDeleteOldPendingStock.bind(this.sale);
  readonly createItemHistories = this.sale.createItemHistories.bind(this.sale);
  readonly createCustomerHistory = this.sale.createCustomerHistory.bind(this.sale);
  readonly dropSoldReceipts = this.sale.dropSoldReceipts.bind(this.sale);

  private readonly reads = inject(ReceiptReads);
  readonly getReceipts = this.reads.getReceipts.bind(this.reads);
  readonly getReceiptsByOnline = this.reads.getReceiptsByOnline.bind(this.reads);
  readonly countReceipts = this.reads.countReceipts.bind(this.reads);
  readonly getReceipt = this.reads.getReceipt.bind(this.reads);
  readonly getReceiptByOnline = this.reads.getReceiptByOnline.bind(this.reads);
  readonly receiptBranchFilter = this.reads.receiptBranchFilter.bind(this.reads);
  readonly watchTodayReceipts = this.reads.watchTodayReceipts.bind(this.reads);
  readonly unwatchTodayReceipts = this.reads.unwatchTodayReceipts.bind(this.reads);

  private readonly changes = inject(ReceiptChanges);
  readonly cancel = this.changes.cancel.bind(this.changes);
  readonly restore = this.changes.restore.bind(this.changes);
  readonly cancelReceipt = this.changes.cancelReceipt.bind(this.changes);
  readonly deleteReceipt = this.changes.deleteReceipt.bind(this.changes);
  readonly edit = this.changes.edit.bind(this.changes);

  private readonly copies = inject(ReceiptCopies);
  /**
   * These two go by other names behind the door: a search for `syncTodayReceipts` ends here, and
   * the work is in `pullToday`; likewise `refreshReceipt` is `refreshOne`.
   */
  readonly syncTodayReceipts = this.copies.pullToday.bind(this.copies);
  readonly refreshReceipt = this.copies.refreshOne.bind(this.copies);

  /**
   * Plain imported functions, which belong to no instance, so they are handed on without `bind`.
   */
  readonly getBillPrices = getBillPrices;
  readonly createReceiptInstance = createReceiptInstance;
  readonly fixReceiptVariablesInNewVersion = fixReceiptVariablesInNewVersion;

  /**
   * `export` is a reserved word but allowed as a property name. `receiptsCSV` below is an imported
   * function and not a method of this service.
   */
  private readonly export = inject(ReceiptExport);
  readonly receiptsCSV = receiptsCSV;
  readonly exportTodayReceipts = this.export.exportTodayReceipts.bind(this.export);
  readonly exportReceipts = this.export.exportReceipts.bind(this.export);
  readonly exportReceiptsByDate = this.export.exportReceiptsByDate.bind(this.export);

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
