/*
 * Builds the template that shops fill in: the header row and six example rows, which make four
 * products. Each row is spread together from shared parts, from the general to the particular, and
 * then gets its SKU from its position. templateFile puts the cells in the order of FILE_FIELDS, so
 * they stand under their headers. The tests import this very text, so the rows have to pass the
 * import's own checks.
 */
import { csvField, csvFile } from '../../widgets/csv/write-csv';
import { FILE_FIELDS, createCSVTemplate, guarded, type Field } from './product-columns';

/**
 * Numbers and `true` are allowed for ease of writing; templateFile turns them into text, so `true`
 * becomes the cell 'true'.
 */
type SampleRow = Partial<Record<Field, string | number | true>>;

/**
 * Spread first in each product, so that later values win: `contains` is 1 here, but 4 or 20 in the
 * rows for boxes.
 */
const USUAL: SampleRow = { status: 'แสดงหน้าร้าน', noticeExpireBeforeDays: 90, contains: 1 };

/**
 * Leaves out the unit's name and price, which each row must add. The two rows share this
 * displayName and have no ID, and that alone makes them one product with two units.
 */
const SUPPLEMENT: SampleRow = {
  ...USUAL,
  displayName: 'วิตามินซีชนิดผง รสส้ม',
  itemType: 'dietary_supplement',
  commonName: 'Ascorbic acid',
  shortName: 'วิตามินซี',
  barcode: guarded('2000000112022'),
  weight: 10,
  weightUnit: 'mg',
  shelf: 'ชั้นอาหารเสริม',
  rows: 2,
  category: 'วิตามิน / อาหารเสริม / อาหารทางการแพทย์',
  treatmentClasses: 'ระบบทางเดินอาหาร',
  reports: 'report9',
  dosageUnitName: 'ซอง',
  dosage: 1,
  medicineDescription: 'เสริมวิตามินซี',
  suggestion: 'ละลายในน้ำ 1 แก้วแล้วดื่ม',
  remarkSeller: 'ซื้อยกกล่องประหยัดกว่า',
  remarkDistributor: 'สั่งครั้งละ 10 กล่อง',
};

/**
 * Two units again: a strip at 9 and a box of 20 strips at 180. The commas in `treatmentClasses`
 * separate several classes within a single cell.
 */
const MEDICINE: SampleRow = {
  ...USUAL,
  displayName: 'พาราเซตามอล 500 มก.',
  itemType: 'medicine',
  commonName: 'Paracetamol',
  shortName: 'พารา',
  barcode: guarded('2000000112046'),
  weight: 500,
  weightUnit: 'mg',
  shelf: 'ชั้นยาสามัญ',
  rows: 1,
  category: 'ยาบรรจุเสร็จ',
  treatmentClasses: 'ระบบประสาท,ระบบทางเดินหายใจ',
  reports: 'report9',
  dosageUnitName: 'เม็ด',
  dosage: 1,
  hours: 4,
  medicineDescription: 'ลดไข้ บรรเทาอาการปวด',
  suggestion: 'ไม่ควรใช้ติดต่อกันเกิน 5 วัน',
  remarkSeller: 'สอบถามประวัติโรคตับก่อนจ่าย',
  remarkDistributor: 'สั่งครั้งละ 5 กล่อง',
};

/** Their barcodes are of the range that is kept for a shop's own use. */
const SAMPLE_ITEM_ROWS: readonly SampleRow[] = [
  {
    ...USUAL,
    displayName: 'เครื่องวัดอุณหภูมิดิจิทัล',
    itemType: 'medical_equipment',
    shortName: 'ปรอทวัดไข้',
    pricePerUnit: 290,
    unitName: 'BX',
    barcode: guarded('2000000112015'),
    quantity: 100,
    weight: 80,
    weightUnit: 'g',
    shelf: 'ชั้นอุปกรณ์',
    rows: 4,
    category: 'เวชภัณฑ์ / เครื่องมือแพทย์',
    medicineDescription: 'ใช้วัดอุณหภูมิร่างกาย',
    suggestion: 'เช็ดด้วยแอลกอฮอล์หลังใช้',
    remarkSeller: 'ทดลองเครื่องก่อนส่งมอบ',
    remarkDistributor: 'สั่งครั้งละ 12 เครื่อง',
  },
  { ...SUPPLEMENT, unitName: 'ซอง', pricePerUnit: 29 },
  { ...SUPPLEMENT, unitName: 'กล่อง(4)', contains: 4, pricePerUnit: 94 },
  { ...MEDICINE, unitName: 'แผง', pricePerUnit: 9 },
  { ...MEDICINE, unitName: 'กล่อง', contains: 20, pricePerUnit: 180 },
  {
    ...USUAL,
    displayName: 'ยาเม็ด ตราตัวอย่าง',
    itemType: 'medicine',
    pricePerUnit: 18,
    unitName: 'แผง',
    costPerUnit: 2.8,
    quantity: 1000,
    category: 'ยาแผนปัจจุบัน',
    treatmentClasses: 'ระบบทางเดินอาหาร,ระบบหัวใจและหลอดเลือด,ระบบทางเดินหายใจ,ระบบประสาท',
    reports: 'report9,report10,report11,report12,report13',
    dosageUnitName: 'เม็ด',
    dosage: 1,
    times: 4,
    hours: 4,
    beforeMeals: true,
    numBreakfast: 1,
    numLunch: 1,
    numDinner: 1,
    numBeforeBed: 1,
    medicineDescription: 'สรรพคุณที่จะพิมพ์บนฉลากยา',
    suggestion: 'คำแนะนำสำหรับลูกค้า',
    remarkSeller: 'ข้อความเตือนผู้ขาย',
    remarkDistributor: 'ข้อความสำหรับการสั่งซื้อ',
  } satisfies SampleRow,
].map((row, index) => ({ ...row, sku: `SKU001120${index + 1}` }));

/**
 * A field that a row doesn't have becomes an empty cell rather than being skipped, which would
 * shift the cells after it. The SKUs run from SKU0011201 to SKU0011206, the last being that of the
 * tablets.
 */
export function templateFile(): string {
  const rows = SAMPLE_ITEM_ROWS.map(row => FILE_FIELDS.map(field => csvField(String(row[field] ?? ''))));
  return csvFile([createCSVTemplate(), ...rows], '\r\n');
}
