export { DatabaseSyncPage } from './database-sync-page';
export { SyncModule } from './sync-module';
