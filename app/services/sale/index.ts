export { HeldStock } from './held-stock';
export { ItemServices } from './item-services';
export { LotCopies } from './lot-copies';
export type { DateRange, PageOptions, ReceiptPage } from './receipt-reads';
export type { PayListener, RefusedSale, StoredSale } from './receipt-sale';
export { ReceiptReport, type ReceiptsOfRange } from './receipt-report';
export { ReceiptServices } from './receipt-services';
export { Settlement } from './settlement';
export { failureText, TeamAlert } from './team-alert';
