import { exportFileName, saveCsv } from '../../widgets/csv';
import type { CellStyle, Row, Section } from './description';
import { tableCsv } from './table-csv';

export const ACCENT = '#397393';

/** The look of a ruled table, to be spread into its description. */
export const GRID: { styles: CellStyle; headStyles: CellStyle } = {
  styles: { border: '#eeeeee' },
  headStyles: { fill: ACCENT, border: ACCENT, color: '#ffffff', bold: true, valign: 'middle' },
};

export interface PdfTemplateOptions {
  /** Without it numbers are drawn as they are. */
  decimalPipe?: { transform(value: number | string, digitsInfo?: string): string | null };
  /** False leaves lots and their dates out of an A4 document's lines. */
  displayStockInfo?: boolean;
}

/** The base of every renderer. A renderer only describes its pages; a worker draws them. */
export abstract class PdfTemplate {
  constructor(protected readonly options: PdfTemplateOptions = {}) {}

  abstract describe(): Section | Section[];

  /** Null for a renderer that has no CSV form. */
  csv(): Promise<boolean> | null {
    return null;
  }

  protected saveCsv(name: string | undefined, head: readonly Row[], body: readonly Row[]): Promise<boolean> {
    saveCsv(`${name?.trim() ?? ''}_${exportFileName(new Date())}`, tableCsv(head, body));
    return Promise.resolve(true);
  }

  /** ".2-2" gives exactly two decimals, ".0-2" up to two. A missing number is an empty text. */
  protected decimal(value: number | null | undefined, digitsInfo?: string): string {
    if (value === null || value === undefined || Number.isNaN(Number(value))) return '';
    return this.options.decimalPipe?.transform(value, digitsInfo) ?? String(value);
  }
}
