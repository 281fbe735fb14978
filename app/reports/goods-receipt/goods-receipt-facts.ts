/*
 * Turns the head of a goods receipt report into two groups of labelled facts for the view. The
 * first holds the period, the parties and the counts, the second the money, and every fact of the
 * second is passed through asCost.
 */
import type { GoodsReceiptDailyReport, Period } from '../../core/reports';
import type { GoodsReceiptEntry } from '../../services/reports/goods-receipt';
import { asCost, figureText, type FactForms, type FactGroup, type ReportFact } from '../frame';

/** What the view shows of a report of goods receipts. Its counts and its total are shown also when they are 0. */
export function goodsReceiptFacts(report: GoodsReceiptDailyReport<GoodsReceiptEntry>, forms: FactForms): FactGroup[] {
  // The period can be missing, hence the optional reads below, which then hand undefined to
  // forms.date.
  const period = report.date as Period | undefined;
  const count = (label: string, value = 0) => ({ label, value: `${figureText(value)} รายการ` });
  // A money fact added to the first group would not be marked as cost; it belongs in the second
  // array.
  return [
    [
      { label: 'start_date', value: forms.date(period?.start) },
      { label: 'end_date', value: forms.date(period?.end) },
      { label: 'from', value: report.getContactDetail() },
      { label: 'to', value: report.getToDetail() },
      count('num_goods_receipt_daily', report.numGoodsReceipts),
      count('num_products', report.numItems),
      count('num_stocks', report.sumQuantity),
    ],
    [
      { label: 'grand_total', value: `฿${figureText(report.sumGrandTotal ?? 0, '.2-4')}` },
      { label: 'min_goods_receipt', value: forms.baht(report.minGoodsReceipt) },
      { label: 'max_goods_receipt', value: forms.baht(report.maxGoodsReceipt) },
      { label: 'avg_goods_receipt', value: forms.baht(report.avgGoodsReceipt) },
    ].map(asCost<ReportFact>),
  ].map(facts => ({ facts }));
}
