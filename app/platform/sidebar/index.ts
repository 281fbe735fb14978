export * from './sidebar.service';
