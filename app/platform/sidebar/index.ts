export * from './sidebar-service';
