import { ITEM_TYPES } from '../../core/records';
import { HIDDEN_COST, ITEM_STATUSES, VAT_TYPES, WEIGHT_UNITS, type Field, type ProductRow } from './product-columns';

interface Named {
  readonly name: string;
  readonly value: string;
}

const NOTICE_DAYS = [30, 60, 90, 180, 240];
const USUAL_NOTICE = 90;

const entryOf = (entries: readonly Named[], cell: string | undefined) =>
  entries.find(({ name, value }) => cell === name || cell === value);
const entriesIn = (cell: string) => cell.split(',').flatMap(entry => entry.trim() || []);

export const itemTypeOf = (cell?: string): Named => entryOf(ITEM_TYPES, cell) ?? ITEM_TYPES[0]!;
export const statusOf = (cell?: string): Named => entryOf(ITEM_STATUSES, cell) ?? ITEM_STATUSES[0];

/** The decimal number that the whole text is. */
export function numberIn(cell = ''): number | null {
  const number = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(cell.trim()) ? Number(cell) : NaN;
  return Number.isFinite(number) ? number : null;
}

/** Meant as a number, and none: "1,250", "12 บาท". Taking it for empty would lose what it says. */
export const isMistyped = (cell = ''): boolean => /\d/.test(cell) && numberIn(cell) === null;

/** What a spreadsheet saves in place of a formula that it could not work out. */
export const isSheetError = (cell: string): boolean =>
  /^(#(N\/A|NAME\?|(VALUE|REF|NUM|NULL|DIV\/0|ERROR|SPILL)!|#{2,})|Err:\d+)$/.test(cell.trim());

const MONTHS =
  'Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec|ม.ค.|ก.พ.|มี.ค.|เม.ย.|พ.ค.|มิ.ย.|ก.ค.|ส.ค.|ก.ย.|ต.ค.|พ.ย.|ธ.ค.';
const DATE = new RegExp(
  `^(\\d\\d?[- ](${MONTHS})([- ]\\d+)?|(${MONTHS})-\\d+|\\d\\d?/\\d\\d?/\\d{2,4}|\\d{4}-\\d\\d-\\d\\d)$`.replaceAll(
    '.',
    '\\.',
  ),
);

/** What a spreadsheet makes of a dose of "1/2" or of "4-6" hours: "2-Jan", "04-มิ.ย.", "1/2/2026". */
export const isDate = (cell: string): boolean => DATE.test(cell);

const text = (cell: string) => cell.trim();
const flag = (cell: string) => cell !== '';
const aboveZero = (cell: string) => Math.max(numberIn(cell) ?? 0, 0) || null;
const meal = (cell: string) => aboveZero(cell) ?? ('' as const);
const dose = (cell: string) => (numberIn(cell) === null ? text(cell) : meal(cell));

function fromZero(cell: string): number | null {
  const number = numberIn(cell);
  return number !== null && number >= 0 ? number : null;
}

function noticeDays(cell: string): number[] {
  const days = new Set(entriesIn(cell).flatMap(entry => NOTICE_DAYS.filter(day => day === numberIn(entry))));
  return days.size ? [...days] : [USUAL_NOTICE];
}

export function registerNumbers(cell: string): number[] {
  return [...new Set(entriesIn(cell).flatMap(entry => /^(?:report)?(9|1[0-3])$/.exec(entry)?.[1] ?? []))].map(Number);
}

/** What the text of each cell means. */
export const READERS = {
  _id: text,
  displayName: text,
  itemType: cell => itemTypeOf(cell).value,
  commonName: text,
  shortName: text,
  status: cell => statusOf(cell).value,
  vatType: cell => entryOf(VAT_TYPES, cell)?.value ?? 'vat7',
  noticeExpireBeforeDays: noticeDays,
  pricePerUnit: fromZero,
  unitName: text,
  contains: numberIn,
  min: numberIn,
  costPerUnit: cell => (text(cell) === HIDDEN_COST ? undefined : fromZero(cell)),
  sku: cell => text(cell).toUpperCase(),
  barcode: text,
  quantity: numberIn,
  weight: aboveZero,
  weightUnit: cell => entryOf(WEIGHT_UNITS, cell.replace(/[^a-zA-Z0-9\u0E01-\u0E5B]/g, ''))?.value ?? '',
  shelf: text,
  rows: aboveZero,
  category: text,
  treatmentClasses: cell => entriesIn(cell).sort((a, b) => a.localeCompare(b)),
  reports: cell => registerNumbers(cell).map(number => `report${number}`),
  dosageUnitName: text,
  dosage: dose,
  times: dose,
  hours: dose,
  beforeMeals: flag,
  afterMeals: flag,
  immediatelyAfterMeals: flag,
  numBreakfast: meal,
  numLunch: meal,
  numDinner: meal,
  numBeforeBed: meal,
  medicineDescription: text,
  suggestion: text,
  remarkSeller: text,
  remarkDistributor: text,
} satisfies Record<Field, (cell: string) => unknown>;

export type RowValues = { [Name in Field]: ReturnType<(typeof READERS)[Name]> };

export function valuesOf(row: ProductRow): RowValues {
  const values: Record<string, unknown> = {};
  for (const [field, read] of Object.entries(READERS)) values[field] = read(row[field as Field] ?? '');
  return values as RowValues;
}

const shownFlag = (field: string) => (field ? 'true' : '');
/** A mistyped number stays in sight, and is marked there. */
const shownOrKept = (read: (field: string) => number | null) => (field: string) =>
  isMistyped(field) || isSheetError(field) ? text(field) : read(field);

/** What the grid shows of a file's field, where that is more than its trimmed text. */
const SHOWN: Partial<Record<Field, (field: string) => unknown>> = {
  itemType: field => itemTypeOf(field).name,
  status: field => statusOf(field).name,
  vatType: field => VAT_TYPES.find(({ value }) => value === field)?.name,
  noticeExpireBeforeDays: noticeDays,
  pricePerUnit: fromZero,
  costPerUnit: field => (text(field) === HIDDEN_COST ? HIDDEN_COST : shownOrKept(aboveZero)(field)),
  // The reader takes the guard off digits only, and a spreadsheet saves it in a form of its own.
  barcode: field => text(field).replace(/^="+(.*?)"+$/, '$1'),
  quantity: shownOrKept(numberIn),
  weight: fromZero,
  rows: fromZero,
  treatmentClasses: READERS.treatmentClasses,
  reports: field => registerNumbers(field).sort((a, b) => a - b),
  beforeMeals: shownFlag,
  afterMeals: shownFlag,
  immediatelyAfterMeals: shownFlag,
  numBreakfast: fromZero,
  numLunch: fromZero,
  numDinner: fromZero,
  numBeforeBed: fromZero,
};

export const gridCell = (name: Field, field: string): string => String((SHOWN[name] ?? text)(field) ?? '');
