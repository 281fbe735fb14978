import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import type { Condition } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';
import type { PartyCollection } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { CacheStore, LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';

/** Fetches the people whom other tills have entered since this one started. */
@Injectable({ providedIn: 'root' })
export class PartySync {
  /** Names the collection each time records of it have come. */
  readonly changed = new Subject<PartyCollection>();
  /** Emits each time allergies have come, whoever asked for them. */
  readonly allergiesChanged = new Subject<void>();
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  /** The records that came; false when none did, or the cloud didn't answer. */
  async sync(collection: PartyCollection): Promise<StoredDocument[] | false> {
    // A customer must not arrive without his allergies. They go first, so that a failure keeps him away too, and
    // once more behind him, for whoever was entered between the two requests.
    const pullAllergies = () => (collection === 'customers' ? this.pullAllergies() : undefined);
    try {
      await pullAllergies();
      const people = await this.pull(collection);
      if (!people.length) return false;
      await pullAllergies();
      for (const { _id } of people) delete PictureCache.ContactAvatars[_id];
      this.changed.next(collection);
      return people;
    } catch (error) {
      Logger.warn('not synchronised', collection, error);
      return false;
    }
  }

  /** Only what has changed since the last time is fetched. Never rejects: what is known here then stays in force. */
  async syncAllergies(): Promise<void> {
    await this.pullAllergies().catch((error: unknown) => Logger.warn('allergies not synchronised', error));
  }

  private async pullAllergies(): Promise<void> {
    if ((await this.pull('drug_allergies')).length) this.allergiesChanged.next();
  }

  private async pull(collection: string): Promise<StoredDocument[]> {
    const stamp = (await this.db.getAppDatabase(collection).catch(() => undefined))?.$syncedAt;
    const condition: Condition = ['$syncedAt', '>', stamp ?? ''];
    const { bulkDocsResult, dataToUpdate, downloadURLs, syncedAt } = await this.dbCloud.sync(collection, [condition]);
    if (!bulkDocsResult) throw new Error('Nothing was written.');
    if (!dataToUpdate.length) return [];
    if (syncedAt) await this.db.updateAppCollection(collection, syncedAt);
    await CacheStore.clearCacheDataByStartkey(`${collection}:`);
    await CacheStore.clearCacheDataByStartkey(`find_${collection}`);
    if (downloadURLs?.length)
      this.dbCloud
        .downloadAssets(collection, downloadURLs)
        .catch((error: unknown) => Logger.warn('pictures not fetched', collection, error));
    return dataToUpdate;
  }
}
