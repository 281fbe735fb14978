import { Injectable, inject } from '@angular/core';
import type { RestApi } from '../../../contracts/cloud-api';
import type { StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { addDays, hasShopToken, hasToken, LAST, startOfToday, type Stored } from '../shared';
import { countingWrite, RECEIPTS, type CountedReceipt } from './receipt-records';

type Days = RestApi['receipts']['body']['date'];

/** What the server makes of the receipts: drug registers and daily sales; and the branch's count of the day. */
@Injectable({ providedIn: 'root' })
export class ReceiptReports {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly http = inject(RestClient);
  private readonly auth = inject(AuthServices);

  /** Asks for the register lines of receipts. False without a token; rejects when the server refuses. */
  async createReports(ids: string[], isForced = false): Promise<{ ok: true; ids: string[] } | false> {
    if (!(await hasToken(this.auth, isForced))) return false;
    try {
      // The sales themselves go first: a register made without them would lack them.
      const answer = await this.http.post('reports/generate/receipt', { ids }, { behindOutbox: true });
      if (!answer.ok) throw answer;
      return { ok: true, ids };
    } catch (error) {
      Logger.warn('register lines not made', ids.length, error);
      throw error;
    }
  }

  /** Has the daily sales of some days ("YYYY-MM-DD") refreshed. False when there is nothing to ask for. */
  async updateReceipts(branch: string, date: Days, isForced = false): Promise<{ ok: true } | false> {
    if (!(await hasShopToken(this.auth, isForced))) return false;
    const answer = await this.http.post('receipts', { branch, date }, { behindOutbox: true });
    if (!answer.ok) throw answer;
    return answer;
  }

  /** The branch's receipts since a day (-7 is a week ago) that the server has not yet finished with. */
  async getNoArchivedReceiptsByAllDocs(days: number, branchId: string): Promise<Stored<StoredReceipt>[]> {
    const prefix = `${RECEIPTS}:${branchId}:`;
    const startkey = prefix + addDays(startOfToday(), days).toISOString();
    try {
      const { rows } = await this.db.get<Stored<StoredReceipt>>(RECEIPTS, { startkey, endkey: prefix + LAST });
      return rows.flatMap(({ doc }) => (doc && !(doc.inventoryUpdatedAt && doc.reportUpdatedAt) ? doc : []));
    } catch (error) {
      Logger.warn('unfinished receipts not read', error);
      return [];
    }
  }

  /** Asks for the register lines that are still missing; answers the ids, or true when there was nothing to do. */
  async updateNoArchivedReceiptsToCreateReport(receipts: readonly Stored<StoredReceipt>[]): Promise<string[] | true> {
    const missing = receipts.filter(({ reportUpdatedAt }) => !reportUpdatedAt);
    if (!missing.length) return true;
    const answer = await this.createReports(missing.map(({ _id }) => _id));
    if (!answer) return true;
    await this.updateReceiptsByReceiptReports(missing);
    return answer.ids;
  }

  /** Notes that the register lines exist. */
  async updateReceiptsByReceiptReports(receipts: readonly Stored<StoredReceipt>[]): Promise<void> {
    const reportUpdatedAt = new Date().toISOString();
    try {
      await this.db.bulkDocs(
        RECEIPTS,
        receipts.map(receipt => ({ ...receipt, reportUpdatedAt })),
        // Copies that differ from the cloud's would be sent there whole with their next change, old status and all.
        { sync: true },
      );
    } catch (error) {
      Logger.warn('receipts not stamped', error);
    }
  }

  /** Counts a paid receipt in its branch's counter of the day. Never rejects: answers the failure. */
  async updateNumberOfTodayReceipts(receipt: CountedReceipt): Promise<unknown> {
    try {
      const { collection, key, fields } = countingWrite(receipt);
      return await this.dbCloud.getDocRef(collection, key).set(fields, { merge: true });
    } catch (error) {
      return error;
    }
  }
}
