export * from './cache-store';
export * from './database-handle';
export * from './local-database';
export * from './local-query';
export type * from './local-database-api';
