import { Injector, type Provider, type StaticProvider, type Type, ɵINJECTOR_SCOPE } from '@angular/core';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { filter, firstValueFrom } from 'rxjs';
import type { ServiceCaller } from '../../contracts/bridge';
import type { Credentials } from '../../contracts/cloud-api';
import { createCloudService, type CloudHost } from '../../host/cloud';
import { createDatabaseService, type DatabaseService } from '../../host/database';
import { CLOUD_SERVICE, CloudDatabase, CloudLink } from '../core/cloud';
import { DATABASE_SERVICE, LocalDatabase } from '../core/database';
import { AuthServices } from '../platform/auth';
import { callerOf } from './service-caller';
import { TestNetwork } from './test-network';

/** The calls that a sale leaves something on the disk with. */
const WRITES = ['write', 'lay', 'setCollectionStamp'];

/** Where a till belongs: any open test shop will do. */
export interface ShopAddress {
  server: { address: string };
  credentials: Credentials;
}

/** A further till of a shop whose host can end at any moment, and start again on what it left on the disk. */
export class SuddenTill {
  db!: LocalDatabase;
  dbCloud!: CloudDatabase;
  /** How many more writes the host lives to finish. */
  writesLeft = Infinity;

  private injector!: Injector;
  private database!: DatabaseService;
  private host!: CloudHost;
  private isDead = false;

  private constructor(
    private readonly shop: ShopAddress,
    private readonly folder: string,
    readonly network: TestNetwork,
    private readonly extra: StaticProvider[],
  ) {}

  /** In a folder that a till before it has left behind, or in a new one. */
  static async open(
    shop: ShopAddress,
    folder = mkdtempSync(path.join(tmpdir(), 'savanto-till-')),
    providers: (Provider | StaticProvider)[] = [],
  ): Promise<SuddenTill> {
    const network = await TestNetwork.to(shop.server.address);
    const till = new SuddenTill(shop, folder, network, providers as StaticProvider[]);
    await till.start();
    return till;
  }

  get<Service>(service: Type<Service>): Service {
    return this.injector.get(service);
  }

  async restart(): Promise<void> {
    await this.end();
    await this.start();
  }

  async close(): Promise<void> {
    await this.end();
    await this.network.close();
    rmSync(this.folder, { recursive: true, force: true });
  }

  /** Resolves when the till has noticed that the line is there again, and has sent what waited. */
  async online(): Promise<void> {
    const heard = new Promise<void>(done => this.get(CloudLink).on('online', done));
    this.network.restore();
    await heard;
  }

  private async start(): Promise<void> {
    const { folder: appPath } = this;
    this.isDead = false;
    this.writesLeft = Infinity;
    this.database = createDatabaseService({ appPath, dbName: 'savanto' });
    const server = this.network.address;
    this.host = createCloudService({ appPath, database: this.database, server, keyFolder: path.join(appPath, 'key') });
    const providers: StaticProvider[] = [
      { provide: ɵINJECTOR_SCOPE, useValue: 'root' },
      { provide: DATABASE_SERVICE, useValue: this.mortal(callerOf(this.database)) },
      { provide: CLOUD_SERVICE, useValue: this.mortal(callerOf(this.host)) },
      ...this.extra,
    ];
    this.injector = Injector.create({ providers });
    const link = this.get(CloudLink);
    const user = firstValueFrom(this.get(AuthServices).initial().pipe(filter(Boolean)));
    if (!(await link.session()).user) await link.call('signIn', this.shop.credentials);
    const { uid } = await user;
    this.db = this.get(LocalDatabase);
    this.dbCloud = this.get(CloudDatabase);
    await this.db.initialDatabase(uid, 'savanto', {}, this.dbCloud, true);
    await this.dbCloud.initialDatabase(uid);
  }

  private async end(): Promise<void> {
    this.isDead = true;
    this.db.clearInstance();
    await this.host.close();
    await this.database.close();
  }

  /** Answers nothing more after the last write, not even that one: the page hears that the host is gone. */
  private mortal(caller: ServiceCaller): ServiceCaller {
    return {
      on: caller.on,
      call: async <Result>(method: string, ...args: unknown[]) => {
        const isWrite = WRITES.includes(method);
        if (isWrite && !this.writesLeft) this.isDead = true;
        const answer = this.isDead ? undefined : await caller.call<Result>(method, ...args);
        if (isWrite && !--this.writesLeft) this.isDead = true;
        if (this.isDead) throw Object.assign(new Error('The connection was lost.'), { code: 'disconnected' });
        return answer as Result;
      },
    };
  }
}
