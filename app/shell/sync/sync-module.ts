/*
 * Declares the sync page in an NgModule of its own.
 */
import { NgModule } from '@angular/core';
import { DatabaseSyncPage } from './database-sync-page';

@NgModule({ declarations: [DatabaseSyncPage] })
export class SyncModule {}
