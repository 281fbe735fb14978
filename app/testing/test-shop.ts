import 'fake-indexeddb/auto';
import './page-storage';
import { Injector, type Provider, type StaticProvider, type Type, ɵINJECTOR_SCOPE } from '@angular/core';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { filter, firstValueFrom } from 'rxjs';
import type { Credentials } from '../../contracts/cloud-api';
import { createCloudServer, type CloudServer } from '../../cloud';
import { createCloudService, type CloudHost } from '../../host/cloud';
import { createDatabaseService, type AccountStore, type DatabaseService } from '../../host/database';
import { CLOUD_SERVICE, CloudDatabase, CloudLink } from '../core/cloud';
import { CacheStore, DATABASE_SERVICE, LocalDatabase } from '../core/database';
import { AuthServices } from '../platform/auth';
import { RestClient } from '../platform/cloud';
import { callerOf } from './service-caller';
import { TestNetwork } from './test-network';

export interface TestTill {
  account: string;
  db: LocalDatabase;
  dbCloud: CloudDatabase;
  http: RestClient;
  auth: AuthServices;
  /** Makes any service that is `providedIn: 'root'`, on this till. */
  get<Service>(service: Type<Service>): Service;
  /** The till's line to the server. */
  network: TestNetwork;
  /** Cuts the line; resolves when the till knows. */
  goOffline(): Promise<void>;
  /** Mends the line; resolves when everything that waited has been sent. */
  goOnline(): Promise<void>;
  /** The host's side: the outbox, and what a pull writes. */
  store: AccountStore;
  host: CloudHost;
  database: DatabaseService;
  /** The till's data folder. */
  appPath: string;
  close(): Promise<void>;
}

export interface TestShop extends TestTill {
  server: CloudServer;
  credentials: Credentials;
  /** A further till of the same account, with a database, a host and a line of its own. */
  openTill(options?: TillOptions): Promise<TestTill>;
}

export interface TillOptions {
  /** Others in the place of some services. */
  providers?: (Provider | StaticProvider)[];
}

export interface ShopOptions extends TillOptions {
  /** A demo account. */
  guest?: boolean;
  /** The shop is on another shop's server; a server of its own unless given. */
  server?: CloudServer;
}

/**
 * A shop with a fresh account, signed in: real server, real host services, real databases, all in this process. Ends
 * with `close`, all its tills included.
 */
export async function openTestShop({ guest = false, providers, ...options }: ShopOptions = {}): Promise<TestShop> {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-shop-'));
  const server = options.server ?? (await createCloudServer({ dataFolder: path.join(folder, 'cloud') }));
  const credentials = { email: `${randomUUID()}@shop.test`, password: 'opensesame' };
  const tills: TestTill[] = [];
  const open = async (method: 'signUp' | 'signIn' | 'signInAnonymously', till: TillOptions) => {
    const opened = await openTill(
      path.join(folder, String(tills.length)),
      server,
      link => {
        return method === 'signInAnonymously' ? link.call(method) : link.call(method, credentials);
      },
      till,
    );
    tills.push(opened);
    return opened;
  };
  const first = await open(guest ? 'signInAnonymously' : 'signUp', { providers });
  return {
    ...first,
    server,
    credentials,
    openTill: (till = {}) => open('signIn', till),
    async close() {
      for (const till of tills) await till.close();
      if (!options.server) await server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

async function openTill(
  appPath: string,
  server: CloudServer,
  signIn: (link: CloudLink) => Promise<unknown>,
  { providers = [] }: TillOptions,
): Promise<TestTill> {
  const network = await TestNetwork.to(server.address);
  const database = createDatabaseService({ appPath, dbName: 'savanto' });
  const host = createCloudService({ appPath, database, server: network.address, keyFolder: path.join(appPath, 'key') });
  const injector = Injector.create({
    providers: [
      { provide: ɵINJECTOR_SCOPE, useValue: 'root' },
      { provide: DATABASE_SERVICE, useValue: callerOf(database) },
      { provide: CLOUD_SERVICE, useValue: callerOf(host) },
      ...(providers as StaticProvider[]),
    ],
  });
  const link = injector.get(CloudLink);
  const auth = injector.get(AuthServices);
  const user = firstValueFrom(auth.initial().pipe(filter(user => user !== null)));
  await signIn(link);
  const { uid: account, isAnonymous } = await user;

  CacheStore.removeCacheInstance();
  CacheStore.initial(account);
  const db = injector.get(LocalDatabase);
  const dbCloud = injector.get(CloudDatabase);
  await db.initialDatabase(account, 'savanto', {}, dbCloud, !isAnonymous);
  await dbCloud.initialDatabase(account);
  const hears = (event: 'online' | 'offline') =>
    new Promise<void>(done => {
      const stop = link.on(event, () => {
        stop();
        done();
      });
    });
  return {
    account,
    db,
    dbCloud,
    http: injector.get(RestClient),
    auth,
    get: type => injector.get(type),
    network,
    async goOffline() {
      const offline = hears('offline');
      network.cut();
      // A till that says nothing would notice at its next heartbeat.
      await Promise.all([offline, dbCloud.getDatabaseSyncStatus().catch(() => undefined)]);
    },
    async goOnline() {
      const online = hears('online');
      network.restore();
      await online;
    },
    store: database.store(account)!,
    host,
    database,
    appPath,
    async close() {
      CacheStore.removeCacheInstance();
      await host.close();
      await database.close();
      await network.close();
    },
  };
}
