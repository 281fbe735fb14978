export { isLeakedPendingLot, lotsInOrder, type ItemSums, type LotData } from './lots';
export { StockInventoryServices } from './stock-inventory-services';
export type { Lot, LotChange, Traces } from './stock-lots';
export { StockOperations } from './stock-operations';
export type { StockAlertEntry } from './stock-reads';
export { StockSettlement, type StockReportItem, type StockTakingDocument } from './stock-settlement';
