/*
 * Registers the routes of the daily report by handing the report frame a kind, a form, a printed
 * template and a function for the facts. That function turns a finished report into groups of
 * labelled values: period and buyers, receipt sizes, takings by channel, and goods.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import type { DailyReport } from '../../core/reports';
import { reportRoutes, type FactForms, type FactGroup } from '../frame';
import { goodsFacts, periodFacts, toneOf } from '../takings/sales-figures';
import { DailyReportCreateForm } from './daily-report-create-form';
import { DailyReportTemplate } from './daily-report-template';

/**
 * Order here is the order of groups and facts in the result. Amounts pass through baht; cash takes
 * its tone from its own figure, while the grand total has a fixed one.
 */
function facts(report: DailyReport, forms: FactForms): FactGroup[] {
  const { baht } = forms;
  return [
    {
      facts: [
        ...periodFacts(report, forms),
        { label: 'customer', value: report.getCustomer() },
        { label: 'payment_channel', value: report.getPaymentChannel() },
      ],
    },
    {
      facts: [
        { label: 'min_receipt', value: baht(report.minReceipt) },
        { label: 'max_receipt', value: baht(report.maxReceipt) },
        { label: 'avg_receipt', value: baht(report.avgReceipt) },
      ],
    },
    {
      facts: [
        { label: 'cash', value: baht(report.sumCash), tone: toneOf(report.sumCash) },
        { label: 'credit', value: baht(report.sumCreditCard) },
        { label: 'qrcode', value: baht(report.sumQRCode) },
        { label: 'half_half', value: baht(report.sumHalfHalf) },
        { label: 'grand_total', value: baht(report.sumGrandTotal), tone: 'primary' },
      ],
    },
    { facts: goodsFacts(report, forms) },
  ];
}

@NgModule({
  imports: [
    RouterModule.forChild(
      reportRoutes({ kind: 'daily', form: DailyReportCreateForm, template: DailyReportTemplate, facts }),
    ),
  ],
})
export class DailyReportModule {}
