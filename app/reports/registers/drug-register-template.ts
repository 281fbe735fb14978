import type { Party, RegisterLine } from '../../../contracts/rules';
import { dateInWords } from '../../core/utils';
import { A4_LANDSCAPE, ACCENT, PdfTemplate, type Cell, type Row, type Section, type Table } from '../../documents';
import type { DrugRegisterReport } from '../../services/registers';
import { REGISTER_FORMS, type RegisterColumn, type RegisterForm } from './register-forms';

/** What a layout makes of a column. Without a width it takes what the others leave. */
export type ColumnLayout = [heading: string, align: 'left' | 'center', width?: number];

const MARGIN = 14.1;
const TITLE_LINE = 12;
/** Blank rows make the lines up to a multiple of this, to be filled in by hand. */
const SHEET_ROWS = 15;
/** That many rows of two lines fill a page, with and without the signatures below them. */
const ROW_HEIGHT = { plain: 9.5, signed: 8.5 };
/** Lower, so that a few long addresses don't bring a page of nothing but blank rows. */
const BLANK_HEIGHT = 6.5;

const signatureRow = (who: string): Row => ({
  sumInStock: {
    content: `(ลายมือชื่อ) ${'.'.repeat(64)} ${who}`,
    colSpan: 3,
    styles: { align: 'left', overflow: 'shrink' },
  },
});

export const dayText = (date: unknown): string => dateInWords(date, 'dd/MM/yyyy', '');

export const itemText = ({ displayName, unit }: Partial<RegisterLine>): string =>
  displayName && unit?.name ? `${displayName} (${unit.name})` : (displayName ?? '');

export const addressText = ({ address, province, postalCode }: Party): string =>
  [address, province, postalCode]
    .map(part => String(part ?? '').trim())
    .filter(Boolean)
    .join(' ');

/** What both layouts of a drug register share: the titles, the shop's name and the ruled table of the lines. */
export abstract class DrugRegisterTemplate extends PdfTemplate {
  protected readonly form: RegisterForm;
  protected abstract readonly columns: [RegisterColumn, ColumnLayout][];
  /** What stands before the numbers of a line's order and goods receipt. */
  protected abstract readonly remarkWords: [order: string, goodsReceipt: string];

  constructor(protected readonly register: DrugRegisterReport) {
    super();
    this.form = REGISTER_FORMS[register.type];
  }

  /** The lines below the shop's name, on every page. */
  protected abstract createHead(): Cell[];

  describe(): Section {
    const { title, reportTitle, signature } = this.form;
    const { width } = A4_LANDSCAPE;
    const shop = { content: `ชื่อร้าน: ${this.register.place.name ?? ''}`, styles: { bold: true } };
    const head: Table = {
      columns: [{ key: 'text' }],
      body: [shop, ...this.createHead()].map(text => ({ text })),
      styles: { align: 'center', padY: 0.5 },
    };
    return {
      paper: A4_LANDSCAPE,
      margins: { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN },
      header: [head, 1],
      table: {
        columns: this.columns.map(([key, [, align, width]]) => ({ key, width, styles: { align } })),
        head: this.renderHead(),
        body: this.renderBody(),
        foot: signature ? ['ผู้รับอนุญาต', 'ผู้มีหน้าที่ปฏิบัติการ'].map(signatureRow) : [],
        styles: {
          valign: 'middle',
          lineHeight: 1.35,
          padY: 0.4,
          minHeight: BLANK_HEIGHT,
        },
        headStyles: { fill: ACCENT, color: '#ffffff', bold: true, minHeight: ROW_HEIGHT.plain },
        footStyles: { valign: 'bottom', minHeight: 10.5 },
        stripe: '#f5f5f5',
      },
      marks: [
        { kind: 'text', text: title, x: width / 2, y: TITLE_LINE, align: 'center', bold: true },
        { kind: 'text', text: reportTitle, x: width - 14, y: TITLE_LINE, align: 'right', bold: true },
      ],
      pageNumbers: true,
    };
  }

  protected renderHead(): Row[] {
    return [Object.fromEntries(this.columns.map(([key, [heading]]) => [key, heading]))];
  }

  protected renderBody(): Row[] {
    const lines = this.register.items.filter(({ status }) => status !== 'deleted');
    return Array.from({ length: Math.ceil(lines.length / SHEET_ROWS) * SHEET_ROWS }, (_, index) => {
      const values = index < lines.length ? this.valuesOf(lines[index], index + 1) : {};
      return Object.fromEntries(this.columns.map(([key]) => [key, values[key] ?? '']));
    });
  }

  /** Prescriber, balance and signature are written by hand. */
  private valuesOf(line: RegisterLine, no: number): Row {
    const numbers = [line.purchaseOrder?.documentNo, line.goodsReceipt?.documentNo];
    return {
      no: { content: no, styles: { minHeight: ROW_HEIGHT[this.form.signature ? 'signed' : 'plain'] } },
      date: dayText(line.date),
      from: line.from?.name,
      to: line.to?.name,
      toAddress: addressText(line.to ?? {}),
      item: itemText(line),
      lotNo: line.lotNo || line.stock?.lotNo,
      quantity: line.quantity || '',
      remark: numbers.flatMap((number, place) => (number ? this.remarkWords[place] + number : [])).join('\n'),
    };
  }
}
