/*
 * Sets up the routes of the product report by giving the shared route builder its form, its
 * template and the function that writes its facts. Those facts come in three groups: the period,
 * the chosen categories and item types, and the goods.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { ITEM_TYPES, NO_CATEGORY_ID } from '../../core/records';
import type { ProductReport } from '../../core/reports';
import { reportRoutes, type FactForms, type FactGroup } from '../frame';
import { goodsFacts, periodFacts } from '../takings/sales-figures';
import { ProductReportCreateForm } from './product-report-create-form';
import { ProductReportTemplate } from './product-report-template';

function facts(report: ProductReport, forms: FactForms): FactGroup[] {
  // The placeholder category has no name of its own to show, so a translated text replaces it.
  // Without categories the joined value is an empty string.
  const categories = (report.categories ?? []).map(({ _id, name }) =>
    _id === NO_CATEGORY_ID ? forms.text('multiple_category_selector.none_category') : name,
  );
  const itemTypes = report.getItemTypes();
  // False unless as many types are chosen as exist, which makes the `||` below fall back to the
  // list of names.
  const allTypes = itemTypes.length === ITEM_TYPES.length && forms.text('product_reports.nothing.all_item_type');
  return [
    { facts: periodFacts(report, forms) },
    {
      facts: [
        { label: 'category', value: categories.join(', '), tone: 'primary' },
        { label: 'item_type', value: allTypes || itemTypes.join(', '), tone: 'primary' },
      ],
    },
    { facts: goodsFacts(report, forms) },
  ];
}

@NgModule({
  imports: [
    RouterModule.forChild(
      reportRoutes({ kind: 'product', form: ProductReportCreateForm, template: ProductReportTemplate, facts }),
    ),
  ],
})
export class ProductReportModule {}
