/*
 * Gives the page's services one set of document calls and passes them to the host's database
 * service for the account that is open. initialDatabase must come first: it remembers the account
 * and opens it through reconnect, which makes the two handles. Reads and writes take the handle
 * from opened and reject while there is none. Single writes go through put, which turns a refusal
 * into a RefusedWrite, whereas bulkDocs can answer with a mixture of written and refused
 * documents. Cached reads go through CacheStore, which is opened and cleared elsewhere.
 */
import { inject, Injectable, InjectionToken } from '@angular/core';
import type { ServiceCaller } from '../../../contracts/bridge';
import type { CloudWrite } from '../../../contracts/cloud';
import type {
  DatabaseEvents,
  DatabaseHandle,
  NewDocument,
  Rows,
  StoredDocument,
  TextSearch,
  ViewOptions,
  WriteOptions,
  WriteResult,
} from '../../../contracts/database';
import { CacheStore } from './cache-store';
import { accepted, AccountHandle, RefusedWrite, ScanHandle, type Written } from './database-handle';
import type { LocalDatabaseApi, UploadTask } from './local-database-api';

/** The host's `database` service; the root module puts the page's bridge here. */
export const DATABASE_SERVICE = new InjectionToken<ServiceCaller>('the host’s database service');

/** Where the cloud keeps the files of an account. */
interface FileAddresses {
  downloadStorage(collection: string, key: string, name: string): Promise<string>;
}

@Injectable({ providedIn: 'root' })
export class LocalDatabase implements LocalDatabaseApi {
  /** What an auxiliary window passes when it opens the database that the main window has open. */
  readonly secondaryWindow = { secondary: true } as const;
  readonly defaultAdapter = 'leveldb';

  /**
   * Set and dropped together with cloneInstance, which reads long ranges page by page.
   */
  instance: AccountHandle | undefined;
  cloneInstance: DatabaseHandle | undefined;
  private readonly service = inject(DATABASE_SERVICE);
  private cloud: FileAddresses | undefined;
  /**
   * Survives close and destroy, so that reconnect can open the same account with the same sync
   * setting.
   */
  private known: { account: string; sync: boolean } | undefined;

  /** Sync stamps are read from the database each time: there is nothing to forget, whoever asks for it. */
  static removeCollectionProps(_collection?: string): void {}

  get userUID(): string | undefined {
    return this.instance?.account;
  }

  /** The host knows the folder and the engine: name, options and window arguments are the caller's habit. */
  async initialDatabase(
    account: string,
    _name: string,
    _options: object,
    cloud: FileAddresses | undefined,
    sync: boolean,
    _window?: object,
    _appPath?: string,
  ): Promise<void> {
    this.cloud = cloud;
    this.known = { account, sync };
    await this.reconnect();
  }

  async reconnect(): Promise<void> {
    if (!this.known) throw new Error('No account’s database has been opened yet.');
    const { account, sync } = this.known;
    // The handles are made after the host has opened the account, so a refused open makes none.
    await this.service.call('open', account, { sync });
    this.instance = new AccountHandle(this.service, account);
    this.cloneInstance = new ScanHandle(this.service, account);
  }

  one<Doc = StoredDocument>(id: string): Promise<Doc> {
    return this.opened.then(handle => handle.get<Doc>(id));
  }

  async get<Doc = StoredDocument>(
    collection: string,
    range: { startkey?: string; endkey?: string } = {},
    cacheKey?: string,
  ): Promise<Rows<Doc>> {
    const handle = await this.opened;
    const { startkey = `${collection}:`, endkey = `${collection}:\uffff` } = range;
    const read = async () => (await handle.allDocs<Doc>({ startkey, endkey, include_docs: true })).rows;
    // Kept rows are found by cacheKey alone, whatever the range says, so a key must stand for one
    // range. A write doesn't renew them; the writer has to clear the key or its prefix.
    return { rows: cacheKey ? await CacheStore.rows(cacheKey, read) : await read() };
  }

  async add(collection: string, doc: NewDocument, _unused?: unknown, sync = true): Promise<Written> {
    return this.put({ ...doc, _id: doc._id || newId(collection) }, sync);
  }

  async update(
    id: string,
    rev: string | undefined,
    doc: NewDocument,
    _options?: object,
    sync = true,
    uploaded?: (task: UploadTask) => void,
  ): Promise<Written> {
    // The id and revision arguments win over those inside doc. An undefined revision creates the
    // document, and is refused when it exists already.
    const result = await this.put({ ...doc, _id: id, _rev: rev }, sync);
    // The host names the attachments that are to be uploaded; the caller gets one task for each,
    // after the write has been accepted.
    for (const name of result.uploads ?? []) uploaded?.(this.upload(id, name));
    return result;
  }

  delete(doc: StoredDocument): Promise<Written> {
    return this.put({ _id: doc._id, _rev: doc._rev, _deleted: true }, true);
  }

  async deleteById(id: string): Promise<Written> {
    for (let attempt = 1; ; attempt++) {
      // Read anew for each attempt, to get the revision that the last one lacked. It stands
      // outside the try, so a document that is already gone rejects at once with 404.
      const { _rev } = await this.one(id);
      try {
        return await this.put({ _id: id, _rev, _deleted: true }, true);
      } catch (error) {
        // Changed in between by another window or a synchronisation: it is to go all the same.
        if (!(error instanceof RefusedWrite) || error.status !== 409 || attempt === 5) throw error;
      }
    }
  }

  async bulkDocs(
    collection: string,
    docs: NewDocument[],
    options: WriteOptions = {},
  ): Promise<{ data: StoredDocument[]; result: WriteResult[] }> {
    const handle = await this.opened;
    const named = docs.map(doc => ({ ...doc, _id: doc._id || newId(collection) }));
    const result = await handle.bulkDocs(named, options);
    // Rejects with the first refusal when not one document was written. If at least one was, the
    // call succeeds and the caller must look through result for the rest. An empty batch passes.
    if (result.length && !result.some(({ ok }) => ok)) accepted(result[0]);
    return { data: writtenDocs(named, result), result };
  }

  async commit(
    docs: NewDocument[],
    cloud: CloudWrite[] = [],
    { sync = true }: { sync?: boolean } = {},
  ): Promise<StoredDocument[]> {
    const handle = await this.opened;
    // Unlike bulkDocs this makes no ids: the documents go to the host as they are, in one atomic
    // write with their cloud writes.
    return writtenDocs(docs, await handle.bulkDocs(docs, { sync, atomic: true, cloud }));
  }

  async find<Doc = StoredDocument>(
    fields: string[],
    text: string,
    collection: string | [upper: string, lower: string],
    _index?: string,
    page: number | { skip?: number; limit?: number } = {},
  ): Promise<{ docs: Doc[] }> {
    const handle = await this.opened;
    const within =
      typeof collection === 'string' ? { collection } : { startkey: collection[1], endkey: `${collection[0]}\uffff` };
    // A bare number is what to skip: 20 becomes { skip: 20 } without a limit.
    const search: TextSearch = { fields, text, ...within, ...(typeof page === 'number' ? { skip: page } : page) };
    return handle.call('find', search) as Promise<{ docs: Doc[] }>;
  }

  /** Views are written with every document: there is nothing to create, whatever the caller passes. */
  async createOrUpdateDesignDoc(_view: string, _map?: unknown, _reduce?: unknown): Promise<void> {}

  query<Doc = StoredDocument>(view: string, options: ViewOptions = {}): Promise<Rows<Doc>> {
    return this.opened.then(handle => handle.query<Doc>(view, options));
  }

  async getAppDatabase(collection: string): Promise<{ $syncedAt?: string } | undefined> {
    const handle = await this.opened;
    const stamp = await handle.call('collectionStamp', collection);
    return stamp === null ? undefined : { $syncedAt: stamp };
  }

  async updateAppCollection(collection: string, time: string): Promise<void> {
    const handle = await this.opened;
    await handle.call('setCollectionStamp', collection, time);
  }

  /** Nothing reads the documents by their stamp: the server knows what is newer. */
  async createSyncedAtIndexDesignDoc(): Promise<void> {}

  getAttachment(id: string, name: string): Promise<Blob> {
    return this.opened.then(handle => handle.getAttachment(id, name));
  }

  isFreshDatabase(): Promise<boolean> {
    return this.opened.then(handle => handle.call('isFresh'));
  }

  async close(): Promise<void> {
    const handle = this.instance;
    // Dropped before the host is called, so that calls made during the close reject at once and a
    // second close finds nothing to do.
    this.instance = this.cloneInstance = undefined;
    await handle?.call('close');
  }

  async destroy(): Promise<void> {
    const handle = this.instance;
    // The same order as in close. The account stays known, and a reconnect then opens an empty
    // database.
    this.instance = this.cloneInstance = undefined;
    await handle?.call('destroy');
  }

  clearInstance(): void {
    // Signed out: nobody waits for the files, and what still runs hears of it from the host.
    this.close().catch(() => {});
  }

  /** Views that the program no longer has go when the database opens. */
  async viewCleanup(): Promise<void> {}

  private get opened(): Promise<AccountHandle> {
    // A rejected promise and not a throw, so that methods which aren't async, such as one and
    // query, fail in the same way as the others.
    return this.instance ? Promise.resolve(this.instance) : Promise.reject(new Error('No database is open.'));
  }

  private async put(doc: NewDocument, sync: boolean): Promise<Written> {
    const handle = await this.opened;
    return accepted((await handle.bulkDocs([doc], { sync }))[0]);
  }

  private upload(id: string, name: string): UploadTask {
    // Looks up the cloud when the address is asked for, not when the upload starts. The async
    // getDownloadURL below turns a throw from here into a rejection.
    const address = () => {
      if (!this.cloud) throw new Error('The cloud is not open.');
      // Split at the first colon only: 'item_prices:items:1:a' gives the collection 'item_prices'
      // and the key 'items:1:a'.
      return this.cloud.downloadStorage(id.slice(0, id.indexOf(':')), id.slice(id.indexOf(':') + 1), name);
    };
    return new Promise(done => {
      const stop = this.service.on<DatabaseEvents['uploaded']>('uploaded', file => {
        // The event tells of every uploaded file, so the listener stays until its own id and name
        // come by. The task is pending until then.
        if (file.id !== id || file.name !== name) return;
        stop();
        done({ ref: { getDownloadURL: async () => address() } });
      });
    });
  }
}

/** Ids of one collection sort by the time of their making. */
function newId(collection: string): string {
  // The ISO time has a fixed width, so the order of the text is the order of time. The eight
  // random digits tell apart ids made in the same millisecond.
  return `${collection}:${new Date().toISOString()}:${crypto.randomUUID().slice(0, 8)}`;
}

function writtenDocs(docs: NewDocument[], results: WriteResult[]): StoredDocument[] {
  // Pairs each result with the document at the same index, so results must keep the order of docs.
  // Refused ones are left out, which can make the list shorter. The host's stamps, id and revision
  // override the caller's fields.
  return results.flatMap((result, index) =>
    result.ok ? [{ ...docs[index], ...result.stamps, _id: result.id, _rev: result.rev }] : [],
  );
}
