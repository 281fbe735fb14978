import { csvFile } from '../../widgets/csv';
import { contentOf, type Cell, type Row } from './description';

const AMOUNT = /^[-+]?\d+(\.\d+)?%?$/;
const BARCODE = /^=""[\w ./+-]*""$/;
/** A spreadsheet takes the quotes off a field before it looks for a formula. */
const FORMULA = /^\s*[=+\-@"]/;

/** Keeps a spreadsheet from reading a barcode as a number. */
export const csvBarcode = (barcode: string | null | undefined): string =>
  barcode?.trim() ? `=""${barcode.trim()}""` : '';

function field(cell: Cell): string {
  const content = contentOf(cell);
  if (typeof content === 'number') return String(content);
  const text = (content || '').replaceAll(',', '').replace(/[\r\n]+/g, ' ');
  if (text === '-') return '';
  return FORMULA.test(text) && !AMOUNT.test(text) && !BARCODE.test(text) ? `'${text}` : text;
}

/** One line of a file, in the order of the row's keys. */
export const csvFields = (row: Row): string[] => Object.values(row).map(field);

/** The file of a table's rows. No field is quoted, and an empty cell of the head takes no place. */
export function tableCsv(head: readonly Row[], body: readonly Row[]): string {
  const keys = new Set(head.flatMap(row => Object.keys(row)));
  return csvFile([
    ...head.map(row => Object.values(row).filter(contentOf).map(field)),
    ...body.map(row => Object.keys(row).flatMap(key => (!keys.size || keys.has(key) ? [field(row[key])] : []))),
  ]);
}
