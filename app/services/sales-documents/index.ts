export * from './sales-document-services';
export type { BillingHeader, Issuer, MergeHeader } from './issued-documents';
