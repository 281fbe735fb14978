export * from './barcode/barcode';
export type { BarcodeContents, BarcodeItem, BarcodeLabel, BarcodePaper } from './barcode/barcode-label';
export { LABEL_GAP } from './barcode/barcode-sheet';
export { barsOf } from './codes/bars';
export * from './codes/prompt-pay';
export * from './codes/qr-code';
export { type Dose, type DrugLabel, type LabelTranslateMessages, doseOf } from './label/drug-label';
export * from './label/label-form';
export {
  type LabelFormGroup,
  type LabelFormValue,
  createLabelFormGroup,
  fillLabelForm,
  labelFormContent,
} from './label/label-form-group';
export { type LabelHeader, labelHeader } from './label/label-markup';
export { DEFAULT_LABEL_FONT_SIZE, DEFAULT_LABEL_MARGIN, type LabelPaperConfig } from './label/label-paper';
export { labelPrintout } from './label/label-printout';
export { pickLabels } from './label/print-label';
export * from './label/sale-labels';
export * from './printing/cash-drawer';
export * from './printing/counter-printing';
export * from './printing/print-config';
export * from './printing/print-services';
export type { PrintOutcome, Printout } from './printing/printout';
export * from './receipt/e-receipt';
export { type ReceiptSlip, receiptPrintout } from './receipt/receipt-slip';
export type { ReceiptSlipShop, SlipBillPrice, SlipReceipt } from './receipt/slip-content';
export { DEFAULT_FONT_SCALE, DEFAULT_RECEIPT_MARGIN } from './receipt/slip-metrics';
export type { Drawing, DrawnText, Measure } from './sheets/drawing';
export * from './sheets/drawing-view';
