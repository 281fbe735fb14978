export * from './cloud-database';
export * from './cloud-database-api';
export * from './cloud-link';
