import { readDate } from '../../core/utils';
import { csvBarcode, type CellValue } from '../../documents';

/** Stored rows have an empty text or nothing where a figure is missing. */
export type Figure = number | string | null | undefined;

const grouped = (least: number, most: number) =>
  new Intl.NumberFormat('en-US', { minimumFractionDigits: least, maximumFractionDigits: most });

/** The least and the most decimals. Made once: a month of sales has some 300,000 figures. */
const FORMATS = {
  '.0-2': grouped(0, 2),
  '.0-3': grouped(0, 3),
  '.0-4': grouped(0, 4),
  '.2-2': grouped(2, 2),
  '.2-4': grouped(2, 4),
};

export type Digits = keyof typeof FORMATS;

/** Rounded to four decimals, so that what sums leave behind shows neither as a tail nor as "-0". */
function rounded(value: Figure): number | undefined {
  const number = value === '' || value === null ? NaN : Number(value);
  return Number.isFinite(number) ? Number(number.toFixed(4)) + 0 : undefined;
}

/** With commas between the thousands; empty for a missing figure. */
export function figureText(value: Figure, digits: Digits = '.0-3'): string {
  const number = rounded(value);
  return number === undefined ? '' : FORMATS[digits].format(number);
}

/** How a value stands in a cell of the PDF or of the CSV file. 0 is shown; what is missing gives an empty cell. */
export interface CellForms {
  isCsv: boolean;
  /** In the PDF ".0-4" unless given; in the file with exactly four decimals. */
  amount(value: Figure, digits?: Digits): CellValue;
  /** In the PDF ".0-3" unless given; in the file the plain number. */
  number(value: Figure, digits?: Digits): CellValue;
  /** 5/3/26 in the PDF, 5/3/2026 in the file. */
  day(value: unknown): CellValue;
  barcode(value: string | null | undefined): CellValue;
}

function dayText(value: unknown, yearDigits: number): string {
  const date = readDate(value);
  return date ? `${date.getDate()}/${date.getMonth() + 1}/${String(date.getFullYear()).slice(-yearDigits)}` : '';
}

export const PDF_FORMS: CellForms = {
  isCsv: false,
  amount: (value, digits = '.0-4') => figureText(value, digits),
  number: figureText,
  day: value => dayText(value, 2),
  barcode: value => value,
};

export const CSV_FORMS: CellForms = {
  isCsv: true,
  amount: value => rounded(value)?.toFixed(4),
  number: value => rounded(value),
  day: value => dayText(value, 4),
  barcode: csvBarcode,
};
