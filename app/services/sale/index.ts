export { HeldStock } from './held-stock';
export type { DateRange, PageOptions, ReceiptPage } from './receipt-reads';
export type { PayListener, RefusedSale, StoredSale } from './receipt-sale';
export { ReceiptServices } from './receipt-services';
export { Settlement } from './settlement';
