/*
 * Collects what a product sales report is to cover and hands it on as one request. The template
 * passes the component itself to the shared form as its page. The goods section keeps its own
 * selection, the chips write the sort order into a signal, and `choices` joins both with the
 * period held by the base class.
 */
import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { ProductReportServices, type ProductOrder, type ProductReportRequest } from '../../services/reports/product';
import { ReportCreateForm, ReportForm, ReportGoods, ReportSection, type ReportChoices } from '../frame';
import { ChoiceChips, type ChipChoice } from '../takings/choice-chips';
import { salesPeriodLimits } from '../takings/sales-figures';

const order = (value: ProductOrder, key: string): ChipChoice<ProductOrder> => ({
  value,
  label: `product_reports.nothing.sort_by_${key}_label`,
  description: `product_reports.nothing.sort_by_${key}_description`,
});

@Component({
  selector: 'sv-product-report-nothing-component',
  imports: [ChoiceChips, ReportForm, ReportGoods, ReportSection],
  template: `
    <sv-report-form [page]="this">
      <sv-report-goods />
      <sv-report-section name="order">
        <sv-choice-chips [choices]="orders" [(value)]="orderType" />
      </sv-report-section>
    </sv-report-form>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductReportCreateForm extends ReportCreateForm<ProductReportRequest> {
  override readonly periodLimits = salesPeriodLimits();
  protected readonly generator = inject(ProductReportServices);

  /**
   * Value and text key differ: 'high' is the value sent in the request, while its chip reads
   * `sort_by_best_seller_label`.
   */
  protected readonly orders = [order('all', 'name'), order('high', 'best_seller'), order('low', 'low_seller')];
  protected readonly orderType = signal<ProductOrder>('all');
  private readonly goods = viewChild.required(ReportGoods);

  /**
   * A string from the goods section stands in place of a choice and is returned untouched, so the
   * result's type has to be tested before it is used as a request.
   */
  protected choices(): ReportChoices<ProductReportRequest> | string {
    const goods = this.goods().chosen();
    return typeof goods === 'string' ? goods : { ...goods, date: this.period, orderType: this.orderType() };
  }
}
