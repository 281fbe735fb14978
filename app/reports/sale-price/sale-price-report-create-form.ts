/*
 * Adds to the shared report form a read-only field with the running time, and passes itself to
 * that form as its `page`. The form gets its generator, its Enter key setting and its extra
 * choices from the members here.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { interval, map } from 'rxjs';
import { SalePriceReportServices } from '../../services/reports/sale-price';
import { SharedCommonModule } from '../../widgets/shared';
import { ReportCreateForm, ReportForm } from '../frame';

/** A price list is always of the present moment, so a name is all that it needs. */
@Component({
  selector: 'sv-sale-price-report-nothing-component',
  imports: [ReportForm, SharedCommonModule],
  template: `
    <sv-report-form [page]="this">
      <label field class="sv-field" style="grid-column: 1 / -1">
        <span>{{ 'sale_price_reports.nothing.date' | translate }}</span>
        <input type="text" readonly tabindex="-1" [value]="now() | dateText: 'long'" />
      </label>
    </sv-report-form>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SalePriceReportCreateForm extends ReportCreateForm {
  protected readonly generator = inject(SalePriceReportServices);
  override readonly submitsOnEnter = true;
  /**
   * `interval` emits for the first time after a second, so the initial value fills the field until
   * then. `toSignal` ends the subscription when the component is destroyed.
   */
  protected readonly now = toSignal(interval(1000).pipe(map(() => new Date())), { initialValue: new Date() });

  /**
   * Empty because the displayed time is no input.
   */
  protected choices() {
    return {};
  }
}
