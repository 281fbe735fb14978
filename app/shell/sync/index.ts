export { CollectionSync } from './collection-sync';
export { DatabaseSyncPage } from './database-sync-page';
