import { CUSTOMER_TYPES, WALK_IN } from '../../core/records';
import { hasSpecialCharacter } from '../../core/utils';
import { withoutCommas } from '../../widgets/csv';
import { headerFault, isBlankRow } from '../../widgets/import-sheet/sheet-rules';
import type { Complaint, SheetFault, SheetRow } from '../../widgets/import-sheet';
import { CUSTOMER_CSV_COLUMNS, type Translate } from './party-csv';

type Field = keyof typeof CUSTOMER_CSV_COLUMNS;
export type CustomerRow = SheetRow<Field | 'no'>;

/** The stored customers by their ids. */
export type Known = ReadonlyMap<string, Partial<Record<Field, unknown>>>;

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

const typeOf = (cell: string | undefined, languages: readonly Translate[]) =>
  CUSTOMER_TYPES.find(({ name, value }) => cell === value || languages.some(text => cell === text(name)));

/** A spreadsheet program saves digits as a number: without leading zeros, or rounded, as in 1.05556E+11. */
function isShortened(digits: string, cell: string): boolean {
  if (!/^\d+$/.test(digits)) return false;
  const decimals = /^\d\.?(\d{0,15})E\+\d+$/.exec(cell)?.[1].length;
  if (decimals === undefined) return cell === digits.replace(/^0+(?=\d)/, '');
  return Number(cell) === Number(Number(digits).toExponential(decimals));
}

/**
 * Whether the cell says what is stored, or what an export makes of that. Such a cell is neither judged nor written: the
 * form allows more than a file does, and the file has lost the commas.
 */
function isAsStored(row: CustomerRow, field: Field, known: Known): boolean {
  const customer = known.get(row._id ?? '');
  if (!customer) return false;
  const stored = String(customer[field] || (field === 'customerType' ? WALK_IN : ''));
  const cell = row[field]?.trim() ?? '';
  return cell === stored.trim() || cell === withoutCommas(stored).trim() || isShortened(stored, cell);
}

/** Remembers the rows it is shown, and gives the earlier one that is the same customer. */
function twinFinder(known: Known): (row: CustomerRow) => CustomerRow | undefined {
  const seen: CustomerRow[] = [];
  const nameOf = (row: CustomerRow) => JSON.stringify([row.name?.trim().toLowerCase(), row.branchName?.trim() ?? '']);
  const keepsName = (row: CustomerRow) => isAsStored(row, 'name', known) && isAsStored(row, 'branchName', known);
  // Two rows of one ID would lay one person over another, whose allergies would stay. Stored namesakes are two people.
  const isSame = (one: CustomerRow, other: CustomerRow) =>
    (!!one._id && one._id === other._id) || (nameOf(one) === nameOf(other) && !(keepsName(one) && keepsName(other)));
  return row => {
    const twin = seen.find(earlier => isSame(earlier, row));
    if (!twin) seen.push(row);
    return twin;
  };
}

const duplicateOf = ({ name }: CustomerRow): Complaint => ({ key: 'toast.duplicate', values: { value: name?.trim() } });

/** The grid's rows of a file, or why it is refused. A type may be named in any of the languages, and is shown in the first. */
export function readCustomerFile(
  file: readonly (readonly string[])[],
  languages: readonly Translate[],
  known: Known,
): CustomerRow[] | Complaint {
  const fault = headerFault(file, Object.values(CUSTOMER_CSV_COLUMNS));
  if (fault) return fault;
  const rows: CustomerRow[] = [];
  const twinOf = twinFinder(known);
  for (const [no, cells] of file.entries()) {
    if (!no || !cells.join('')) continue;
    if (cells.length !== FIELDS.length) return { key: 'alert.invalid', values: { value: no } };
    const read: CustomerRow = Object.fromEntries(FIELDS.map((field, column) => [field, cells[column].trim()]));
    const type = typeOf(cells[FIELDS.indexOf('customerType')], languages);
    // Any other id would name a record that is no customer.
    const _id = read._id?.startsWith('customers:') ? read._id : '';
    const row = { ...read, _id, no: String(no), customerType: type ? languages[0](type.name) : WALK_IN };
    if (!row.name) return { key: 'alert.name', values: { value: no } };
    const twin = twinOf(row);
    if (twin) return duplicateOf(twin);
    if (rows.push(row) > MAX_CUSTOMERS) return { key: 'alert.max', values: { value: MAX_CUSTOMERS } };
  }
  return rows.length ? rows : { key: 'toast.notFoundCustomers' };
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
export function customerFaults(rows: readonly CustomerRow[], known: Known): SheetFault[] {
  const twinOf = twinFinder(known);
  return rows.flatMap((cells, row) => {
    if (isBlankRow(cells)) return [];
    const twin = cells.name?.trim() && twinOf(cells);
    return FIELDS.flatMap(field => {
      const broken = isAsStored(cells, field, known)
        ? undefined
        : cellFault(field, cells[field]?.trim() ?? '', row + 1);
      const fault = broken ?? (field === 'name' && twin && duplicateOf(twin));
      return fault ? { ...fault, row, field } : [];
    });
  });
}

/**
 * The records of the rows that have a name. A new customer's id is the time and the row's place in the grid; a change
 * holds only the fields that differ from what is stored.
 */
export function customerRecords(rows: readonly CustomerRow[], text: Translate, known: Known, time: string) {
  const [added, changed]: (CustomerRow & { _id: string; $createdAt?: string; $updatedAt?: string })[][] = [[], []];
  for (const [place, row] of rows.entries()) {
    if (!row.name?.trim()) continue;
    const cells = { ...row, customerType: typeOf(row.customerType, [text])?.value ?? WALK_IN };
    const news = FIELDS.filter(field => !isAsStored(cells, field, known));
    const record = Object.fromEntries(news.map(field => [field, cells[field]?.trim() ?? '']));
    const _id = `customers:${time}:${String(place).padStart(4, '0')}`;
    if (row._id) changed.push({ ...record, _id: row._id });
    else added.push({ ...record, _id, $createdAt: time, $updatedAt: time });
  }
  return { added, changed };
}
