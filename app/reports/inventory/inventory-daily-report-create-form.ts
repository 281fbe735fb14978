/*
 * Collects the choices for a stock report: an expiry window, and the categories and item types.
 * The window is a signal that the chips toggle, while the goods are kept by the child ReportGoods
 * and asked for when choices() runs. There is no period to choose, as the report is of the present
 * stock.
 */
import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { InventoryDailyReportServices, type InventoryReportRequest } from '../../services/reports/inventory';
import { ReportCreateForm, ReportForm, ReportGoods, ReportSection, type ReportChoices } from '../frame';

/** Asks for a report of the stock as it is now: all of it, or the lots that expire soon. */
@Component({
  selector: 'sv-inventory-daily-report-nothing-component',
  imports: [TranslatePipe, ReportForm, ReportGoods, ReportSection],
  template: `
    <sv-report-form [page]="this">
      <sv-report-section name="notice_expired_before_days">
        <div class="sv-chips">
          @for (value of windows; track value) {
            <button
              type="button"
              class="sv-chip"
              [attr.aria-pressed]="noticeExpireBeforeDays() === value"
              (click)="toggleNoticeExpireBeforeDays(value)"
            >
              {{ 'inventory_daily_reports.nothing.before_days' | translate: { value } }}
            </button>
          }
        </div>
      </sv-report-section>
      <sv-report-goods />
    </sv-report-form>
  `,
  styles: '.sv-chips { flex-wrap: wrap; padding: 0 var(--sv-gutter) var(--sv-gutter); }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class InventoryDailyReportCreateForm extends ReportCreateForm<InventoryReportRequest> {
  protected readonly generator = inject(InventoryDailyReportServices);
  /**
   * Days until expiry, one chip for each.
   */
  protected readonly windows = [30, 60, 90, 180, 240];
  /**
   * Null means that no window is chosen, and lots are then taken whatever their expiry.
   */
  protected readonly noticeExpireBeforeDays = signal<number | null>(null);

  /**
   * A required view child throws when read before the view exists, so choices() must not be called
   * during construction.
   */
  private readonly goods = viewChild.required(ReportGoods);

  /**
   * Clicking the chosen chip clears it and clicking another replaces it: 30 and then 60 gives 60,
   * while 30 twice gives null. At most one window is ever pressed.
   */
  protected toggleNoticeExpireBeforeDays(days: number): void {
    this.noticeExpireBeforeDays.update(chosen => (chosen === days ? null : days));
  }

  /**
   * A string in place of the choices comes straight from ReportGoods when it has no usable
   * selection to give, and is passed on unchanged. It has to be ruled out before the object is
   * taken apart.
   */
  protected choices(): ReportChoices<InventoryReportRequest> | string {
    const goods = this.goods().chosen();
    if (typeof goods === 'string') return goods;
    const { categories, itemTypes } = goods;
    return { categories, itemTypes, noticeExpireBeforeDays: this.noticeExpireBeforeDays() };
  }
}
