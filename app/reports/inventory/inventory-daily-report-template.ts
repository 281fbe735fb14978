/*
 * Lays out a stock report for print and for CSV, with title lines, three summary tables and one
 * line for each lot. The rows are sorted by product name in lines(), and the columns then format
 * each row, taking the running number from the sorted place. Costs and selling values are kept
 * apart: cost columns are marked with asCost and cost sums are blanked when costs are hidden,
 * while selling values stay visible.
 */
import type { InventoryDailyReport } from '../../core/reports';
import { compareNames } from '../../core/text';
import type { InventoryRow } from '../../services/reports/inventory';
import { ReportTemplate, asCost, goodsLines, type ReportColumn, type SummaryTable, figureText } from '../frame';

type Column = ReportColumn<InventoryRow>;

const centred = (key: string, heading: string, cell: Column['cell'], width?: number): Column => ({
  key,
  heading,
  cell,
  width,
  align: 'center',
});
/**
 * Undefined gives a blank cell but 0 is printed as an amount, so a column that should be blank at
 * 0 has to turn it into undefined itself.
 */
const amount = (key: string, heading: string, of: (row: InventoryRow) => number | undefined): Column => ({
  key,
  heading,
  cell: (row, forms) => forms.amount(of(row)),
  align: 'right',
  minWidth: 14,
});

/**
 * The unit cost passes its 0 on and prints it, since goods may have cost nothing, whereas the
 * added cost, remaining cost and selling value are blank at 0. A remaining quantity of 0 or none
 * becomes a dash, and one below 0 is printed with its sign. The number is the row's index plus 1.
 */
const COLUMNS: Column[] = [
  centred('no', 'ลำดับ', (_row, _forms, index) => index + 1, 10),
  { key: 'sku', heading: 'SKU', cell: ({ sku }) => sku },
  { key: 'barcode', heading: 'บาร์โค้ด', cell: ({ barcode }, forms) => forms.barcode(barcode) },
  { key: 'itemName', heading: 'รายการสินค้า', cell: ({ displayName }) => displayName, minWidth: 40, isCut: true },
  centred('unitName', 'หน่วยนับ', ({ unitName }) => unitName),
  centred('lotNo', 'ล็อต', ({ lotNo }) => lotNo),
  centred('manufacturedDate', 'วันที่ผลิต', (row, forms) => forms.day(row.manufacturedDate), 16),
  centred('expiredDate', 'วันหมดอายุ', (row, forms) => forms.day(row.expiredDate), 16),
  asCost(amount('costPerUnit', 'ต้นทุน', ({ costPerUnit }) => costPerUnit)),
  centred('addedDate', 'วันที่นำเข้า', ({ date }, forms) => forms.day(date)),
  centred('addedQuantity', 'จำนวนนำเข้า', (row, forms) => forms.number(row.addedQuantity || null)),
  asCost(amount('addedCost', 'มูลค่านำเข้า', ({ addedCost }) => addedCost || undefined)),
  centred('quantity', 'คงเหลือ', ({ quantity }, forms) => (quantity ? forms.number(quantity) : '-')),
  asCost(amount('cost', 'ต้นทุนคงเหลือ(฿)', ({ cost }) => cost || undefined)),
  amount('price', 'มูลค่าคงเหลือ(฿)', ({ price }) => price || undefined),
];

/** One line for each lot, by the products' names. */
export class InventoryDailyReportTemplate extends ReportTemplate<InventoryDailyReport<InventoryRow>, InventoryRow> {
  protected readonly columns = COLUMNS;
  protected override readonly measures = { margin: 14.1, padY: 0.25 };

  /**
   * The title states the moment up to which the stock was counted, and lines on the chosen goods
   * follow. Without a date there is no title.
   */
  protected titleLines(): string[] {
    const { report } = this;
    return report.date ? [`${report.getTitle()} (ข้อมูลถึงวันที่ ${report.getDate()})`, ...goodsLines(report)] : [];
  }

  /**
   * Two helpers for money: cost() gives an empty string when costs are hidden, while money()
   * always gives a figure. A new sum that reveals a purchase price must go through cost().
   */
  protected override summaries(): SummaryTable[] {
    const { report } = this;
    const count = (value = 0) => figureText(value);
    const money = (value = 0) => figureText(value, '.2-4');
    const cost = (value?: number) => (this.hidesCosts ? '' : money(value));
    return [
      {
        rows: [
          ['จำนวนรายการสต๊อก', count(report.numStocks)],
          ['จำนวนรายการสินค้า', count(report.numItems)],
          ['จำนวนสต๊อกทั้งหมด', count(report.sumQuantity)],
        ],
      },
      {
        rows: [
          ['สต๊อกใกล้หมดอายุ', count(report.numAlmostExpireds)],
          ['สต๊อกหมดอายุ', count(report.numExpireds)],
          ['สินค้าใกล้หมดสต๊อก', count(report.numMinStocks)],
          ['สินค้าหมดสต๊อก', count(report.numEmptyStocks)],
        ],
      },
      {
        rows: [
          ['มูลค่านำเข้า', cost(report.sumAddedCost)],
          ['มูลค่าต้นทุนคงเหลือ', cost(report.sumCost)],
          ['มูลค่าสินค้าคงเหลือ', money(report.sumPrice)],
        ],
      },
    ];
  }

  /**
   * The rows are copied first because sort works in place and would reorder the caller's array.
   * The sort is stable, so lots of products with the same name keep the order they came in.
   */
  protected lines(): InventoryRow[] {
    return [...this.rows].sort((a, b) => compareNames(a.displayName, b.displayName));
  }
}
