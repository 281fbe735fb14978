export * from './sales-document-actions';
export * from './sales-document-effects';
