/*
 * Collects the choices for a goods receipt report and hands them to the services that make it. The
 * template passes the component itself to the shared form frame as its page, and the base class
 * supplies the period. Each contact picker writes its chosen model into a plain field, and
 * choices() reads those fields together with the period when it is called.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import type { Party } from '../../../contracts/rules';
import { GoodsReceiptDailyReportServices, type GoodsReceiptReportRequest } from '../../services/reports/goods-receipt';
import { ContactComponent } from '../../widgets/contact-picker';
import { ReportCreateForm, ReportForm, ReportSection, type ReportChoices } from '../frame';

/** Asks for a report of a period's goods receipts: all of them, or those of one supplier, or to one receiver. */
@Component({
  selector: 'sv-goods-receipt-daily-report-nothing-component',
  imports: [ReportForm, ReportSection, ContactComponent],
  template: `
    <sv-report-form [page]="this">
      <sv-report-section name="contact">
        <div class="sv-fields">
          <sv-contact
            data-name="from"
            translate="goods_receipt_daily_reports.nothing.from_selector"
            [showActions]="false"
            [disabledCreate]="true"
            (onChoice)="from = $event.model"
          />
          <sv-contact
            data-name="to"
            translate="goods_receipt_daily_reports.nothing.to_selector"
            [showActions]="false"
            [disabledCreate]="true"
            (onChoice)="to = $event.model"
          />
        </div>
      </sv-report-section>
    </sv-report-form>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GoodsReceiptDailyReportCreateForm extends ReportCreateForm<GoodsReceiptReportRequest> {
  /**
   * Taken once, when the form is created, so the latest date stays at that moment while the form
   * is open.
   */
  override readonly periodLimits = { maxDate: new Date() };

  protected readonly generator = inject(GoodsReceiptDailyReportServices);
  /**
   * Both parties stay undefined until a picker reports a choice, and an undefined party sets no
   * limit on the receipts.
   */
  protected from?: Party;
  protected to?: Party;

  protected choices(): ReportChoices<GoodsReceiptReportRequest> {
    return { date: this.period, from: this.from, to: this.to };
  }
}
