import { Injectable, inject } from '@angular/core';
import type { CloudDocument, CloudWrite, Condition, FieldMap } from '../../../contracts/cloud';
import { pageFileAddress, readFileAddress, type FileName, type PullOutcome } from '../../../contracts/gateway';
import { DeviceInfo } from '../attachments/holders';
import { ErrorReporter, Logger } from '../logger';
import type { LocalDatabaseApi } from '../database/local-database-api';
import type {
  CloudBatch,
  CloudDatabaseApi,
  CloudList,
  CloudReference,
  CloudRoot,
  CloudSelection,
  CloudSnapshot,
  CloudSyncResult,
} from './cloud-database-api';
import { CloudLink } from './cloud-link';
import { Batch, Reference, Selection, Snapshot, type CloudAccess } from './cloud-selection';
import { LiveWatches } from './live-watches';
import { toFields } from './cloud-values';

const BACKUPS = 'backups';
/** Less than a day: a shop that opens a little earlier than yesterday gets its backup too. */
const BACKUP_AFTER = 20 * 60 * 60 * 1000;
const backupKey = () => `database:${DeviceInfo.uuid}`;

type Refine<Doc = FieldMap> = (selection: CloudSelection<Doc>) => CloudSelection<Doc>;

/**
 * The account's copy in the cloud. The host does the work: it holds the tokens and the outbox, so that a write made
 * without a network waits on disk and counts as written.
 */
@Injectable({ providedIn: 'root' })
export class CloudDatabase implements CloudDatabaseApi {
  private readonly link = inject(CloudLink);
  private readonly watches = new LiveWatches(this.link);
  private account = '';
  private access = this.accessOf('');

  constructor() {
    this.link.on('write-refused', refused => {
      Logger.error('[101.2006]', refused);
      const { code: reason, collections, count, status } = refused;
      ErrorReporter.report({ code: '[101.2006]', reason, collections, count, status });
    });
  }

  async initialDatabase(account: string, _local?: LocalDatabaseApi): Promise<void> {
    this.watches.end();
    this.account = account;
    this.access = this.accessOf(account);
  }

  get accountRoot(): CloudRoot {
    const { access } = this;
    return { collection: <Doc = FieldMap>(name: string) => new Selection<Doc>(access, { collection: name }) };
  }

  add(collection: string, key: string, doc: object): Promise<true> {
    return this.getDocRef(collection, key).set(doc);
  }

  update(collection: string, key: string, fields: object, merge = false): Promise<true> {
    const ref = this.getDocRef(collection, key);
    return merge ? ref.set(fields, { merge }) : ref.update(fields);
  }

  getDocRef(collection: string, key: string): CloudReference {
    return new Reference(this.access, collection, key);
  }

  async deleteDocs(refs: CloudReference[]): Promise<true> {
    return this.inOneBatch(refs, (batch, ref) => batch.delete(ref));
  }

  batch(): CloudBatch {
    return new Batch(this.access);
  }

  commit(writes: CloudWrite[]): Promise<true> {
    return this.access.commit(writes);
  }

  async commitConfirmed(writes: CloudWrite[]): Promise<boolean> {
    return (await this.link.call('commit', this.account, writes, true)).sent;
  }

  /** A write that changes nothing is answered when all before it have been. */
  sendOutbox(): Promise<boolean> {
    return this.commitConfirmed([{ collection: BACKUPS, key: backupKey(), kind: 'expect', fields: {} }]);
  }

  getDataListOnCloud<Doc = FieldMap>(
    collection: string,
    conditions: Condition[],
    refine?: Refine<Doc>,
    // Every answer comes from the server: there are no cached copies to allow or to refuse.
    ..._hints: unknown[]
  ): Promise<CloudList<Doc>> {
    return this.select(collection, conditions, refine).get();
  }

  async getDataOnCloud<Doc = FieldMap>(collection: string, key: string): Promise<Doc | undefined> {
    return (await this.getDocRef(collection, key).get<Doc>()).data();
  }

  /** Whether the cloud has the record, however long it takes until the cloud can be asked. */
  async hasOnceReached(collection: string, key: string): Promise<boolean> {
    for (;;) {
      try {
        return !!(await this.getDataOnCloud(collection, key));
      } catch (error) {
        Logger.warn('not confirmed yet', collection, key, error);
        await new Promise<void>(back => {
          const stop = this.link.on('online', () => {
            stop();
            back();
          });
        });
      }
    }
  }

  async sync(collection: string, conditions: Condition[], refine?: Refine): Promise<CloudSyncResult> {
    const { query } = this.select(collection, conditions, refine);
    return this.pulled(collection, await this.link.call('pull', this.account, query));
  }

  async pull(collection: string, records: (CloudSnapshot | object)[]) {
    const fields = records
      .map(record => (record instanceof Snapshot ? record.data() : record) as object | undefined)
      .filter(record => record !== undefined)
      .map(toFields);
    const outcome = await this.link.call('lay', this.account, collection, fields);
    const result = this.pulled(collection, outcome);
    const ofThese = (ids: string[]) => result.dataToUpdate.filter(doc => ids.includes(doc._id));
    return { ...result, newLocalData: ofThese(outcome.created), deletedLocalData: ofThese(outcome.deleted) };
  }

  push(collection: string, entries: { localDat: object }[]): Promise<true> {
    return this.uploadDatabaseFromLocalToServer(
      collection,
      entries.map(({ localDat }) => localDat),
    );
  }

  uploadDatabaseFromLocalToServer(collection: string, docs: object[]): Promise<true> {
    return this.inOneBatch(docs, (batch, doc) => {
      const key = String((doc as FieldMap)['_id']).slice(collection.length + 1);
      batch.set(this.getDocRef(collection, key), doc, { merge: true });
    });
  }

  /** The server stamps every write itself; nothing but its own answer counts. */
  getDatabaseSyncStatus(account = this.account): Promise<Record<string, string> | undefined> {
    return this.link.call('status', account);
  }

  /** The server keeps the status: a stamp made by a till's clock would hide the writes of others. */
  async updateDatabaseSyncStatus(_status: Record<string, string>): Promise<void> {}

  /** Nothing of the status is held here between two questions. */
  resetDatabaseSyncStatus(): void {}

  async downloadAssets(_collection: string, files: NonNullable<CloudSyncResult['downloadURLs']>): Promise<void> {
    const wanted = files.flatMap(({ _id, name, url }) => {
      const file = readFileAddress(url);
      return file ? [{ _id, name, file }] : [];
    });
    await this.link.call('fetchAttachments', this.account, wanted);
  }

  /** Rejects with the code "storage/object-not-found" only when the storage says that there is no such file. */
  async downloadStorage(collection: string, key: string, name: string): Promise<string> {
    const file = { collection, key, name };
    await this.link.call('findFile', this.account, file);
    return pageFileAddress(file);
  }

  /** The file comes under the document's present revision, with the type that the storage tells. */
  async storeAttachment(
    id: string,
    name: string,
    _rev: string | undefined,
    url: string,
    _type?: string,
  ): Promise<{ ok: boolean }> {
    const file = readFileAddress(url);
    if (!file) return { ok: false };
    const stored = await this.link.call('fetchAttachments', this.account, [{ _id: id, name, file }]);
    return { ok: stored.length > 0 };
  }

  /** The path is the collection, the record's key and the file's name, joined by slashes. */
  async deleteAttachment(path: string): Promise<void> {
    await this.link.call('deleteFile', this.account, fileOf(path));
  }

  /**
   * Due after a day, for each till on its own. A stamp from the future comes from a clock since put right: it counts
   * as old.
   */
  async backupCheck(): Promise<boolean> {
    const last = await this.getDataOnCloud<{ completedAt?: string }>(BACKUPS, backupKey());
    const age = Date.now() - Date.parse(last?.completedAt ?? '');
    return !(age >= 0 && age < BACKUP_AFTER);
  }

  async backupStampDate(): Promise<void> {
    await this.add(BACKUPS, backupKey(), { completedAt: new Date().toISOString() });
  }

  /** The window closes: nothing more is followed. */
  unwatchNumberOfConnection(): void {
    this.watches.end();
  }

  destroy(): Promise<void> {
    return this.initialDatabase('');
  }

  /** References and batches keep the account they were made for, also when they are used after a sign-out. */
  private accessOf(account: string): CloudAccess {
    return {
      get: (collection, key) => this.link.call('get', account, collection, key),
      query: query => this.link.call('query', account, query),
      commit: writes => this.send(account, writes),
      watch: (target, next, failed) => this.watches.start(account, target, next, failed),
    };
  }

  private select<Doc>(collection: string, conditions: Condition[], refine?: Refine<Doc>): Selection<Doc> {
    const all = conditions.reduce(
      (selection, condition) => selection.where(...condition),
      new Selection<Doc>(this.access, { collection }),
    );
    return (refine ? refine(all) : all) as Selection<Doc>;
  }

  private async send(account: string, writes: CloudWrite[]): Promise<true> {
    if (writes.length) await this.link.call('commit', account, writes);
    return true;
  }

  private async inOneBatch<Entry>(entries: Entry[], put: (batch: CloudBatch, entry: Entry) => void): Promise<true> {
    const batch = this.batch();
    for (const entry of entries) put(batch, entry);
    return batch.commit();
  }

  private pulled(collection: string, outcome: PullOutcome): CloudSyncResult {
    const found = new Map<string, CloudDocument>(outcome.unchanged.map(document => [document.key, document]));
    for (const data of outcome.written) {
      const key = data._id.slice(collection.length + 1);
      found.set(key, { key, data });
    }
    return {
      bulkDocsResult: { data: outcome.written },
      dataToUpdate: outcome.written,
      downloadURLs: outcome.files.map(({ _id, name, file }) => ({ _id, name, url: pageFileAddress(file) })),
      response: {
        docs: outcome.keys.map(key => new Snapshot(this.access, collection, key, found.get(key)?.data)),
      },
      syncedAt: outcome.syncedAt,
    };
  }
}

function fileOf(path: string): FileName {
  const [collection = '', ...rest] = path.split('/');
  const name = rest.pop() ?? '';
  return { collection, key: rest.join('/'), name };
}
