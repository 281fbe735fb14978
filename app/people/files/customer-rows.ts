import { CUSTOMER_TYPES, WALK_IN } from '../../core/records';
import { hasSpecialCharacter } from '../../core/utils';
import { headerFault, isBlankRow } from '../../widgets/import-sheet/sheet-rules';
import type { Complaint, SheetFault, SheetRow } from '../../widgets/import-sheet';
import { CUSTOMER_CSV_COLUMNS, type Translate } from './party-csv';

type Field = keyof typeof CUSTOMER_CSV_COLUMNS;
export type CustomerRow = SheetRow<Field | 'no'>;

export const MAX_CUSTOMERS = 100;

const FIELDS = Object.keys(CUSTOMER_CSV_COLUMNS) as Field[];
const SPECIAL = '`!@#$%^&*_+=[]{};\':"\\|,<>/?~';
const EMAIL =
  /^([^\s<>()[\]\\.,;:@"]+(\.[^\s<>()[\]\\.,;:@"]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/;

const RULES: Partial<Record<Field, { max: number; min?: number; isPlain?: true; label?: string }>> = {
  name: { min: 4, max: 160, isPlain: true },
  phoneNumber: { min: 2, max: 36, isPlain: true },
  email: { max: 80 },
  address: { max: 240, label: 'ที่อยู่ปัจจุบัน' },
  province: { max: 60 },
  postalCode: { max: 60 },
  taxId: { min: 2, max: 24 },
  branchName: { max: 60 },
  branchCode: { max: 60 },
  remark: { max: 240 },
};

const typeOf = (cell: string | undefined, text: Translate) =>
  CUSTOMER_TYPES.find(({ name, value }) => cell === value || cell === text(name));

/** Remembers the rows it is shown, and gives the earlier one that is the same customer. */
function twinFinder(): (row: CustomerRow) => CustomerRow | undefined {
  const seen = new Map<string, CustomerRow>();
  return row => {
    // Two rows of one ID would lay one person over another, whose allergies would stay.
    const keys = [JSON.stringify([row.name?.trim().toLowerCase(), row.branchName?.trim() ?? '']), row._id || []].flat();
    const twin = keys.map(key => seen.get(key)).find(Boolean);
    if (!twin) for (const key of keys) seen.set(key, row);
    return twin;
  };
}

const duplicateOf = ({ name }: CustomerRow): Complaint => ({ key: 'toast.duplicate', values: { value: name?.trim() } });

/** The grid's rows of a file, or why it is refused. */
export function readCustomerFile(file: readonly (readonly string[])[], text: Translate): CustomerRow[] | Complaint {
  const fault = headerFault(file, Object.values(CUSTOMER_CSV_COLUMNS));
  if (fault) return fault;
  const rows: CustomerRow[] = [];
  const twinOf = twinFinder();
  for (const [no, cells] of file.entries()) {
    if (!no || !cells.join('')) continue;
    if (cells.length !== FIELDS.length) return { key: 'alert.invalid', values: { value: no } };
    const read: CustomerRow = Object.fromEntries(FIELDS.map((field, column) => [field, cells[column].trim()]));
    const type = typeOf(cells[FIELDS.indexOf('customerType')], text);
    // Any other id would name a record that is no customer.
    const _id = read._id?.startsWith('customers:') ? read._id : '';
    const row = { ...read, _id, no: String(no), customerType: type ? text(type.name) : WALK_IN };
    if (!row.name) return { key: 'alert.name', values: { value: no } };
    const twin = twinOf(row);
    if (twin) return duplicateOf(twin);
    rows.push(row);
  }
  if (!rows.length) return { key: 'toast.notFoundCustomers' };
  return rows.length > MAX_CUSTOMERS ? { key: 'alert.max', values: { value: MAX_CUSTOMERS } } : rows;
}

function cellFault(field: Field, cell: string, no: number): Complaint | undefined {
  const { min = 0, max = Infinity, isPlain, label = CUSTOMER_CSV_COLUMNS[field] } = RULES[field] ?? {};
  const at = { value: no, value2: label };
  if (!cell) return field === 'name' ? { key: 'toast.required', values: { value: label, value2: no } } : undefined;
  if (cell.length < min) return { key: 'toast.min', values: { ...at, value3: min } };
  if (cell.length > max) return { key: 'toast.max', values: { ...at, value3: max } };
  if (isPlain && hasSpecialCharacter(cell, SPECIAL)) return { key: 'toast.specialChars', values: at };
  if (field === 'email' && !EMAIL.test(cell.toLowerCase()))
    return { key: 'toast.email', values: { value: cell, value2: no } };
  return undefined;
}

/** Everything that keeps the grid from being stored, by row and then by column. */
export function customerFaults(rows: readonly CustomerRow[]): SheetFault[] {
  const twinOf = twinFinder();
  return rows.flatMap((cells, row) => {
    if (isBlankRow(cells)) return [];
    const twin = cells.name?.trim() && twinOf(cells);
    return FIELDS.flatMap(field => {
      const fault =
        cellFault(field, cells[field]?.trim() ?? '', row + 1) ?? (field === 'name' && twin && duplicateOf(twin));
      return fault ? { ...fault, row, field } : [];
    });
  });
}

/** The records of the rows that have a name. A new customer's id is the time and the row's place in the grid. */
export function customerRecords(rows: readonly CustomerRow[], text: Translate, time: string) {
  const [added, changed]: (Record<Field, string> & { $createdAt?: string; $updatedAt?: string })[][] = [[], []];
  for (const [place, row] of rows.entries()) {
    const cells = Object.fromEntries(FIELDS.map(field => [field, row[field]?.trim() ?? ''])) as Record<Field, string>;
    if (!cells.name) continue;
    const record = { ...cells, customerType: typeOf(row.customerType, text)?.value ?? WALK_IN };
    const _id = `customers:${time}:${String(place).padStart(4, '0')}`;
    if (record._id) changed.push(record);
    else added.push({ ...record, _id, $createdAt: time, $updatedAt: time });
  }
  return { added, changed };
}
