/*
 * Defines the columns of the product file and of the grid that shows it, from a single list. The
 * field type, the field order and the header row are all derived from that list, so a cell's key,
 * title and position can't drift apart. Its first entry is the grid's row number, which is no part
 * of the file: FILE_FIELDS and createCSVTemplate cut it off by position, so it must stay first.
 * The option lists pair the name a person reads with the code behind it.
 */
import type { SheetColumn, SheetRow } from '../../widgets/import-sheet';

/**
 * The sample rows fill the status cell with the name 'แสดงหน้าร้าน', not with its code, so a new
 * wording here has to be repeated there.
 */
export const ITEM_STATUSES = [
  { name: 'แสดงหน้าร้าน', value: 'public' },
  { name: 'ไม่แสดงหน้าร้าน', value: 'private' },
] as const;

/** A file carries the codes; the grid shows the names. */
export const VAT_TYPES = [
  { name: 'ไม่มี VAT', value: 'non_vat' },
  { name: 'VAT 0%', value: 'vat0' },
  { name: 'VAT 7%', value: 'vat7' },
] as const;

/**
 * For this column the sample rows carry the code: a weight of 10 with 'mg', or 80 with 'g'. The
 * number itself is in the separate `weight` column.
 */
export const WEIGHT_UNITS = [
  { name: 'มิลลิลิตร', value: 'ml' },
  { name: 'ลิตร', value: 'l' },
  { name: 'ซีซี', value: 'cc' },
  { name: 'มิลลิกรัม', value: 'mg' },
  { name: 'กรัม', value: 'g' },
] as const;

/** The grid's row number, then the columns of the file. Shops keep files of this layout: it must not change. */
export const IMPORT_ITEM_COLUMNS = [
  { field: 'no', header: 'ลำดับ', width: 60, align: 'centre' },
  { field: '_id', header: 'ID', width: 120 },
  { field: 'displayName', header: 'ชื่อสินค้า', width: 240 },
  { field: 'itemType', header: 'ประเภทสินค้า', width: 160 },
  { field: 'commonName', header: 'ชื่อสามัญทางยา', width: 240 },
  { field: 'shortName', header: 'ชื่อย่อ', width: 160 },
  { field: 'status', header: 'สถานะสินค้า', width: 120 },
  { field: 'vatType', header: 'ภาษีมูลค่าเพิ่ม', width: 120 },
  { field: 'noticeExpireBeforeDays', header: 'วันแจ้งเตือน', width: 120, align: 'centre' },
  { field: 'pricePerUnit', header: 'ราคาขาย', width: 80, align: 'right' },
  { field: 'unitName', header: 'หน่วยนับ', width: 80, align: 'centre' },
  { field: 'contains', header: 'ขนาดบรรจุ', width: 88, align: 'centre' },
  { field: 'min', header: 'จุดสั่งซื้อ', width: 80, align: 'centre' },
  { field: 'costPerUnit', header: 'ต้นทุน', width: 80, align: 'right' },
  { field: 'sku', header: 'SKU', width: 120 },
  { field: 'barcode', header: 'บาร์โค้ด', width: 160, takesScans: true },
  { field: 'quantity', header: 'คงเหลือ', width: 80, align: 'centre' },
  { field: 'weight', header: 'ปริมาณ', width: 80, align: 'centre' },
  { field: 'weightUnit', header: 'หน่วยปริมาณ', width: 120, align: 'centre' },
  { field: 'shelf', header: 'รหัสชั้นวาง', width: 120, align: 'centre' },
  { field: 'rows', header: 'แถว', width: 80, align: 'centre' },
  { field: 'category', header: 'หมวดหมู่', width: 160 },
  { field: 'treatmentClasses', header: 'หมวดหมู่ยาแยกตามอาการที่รักษา', width: 240, align: 'centre' },
  { field: 'reports', header: 'ทะเบียนบัญชี', width: 120 },
  { field: 'dosageUnitName', header: 'หน่วยการทาน', width: 120 },
  { field: 'dosage', header: 'การทาน', width: 80, align: 'centre' },
  { field: 'times', header: 'จำนวนครั้งต่อวัน', width: 120, align: 'centre' },
  { field: 'hours', header: 'ทานยาทุก ๆ ชั่วโมง', width: 120, align: 'centre' },
  { field: 'beforeMeals', header: 'ก่อนอาหาร', width: 88, align: 'centre' },
  { field: 'afterMeals', header: 'หลังอาหาร', width: 88, align: 'centre' },
  { field: 'immediatelyAfterMeals', header: 'หลังอาหารทันที', width: 120, align: 'centre' },
  { field: 'numBreakfast', header: 'เช้า', width: 88, align: 'centre' },
  { field: 'numLunch', header: 'กลางวัน', width: 80, align: 'centre' },
  { field: 'numDinner', header: 'เย็น', width: 80, align: 'centre' },
  { field: 'numBeforeBed', header: 'ก่อนนอน', width: 80, align: 'centre' },
  { field: 'medicineDescription', header: 'สรรพคุณ', width: 240 },
  { field: 'suggestion', header: 'คำแนะนำการใช้', width: 240 },
  { field: 'remarkSeller', header: 'หมายเหตุการขาย', width: 240 },
  { field: 'remarkDistributor', header: 'หมายเหตุการสั่งซื้อ', width: 240 },
] as const satisfies readonly SheetColumn[];

/**
 * Derived from the literal types that `as const` keeps, so a new column is a valid key at once,
 * and code that uses a removed one no longer compiles.
 */
export type Field = Exclude<(typeof IMPORT_ITEM_COLUMNS)[number]['field'], 'no'>;

/** One unit of one product. */
export type ProductRow = SheetRow<Field | 'no'>;

/**
 * In the order of createCSVTemplate: the field at index 0 here, '_id', belongs under the header at
 * index 0 there, 'ID'. The cast is needed because slicing doesn't take 'no' out of the type.
 */
export const FILE_FIELDS = IMPORT_ITEM_COLUMNS.slice(1).map(({ field }) => field as Field);

/** The header row of the file. */
export const createCSVTemplate = (): string[] => IMPORT_ITEM_COLUMNS.slice(1).map(({ header }) => header);

/** Stands for the cost in the file of somebody who may not see it. An empty cell would erase the cost on import. */
export const HIDDEN_COST = '***';

/** Keeps a spreadsheet from turning a barcode into a number. */
export const guarded = (barcode: string): string => `=""${barcode}""`;

/**
 * Rows are grouped into products by this trimmed name, so ' ABC ' and 'ABC' are one product. A
 * missing cell gives '', and groupRows skips a row that has neither a name nor an ID.
 */
export const nameOf = (row: ProductRow): string => row.displayName?.trim() ?? '';
