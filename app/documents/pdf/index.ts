export * from './description';
export * from './pdf-preview-service';
export * from './pdf-template';
export * from './table-csv';
