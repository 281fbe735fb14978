/*
 * Turns the print input of a trade document into the description of an A4 section: head, item
 * table, and one foot for ordinary pages and another for the last. A subclass supplies the
 * wording, and the builders here combine it with the input. They share the measures and colours
 * below, which keeps neighbouring blocks aligned.
 */
import { printedLot } from '../../core/documents';
import { ThaiBahtText } from '../../core/text';
import { dateInWords } from '../../core/utils';
import {
  A4,
  ACCENT,
  PdfTemplate,
  type Block,
  type Cell,
  type CellStyle,
  type PdfTemplateOptions,
  type Row,
  type Section,
  type Table,
} from '../pdf';
import {
  CONTINUED,
  aboveZero,
  addressLine,
  contactLine,
  day,
  firstAmount,
  itemName,
  joined,
  lotDates,
  nameLine,
  nameWithTaxId,
  taxIdLine,
  type DocumentPrintInput,
  type PrintLine,
} from './print-input';
import type { SourceLine } from './source-lines';
import { totalRows } from './totals';

export const ORIGINAL = 'ต้นฉบับ';
export const COPY = 'สำเนา';

export interface Subhead {
  /**
   * Serves as the column's key too, so titles within one wording must differ: of two alike, the
   * later content would replace the earlier.
   */
  title: string;
  content: string;
  width?: number;
}

/** What differs between the kinds on an A4 page. */
export interface Wording {
  title: string;
  /** Before the other side's name. */
  toPrefixText: string;
  /** Below the left and the right signature. */
  toText: string;
  fromText: string;
  subheads?: Subhead[];
  /** For a kind that can list documents in place of goods. */
  source?: (line: PrintLine) => SourceLine;
}

const MARGIN = 8;
const WIDTH = A4.width - 2 * MARGIN;
/** The foot stands on every page: a remark of more lines than this would leave the goods no room. */
const MOST_REMARK_LINES = 20;
/**
 * Equals MARGIN + WIDTH / 2, so the totals begin exactly where the remark, half of WIDTH, ends.
 */
const MIDDLE = A4.width / 2;
const HAIR = '#dddddd';
const QUIET = '#aaaaaa';
const TINT = '#f4f6fc';
const HEADING: CellStyle = { fill: ACCENT, color: '#ffffff', bold: true, padY: 1.5 };
/**
 * Figures shrink to fit, because a figure cut short could be read as a different amount.
 */
const FIGURE: CellStyle = { align: 'right', overflow: 'shrink' };

/**
 * The key must match a property of the rows built by goodsRow or sourceRow, or the cell has
 * nothing to show.
 */
type ItemColumn = [key: string, title: string, width?: number, styles?: CellStyle];

/**
 * The fixed widths add up to 128. Widening one takes room from the description, which has no width
 * of its own.
 */
const GOODS: ItemColumn[] = [
  ['no', 'NO.', 10, { align: 'center', padX: 1 }],
  ['barcode', 'BARCODE', 26, { overflow: 'ellipsis' }],
  ['description', 'DESCRIPTION'],
  ['quantity', 'QTY', 14, { ...FIGURE, align: 'center', padX: 1 }],
  ['unit', 'UNIT', 14, { align: 'center', overflow: 'ellipsis', padX: 1 }],
  ['price', 'UNIT PRICE', 20, { ...FIGURE, padX: 1 }],
  ['discount', 'DISCOUNT', 20, FIGURE],
  ['amount', 'AMOUNT', 24, FIGURE],
];

/**
 * Here the fixed widths add up to 146, so the description is narrower than among goods. The number
 * column is the same one.
 */
const SOURCES: ItemColumn[] = [
  GOODS[0],
  ['deliveryNoteNo', 'DELIVERY NOTE', 32, { overflow: 'shrink' }],
  ['description', 'DESCRIPTION'],
  ['sentDate', 'SENT DATE', 20, { align: 'center', padX: 1 }],
  ['price', 'PRICE', 20, FIGURE],
  ['discount', 'DISCOUNT', 20, FIGURE],
  ['vat', 'VAT', 20, FIGURE],
  ['amount', 'AMOUNT', 24, FIGURE],
];

/** Paragraphs below one another. */
const stack = (cells: Cell[], table: Partial<Table>): Table => ({
  columns: [{ key: 'text' }],
  body: cells.filter(Boolean).map(text => ({ text })),
  ...table,
});

/** A trade document on A4. Every page has the whole head and foot; only the last has the figures. */
export abstract class DocumentPdfTemplate extends PdfTemplate {
  constructor(
    protected readonly input: DocumentPrintInput,
    options?: PdfTemplateOptions,
  ) {
    super(options);
  }

  protected abstract wording(): Wording;

  /**
   * Both feet come from the same builder and have the same rows, so moving from one to the other
   * changes the figures and not the layout.
   */
  describe(): Section {
    const wording = this.wording();
    // Joined without a space, as in ต้นฉบับใบส่งสินค้า.
    const title = (this.input.prefixTitle ?? '') + wording.title;
    // The moment of printing, not the document's own date, which stands in the title band.
    const printed = `Printed Date: ${dateInWords(new Date(), 'dd/MM/yy', '')}`;
    return {
      paper: A4,
      margins: { top: MARGIN, right: MARGIN, bottom: 15, left: MARGIN },
      header: [this.issuer(title), 2, this.titleBand(title), this.parties(wording), 2, ...this.subheads(wording)],
      table: this.items(wording),
      footer: this.footer(wording, false),
      lastFooter: this.footer(wording, true),
      marks: [{ kind: 'text', text: printed, x: MARGIN, y: A4.height - 8 }],
      pageNumbers: true,
    };
  }

  /**
   * Two tables side by side: the left takes 0.6 of the width, and the right starts at that point.
   */
  private issuer(title: string): Table[] {
    const { branch, documentNo = '', refNo, refNo2 } = this.input;
    // A second reference of more than 32 characters gets a line of its own; a shorter one shares
    // the line with the first. With neither, the entry is falsy and stack drops it, leaving no
    // bare label.
    const references =
      refNo2 && refNo2.length > 32
        ? [`อ้างอิง: ${refNo ?? ''}`, `อ้างอิง(2): ${refNo2}`]
        : [(refNo || refNo2) && `อ้างอิง: ${joined([refNo, refNo2], ' | ')}`];
    const styles: CellStyle = { size: 9, padX: 2, padY: 0.3 };
    const name = { content: nameLine(branch), styles: { bold: true, size: 10 } };
    const number = { content: `เลขที่เอกสาร: ${documentNo}`, styles: { bold: true } };
    return [
      stack([name, taxIdLine(branch), addressLine(branch), contactLine(branch)], { width: 0.6 * WIDTH, styles }),
      stack([{ content: title, styles: { size: 10 } }, number, 'เอกสารออกเป็นชุด', ...references], {
        x: MARGIN + 0.6 * WIDTH,
        styles: { ...styles, align: 'right' },
      }),
    ];
  }

  private titleBand(title: string): Table {
    // Without a date the cell stays empty, label included.
    const date = day(this.input.date);
    return {
      columns: [
        { key: 'title', styles: { size: 16, bold: true } },
        { key: 'date', width: 64, styles: { size: 12, align: 'right' } },
      ],
      body: [{ title, date: date && `วันที่/DATE: ${date}` }],
      styles: { fill: ACCENT, color: '#ffffff', valign: 'middle', padX: 2, padY: 1.5 },
    };
  }

  private parties({ toPrefixText }: Wording): Table {
    const { to, shipTo } = this.input;
    // The delivery place is recognised by its _id; a name or address alone does not open the box.
    const ships = !!shipTo?._id;
    // The box takes 92 of the width, so the other side's details are then broken into lines
    // instead of running on.
    const between = ships ? '\n' : ' ';
    const other = [
      `${toPrefixText} ${nameWithTaxId(to, between)}`,
      joined([addressLine(to), contactLine(to)], between),
    ];
    const place = [`สถานที่ส่ง ${nameLine(shipTo)}`, addressLine(shipTo), contactLine(shipTo)];
    return {
      columns: [
        { key: 'to' },
        ...(ships ? [{ key: 'shipTo', width: 92, styles: { fill: '#ffffff', border: ACCENT } }] : []),
      ],
      body: [{ to: joined(other, '\n'), shipTo: joined(place, '\n') }],
      styles: { size: 9, padX: 2, padY: 2, lineHeight: 1.55, fill: TINT },
    };
  }

  private subheads({ subheads }: Wording): Block[] {
    if (!subheads) return [];
    const table: Table = {
      columns: subheads.map(({ title, width }) => ({ key: title, width })),
      head: [Object.fromEntries(subheads.map(({ title }) => [title, title]))],
      body: [Object.fromEntries(subheads.map(({ title, content }) => [title, content]))],
      styles: { size: 9, padX: 2, padY: 1.25, border: HAIR, overflow: 'ellipsis' },
      headStyles: { ...HEADING, size: 8, padY: 1, overflow: 'shrink' },
    };
    // The 2 is returned with the table, so a kind without subheads adds neither to the head.
    return [table, 2];
  }

  private items({ source }: Wording): Table {
    // Both conditions count: a kind without a source function lists goods even when the item type
    // is 'document'.
    const listed = this.input.itemType === 'document' ? source : undefined;
    const columns = listed ? SOURCES : GOODS;
    return {
      columns: columns.map(([key, , width, styles]) => ({ key, width, styles })),
      head: [Object.fromEntries(columns.map(([key, title]) => [key, title]))],
      body: (this.input.items ?? []).map((line, index) => ({
        no: index + 1,
        ...(listed ? this.sourceRow(listed(line)) : this.goodsRow(line)),
      })),
      foot: [{}],
      styles: { padX: 2, rule: HAIR },
      footStyles: { fill: '#f2f2f2', rule: undefined, padY: 0 },
      headStyles: HEADING,
    };
  }

  /**
   * The discount is stored per unit and printed for the whole line: 5 off each of 3 units gives
   * 15.00. With a unit price of 105 the amount is then 300.00. A line without any amount shows
   * zero instead of a blank.
   */
  private goodsRow(line: PrintLine): Row {
    // Lots are hidden by an explicit false; an option left undefined shows them.
    const lot = this.options.displayStockInfo === false ? {} : printedLot(line);
    return {
      barcode: line.barcode || line.unit?.barcode,
      description: joined([itemName(line), lot.lotNo && `Lot No: ${lot.lotNo}`, lotDates(lot)], '\n'),
      quantity: this.decimal(aboveZero(line.quantity), '.0-2'),
      unit: line.unit?.name,
      price: this.money(aboveZero(line.pricePerUnit)),
      discount: line.discountPrice ? this.money(line.discountPrice * (line.quantity ?? 0)) : '',
      amount: this.money(firstAmount(line.subtotal, line.total) ?? 0),
    };
  }

  /**
   * A zero discount or VAT is turned into null so that its cell stays blank, while price and
   * amount go through as they are. The remaining texts already carry the column keys.
   */
  private sourceRow({ price, discount, vat, amount, ...texts }: SourceLine): Row {
    return {
      ...texts,
      price: this.money(price),
      discount: this.money(discount || null),
      vat: this.money(vat || null),
      amount: this.money(amount),
    };
  }

  private footer({ toText, fromText }: Wording, isLastPage: boolean): Block[] {
    const rule = stack([' '], { styles: { size: 1, padY: 0, rule: QUIET } });
    const lines = (this.input.documentRemark ?? '').split('\n');
    // Up to 20 lines keep their breaks. From 21 on they are joined with spaces into one running
    // paragraph, which keeps the text but needs far less height.
    const remark = stack([lines.join(lines.length > MOST_REMARK_LINES ? ' ' : '\n')], {
      width: WIDTH / 2,
      styles: { padX: 2 },
    });
    // The same cell under both signatures.
    const both = (content: string, styles: CellStyle): Row => ({
      left: { content, styles },
      right: { content, styles },
    });
    const line = '_'.repeat(30);
    const signatures: Table = {
      columns: ['left', 'right'].map(key => ({ key, width: WIDTH / 2 })),
      body: [
        both(line, { color: QUIET }),
        both(`( ${line} )`, { color: HAIR, size: 10, padY: 2 }),
        { left: toText, right: fromText },
      ],
      styles: { align: 'center' },
    };
    // The inner array sets remark and totals beside one another.
    return [2, rule, 1, [remark, this.totals(isLastPage)], rule, 9, signatures];
  }

  /**
   * The rows are the same on each page. Before the last one, dashes stand for the figures and a
   * note of continuation for the amount in words, so no page shows a sum that could pass for the
   * final one.
   */
  private totals(isLastPage: boolean): Table {
    const grandTotal = aboveZero(this.input.grandTotal);
    const band: CellStyle = { fill: TINT, size: 12, padY: 2 };
    // On the last page 11556 is spelled out in Thai and printed as 11,556.00. Without a positive
    // total the words become a dash and the figure a bare 0.
    const words = !isLastPage ? CONTINUED : grandTotal ? ThaiBahtText.convertFullMoney(grandTotal) : '-';
    const total = !isLastPage ? '-' : grandTotal ? this.money(grandTotal) : 0;
    return {
      x: MIDDLE,
      columns: [{ key: 'label' }, { key: 'amount', width: 32, styles: FIGURE }],
      body: [
        ...totalRows(this.input).map(([label, amount]) => ({
          label,
          amount: isLastPage && amount ? this.money(amount) : '-',
        })),
        {
          label: { content: 'จำนวนเงินทั้งสิ้น', styles: band },
          amount: { content: total, styles: { ...band, bold: true } },
        },
        {
          label: { content: words, colSpan: 2, styles: { size: 10, padY: 1.5, color: isLastPage ? '#000000' : QUIET } },
        },
      ],
      styles: { size: 9, align: 'right', padX: 2, padY: 0.5 },
    };
  }

  /**
   * Two decimals, even for whole amounts; quantities go to decimal directly, with at most two.
   */
  private money(amount: number | null | undefined): string {
    return this.decimal(amount, '.2-2');
  }
}
