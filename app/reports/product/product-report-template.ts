/*
 * Lays out the product sales report as a wide table with two small summary tables. The columns are
 * built once from a few helpers, and each cell function receives a product together with the
 * formatters in `forms`. The template class supplies titles, lines and summaries to its base
 * class, which holds the report and its rows.
 */
import type { ProductReport } from '../../core/reports';
import { A4_LANDSCAPE } from '../../documents';
import type { ReportedProduct } from '../../services/reports/product';
import { ReportTemplate, asCost, figureText, goodsLines, type ReportColumn, type SummaryTable } from '../frame';
import { goodsSummary } from '../takings/sales-figures';

type Column = ReportColumn<ReportedProduct>;
/**
 * The keys whose values are plain numbers, so that an amount column can't be built on a text.
 * Other keys map to never, which drops out of the union, and `-?` keeps the undefined of optional
 * keys out of it.
 */
type Amount = {
  [Key in keyof ReportedProduct]-?: ReportedProduct[Key] extends number ? Key : never;
}[keyof ReportedProduct];

const SIXTH = A4_LANDSCAPE.width / 6;

const amount = (key: Amount, heading: string): Column => ({
  ...{ key, heading, align: 'right' },
  cell: (product, forms) => forms.amount(product[key]),
});

/** Empty where it is 0. */
const result = (key: Amount, heading: string, minWidth: number): Column => ({
  ...{ key, heading, minWidth, align: 'right' },
  // The `||` turns 0 into null but keeps negative figures, so a loss of -5 is still printed.
  cell: (product, forms) => forms.amount(product[key] || null),
});

/**
 * The order here is the order on paper. Cost and profit columns go through `asCost`, and a new
 * column that reveals costs needs the same wrapping.
 */
const COLUMNS: readonly Column[] = [
  { key: 'no', heading: 'ลำดับ', cell: (_, __, index) => index + 1, align: 'center', width: 12 },
  { key: 'barcode', heading: 'บาร์โค้ด', cell: ({ barcode }, forms) => forms.barcode(barcode), width: 20 },
  { key: 'itemName', heading: 'รายการสินค้า', cell: ({ displayName }) => displayName, minWidth: 24, isCut: true },
  { key: 'unitName', heading: 'หน่วยนับ', cell: ({ unitName }) => unitName, align: 'center' },
  asCost(amount('minCost', 'ต้นทุนต่ำสุด')),
  asCost(amount('maxCost', 'ต้นทุนสูงสุด')),
  asCost(amount('avgCost', 'ต้นทุนเฉลี่ย')),
  asCost(amount('totalCost', 'ต้นทุนรวม')),
  amount('minPrice', 'ราคาต่ำสุด'),
  amount('maxPrice', 'ราคาสูงสุด'),
  amount('avgPrice', 'ราคาเฉลี่ย'),
  amount('minDiscount', 'ส่วนลดต่ำสุด'),
  amount('maxDiscount', 'ส่วนลดสูงสุด'),
  amount('avgDiscount', 'ส่วนลดเฉลี่ย'),
  amount('totalDiscount', 'ส่วนลดรวม'),
  {
    key: 'quantity',
    heading: 'จำนวน',
    // A count, not money, hence the number formatter in place of the amount one.
    cell: ({ quantity }, { number }) => number(quantity),
    align: 'center',
    minWidth: 14,
  },
  result('vat', 'ภาษี', 14),
  result('total', 'รวม', 14),
  asCost(result('profit', 'กำไร/ขาดทุน', 16)),
];

/** The sales by product: a line for each product and unit, in the order in which they were stored. */
export class ProductReportTemplate extends ReportTemplate<ProductReport, ReportedProduct> {
  protected readonly columns = COLUMNS;
  protected override readonly measures = { hasLastRule: true };

  protected titleLines(): string[] {
    return [this.report.getTitle(), ...goodsLines(this.report)];
  }

  protected lines(): Iterable<ReportedProduct> {
    return this.rows;
  }

  protected override summaries(): SummaryTable[] {
    // The count is that of the rows drawn in the table. The second table takes two sixths of the
    // page width less 10, and is told whether costs are hidden so that it can agree with the
    // columns.
    return [
      { rows: [['จำนวนสินค้า', figureText(this.rows.length)]], width: SIXTH },
      { rows: goodsSummary(this.report, this.hidesCosts), width: 2 * SIXTH - 10 },
    ];
  }
}
