import type { CsvRows } from '../../widgets/csv';
import { headerFault, type Complaint } from '../../widgets/import-sheet/sheet-rules';
import { gridCell } from './product-cells';
import { FILE_FIELDS, createCSVTemplate, type Field, type ProductRow } from './product-columns';
import { groupRows, repeatedUnits } from './product-groups';

export const MAX_ITEMS = 2000;

const NEEDED: [Field, key: string][] = [
  ['displayName', 'alert.nameOrUnitName'],
  ['pricePerUnit', 'alert.pricePerUnit'],
  ['unitName', 'alert.nameOrUnitName'],
  ['contains', 'alert.contains'],
];

/** The grid's rows for a file, or the first reason to refuse it. */
export function readProductFile(file: CsvRows): ProductRow[] | Complaint {
  const header = headerFault(file, createCSVTemplate());
  if (header) return header;
  const rows: ProductRow[] = [];
  for (const [no, fields] of file.entries()) {
    if (!no || fields.every(field => !field)) continue;
    if (fields.length !== FILE_FIELDS.length) return { key: 'alert.invalid', values: { value: no } };
    const row: ProductRow = { no: String(no) };
    FILE_FIELDS.forEach((field, index) => (row[field] = gridCell(field, fields[index]!)));
    const [, key] = NEEDED.find(([field]) => !row[field]) ?? [];
    if (key) return { key, values: { value: no } };
    if (rows.push(row) > MAX_ITEMS) return { key: 'alert.max', values: { value: MAX_ITEMS } };
  }
  if (!rows.length) return { key: 'toast.notFoundItems' };
  return groupRows(rows).flatMap(repeatedUnits)[0] ?? rows;
}
