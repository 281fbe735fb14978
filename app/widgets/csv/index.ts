import { NgModule } from '@angular/core';
import { CsvReader } from './csv-reader';

export * from './csv-reader';
export type { CsvRows } from './split-csv';
export * from './write-csv';

@NgModule({ imports: [CsvReader], exports: [CsvReader] })
export class CsvReaderModule {}
