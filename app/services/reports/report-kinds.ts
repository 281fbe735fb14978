import {
  DailyReport,
  GoodsReceiptDailyReport,
  InventoryDailyReport,
  ProductReport,
  SalePriceReport,
} from '../../core/reports';

export type ReportKind = 'daily' | 'product' | 'inventoryDaily' | 'goodsReceiptDaily' | 'salePrice';

interface ReportStorage {
  /** The type of the head. With "s" it names the collection of head and pages, with "_list" that of the entries. */
  type: string;
  model: new () => object;
  rowsField: string;
  rowsPerPage: number;
  /** Of a failed write: of pages, and of the head with its entry. */
  codes: [pages: string, head: string];
}

export const REPORT_KINDS: Record<ReportKind, ReportStorage> = {
  daily: {
    type: 'daily_report',
    model: DailyReport,
    rowsField: 'receipts',
    rowsPerPage: 500,
    codes: ['[106.001]', '[106.002]'],
  },
  product: {
    type: 'product_report',
    model: ProductReport,
    rowsField: 'products',
    rowsPerPage: 500,
    codes: ['[109.001]', '[109.002]'],
  },
  inventoryDaily: {
    type: 'inventory_daily_report',
    model: InventoryDailyReport,
    rowsField: 'items',
    rowsPerPage: 1000,
    codes: ['[107.001]', '[107.002]'],
  },
  goodsReceiptDaily: {
    type: 'goods_receipt_daily_report',
    model: GoodsReceiptDailyReport,
    rowsField: 'goodsReceipts',
    rowsPerPage: 500,
    codes: ['[108.001]', '[108.002]'],
  },
  salePrice: {
    type: 'sale_price_report',
    model: SalePriceReport,
    rowsField: 'items',
    rowsPerPage: 1000,
    codes: ['[110.001]', '[110.002]'],
  },
};
