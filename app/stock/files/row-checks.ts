import { hasSpecialCharacter } from '../../core/utils';
import type { Complaint } from '../../widgets/import-sheet';
import { isDate, isMistyped, isSheetError, numberIn } from './product-cells';
import type { Field, ProductRow } from './product-columns';

/** Tests a trimmed cell, and answers the key of what is wrong with the limit that was passed. */
type Check = (cell: string) => [key: string, limit?: number] | false;

const MOST = 100_000;
const NOT_IN_UNIT_NAMES = ' `!@#$%^&*_+-=[]{};\':"\\|,.<>/?~';

const required: Check = cell => !cell && ['required'];
const shortest =
  (limit: number): Check =>
  cell =>
    cell.length < limit && ['minlength', limit];
const longest =
  (limit: number): Check =>
  cell =>
    cell.length > limit && ['maxlength', limit];
const between =
  (least: number, most: number): Check =>
  cell => {
    const number = numberIn(cell);
    if (cell && (number === null || number < least)) return ['min', least];
    return (number ?? 0) > most && ['max', most];
  };
const readable: Check = cell => isMistyped(cell) && ['number'];
/** What a spreadsheet leaves of thirteen digits that it took for a number: 8.85123E+12. */
const notRounded: Check = cell => /^\d(\.\d+)?E\+\d+$/i.test(cell) && ['roundedBarcode'];
const noDate: Check = cell => isDate(cell) && ['date'];
const noSheetError: Check = cell => isSheetError(cell) && ['sheetError'];

/** In the order of the columns, each with its name in messages. */
const CHECKS: [Field, name: string, ...Check[]][] = [
  ['displayName', 'ชื่อสินค้า', required, shortest(4), longest(120)],
  ['commonName', 'ชื่อสามัญทางยา'],
  ['shortName', 'ชื่อย่อ'],
  ['pricePerUnit', 'ราคาต่อหน่วย', required, cell => numberIn(cell) === null && ['number'], between(0, Infinity)],
  [
    'unitName',
    'หน่วยนับ',
    ...[required, shortest(2), longest(80)],
    cell => hasSpecialCharacter(cell, NOT_IN_UNIT_NAMES) && ['specialChars'],
  ],
  ['contains', 'ขนาดบรรจุ', cell => !cell && ['contains'], readable, between(1, MOST)],
  ['min', 'จุดสั่งซื้อ', readable, between(0, MOST)],
  ['costPerUnit', 'ต้นทุน', readable],
  ['sku', 'SKU', notRounded],
  ['barcode', 'บาร์โค้ด', notRounded],
  ['quantity', 'คงเหลือ', readable, cell => (numberIn(cell) ?? -1) >= 0 && /\D/.test(cell) && ['pattern_number']],
  ['dosageUnitName', 'หน่วยรับประทาน', longest(16)],
  ['dosage', 'การทาน', noDate, longest(120)],
  ['times', 'จำนวนครั้งต่อวัน', noDate, longest(16)],
  ['hours', 'ทานยาทุก ๆ ชั่วโมง', noDate, longest(16)],
  ['medicineDescription', 'สรรพคุณ', longest(240)],
  ['suggestion', 'คำแนะนำการใช้', longest(240)],
  ['remarkSeller', 'หมายเหตุการขาย', longest(240)],
  ['remarkDistributor', 'หมายเหตุการสั่งซื้อ', longest(240)],
];

/** Never written to a stored product. */
const ONLY_OF_NEW: readonly Field[] = ['min', 'quantity'];

/**
 * The first fault of each cell of the row at that place, counted from 1. What a row merely repeats of a stored
 * product (`stored`) is never a fault: the product's own form has other limits.
 */
export function invalidRequired(row: ProductRow, place: number, stored?: ProductRow): (Complaint & { field: Field })[] {
  return CHECKS.flatMap(([field, name, ...checks]) => {
    const cell = row[field]?.trim() ?? '';
    if (cell === stored?.[field] || (row._id && ONLY_OF_NEW.includes(field))) return [];
    const fault = [noSheetError, ...checks].map(check => check(cell)).find(Boolean);
    if (!fault) return [];
    const [key, value3] = fault;
    const values = key === 'required' ? { value: name, value2: place } : { value: place, value2: name, value3 };
    return { field, key: `toast.${key}`, values };
  });
}
