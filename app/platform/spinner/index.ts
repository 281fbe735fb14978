export * from './spinner-service';
