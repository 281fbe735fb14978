import type { HostedService } from '../service';
import type { AccountStore } from './account-store';

export type * from './account-store';
export { databaseFolderName } from './folder';

export interface DatabaseOptions {
  /** The application data folder. */
  appPath: string;
  /** First part of each account's folder name. */
  dbName: string;
}

export interface DatabaseService extends HostedService {
  /** The account's store while its database is open. */
  store(account: string): AccountStore | undefined;
  /** Called for every database that opens, those already open included, until the returned function is called. */
  onOpened(listener: (store: AccountStore) => void): () => void;
}

export function createDatabaseService(_options: DatabaseOptions): DatabaseService {
  throw new Error('The database service is being built.');
}
