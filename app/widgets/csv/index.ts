export * from './csv-reader';
export type { CsvRows } from './split-csv';
export * from './write-csv';
