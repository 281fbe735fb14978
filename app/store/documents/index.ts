export * from './document-effects';
export * from './document-families';
export type { DocumentFamily } from './document-family';
export type { DocumentList, DocumentListRequest } from './document-list';
