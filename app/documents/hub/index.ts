export * from './database-nav-page';
export * from './database-page';
