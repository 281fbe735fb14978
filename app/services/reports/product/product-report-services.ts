import { Injectable, inject } from '@angular/core';
import { ITEM_TYPES } from '../../../core/records';
import type { NamedChoice } from '../../../core/reports';
import type { ReportContent, ReportGenerator, ReportPeriod, ReportRequest, ReportWork } from '../report-generator';
import { ReportItemFilter } from '../report-item-filter';
import { PaidReceipts } from '../takings/paid-receipts';
import { periodName } from '../takings/sales-period';
import { ProductSums, type ProductOrder } from './product-sums';

export interface ProductReportRequest extends ReportRequest {
  date: ReportPeriod;
  orderType: ProductOrder;
  itemTypes: NamedChoice[];
  categories: NamedChoice[];
  /** All that could be chosen: goods of a category that no longer exists count as goods without one. */
  allCategories: NamedChoice[];
}

/** A branch's sales of a period, summed up for each product and unit. */
@Injectable({ providedIn: 'root' })
export class ProductReportServices implements ReportGenerator<ProductReportRequest> {
  readonly kind = 'product';
  private readonly receipts = inject(PaidReceipts);

  async generate(request: ProductReportRequest, work: ReportWork): Promise<ReportContent | undefined> {
    const { name, date, orderType, itemTypes, categories, allCategories } = request;
    // "All item types" leaves nothing out, whatever a line says its type is.
    const types = itemTypes.length < ITEM_TYPES.length ? itemTypes : [];
    const sums = new ProductSums(
      line =>
        ReportItemFilter.isItemTypeMethod(line, types) &&
        ReportItemFilter.isCategoryMethod(line, categories, allCategories),
    );
    if (!(await this.receipts.read(date, work, receipt => sums.add(receipt)))) return undefined;
    const { totals } = sums;
    return {
      name: name || periodName(date, totals.sumSubtotal),
      period: date,
      fields: { orderType, itemTypes, categories, ...totals },
      rows: sums.rows(orderType),
    };
  }
}
