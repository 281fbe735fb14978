export * from './spinner.service';
