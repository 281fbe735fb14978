/*
 * Lays out the purchase history of one customer. The describe method returns a section as plain
 * data: the shop and the customer side by side at the top, three small summary tables below them,
 * then the table of receipts. The constants fix the places on the page, and the marks and summary
 * tables rely on them together, so a change to one can make parts overlap.
 */
import { formatNumber } from '@angular/common';
import { format } from 'date-fns';
import { readDate } from '../../core/utils';
import {
  A4,
  GRID,
  PdfTemplate,
  addressLine,
  contactLine,
  taxIdLine,
  type Column,
  type Mark,
  type PrintParty,
  type Row,
  type Section,
  type Table,
} from '../../documents';
import type { CustomerHistory } from '../../services/people';
import { amountOf, summaryOf } from './history-summary';

const LEFT = 14;
const MIDDLE = A4.width / 2;
/**
 * The width kept free at the end of the customer's title for the period, which is set against the
 * right margin.
 */
const DAYS_WIDTH = 28;
const SUMMARY_TOP = 32;
const NARROW = A4.width / 5;
/**
 * Leaves a gap of 10 between summary tables. With a paper width of 210, NARROW is 42 and STEP is
 * 52, so the tables start at 14, 66 and 118.
 */
const STEP = NARROW + 10;

/**
 * The keys tie three things together: these columns, the head built from their headers, and the
 * objects from rows. Renaming one here means renaming it there.
 */
const COLUMNS: (Column & { header: string })[] = [
  { key: 'no', header: 'ลำดับ', width: 12, styles: { align: 'center' } },
  { key: 'date', header: 'เวลา', width: 28, styles: { align: 'center' } },
  { key: 'barcode', header: 'บาร์โค้ด', styles: { align: 'center' } },
  { key: 'detail', header: 'รายละเอียด', minWidth: 40, styles: { overflow: 'ellipsis' } },
  { key: 'pricePerUnit', header: 'ราคาขาย', minWidth: 14, styles: { align: 'right', overflow: 'shrink' } },
  { key: 'quantity', header: 'จำนวน', minWidth: 14, styles: { align: 'center' } },
  { key: 'grandTotal', header: 'มูลค่า', minWidth: 14, styles: { align: 'right', overflow: 'shrink' } },
];

/**
 * Trims and turns commas into hyphens, so " a, b " becomes "a- b"; a missing text becomes an empty
 * one.
 */
const plain = (text?: string) => (text ?? '').trim().replaceAll(',', '-');
/**
 * Zero and negative values show as a hyphen, while 1234.5 shows as 1,234.50.
 */
const figure = (value: number) => (value > 0 ? formatNumber(value, 'en-US', '1.2-4') : '-');

/**
 * Shows up to two decimals and only those needed, so an amount of 1234.5 gives 1,234.5. Where
 * amountOf finds no amount, the caller's otherwise is shown.
 */
function money(value: number | null | undefined, otherwise = ''): string {
  const amount = amountOf(value);
  return amount === undefined ? otherwise : formatNumber(amount, 'en-US', '1.0-2');
}

/** `spared` is left free behind the title. */
function partyBlock(x: number, width: number, title: string, party: PrintParty, spared = 0): Mark[] {
  const lines = [title, addressLine(party), contactLine(party), taxIdLine(party)];
  // The place follows from the index: the four lines stand at 14, 18, 22 and 26, above SUMMARY_TOP
  // at 32. An empty line keeps its place. Breaks within a text become spaces, since each text has
  // just one line. Only the title, at index 0, gives up the spared width.
  return lines.map((text, line) => ({
    kind: 'text',
    text: text.replace(/\s*\n\s*/g, ' '),
    x,
    y: 14 + 4 * line,
    maxWidth: line ? width : width - spared,
    on: 'first',
  }));
}

/**
 * The keys of rows become the titles, in the order written. A table wider than NARROW cuts long
 * values off with an ellipsis, which suits names; the narrow ones shrink them, so that no digit of
 * a figure is lost.
 */
function headTable(place: number, width: number, rows: Record<string, string>): Table {
  return {
    x: LEFT + place * STEP,
    width,
    styles: { padX: 0, padY: 0.6 },
    columns: [
      { key: 'title', width: 21 },
      { key: 'value', styles: { align: 'right', overflow: width > NARROW ? 'ellipsis' : 'shrink' } },
    ],
    body: Object.entries(rows).map(([title, value]) => ({ title, value })),
  };
}

/** The pages of one customer: who, the sums of the period, and each receipt with its lines. */
export class CustomerHistoryReportTemplate extends PdfTemplate {
  constructor(
    private readonly shop: PrintParty,
    private readonly range: { start: Date; end: Date },
    private readonly customer: PrintParty & { histories: readonly CustomerHistory[] },
    /** The name of the customer's type, in the language of the pages. */
    private readonly typeText?: string,
  ) {
    super();
  }

  describe(): Section {
    const { shop, customer, typeText } = this;
    const days = [this.range.start, this.range.end].map(day => format(day, 'd/MM/yy')).join(' - ');
    // A customer without a name is printed as UNKNOWN, and a missing type leaves no empty
    // brackets.
    const title = [customer.name || 'UNKNOWN', typeText && `(${typeText})`].filter(Boolean).join(' ');
    // Two upright lines between the three tables. With a paper width of 210 they stand at 62 and
    // 114, inside the gaps from 56 to 66 and from 108 to 118.
    const rules = [0, 1].map((place): Mark => {
      const x = LEFT + place * STEP + NARROW + 6;
      return { kind: 'line', x, y: SUMMARY_TOP, toX: x, toY: SUMMARY_TOP + 16, on: 'first' };
    });
    // The top margin is also subtracted from SUMMARY_TOP in opening, 32 - 14 = 18, so both have to
    // change together.
    const margins = { top: 14, right: 4, bottom: 14, left: 4 };
    return {
      paper: A4,
      margins,
      marks: [
        ...(shop.name ? partyBlock(LEFT, MIDDLE - LEFT - 2, shop.name, shop) : []),
        ...partyBlock(MIDDLE, MIDDLE - margins.right, title, customer, DAYS_WIDTH),
        // Apart from the name, which may be long enough to push the days off the page.
        { kind: 'text', text: days, x: A4.width - margins.right, y: 14, align: 'right', on: 'first' },
        ...rules,
      ],
      opening: [SUMMARY_TOP - margins.top, this.summaryTables(), 4],
      table: {
        ...GRID,
        columns: COLUMNS,
        head: [Object.fromEntries(COLUMNS.map(({ key, header }) => [key, header]))],
        body: this.rows(),
      },
      pageNumbers: true,
    };
  }

  private summaryTables(): Table[] {
    const { sumTotal, sumDiscount, sumOrders, min, max, avg, sortedItems } = summaryOf(this.customer.histories);
    // Gives three rows even when fewer items were sold, with a hyphen for a missing rank. The rank
    // in the title keeps the keys apart; equal keys would merge in Object.fromEntries.
    const best = [0, 1, 2].map(rank => {
      const item = sortedItems[rank];
      return [`สินค้าขายดี#${rank + 1}`, item ? `${item.name ?? ''}${item.barcode ? ` (${item.barcode})` : ''}` : '-'];
    });
    return [
      headTable(0, NARROW, {
        ยอดซื้อทั้งหมด: figure(sumTotal),
        ยอดรับส่วนลด: figure(sumDiscount),
        จำนวนออเดอร์: figure(sumOrders),
      }),
      headTable(1, NARROW, { ยอดซื้อน้อยสุด: figure(min), ยอดซื้อสูงสุด: figure(max), ยอดซื้อเฉลี่ย: figure(avg) }),
      headTable(2, 2 * NARROW - 10, Object.fromEntries(best)),
    ];
  }

  /** Delivery notes count in the summary but have no rows. */
  private rows(): Row[] {
    // Filtering comes before numbering, so the numbers have no gaps: a receipt, a delivery note
    // and a receipt give rows 1 and 2.
    return this.customer.histories
      .filter(({ receipt }) => receipt?._id)
      .flatMap(({ createdAt, title, grandTotal, items }, index) => {
        const time = readDate(createdAt);
        const date = time && format(time, 'dd/MM/yyyy HH:mm');
        // The lines carry neither number nor date, which marks them as belonging to the receipt
        // above. Without items the receipt's own row stands alone.
        const lines = (items ?? []).map(item => ({
          barcode: item.barcode,
          detail: `${plain(item.name)} (${plain(item.unitName)})`,
          pricePerUnit: money(item.pricePerUnit),
          quantity: amountOf(item.quantity) ?? 0,
          grandTotal: money(item.total),
        }));
        // A receipt without an amount shows 0, whereas a line without one stays blank.
        return [{ no: index + 1, date, detail: plain(title), grandTotal: money(grandTotal, '0') }, ...lines];
      });
  }
}
