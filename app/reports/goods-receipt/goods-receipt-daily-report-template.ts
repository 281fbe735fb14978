/*
 * Lays out a goods receipt report for print and for CSV: title lines, three summary tables and one
 * wide table. The receipts come in as rows, lines() flattens them into one line for each received
 * item, and each column then picks its cell from such a line. What belongs to the whole receipt
 * travels on its first line alone, so the column functions must cope with a line that has no
 * entry. Money is marked as cost in the columns and blanked in the summaries when costs are
 * hidden.
 */
import type { GoodsReceiptDailyReport } from '../../core/reports';
import { dateInWords } from '../../core/utils';
import type { CellValue } from '../../documents';
import type { GoodsReceiptEntry, ReceivedLine } from '../../services/reports/goods-receipt';
import {
  ReportTemplate,
  partyLines,
  type ReportColumn,
  type SummaryTable,
  figureText,
  type CellForms,
  type Figure,
} from '../frame';

/** The first line of a goods receipt also bears what is said of the whole. */
interface Line {
  goods: ReceivedLine;
  /**
   * Absent from the second line of a receipt on, which leaves the receipt's own cells blank there.
   */
  entry?: GoodsReceiptEntry;
  /**
   * Counts receipts from 1, not lines.
   */
  no?: number;
}

type Column = ReportColumn<Line>;

const STATUSES = new Map([
  ['added', 'นำเข้าสำเร็จ'],
  ['idle', 'รอนำเข้า'],
]);

/**
 * The default serves the later lines of a receipt, which have no status and get an empty cell. A
 * status without a label is printed as it stands.
 */
const getStatus = (status = ''): string => STATUSES.get(status) ?? status;

/** No 0 is printed, and the file has plain numbers. */
const figure = (value: Figure, forms: CellForms): CellValue => forms.number(value || null, '.0-4');

const centred = (key: string, heading: string, cell: Column['cell']): Column => ({
  key,
  heading,
  cell,
  align: 'center',
});
/** What goods were bought for is their cost. */
const amount = (key: string, heading: string, of: (line: Line) => Figure): Column => ({
  key,
  heading,
  // Zero, undefined and null all end as a blank cell, and up to four decimals are kept: 10.567891
  // becomes 10.5679.
  cell: (line, forms) => figure(of(line), forms),
  align: 'right',
  isCost: true,
});

/**
 * The order here is the order of the cells in print and in CSV. The first eight columns read the
 * entry and the rest read the goods, so a new column must choose its side: one that reads the
 * entry is blank on later lines.
 */
const COLUMNS: Column[] = [
  centred('no', 'ลำดับ', ({ no }) => no),
  centred('date', 'วันที่', ({ entry }) => dateInWords(entry?.date, 'dd/MM/yy', '')),
  { key: 'documentNo', heading: 'ใบรับสินค้า', cell: ({ entry }) => entry?.documentNo },
  { key: 'purchaseOrderNo', heading: 'ใบสั่งซื้อสินค้า', cell: ({ entry }) => entry?.purchaseOrderNo },
  centred('status', 'สถานะ', ({ entry }) => getStatus(entry?.status)),
  amount('subtotal', 'เฉพาะสินค้า', ({ entry }) => entry?.subtotal),
  amount('discountPrice', 'ส่วนลด', ({ entry }) => entry?.discountPrice),
  amount('grandTotal', 'มูลค่า', ({ entry }) => entry?.grandTotal),
  centred('barcode', 'บาร์โค้ด', ({ goods }, forms) => forms.barcode(goods.barcode)),
  { key: 'itemName', heading: 'รายการสินค้า', cell: ({ goods }) => goods.displayName, isCut: true },
  centred('unitName', 'หน่วยนับ', ({ goods }) => goods.unitName),
  centred('lotNo', 'ล็อต', ({ goods }) => goods.lotNo),
  centred('manufacturedDate', 'วันที่ผลิต', ({ goods }, forms) => forms.day(goods.manufacturedDate)),
  centred('expiredDate', 'วันหมดอายุ', ({ goods }, forms) => forms.day(goods.expiredDate)),
  centred('quantity', 'จำนวน', ({ goods }, forms) => forms.number(goods.quantity || null)),
  amount('pricePerUnit', 'ราคา', ({ goods }) => goods.pricePerUnit),
  amount('total', 'รวม', ({ goods }) => goods.total),
];

/** One line for each line of every goods receipt. */
export class GoodsReceiptDailyReportTemplate extends ReportTemplate<
  GoodsReceiptDailyReport<GoodsReceiptEntry>,
  GoodsReceiptEntry,
  Line
> {
  protected readonly columns = COLUMNS;
  protected override readonly measures = { summaryTop: 36 };

  /**
   * A report without a date gets no title at all. The supplier's name and details follow only when
   * one was chosen; an empty supplier is turned into undefined before partyLines sees it.
   */
  protected titleLines(): string[] {
    const { report } = this;
    if (!report.date) return [];
    const supplier = report.getContactDetail();
    return [report.getTitle(), ...(supplier ? [`ผู้ส่งสินค้า ${supplier}`, ...partyLines(report.from || undefined)] : [])];
  }

  /**
   * Missing counts are written as 0. Missing sums are too, unless costs are hidden: then the label
   * stays and its figure is an empty string.
   */
  protected override summaries(): SummaryTable[] {
    const { report } = this;
    const count = (value = 0) => figureText(value);
    const money = (value = 0) => (this.hidesCosts ? '' : figureText(value, '.2-4'));
    return [
      {
        rows: [
          ['จำนวนใบรับสินค้า', count(report.numGoodsReceipts)],
          ['จำนวนรายการสินค้า', count(report.numItems)],
          ['จำนวนสต๊อกทั้งหมด', count(report.sumQuantity)],
        ],
      },
      {
        rows: [
          ['มูลค่าต่ำสุด', money(report.minGoodsReceipt)],
          ['มูลค่าสูงสุด', money(report.maxGoodsReceipt)],
          ['มูลค่าใบเสร็จเฉลี่ย', money(report.avgGoodsReceipt)],
        ],
      },
      {
        rows: [
          ['มูลค่านำเข้า', money(report.sumGrandTotal)],
          ['ผู้ส่งสินค้า', report.getContactDetail() || '-'],
          ['ผู้รับสินค้า', report.getToDetail() || '-'],
        ],
      },
    ];
  }

  /**
   * The number comes from the receipt's place among the rows, so a receipt without items yields no
   * line but still uses up its number: with items in the first and third receipts alone, the lines
   * are numbered 1 and 3.
   */
  protected *lines(): Iterable<Line> {
    for (const [index, entry] of this.rows.entries())
      for (const [place, goods] of entry.items.entries()) yield place ? { goods } : { goods, entry, no: index + 1 };
  }
}
