export * from './keypress.service';
