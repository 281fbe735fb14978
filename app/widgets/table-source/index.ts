export * from './table-data-source';
