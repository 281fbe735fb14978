import { Injectable, inject } from '@angular/core';
import { eachDayOfInterval, endOfDay, max, min } from 'date-fns';
import type { StoredReceipt } from '../../../../contracts/rules';
import { CloudDatabase } from '../../../core/cloud';
import { LocalDatabase } from '../../../core/database';
import type { SalesPeriod } from './sales-period';

const isStanding = ({ _deleted, status }: StoredReceipt): boolean =>
  !_deleted && status !== 'canceled_and_return' && status !== 'canceled_and_no_return';

/** The receipts that the sales reports count: those of all tills, by the time of their payment. */
@Injectable({ providedIn: 'root' })
export class PaidReceipts {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  /**
   * Hands over those that are neither cancelled nor deleted, in the order of payment, and answers how many were read.
   * Day by day: a month at once would stop the window. Rejects when a day can't be read.
   */
  async read(
    branchId: string,
    { start, end }: SalesPeriod,
    take: (receipt: StoredReceipt) => void,
    progress?: (done: number, total: number) => void,
  ): Promise<number> {
    const days = eachDayOfInterval({ start, end });
    let count = 0;
    for (const [index, day] of days.entries()) {
      const [from, to] = [max([day, start]).toISOString(), min([endOfDay(day), end]).toISOString()];
      const receipts = await this.paidBetween(branchId, from, to);
      count += receipts.length;
      for (const receipt of receipts) if (isStanding(receipt)) take(receipt);
      progress?.(index + 1, days.length);
    }
    return count;
  }

  /** Never from what was read before: another till may have cancelled one since, or sent what it sold offline. */
  private async paidBetween(branchId: string, from: string, to: string): Promise<StoredReceipt[]> {
    const [{ data }, own] = await Promise.all([
      this.dbCloud.getDataListOnCloud<StoredReceipt>('receipts', [
        ['paidAt', '>=', from],
        ['paidAt', '<=', to],
        ['branch._id', '==', branchId],
      ]),
      this.db.query('receipts_by_payment', { startkey: `${branchId}:${from}`, endkey: `${branchId}:${to}` }),
    ]);
    // What the server lacks counts as well: a long outbox is not waited for, and the demo's sales are never sent.
    const known = new Set(data.map(({ _id }) => _id));
    const keys = own.rows.map(({ id }) => id).filter(id => !known.has(id));
    const unsent = keys.length ? (await this.db.instance!.allDocs<StoredReceipt>({ keys, include_docs: true })).rows : [];
    const paidAt = (receipt: StoredReceipt) => Date.parse(receipt.paidAt ?? '');
    return [...data, ...unsent.flatMap(({ doc }) => doc ?? [])].sort((one, other) => paidAt(one) - paidAt(other));
  }
}
