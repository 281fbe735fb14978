export { DatabaseSyncPage } from './database-sync-page';
