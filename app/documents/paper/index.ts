export * from './document-printing';
export * from './document-templates';
export { addressLine, contactLine, taxIdLine, type DocumentPrintInput, type PrintParty } from './print-input';
export * from './print-options';
