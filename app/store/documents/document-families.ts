/*
 * Builds the actions, selectors and reducers of the document slices, one set for each kind and
 * another for each list of the item picker. Pages and effects reach them by kind, and
 * `documentReducers` gathers what the store has to hold.
 */
import type { DocumentKind, DocumentModels } from '../../services/documents';
import { documentFamily, documentReducer, documentSource, type DocumentFamily } from './document-family';

/**
 * The mapped type keeps each kind's own model in its selectors, which `familyOf` gives up for the
 * general one.
 */
export const DOCUMENT_FAMILIES: { [Kind in DocumentKind]: DocumentFamily<DocumentModels[Kind]> } = {
  quotation: documentFamily('quotation'),
  deliveryNote: documentFamily('deliveryNote'),
  billingNote: documentFamily('billingNote'),
  purchaseOrder: documentFamily('purchaseOrder'),
  goodsReceipt: documentFamily('goodsReceipt'),
  purchaseReturnOrder: documentFamily('purchaseReturnOrder'),
};

/** For the pages that serve every kind. */
export const familyOf = (kind: DocumentKind): DocumentFamily => DOCUMENT_FAMILIES[kind] as unknown as DocumentFamily;

/** The kinds whose lines the item picker offers. */
export const DOCUMENT_SOURCES = {
  deliveryNote: documentSource('deliveryNote'),
  goodsReceipt: documentSource('goodsReceipt'),
  quotation: documentSource('quotation'),
  purchaseOrder: documentSource('purchaseOrder'),
};

export type DocumentSourceKind = keyof typeof DOCUMENT_SOURCES;

/**
 * The keys must equal the names under which the selectors look up their slices: the kind itself,
 * or the kind followed by `Selector`.
 */
export const documentReducers = {
  quotation: documentReducer('quotation'),
  deliveryNote: documentReducer('deliveryNote'),
  billingNote: documentReducer('billingNote'),
  purchaseOrder: documentReducer('purchaseOrder'),
  goodsReceipt: documentReducer('goodsReceipt'),
  purchaseReturnOrder: documentReducer('purchaseReturnOrder'),
  quotationSelector: DOCUMENT_SOURCES.quotation.reducer,
  deliveryNoteSelector: DOCUMENT_SOURCES.deliveryNote.reducer,
  goodsReceiptSelector: DOCUMENT_SOURCES.goodsReceipt.reducer,
  purchaseOrderSelector: DOCUMENT_SOURCES.purchaseOrder.reducer,
};
