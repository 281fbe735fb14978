import { Injectable, inject } from '@angular/core';
import { addDays, differenceInCalendarDays, format, parseISO } from 'date-fns';
import type { StoredReceipt } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { report } from '../shared';
import { demoReceipts } from './demo-receipts';
import { failureText } from './team-alert';

/** The most days asked for at a time, both ends included. */
const CHUNK_MAX_DAYS = 5;
/** Windows asked for at the same time. */
const CHUNK_CONCURRENCY = 1;

/** Two local days, "YYYY-MM-DD". */
export interface DayWindow {
  start: string;
  end: string;
}

type BranchOrAll = { _id?: string } | null | undefined;

export interface ReceiptsOfRange {
  branch: BranchOrAll;
  receipts: StoredReceipt[];
  date: { start: Date; end: Date };
}

const DAY = 'yyyy-MM-dd';

/** The receipts of a range of days, of one branch or of all, as the server counts them. */
@Injectable({ providedIn: 'root' })
export class ReceiptReport {
  private readonly http = inject(RestClient);
  private readonly auth = inject(AuthServices);
  private readonly db = inject(LocalDatabase);
  private readonly customDateReceipts = new Map<string, StoredReceipt[]>();

  /** Rejects with the failure of the first window that fails. */
  async getReceipts(range: { startDate: Date; endDate: Date }, branch?: BranchOrAll): Promise<ReceiptsOfRange> {
    const { startDate: start, endDate: end } = range;
    if (this.auth.user?.isAnonymous) {
      const within = { start: start.toISOString(), end: end.toISOString(), branchId: branch?._id };
      return { branch, receipts: await demoReceipts(this.db, within), date: { start, end } };
    }
    const branchKey = branch?._id || '_';
    const receipts: StoredReceipt[] = [];
    try {
      const windows = this.buildDateChunks(format(start, DAY), format(end, DAY), CHUNK_MAX_DAYS);
      for (let from = 0; from < windows.length; from += CHUNK_CONCURRENCY) {
        const group = windows.slice(from, from + CHUNK_CONCURRENCY);
        const found = await Promise.all(
          group.map(window => this.fetchChunkReceipts(window.start, window.end, branch, branchKey)),
        );
        receipts.push(...found.flat());
      }
    } catch (error) {
      report('[156.001]', failureText(error), { branchKey });
      throw error;
    }
    return { branch, receipts, date: { start, end } };
  }

  buildDateChunks(first: string, last: string, days: number): DayWindow[] {
    const windows: DayWindow[] = [];
    const end = parseISO(last);
    for (let day = parseISO(first); day <= end; day = addDays(day, days)) {
      const length = Math.min(days - 1, differenceInCalendarDays(end, day));
      windows.push({ start: format(day, DAY), end: format(addDays(day, length), DAY) });
    }
    return windows;
  }

  /** Days that are over are asked for once, unless nothing was found: a till may yet bring what it sold offline. */
  async fetchChunkReceipts(
    start: string,
    end: string,
    branch: BranchOrAll,
    branchKey: string,
  ): Promise<StoredReceipt[]> {
    const key = `${this.db.userUID} ${branchKey}->${start}->${end}`;
    const known = this.customDateReceipts.get(key);
    if (known) return known;
    const body = { start, end, branch: branch?._id || null };
    const answer = await this.http.post('dashboard/receipts', body, { behindOutbox: true });
    if (!answer.success) throw answer;
    const receipts = (answer.data ?? []) as unknown as StoredReceipt[];
    if (receipts.length && end < format(new Date(), DAY)) this.customDateReceipts.set(key, receipts);
    return receipts;
  }

  /** A receipt was cancelled, restored, deleted or dated back: what is known of its day is no longer true. */
  forget(): void {
    this.customDateReceipts.clear();
  }
}
