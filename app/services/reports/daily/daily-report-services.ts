/*
 * Makes the content of the daily sales report. The receipts of the period are read one at a time,
 * those that pass the request's filter go into a DailySums made for this run, and its rows and
 * totals become the report.
 */
import { Injectable, inject } from '@angular/core';
import type { ReportContent, ReportGenerator, ReportPeriod, ReportRequest, ReportWork } from '../report-generator';
import { PaidReceipts } from '../takings/paid-receipts';
import { periodName } from '../takings/sales-period';
import { DailySums, passes, type ReceiptFilter } from './daily-sums';

export interface DailyReportRequest extends ReportRequest, ReceiptFilter {
  date: ReportPeriod;
}

/** A branch's receipts of a period, with their goods lot by lot and the takings of each payment channel. */
@Injectable({ providedIn: 'root' })
export class DailyReportServices implements ReportGenerator<DailyReportRequest> {
  readonly kind = 'daily';
  private readonly receipts = inject(PaidReceipts);

  async generate(request: DailyReportRequest, work: ReportWork): Promise<ReportContent | undefined> {
    const { name, date, customer, paymentChannel } = request;
    const sums = new DailySums();
    await this.receipts.read(date, work, receipt => {
      if (passes(receipt, request)) sums.add(receipt);
    });
    // totals is worked out when it is read, so this has to wait until the reading above has
    // finished.
    const { receipts, totals } = sums;
    // With no receipt left after the filter there is no content, not a report full of zeros.
    if (!receipts.length) return undefined;
    return {
      name: name || periodName(date, totals.sumGrandTotal),
      period: date,
      fields: { customer, paymentChannel, ...totals },
      rows: receipts,
    };
  }
}
