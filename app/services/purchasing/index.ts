export * from './goods-receipt-services';
export { stockLines, type GoodsReceiptStockLine, type LotEntry, PURCHASE_REGISTER } from './received-lines';
