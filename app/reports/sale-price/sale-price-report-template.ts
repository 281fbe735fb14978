/*
 * Lays out the price list as a table in which units and their lots share the same columns. `lines`
 * gives each unit a running number and leaves lots without one, and the cells then use the
 * presence of that number to tell the two apart. Each cell receives the line and a formatter, so
 * one set of columns serves both the CSV file and the drawn page.
 */
import { CUSTOMER_TYPES } from '../../core/records';
import type { SalePriceReport } from '../../core/reports';
import type { PriceRow } from '../../services/reports/sale-price';
import { ReportTemplate, type Figure, type ReportColumn } from '../frame';

/** Lots have no number. */
type Line = { row: PriceRow; no?: number };

const CUSTOMERS: Record<string, string> = {
  irregular_customer: 'ลูกค้าทั่วไป',
  regular_customer: 'ลูกค้าประจำ',
  wholesale_customer: 'ลูกค้าขายส่ง',
  best_friend: 'เพื่อนสนิท',
  shopee: 'ช้อปปี้',
  lazada: 'ลาซาด้า',
  food_panda: 'foodpanda',
  grab: 'Grab',
  line_man: 'LINE MAN',
};

/**
 * A lot leaves the name empty, because the unit above it already shows it.
 */
const COLUMNS: ReportColumn<Line>[] = [
  { key: 'no', heading: 'ลำดับ', align: 'center', cell: ({ no }) => no },
  { key: 'barcode', heading: 'บาร์โค้ด', align: 'center', cell: ({ row }, as) => as.barcode(row.barcode) },
  { key: 'itemName', heading: 'รายการสินค้า', minWidth: 32, isCut: true, cell: ({ row, no }) => no && row.displayName },
  { key: 'unitName', heading: 'หน่วยนับ', align: 'center', cell: ({ row }) => row.unitName },
  { key: 'lotNo', heading: 'ล็อต', align: 'center', cell: ({ row }) => row.lotNo },
  { key: 'manufacturedDate', heading: 'วันที่ผลิต', align: 'center', cell: ({ row }, as) => as.day(row.manufacturedDate) },
  { key: 'expiredDate', heading: 'วันหมดอายุ', align: 'center', cell: ({ row }, as) => as.day(row.expiredDate) },
  {
    key: 'costPerUnit',
    heading: 'ต้นทุน',
    align: 'right',
    minWidth: 16,
    isCost: true,
    cell: ({ row }, as) => as.amount(row.costPerUnit),
  },
  {
    key: 'quantity',
    heading: 'คงเหลือ',
    align: 'center',
    // Stock is counted by lot, so a unit shows a dash here.
    cell: ({ row, no }, as) => (no ? '-' : as.number(row.quantity)),
  },
  ...CUSTOMER_TYPES.map(({ value: key }): ReportColumn<Line> => ({
    key,
    heading: CUSTOMERS[key],
    align: 'right',
    // At most four decimals, and none for whole amounts: 1400 stays without a fraction, and
    // 1500.123456 becomes 1500.1235.
    cell: ({ row }, as) => as.number(row[key] as Figure, '.0-4'),
  })),
];

/** The price list: each unit with its prices, and below it its lots. */
export class SalePriceReportTemplate extends ReportTemplate<SalePriceReport, PriceRow, Line> {
  protected readonly columns = COLUMNS;

  /**
   * Without a date the whole title is left out, not just the line with the date.
   */
  protected titleLines(): string[] {
    return this.report.date ? [this.report.getTitle(), `ข้อมูลถึงวันที่ ${this.report.getDate()}`] : [];
  }

  /** They are stored in the order of their names. */
  protected lines(): Line[] {
    // Counting must start at 1, since the cells would take a unit numbered 0 for a lot. The rows
    // unit, lot, unit get 1, none, 2.
    let units = 0;
    return this.rows.map(row => (row.type === 'item' ? { row, no: ++units } : { row }));
  }
}
