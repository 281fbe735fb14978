/** A row of the grid: the text of each cell under its column's field. A cell that was never filled is absent. */
export type SheetRow<Field extends string = string> = Partial<Record<Field, string>>;

export interface SheetColumn {
  /** The row number `no` and the record's `_id` can't be edited. */
  field: string;
  /** As the file has it; the grid shows the text of the group `table` under the field's name, where there is one. */
  header: string;
  width: number;
  align?: 'centre' | 'right';
  /** The cell is chosen from these instead of typed. */
  choices?: readonly string[];
  /** A scan fills the cell. Any other cell stays as it was. */
  takesScans?: boolean;
}

/** What is wrong, by its key under the page's texts ("toast.required", "alert.max") and that text's values. */
export interface Complaint {
  key: string;
  values?: Record<string, unknown>;
  /** The key of a line that says how it is put right. */
  advice?: string;
  /** Further rows of a refused file that are faulty too: whoever mends the file should have to do so only once. */
  otherRows?: readonly number[];
}

export interface SheetFault extends Complaint {
  /** The place in the grid, counted from 0. */
  row: number;
  field: string;
}

export const isBlankRow = (row: SheetRow): boolean => Object.values(row).every(cell => !cell?.trim());

/** Why a file's first row is not the expected one, or that nothing follows it. Further header cells are ignored. */
export function headerFault(rows: readonly (readonly string[])[], headers: readonly string[]): Complaint | undefined {
  const [first] = rows;
  if (!first) return { key: 'toast.missingHeader' };
  const value = headers.find((header, index) => first[index]?.trim() !== header);
  if (value !== undefined) return { key: 'toast.invalidHeader', values: { value } };
  return rows.length === 1 ? { key: 'toast.invalid' } : undefined;
}
