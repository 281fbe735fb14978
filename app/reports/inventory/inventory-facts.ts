/*
 * Turns the head of a stock report into three groups of labelled facts for the view: the size of
 * the stock, the lots and products that need attention, and the money.
 */
import type { InventoryDailyReport } from '../../core/reports';
import type { InventoryRow } from '../../services/reports/inventory';
import { asCost, type FactForms, type FactGroup, type ReportFact } from '../frame';

/** What the view shows of an inventory report. A figure of 0 is shown as none. */
export function inventoryFacts(report: InventoryDailyReport<InventoryRow>, forms: FactForms): FactGroup[] {
  // The test on the value blanks 0 and undefined alike, so the unit word never stands alone
  // without a number.
  const count = (label: string, value?: number) => ({ label, value: value ? `${forms.count(value)} รายการ` : '' });
  const money = (label: string, value?: number): ReportFact => ({ label, value: forms.baht(value) });
  // The added and remaining costs are marked as cost one by one, because the selling value in the
  // same group must stay unmarked.
  return [
    [
      count('num_stocks', report.numStocks),
      count('num_products', report.numItems),
      count('sum_quantity', report.sumQuantity),
    ],
    [
      count('num_almost_expired', report.numAlmostExpireds),
      count('num_expired', report.numExpireds),
      count('num_min_stocks', report.numMinStocks),
      count('num_empty_stocks', report.numEmptyStocks),
    ],
    [
      asCost(money('num_added_cost', report.sumAddedCost)),
      asCost(money('sum_cost', report.sumCost)),
      money('sum_price', report.sumPrice),
    ],
  ].map(facts => ({ facts }));
}
