/*
 * Turns the parsed lines of a product file into grid rows, or into one complaint that refuses the
 * whole file. The header is compared first, then the filled lines are converted and checked for
 * the cells they need. Limits on the count and repeated units within a product are looked at only
 * when no line was refused.
 */
import type { CsvRows } from '../../widgets/csv';
import { headerFault, type Complaint } from '../../widgets/import-sheet/sheet-rules';
import { gridCell } from './product-cells';
import { FILE_FIELDS, createCSVTemplate, type Field, type ProductRow } from './product-columns';
import { groupRows, repeatedUnits } from './product-groups';

export const MAX_ITEMS = 2000;

/**
 * The order decides the message: a row with neither name nor price is refused for its name. A
 * price of "0" passes, since the text isn't empty.
 */
const NEEDED: [Field, key: string][] = [
  ['displayName', 'alert.nameOrUnitName'],
  ['pricePerUnit', 'alert.pricePerUnit'],
  ['unitName', 'alert.nameOrUnitName'],
  ['contains', 'alert.contains'],
];

/** Of the refusals whose cause can't be seen in a spreadsheet. */
const ADVICE: Partial<Record<string, string>> = {
  'alert.pricePerUnit': 'advice.price',
  'alert.invalid': 'advice.columns',
};

/** The grid's rows for a file, or the first reason to refuse it with the other rows that would be refused next. */
export function readProductFile(file: CsvRows): ProductRow[] | Complaint {
  const header = headerFault(file, createCSVTemplate());
  if (header) return header;
  const rows: ProductRow[] = [];
  const refused: { no: number; key: string }[] = [];
  for (const [no, fields] of file.entries()) {
    if (!no || fields.every(field => !field)) continue;
    const row: ProductRow = { no: String(no) };
    FILE_FIELDS.forEach((field, index) => (row[field] = gridCell(field, fields[index] ?? '')));
    // A price of "1,250" counts as absent here, because gridCell has already turned it into an
    // empty cell.
    const key = fields.length === FILE_FIELDS.length ? NEEDED.find(([field]) => !row[field])?.[1] : 'alert.invalid';
    if (key) refused.push({ no, key });
    // push returns the new length, so reading ends at row 2001, enough to tell that the file is
    // too long.
    if (rows.push(row) > MAX_ITEMS) break;
  }
  const [first, ...others] = refused;
  if (first)
    return {
      key: first.key,
      values: { value: first.no },
      advice: ADVICE[first.key],
      otherRows: others.map(({ no }) => no),
    };
  if (rows.length > MAX_ITEMS) return { key: 'alert.max', values: { value: MAX_ITEMS } };
  if (!rows.length) return { key: 'toast.notFoundItems' };
  return groupRows(rows).flatMap(repeatedUnits)[0] ?? rows;
}
