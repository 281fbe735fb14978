import { Injectable, inject } from '@angular/core';
import { eachDayOfInterval, endOfDay, max, min } from 'date-fns';
import type { StoredReceipt } from '../../../../contracts/rules';
import { CloudDatabase } from '../../../core/cloud';
import { LocalDatabase } from '../../../core/database';
import { reported } from '../../shared';
import { ReportRefusal, type ReportPeriod, type ReportWork } from '../report-generator';
import { COUNTED_FIELDS } from './counted-fields';
import { isTooLong } from './sales-period';

/** Server, host and page then work side by side, each on another day. */
const DAYS_AHEAD = 3;

const isStanding = ({ _deleted, status }: StoredReceipt): boolean =>
  !_deleted && status !== 'canceled_and_return' && status !== 'canceled_and_no_return';

/** The receipts that the sales reports count: those of all tills, by the time of their payment. */
@Injectable({ providedIn: 'root' })
export class PaidReceipts {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  /**
   * Hands over those that are neither cancelled nor deleted, in the order of payment, and answers how many they were.
   * Day by day: a month at once would stop the window. Rejects when a day can't be read.
   */
  async read(period: ReportPeriod, work: ReportWork, take: (receipt: StoredReceipt) => void): Promise<number> {
    if (isTooLong(period)) throw new ReportRefusal('days');
    const { branchId } = work;
    const days = eachDayOfInterval(period);
    const asked: Promise<StoredReceipt[]>[] = [];
    const askFor = (day: Date) => {
      const receipts = this.paidBetween(
        branchId,
        max([day, period.start]).toJSON(),
        min([endOfDay(day), period.end]).toJSON(),
      );
      // A failure is met in its day's turn, unless an earlier one has ended the work.
      receipts.catch(() => undefined);
      asked.push(receipts);
    };
    days.slice(0, DAYS_AHEAD).forEach(askFor);
    let count = 0;
    for (const [index, day] of days.entries()) {
      work.reading(index, days.length);
      const receipts = await reported('[109.005]', { branchId, day: day.toJSON() }, asked.shift()!);
      if (index + DAYS_AHEAD < days.length) askFor(days[index + DAYS_AHEAD]);
      for (const receipt of receipts.filter(isStanding)) {
        take(receipt);
        count++;
      }
    }
    return count;
  }

  /** Never from what was read before: another till may have cancelled one since, or sent what it sold offline. */
  private async paidBetween(branchId: string, from: string, to: string): Promise<StoredReceipt[]> {
    const [{ data }, own] = await Promise.all([
      this.dbCloud.getDataListOnCloud<StoredReceipt>(
        'receipts',
        [
          ['paidAt', '>=', from],
          ['paidAt', '<=', to],
          ['branch._id', '==', branchId],
        ],
        selection => selection.only(COUNTED_FIELDS),
      ),
      this.db.query('receipts_by_payment', { startkey: `${branchId}:${from}`, endkey: `${branchId}:${to}` }),
    ]);
    // What the server lacks counts as well: a long outbox is not waited for, and the demo's sales are never sent.
    const known = new Set(data.map(({ _id }) => _id));
    const keys = own.rows.map(({ id }) => id).filter(id => !known.has(id));
    const unsent = keys.length
      ? (await this.db.instance!.allDocs<StoredReceipt>({ keys, include_docs: true })).rows
      : [];
    const paidAt = (receipt: StoredReceipt) => Date.parse(receipt.paidAt ?? '');
    return [...data, ...unsent.flatMap(({ doc }) => doc ?? [])].sort((one, other) => paidAt(one) - paidAt(other));
  }
}
