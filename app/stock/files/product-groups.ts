import type { Complaint } from '../../widgets/import-sheet';
import { numberIn } from './product-cells';
import { nameOf, type Field, type ProductRow } from './product-columns';

export interface PlacedRow {
  row: ProductRow;
  /** In the grid, counted from 0. */
  place: number;
}

export interface ProductGroup {
  /** Of the stored product; empty for a new one. */
  id: string;
  /** The first tells what holds for the whole product. */
  rows: [PlacedRow, ...PlacedRow[]];
}

export type RowFault = Complaint & { row: number; field: Field };

/** Rows of one ID are one product, and so are rows of one name, unless their IDs tell them apart. */
export function groupRows(rows: readonly ProductRow[]): ProductGroup[] {
  const idByName = new Map(rows.flatMap(row => (row._id ? [[nameOf(row), row._id] as const] : [])));
  const groups = new Map<string, ProductGroup>();
  rows.forEach((row, place) => {
    if (!nameOf(row) && !row._id) return;
    const id = row._id || idByName.get(nameOf(row)) || '';
    const key = id ? `id ${id}` : `name ${nameOf(row)}`;
    const group = groups.get(key);
    if (group) group.rows.push({ row, place });
    else groups.set(key, { id, rows: [{ row, place }] });
  });
  return [...groups.values()];
}

/** Rows that repeat a unit of their product. The pack sizes of a stored product are what they are. */
export function repeatedUnits({ id, rows }: ProductGroup): RowFault[] {
  const names = new Set<string>();
  const nameBySize = new Map<number | null, string>();
  return rows.flatMap(({ row, place }): RowFault | [] => {
    const [unit, size] = [row.unitName?.trim() ?? '', numberIn(row.contains)];
    const [isNamed, sameSize] = [names.has(unit), nameBySize.get(size)];
    names.add(unit);
    if (size !== null && sameSize === undefined) nameBySize.set(size, unit);
    if (isNamed)
      return { row: place, field: 'unitName', key: 'toast.duplicate', values: { value: `${nameOf(row)} (${unit})` } };
    if (id || sameSize === undefined) return [];
    const value = `${sameSize}(${size}) "${nameOf(row)}`;
    return { row: place, field: 'contains', key: 'toast.containsDuplicate', values: { value } };
  });
}
