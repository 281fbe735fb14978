export * from './description';
export * from './pdf-preview-service';
export * from './pdf-template';
export { MANY_ROWS, type OnBegun } from './render-pdf';
export * from './table-csv';
