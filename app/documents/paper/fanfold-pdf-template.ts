/*
 * Places a document's values on paper of 210 by 280 mm whose fixed texts are already printed. The
 * items form a table that flows from page to page, while the header and the summary are marks at
 * fixed heights, on the same grid of 16 columns. The summary is built twice, once for the last
 * page and once for the pages before it. A subclass can supply `source`, which turns a line that
 * stands for another document into a row.
 */
import { ThaiBahtText } from '../../core/text';
import {
  PdfTemplate,
  type CellStyle,
  type CellValue,
  type Paper,
  type PdfTemplateOptions,
  type Row,
  type Section,
  type StyledCell,
  type Table,
} from '../pdf';
import {
  CONTINUED,
  aboveZero,
  addressLine,
  billPricesOf,
  contactLine,
  day,
  firstAmount,
  itemName,
  joined,
  lotDates,
  nameWithTaxId,
  type DocumentPrintInput,
  type PrintLine,
} from './print-input';
import type { SourceLine } from './source-lines';

const PAPER: Paper = { width: 210, height: 280 };
const SIZE = 9;
const LARGE = 1.25 * SIZE;
const FANFOLD_ROW_PADDING = 2.5;
const LINE_HEIGHT = 1.15;
/** A row of one line. The fields of the stationery are laid out in these. */
const ROW = (SIZE * LINE_HEIGHT * 25.4) / 72 + 2 * FANFOLD_ROW_PADDING;
const FOOTER_TOP = PAPER.height - 54;
const FIGURE: CellStyle = { align: 'right', overflow: 'shrink' };
/** Thai lines that follow one another need room for their marks; a single one keeps the row's height. */
const PARAGRAPH: CellStyle = { lineHeight: 1.4, padY: (ROW - (SIZE * 1.4 * 25.4) / 72) / 2 };

const span = (colSpan: number, content: CellValue, styles?: CellStyle): StyledCell => ({ content, colSpan, styles });

/**
 * Sixteen columns of 13.13 mm make 210.08 mm, practically the whole width of the paper, since the
 * side margins are 0. A cell's key says where it starts and its span how far it reaches.
 */
const grid = (body: Row[]): Table => ({
  columns: Array.from({ length: 16 }, (_, index) => ({ key: `col${index + 1}`, width: 13.13 })),
  body,
  styles: { size: SIZE, padX: 0, padY: FANFOLD_ROW_PADDING, lineHeight: LINE_HEIGHT },
});

/** A document on pre-printed continuous stationery: only what varies is printed, each at its place on a grid. */
export class FanfoldPdfTemplate extends PdfTemplate {
  /** For a kind that can list documents in place of goods. */
  protected readonly source?: (line: PrintLine) => SourceLine;

  constructor(
    protected readonly input: DocumentPrintInput,
    options?: PdfTemplateOptions,
  ) {
    super(options);
  }

  describe(): Section {
    const { items = [], itemType } = this.input;
    // Both conditions count: without `source`, or with another `itemType`, the lines print as
    // goods. A subclass sets `source` as a field, so it is still undefined while the base
    // constructor runs; `describe` has to be called after that.
    const source = itemType === 'document' ? this.source : undefined;
    // ROW is 9 × 1.15 × 25.4 / 72 + 5, about 8.65 mm. The items therefore start at about 86.5 mm
    // and stop at about 219.4 mm, above the summary at 226 mm. The marks are outside the flow, so
    // these margins are what keeps the items off them.
    return {
      paper: PAPER,
      margins: { top: 10 * ROW, right: 0, bottom: 7 * ROW, left: 0 },
      table: grid(items.map(line => (source ? this.sourceRow(line, source(line)) : this.goodsRow(line)))),
      marks: [
        { kind: 'table', y: 0, table: grid(this.header()) },
        { kind: 'table', y: FOOTER_TOP, table: grid(this.summary(false)), on: 'beforeLast' },
        { kind: 'table', y: FOOTER_TOP, table: grid(this.summary(true)), on: 'last' },
      ],
    };
  }

  /**
   * The entry's presence is what counts: a `vat7` without a price still prints "7%" in the header
   * and a dash in the summary's last version.
   */
  private get vat() {
    return billPricesOf(this.input).find(({ slug }) => slug === 'vat7');
  }

  private header(): Row[] {
    const { documentNo, to, date, creditSaleDays, refNo, refNo2 } = this.input;
    // 30 days with VAT give "30", an empty line and "7%". Zero or missing days give "CASH", which
    // is also what a kind gets when `documentTemplates` has cleared its days.
    const term = `${aboveZero(creditSaleDays) || 'CASH'}${this.vat ? '\n\n7%' : ''}`;
    // The empty rows hold places on the stationery; without them the fields below would move up.
    return [
      {},
      {},
      { col13: span(4, documentNo, { size: LARGE, bold: true, overflow: 'shrink' }) },
      {},
      {},
      {
        col3: span(10, nameWithTaxId(to), { ...PARAGRAPH, valign: 'bottom' }),
        col14: span(2, day(date) || day(new Date()), { align: 'center', valign: 'bottom' }),
      },
      {
        col3: span(10, joined([addressLine(to), contactLine(to)]), PARAGRAPH),
        col14: span(2, term, { align: 'center' }),
      },
      { col3: span(9, joined([refNo, refNo2], '  | '), { padX: 8, padY: 0 }) },
    ];
  }

  /**
   * The unit goes into column 3, which `row` leaves free between the quantity in 1 and 2 and the
   * description from 4 on. A subtotal of 0 is taken as it is; the total is used when the subtotal
   * is missing or negative.
   */
  private goodsRow(line: PrintLine): Row {
    const description = joined([itemName(line), line.lotNo && `ล็อตผลิต ${line.lotNo}`, lotDates(line)], '\n');
    return {
      ...this.row(
        aboveZero(line.quantity),
        description,
        aboveZero(line.pricePerUnit),
        firstAmount(line.subtotal, line.total) ?? 0,
      ),
      col3: span(1, line.unit?.name, { align: 'center', overflow: 'ellipsis' }),
    };
  }

  /**
   * A listed document without a quantity counts as one, and its single amount fills both the price
   * and the amount column.
   */
  private sourceRow(line: PrintLine, { deliveryNoteNo, description, formAmount }: SourceLine): Row {
    return this.row(aboveZero(line.quantity) || 1, joined([deliveryNoteNo, description]), formAmount, formAmount);
  }

  private row(quantity: number, description: string, price?: number, amount?: number): Row {
    return {
      col1: span(2, this.decimal(quantity, '.0-2'), { size: LARGE, align: 'center', padY: 2.25 }),
      col4: span(8, description, { ...PARAGRAPH, padX: 2, overflow: 'ellipsis' }),
      col12: span(2, this.decimal(price, '.2-2'), FIGURE),
      col14: span(2, this.decimal(amount, '.2-2'), FIGURE),
    };
  }

  private summary(isLastPage: boolean): Row[] {
    const grandTotal = aboveZero(this.input.grandTotal);
    // Pages before the last show a dash in place of each sum. On the last page a zero or missing
    // amount shows `none`.
    const figure = (amount: number | null | undefined, none: string) =>
      !isLastPage ? '-' : amount ? this.decimal(amount, '.2-2') : none;
    return [
      {
        col8: span(4, !isLastPage && CONTINUED, { align: 'center' }),
        col14: span(2, figure(aboveZero(this.input.subtotal), '0'), FIGURE),
      },
      { col14: span(2, this.vat && figure(this.vat.price, '-'), FIGURE) },
      {
        col1: span(10, isLastPage && ThaiBahtText.convertFullMoney(grandTotal), {
          size: LARGE,
          padX: 14,
          overflow: 'shrink',
        }),
        col14: span(2, figure(grandTotal, '0'), { ...FIGURE, size: LARGE }),
      },
    ];
  }
}
