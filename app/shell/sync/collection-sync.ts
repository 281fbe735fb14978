import { Injectable, inject } from '@angular/core';
import type { Condition } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';
import { CloudDatabase, type CloudSyncResult } from '../../core/cloud';
import { CacheStore, LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { PictureCache } from '../../core/attachments';
import { AppServices } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { I18nService } from '../../platform/texts';
import { withinTime } from '../../platform/waiting';
import { ReceiptServices } from '../../services/sale';

/** In the order in which they are handled; `receipts` is never pulled, its turn sends what is unsent. */
export const COLLECTIONS = [
  'categories',
  'items',
  'item_prices',
  'customers',
  'contacts',
  'receipts',
  'promotions',
  'print',
  'drug_allergies',
  'inventory_stocks',
] as const;

export interface SyncBranch {
  _id: string;
  name?: string;
}

/** A collection that could not be brought up to date; its stamp stays, so the next start tries again. */
export class CollectionSyncError extends Error {
  constructor(
    readonly label: string,
    readonly collection: string,
    override readonly cause: unknown,
  ) {
    super(`${collection} not synchronised`);
  }
}

/** The line went in the middle: what comes after was not looked at. */
export class OfflineError extends Error {
  constructor(collection: string) {
    super(`offline before ${collection}`);
  }
}

const ALLERGIES = 'drug_allergies';
const PULL_LIMIT = 10 * 60_000;
const REQUEST_LIMIT = 30_000;
const FILES_TO_WAIT_FOR = 200;
const DAYS = -7;

/** Brings the account's collections up to date, one after another, and tells the preloader how far it is. */
@Injectable({ providedIn: 'root' })
export class CollectionSync {
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly preloader = inject(PreloaderService);
  private readonly i18n = inject(I18nService);
  private readonly receipts = inject(ReceiptServices);

  /** Rejects with a `CollectionSyncError` at the first collection that fails; later ones are not touched. */
  async syncDatabase(collections: readonly string[], branches: readonly SyncBranch[]): Promise<void> {
    const names = collections.length ? collections : COLLECTIONS;
    const status = await withinTime('sync status', REQUEST_LIMIT, this.dbCloud.getDatabaseSyncStatus());
    for (const [index, collection] of names.entries()) {
      if (this.app.appStage.stage !== 'online') throw new OfflineError(collection);
      const label = this.i18n.word('app.sync', collection);
      const title = this.i18n.text('app.syncing') + label;
      this.preloader.update({ title, currentBytes: index + 1, totalBytes: names.length });
      // Should the line go after this turn, the till sells on: no customer may have come without his allergies.
      if (collection === 'customers') await this.bringUpToDate(ALLERGIES, title, status?.[ALLERGIES], label);
      if (collection === 'receipts') await this.sendReceipts(title, branches);
      else await this.bringUpToDate(collection, title, status?.[collection], label);
    }
  }

  private async bringUpToDate(
    collection: string,
    title: string,
    cloudStamp: string | undefined,
    label: string,
  ): Promise<void> {
    try {
      const localStamp = (await this.db.getAppDatabase(collection))?.$syncedAt;
      if (cloudStamp && cloudStamp === localStamp) return;
      const condition: Condition = localStamp ? ['$syncedAt', '>', localStamp] : ['_deleted', '==', false];
      const result = await withinTime(collection, PULL_LIMIT, this.dbCloud.sync(collection, [condition]));
      if (!result.bulkDocsResult) throw new Error('nothing was written');
      // The server's own stamp, from before the records were read: what others write meanwhile is newer than it.
      const stamp = result.syncedAt ?? cloudStamp;
      if (stamp) await this.db.updateAppCollection(collection, stamp);
      await CacheStore.clearCacheDataByStartkey(`${collection}:`);
      await CacheStore.clearCacheDataByStartkey(`find_${collection}`);
      this.preloader.update({ title: `${title} — สำเร็จ` });
      await this.fetchFiles(collection, title, result);
    } catch (error) {
      throw new CollectionSyncError(label, collection, error);
    }
  }

  private async fetchFiles(collection: string, title: string, { downloadURLs }: CloudSyncResult): Promise<void> {
    if (!downloadURLs?.length) return;
    const many = downloadURLs.length > FILES_TO_WAIT_FOR;
    this.preloader.update({ title: `${title} (Assets)(${many ? 1 : 2})` });
    PictureCache.isAssetDownload[collection] = true;
    const fetched = this.dbCloud
      .downloadAssets(collection, downloadURLs)
      .catch((error: unknown) => Logger.warn('pictures not fetched', collection, error))
      .finally(() => (PictureCache.isAssetDownload[collection] = false));
    if (!many) await withinTime('pictures', REQUEST_LIMIT, fetched).catch((error: unknown) => Logger.warn(error));
  }

  /** The receipts first, then the reports that the server makes of them. */
  private async sendReceipts(title: string, branches: readonly SyncBranch[]): Promise<void> {
    for (const { _id, name = '' } of branches) {
      const step = (number: number) => this.preloader.update({ title: `${title} (${name})(${number})` });
      step(1);
      const receipts = await this.attempt('receipts not read', this.receipts.getNoArchivedReceiptsByAllDocs(DAYS, _id));
      if (!receipts?.length) continue;
      const unsent = receipts.filter(receipt => !receipt.$syncedAt);
      if (unsent.length) {
        step(3);
        const upload = this.dbCloud.uploadDatabaseFromLocalToServer('receipts', unsent as unknown as StoredDocument[]);
        // Reports made without these sales would be wrong: they wait for the next start.
        if (!(await this.attempt('receipts not sent', upload))) continue;
      }
      await this.attempt('reports not made', this.receipts.updateNoArchivedReceiptsToCreateReport(receipts));
      const dates = paidDates(receipts);
      if (dates.length) await this.attempt('day reports not refreshed', this.receipts.updateReceipts(_id, dates));
    }
  }

  private async attempt<Result>(failure: string, work: Promise<Result>): Promise<Result | undefined> {
    try {
      return await withinTime(failure, REQUEST_LIMIT, work);
    } catch (error) {
      Logger.warn(failure, error);
      return undefined;
    }
  }
}

/** The local days on which the receipts were paid, each once. */
export function paidDates(receipts: readonly { paidAt?: unknown }[]): string[] {
  const days = receipts
    .map(({ paidAt }) => new Date(paidAt as string))
    .filter(time => !Number.isNaN(time.getTime()))
    .map(time =>
      [time.getFullYear(), time.getMonth() + 1, time.getDate()].map(part => String(part).padStart(2, '0')).join('-'),
    );
  return [...new Set(days)];
}
