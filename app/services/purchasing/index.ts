export * from './goods-receipt-services';
export { lotEntryOf, stockLines, type GoodsReceiptStockLine, type LotEntry } from './received-lines';
