import { Injectable, inject } from '@angular/core';
import { endOfDay } from 'date-fns';
import type { Condition } from '../../../contracts/cloud';
import { keyOf, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, type CloudSnapshot } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { addDays, startOfToday, statusOf, type Stored } from '../shared';
import { RECEIPTS } from './receipt-records';

const PAGE = 100;
const DAYS = -7;

/**
 * Keeps the receipts on this computer in step with the cloud: the server adds the lots that the goods came from, and
 * other tills cancel and restore. Receipts of other tills come here only for the list of the day.
 */
@Injectable({ providedIn: 'root' })
export class ReceiptCopies {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly app = inject(AppServices);
  private last: Promise<void> = Promise.resolve();
  /** How far the receipts of one account and day have been fetched. */
  private pulled = { scope: '', stamp: '' };

  /** Fetches today's receipts of all tills, and answers whether any was new. Never rejects. */
  async pullToday(): Promise<boolean> {
    if (this.app.appStage.stage !== 'online') return false;
    const today = startOfToday();
    const scope = `${this.db.userUID} ${today.toISOString()}`;
    const since = this.pulled.scope === scope ? this.pulled.stamp : '';
    const conditions: Condition[] = [
      ['date', '>=', today.toISOString()],
      ['date', '<=', endOfDay(today).toISOString()],
    ];
    if (since) conditions.push(['$syncedAt', '>', since]);
    try {
      const { dataToUpdate } = await this.dbCloud.sync(RECEIPTS, conditions, all => all.orderBy('$syncedAt'));
      const stamps = dataToUpdate.map(record => String(record['$syncedAt'] ?? ''));
      this.pulled = { scope, stamp: stamps.reduce((latest, stamp) => (stamp > latest ? stamp : latest), since) };
      return dataToUpdate.length > 0;
    } catch (error) {
      Logger.warn('today’s receipts not fetched', error);
      return false;
    }
  }

  /** The cloud's record of a receipt, which the copy on this computer then follows. None when it can't be had. */
  async refreshOne(id: string): Promise<StoredReceipt | undefined> {
    if (this.app.appStage.stage === 'offline') return undefined;
    try {
      const record = await this.dbCloud.getDataOnCloud<StoredReceipt>(RECEIPTS, keyOf(id));
      if (record && (await this.soldHere([id])).size) await this.dbCloud.pull(RECEIPTS, [record]);
      return record;
    } catch (error) {
      if (statusOf(error) !== 0) Logger.warn('receipt not brought up to date', id, error);
      return undefined;
    }
  }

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
