export { ReceiptServices } from './receipt-services';
