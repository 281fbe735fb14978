export { HeldStock } from './held-stock';
export { ItemServices } from './item-services';
export type { DateRange, PageOptions, ReceiptPage } from './receipt-reads';
export type { PayListener, RefusedSale, StoredSale } from './receipt-sale';
export { ReceiptReport, type ReceiptsOfRange } from './receipt-report';
export { ReceiptServices } from './receipt-services';
export { Settlement } from './settlement';
