export * from './goods-receipt-daily-report-services';
export type { GoodsReceiptEntry, ReceivedLine } from './received-goods';
