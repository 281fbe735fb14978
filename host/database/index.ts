import path from 'node:path';
import type { DatabaseCalls } from '../../contracts/database';
import { type Caller, type HostedService, RawJson } from '../service';
import type { AccountStore } from './account-store';
import type { AccountMethod } from './accounts';
import { DatabaseError } from './database-error';
import { createEngine, type Engine } from './engine';
import { databaseFolderName } from './folder';
import { EngineStore } from './engine-store';

export type * from './account-store';
export { BEGINNING } from './rescue';

export interface DatabaseOptions {
  /** The application data folder. */
  appPath: string;
  /** First part of each account's folder name. */
  dbName: string;
  log?(message: string): void;
}

export interface DatabaseService extends HostedService {
  /** The account's store while its database is open. */
  store(account: string): AccountStore | undefined;
  /** Where the account's files lie. */
  folder(account: string): string;
  /** Called for every database that opens, those already open included, until the returned function is called. */
  onOpened(listener: (store: AccountStore) => void): () => void;
}

/** The window that signs in, signs out, backs up and restores: it alone closes a database for everybody. */
const MAIN_WINDOW = 'main_app';

type PageCall = AccountMethod & keyof DatabaseCalls;

/** Calls of the pages whose answers are JSON text already. */
const TEXTS: PageCall[] = ['get', 'allDocs', 'pick', 'query', 'find'];
const CALLS: PageCall[] = [
  ...TEXTS,
  'isFresh',
  'write',
  'getAttachment',
  'putAttachment',
  'removeAttachment',
  'markNoFile',
  'collectionStamp',
  'setCollectionStamp',
];

export function createDatabaseService(options: DatabaseOptions): DatabaseService {
  return new Service(options);
}

class Service implements DatabaseService {
  readonly name = 'database';
  private readonly engine: Engine = createEngine({
    appended: folder => this.byFolder(folder)?.wasAppended(),
    damaged: (folder, reason) => {
      const { log = console.warn } = this.options;
      log(`The database in ${folder} was damaged (${reason}) and has been begun anew with what could be read.`);
    },
  });
  private readonly stores = new Map<string, EngineStore>();
  private readonly listeners = new Set<(store: AccountStore) => void>();
  /** The windows that have each account open, for what is reported to them. */
  private readonly users = new Map<string, Map<string, Caller>>();
  /** Closed by the main window while a backup replaces the files. */
  private readonly held = new Set<string>();

  constructor(private readonly options: DatabaseOptions) {}

  store(account: string): AccountStore | undefined {
    return this.stores.get(account);
  }

  folder(account: string): string {
    return path.join(this.options.appPath, databaseFolderName(`${this.options.dbName}-${account}`));
  }

  onOpened(listener: (store: AccountStore) => void): () => void {
    this.listeners.add(listener);
    for (const store of this.stores.values()) listener(store);
    return () => this.listeners.delete(listener);
  }

  async handle(method: string, [account, ...args]: unknown[], caller: Caller): Promise<unknown> {
    if (typeof account !== 'string' || !account) throw new DatabaseError(400, 'A database call names its account.');
    if (method === 'open')
      return this.open(account, (args[0] as { sync?: boolean } | undefined)?.sync === true, caller);
    if (method === 'close') return this.closeFor(account, caller);
    if (method === 'destroy') return this.destroy(account);
    const call = CALLS.find(known => known === method);
    if (!call) throw new DatabaseError(400, `The database has no call "${method}".`);
    const answer = await this.engine.call(this.folder(account), call, args);
    return TEXTS.includes(call) ? new RawJson(answer as string) : answer;
  }

  released(caller: Caller): void {
    for (const windows of this.users.values()) if (windows.get(caller.window) === caller) windows.delete(caller.window);
    if (caller.window === MAIN_WINDOW) this.held.clear();
  }

  async close(): Promise<void> {
    for (const account of [...this.stores.keys()]) this.forget(account);
    await this.engine.end();
  }

  private async open(account: string, sync: boolean, caller: Caller): Promise<void> {
    const isMain = caller.window === MAIN_WINDOW;
    if (isMain) this.held.delete(account);
    if (this.held.has(account)) throw new DatabaseError(410, 'The main window has closed the account’s database.');
    // A further window may not know yet that this is the demo account, whose documents stay here.
    const syncs = isMain ? sync : (this.stores.get(account)?.syncs ?? sync);
    await this.engine.open(this.folder(account), syncs);
    this.users.set(account, (this.users.get(account) ?? new Map()).set(caller.window, caller));
    if (this.stores.get(account)?.syncs === syncs) return;
    this.forget(account);
    const store = new EngineStore(this.engine, this.folder(account), account, syncs, file => {
      for (const user of this.users.get(account)?.values() ?? []) user.emit('uploaded', { account, ...file });
    });
    this.stores.set(account, store);
    for (const listener of this.listeners) listener(store);
  }

  private async closeFor(account: string, caller: Caller): Promise<void> {
    this.users.get(account)?.delete(caller.window);
    if (caller.window !== MAIN_WINDOW) return;
    this.held.add(account);
    this.forget(account);
    await this.engine.close(this.folder(account));
  }

  private async destroy(account: string): Promise<void> {
    this.forget(account);
    await this.engine.destroy(this.folder(account));
  }

  private forget(account: string): void {
    this.stores.get(account)?.end();
    this.stores.delete(account);
  }

  private byFolder(folder: string): EngineStore | undefined {
    return [...this.stores.values()].find(store => store.folder === folder);
  }
}
