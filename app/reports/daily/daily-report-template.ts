/*
 * Lays out the daily sales report as columns, lines and summary tables. The lines method flattens
 * each receipt into one line per goods entry, and the columns read either the receipt or the goods
 * of such a line. The CellForms passed to a cell decide how a figure is written, so the same
 * columns serve the PDF and the CSV file. Summary amounts come from the report, whereas its counts
 * are worked out again from the rows.
 */
import { format } from 'date-fns';
import { fillModel } from '../../core/records';
import { DailyReport } from '../../core/reports';
import type { CellValue } from '../../documents';
import { paidThrough, type ChannelName, type ReportedGoods, type ReportedReceipt } from '../../services/reports/daily';
import { ReportTemplate, asCost, figureText, type CellForms, type ReportColumn, type SummaryTable } from '../frame';
import { goodsSummary, sumText } from '../takings/sales-figures';

/** A receipt stands on the first line of its goods only. */
interface Line {
  goods: ReportedGoods;
  receipt?: ReportedReceipt & { no: number };
}

/**
 * The layout part of a column; key, heading and cell are supplied by the two helpers below.
 */
type Look = Omit<ReportColumn<Line>, 'key' | 'heading' | 'cell'>;
type CellOf<Part> = (part: Part, forms: CellForms) => CellValue;

const RIGHT: Look = { align: 'right' };
/** A channel that is seldom used still has room for its amounts. */
const PAYMENT: Look = { ...RIGHT, minWidth: 11 };
const CENTRE: Look = { align: 'center' };

/**
 * A given look replaces RIGHT entirely and isn't merged with it: { width: 24 } leaves the
 * alignment unset. PAYMENT therefore spreads RIGHT itself.
 */
const ofReceipt = (
  key: string,
  heading: string,
  cell: CellOf<Required<Line>['receipt']>,
  look = RIGHT,
): ReportColumn<Line> => ({
  ...{ key, heading, ...look },
  // On the later lines of a receipt there is no receipt, so the cell stays empty. This keeps its
  // totals from appearing once per goods entry.
  cell: ({ receipt }, forms) => receipt && cell(receipt, forms),
});

const ofGoods = (key: string, heading: string, cell: CellOf<ReportedGoods>, look = RIGHT): ReportColumn<Line> => ({
  ...{ key, heading, ...look },
  cell: ({ goods }, forms) => cell(goods, forms),
});

/** What was handed over, change included. */
const paid =
  (channel: ChannelName): CellOf<ReportedReceipt> =>
  (receipt, { number }) => {
    // A numeric paymentChannel marks a receipt paid wholly in cash, which gets at least two
    // decimals in the PDF: 120.5 reads 120.50, but 120.5 in a split payment. The CSV form ignores
    // these digits. A channel with 0 becomes null and leaves the cell empty.
    const isAllCash = channel === 'cash' && typeof receipt.paymentChannel === 'number';
    return number(paidThrough(receipt, channel) || null, isAllCash ? '.2-4' : '.0-4');
  };

/**
 * Where "|| null" follows a figure, 0 gives an empty cell; without it, as for tax, unit cost and
 * quantity, 0 is written. A goods discount of 5 appears as -5 in the PDF and as 5 in the file.
 * Columns marked isCsvOnly are meant for the file, and asCost wraps the two that reveal costs.
 */
const COLUMNS: readonly ReportColumn<Line>[] = [
  ofReceipt('no', 'ลำดับ', ({ no }) => no, CENTRE),
  ofReceipt('date', 'วันที่', ({ paidAt }) => paidAt && format(paidAt, 'dd/MM/yy, HH:mm'), { ...CENTRE, width: 18 }),
  ofReceipt('customer', 'ลูกค้า', ({ toName }) => toName, { width: 20, isCut: true }),
  ofReceipt('documentNo', 'ใบเสร็จรับเงิน', ({ documentNo }) => documentNo, { width: 24 }),
  ofReceipt('payViaCash', 'เงินสด', paid('cash'), PAYMENT),
  ofReceipt('payViaCredit', 'บัตรเครดิต', paid('credit'), PAYMENT),
  ofReceipt('payViaQRCode', 'พร้อมเพย์', paid('qrcode'), PAYMENT),
  ofReceipt('payViaHalfHalf', 'คนละครึ่ง', paid('halfHalf'), PAYMENT),
  ofReceipt('subtotal', 'มูลค่าสินค้า', ({ subtotal }, { amount }) => amount(subtotal || null)),
  ofReceipt('discountPrice', 'ส่วนลด', ({ discountPrice }, { amount }) => amount(discountPrice || null)),
  ofReceipt('vatPrice', 'ภาษีขาย', ({ vatPrice }, { amount }) => amount(vatPrice)),
  ofReceipt('grandTotal', 'มูลค่าใบเสร็จ', ({ grandTotal }, { amount }) => amount(grandTotal || null)),
  ofReceipt('change', 'เงินทอน', ({ change }, { amount }) => amount(change || null)),
  ofGoods('itemType', 'ประเภทสินค้า', ({ itemType }) => itemType, { isCsvOnly: true }),
  ofGoods('category', 'หมวดหมู่สินค้า', ({ category }) => category, { isCsvOnly: true }),
  ofGoods('barcode', 'บาร์โค้ด', (goods, { barcode }) => barcode(goods.barcode), { width: 18 }),
  ofGoods('itemName', 'รายการสินค้า', ({ displayName }) => displayName, { minWidth: 20, isCut: true }),
  ofGoods('unitName', 'หน่วยนับ', ({ unitName }) => unitName, CENTRE),
  asCost(ofGoods('costPerUnit', 'ต้นทุน', ({ costPerUnit }, { amount }) => amount(costPerUnit))),
  ofGoods('quantity', 'จำนวน', ({ quantity }, { number }) => number(quantity), CENTRE),
  ofGoods('pricePerUnit', 'ราคา', ({ pricePerUnit }, { amount }) => amount(pricePerUnit || null)),
  ofGoods('discountPricePerUnit', 'ส่วนลด', ({ discountPrice }, { amount, isCsv }) =>
    amount((isCsv ? discountPrice : -discountPrice) || null),
  ),
  ofGoods('total', 'รวม', ({ total }, { amount }) => amount(total || null)),
  asCost(ofGoods('profit', 'กำไร/ขาดทุน', ({ profit }, { amount }) => amount(profit || null))),
];

/** The daily sales report: a line for the goods of each lot, under the figures that the drawer is counted by. */
export class DailyReportTemplate extends ReportTemplate<DailyReport, ReportedReceipt, Line> {
  protected readonly columns = COLUMNS;

  /**
   * Both parts of the second line are joined without a separator.
   */
  protected titleLines(): string[] {
    const { report } = this;
    return [report.getTitle(), report.getCustomer() + report.getPaymentChannel()];
  }

  /**
   * Two receipts with two goods and one give three lines: goods with receipt no. 1, goods alone,
   * goods with receipt no. 2. A receipt without goods yields no line yet still uses up its number.
   * The number is put on a copy, so the rows stay unchanged.
   */
  protected *lines(): Iterable<Line> {
    for (const [index, receipt] of this.rows.entries())
      for (const [place, goods] of receipt.items.entries())
        yield place ? { goods } : { goods, receipt: { ...receipt, no: index + 1 } };
  }

  protected override summaries(): SummaryTable[] {
    const { report } = this;
    // The head alone counts the receipts of its own page.
    const all = fillModel(new DailyReport(), { receipts: this.rows });
    // Each inner list becomes a table of its own. Registered customers show "-" when the report
    // was asked for buyers without registration, as a count would say nothing there. The goods
    // table is told whether costs are hidden.
    const tables: SummaryTable['rows'][] = [
      [
        ['จำนวนใบเสร็จรับเงิน', figureText(all.numReceipts)],
        ['จำนวนลูกค้าที่ลงทะเบียน', report.customer === 'no_customer' ? '-' : figureText(all.numCustomers)],
        ['จำนวนสินค้า', figureText(all.numItems)],
      ],
      [
        ['มูลค่าต่ำสุด', sumText(report.minReceipt)],
        ['มูลค่าสูงสุด', sumText(report.maxReceipt)],
        ['มูลค่าใบเสร็จเฉลี่ย', sumText(report.avgReceipt)],
      ],
      [
        ['ชำระด้วยเงินสด', sumText(report.sumCash)],
        ['ชำระด้วยบัตรเครดิต', sumText(report.sumCreditCard)],
        ['ชำระด้วยพร้อมเพย์', sumText(report.sumQRCode)],
        ['ชำระด้วยคนละครึ่ง', sumText(report.sumHalfHalf)],
        ['ยอดรวมสุทธิ', sumText(report.sumGrandTotal), 'bold'],
      ],
      goodsSummary(report, this.hidesCosts),
    ];
    return tables.map(rows => ({ rows }));
  }
}
