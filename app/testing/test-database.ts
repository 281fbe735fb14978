import 'fake-indexeddb/auto';
import { Injector, type Provider, type StaticProvider, type Type, ɵINJECTOR_SCOPE } from '@angular/core';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { ServiceCaller } from '../../contracts/bridge';
import { type AccountStore, createDatabaseService, type DatabaseService } from '../../host/database';
import { CacheStore, DATABASE_SERVICE, LocalDatabase } from '../core/database';
import { callerOf } from './service-caller';

export interface TestDatabase {
  account: string;
  db: LocalDatabase;
  /** Makes any service that is `providedIn: 'root'`, on this database, with others in the place of some. */
  get<Service>(service: Type<Service>): Service;
  /** The host's side: the outbox, and what a pull writes. */
  store: AccountStore;
  service: DatabaseService;
  caller: ServiceCaller;
  close(): Promise<void>;
}

export interface TestDatabaseOptions {
  /** False for the demo account. */
  sync?: boolean;
  providers?: (Provider | StaticProvider)[];
}

/** A fresh account on a real database engine, in a temporary folder that goes with `close`. */
export async function openTestDatabase({
  sync = true,
  providers = [],
}: TestDatabaseOptions = {}): Promise<TestDatabase> {
  const appPath = mkdtempSync(path.join(tmpdir(), 'savanto-'));
  const account = randomUUID().replaceAll('-', '');
  const service = createDatabaseService({ appPath, dbName: 'savanto' });
  const caller = callerOf(service);
  const injector = Injector.create({
    providers: [
      { provide: ɵINJECTOR_SCOPE, useValue: 'root' },
      { provide: DATABASE_SERVICE, useValue: caller },
      ...(providers as StaticProvider[]),
    ],
  });
  CacheStore.removeCacheInstance();
  CacheStore.initial(account);
  const db = injector.get(LocalDatabase);
  await db.initialDatabase(account, 'savanto', {}, undefined, sync);
  return {
    account,
    db,
    get: type => injector.get(type),
    store: service.store(account)!,
    service,
    caller,
    async close() {
      CacheStore.removeCacheInstance();
      await service.close();
      rmSync(appPath, { recursive: true, force: true });
    },
  };
}
