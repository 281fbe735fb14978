import { Injectable, inject } from '@angular/core';
import { keyOf, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, type CloudSnapshot } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { addDays, startOfToday, statusOf, type Stored } from '../shared';
import { RECEIPTS } from './receipt-records';

const PAGE = 100;
const DAYS = -7;

/**
 * Keeps the receipts on this computer in step with the cloud: the server adds the lots that the goods came from, and
 * other tills cancel and restore. Receipts that were not sold here stay where they are.
 */
@Injectable({ providedIn: 'root' })
export class ReceiptCopies {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private last: Promise<void> = Promise.resolve();

  /** Never rejects: what was missed comes with the next call. */
  refresh(): Promise<void> {
    return (this.last = this.last.then(() =>
      this.bringUpToDate().catch((error: unknown) => {
        // Without a network they come with the next one.
        if (statusOf(error) !== 0) Logger.warn('receipts not brought up to date', error);
      }),
    ));
  }

  private async bringUpToDate(): Promise<void> {
    const local = (await this.db.getAppDatabase(RECEIPTS))?.$syncedAt;
    const stamp = (await this.dbCloud.getDatabaseSyncStatus())?.[RECEIPTS];
    if (!stamp || stamp === local) return;
    const since = local ?? addDays(startOfToday(), DAYS).toISOString();
    let last: CloudSnapshot | undefined;
    do {
      const { docs } = await this.dbCloud.getDataListOnCloud(RECEIPTS, [['$syncedAt', '>', since]], selection => {
        const page = selection.orderBy('$syncedAt').limit(PAGE);
        return last ? page.startAfter(last) : page;
      });
      const sold = await this.soldHere(docs.map(({ key }) => `${RECEIPTS}:${key}`));
      const changed = docs.filter(({ key }) => sold.has(key));
      if (changed.length) await this.dbCloud.pull(RECEIPTS, changed);
      last = docs.length === PAGE ? docs.at(-1) : undefined;
    } while (last);
    await this.db.updateAppCollection(RECEIPTS, stamp);
  }

  private async soldHere(keys: string[]): Promise<Set<string>> {
    if (!this.db.instance || !keys.length) return new Set();
    const { rows } = await this.db.instance.allDocs<Stored<StoredReceipt>>({ keys });
    return new Set(rows.map(({ id }) => keyOf(id)));
  }
}
