export * from './document-form-footer';
export * from './document-form-header';
export * from './document-form-items';
export type { DocumentFooterData, ShopVAT } from './foot-rules';
export type { DocumentHeaderData, PartyName } from './header-rules';
export * from './item-table-component';
export type { DocumentItemLine } from './line-rules';
export { priceDocument } from './price-document';
