/*
 * Builds history records of products and reads them back from the cloud by date. Storing is left
 * to the caller, who gets either the bare record or a cloud write to put into its own commit.
 * Reading cuts the range into windows of a few days, fetches them one after another through
 * FinishedWindows, and joins them in the order asked for. Marking sales as settled is a request to
 * the server and changes no record here.
 */
import { Injectable, inject } from '@angular/core';
import type { CloudWrite, Condition } from '../../../contracts/cloud';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CloudDatabase, type CloudSnapshot } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { readDate } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { AppServices } from '../../platform/host';
import {
  addDays,
  FinishedWindows,
  hasShopToken,
  ITEM_HISTORIES,
  newCloudRecord,
  readWindow,
  report,
  reported,
  timeStamp,
} from '../shared';
import { itemHistory } from './histories';
import type { HistoryInput, ItemHistory } from './records';

const ITEM_HISTORY_CHUNK_DAYS = 5;

export interface DateRange {
  start?: Date | string | null;
  end?: Date | string | null;
}

/** From the start up to the end, the end itself included only with "<=". */
export interface DateWindow {
  startJSON?: string;
  endJSON?: string;
  endOp: '<' | '<=';
}

/** What has been done to products: built here, stored with the change it tells of, read back window by window. */
@Injectable({ providedIn: 'root' })
export class ItemHistories {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly rest = inject(RestClient);
  /**
   * The user id is passed as a function, so it is looked up at the time of use and a change of
   * user after construction is seen.
   */
  private readonly finished = new FinishedWindows<CloudSnapshot<ItemHistory>>(() => this.db.userUID);

  /** Builds the record; the caller stores it. */
  addItemHistory(input: HistoryInput): ItemHistory {
    return itemHistory(input, this.app.user, timeStamp());
  }

  /** The same as a cloud write, to be committed with the change that it tells of. */
  entry(input: HistoryInput): CloudWrite {
    return historyWrite(this.addItemHistory(input));
  }

  /**
   * An empty answer can also mean that nothing was asked: neither start nor end, no product id, or
   * more than 10 ids in one list. One end of the range is enough. A failed read rejects, so it
   * can't be mistaken for an empty history.
   */
  async getItemHistoriesByOnline(
    itemId: string | string[],
    branchId: string | null | undefined,
    range: DateRange,
    _unused?: unknown,
    descending = false,
    extraConditions: Condition[] = [],
  ): Promise<ItemHistory[]> {
    if (!range.start && !range.end) return [];
    const condition = itemCondition(itemId);
    if (!condition) return [];
    const branch: Condition[] = [['branch.branchId', '==', branchId || MAIN_BRANCH]];
    try {
      return await this.loadItemHistoriesChunked([condition], branch, extraConditions, range, descending);
    } catch (error) {
      report('[113.014]', error, { itemId, branchId });
      throw error;
    }
  }

  /** Has the server mark the sales of one branch that it has settled. False when there is nothing to mark. */
  async updateSumInStockByItemHistories(
    histories: readonly ItemHistory[],
    _unused?: unknown,
    atMost = Infinity,
    isForced = false,
  ): Promise<{ ok: true } | false> {
    // The first history decides the branch, and those of other branches are left out. They need a
    // call of their own.
    const branchId = histories[0]?.branch.branchId;
    const itemHistoryIds = histories
      .filter(({ branch, version, verifiedAt }) => branch.branchId === branchId && version === 3 && !verifiedAt)
      .slice(0, atMost)
      .map(({ _id }) => _id);
    // The token is asked for last, when there is something to send. Without one the answer is
    // false as well.
    if (!branchId || !itemHistoryIds.length || !(await hasShopToken(this.auth, isForced))) return false;
    const sent = this.rest.post('inventory/history', { branchId, itemHistoryIds }, { behindOutbox: true });
    const answer = await reported('[111.003]', { branchId }, sent);
    if (!answer.ok) throw answer;
    return answer;
  }

  async loadItemHistoriesChunked(
    itemIdConditions: Condition[],
    baseConditions: Condition[],
    extraConditions: Condition[],
    range: DateRange,
    desc = false,
  ): Promise<ItemHistory[]> {
    const windows = buildDateWindows(range.start, range.end, ITEM_HISTORY_CHUNK_DAYS);
    // No windows come back when an end is missing or the start lies after the end. A single window
    // then takes the ends there are: with just a start, it covers everything from there on.
    if (!windows.length) windows.push({ startJSON: toJSON(range.start), endJSON: toJSON(range.end), endOp: '<=' });
    const found: ItemHistory[] = [];
    // Turning the windows round as well as the order within them keeps the joined list descending
    // throughout.
    for (const window of desc ? windows.reverse() : windows) {
      const { startJSON: start, endOp, endJSON: end } = window;
      // The key holds everything that shapes the query, so that two different questions can't
      // share an answer.
      const cacheKey = JSON.stringify({ itemIdConditions, baseConditions, extraConditions, desc, start, endOp, end });
      const conditions: Condition[] = [...itemIdConditions, ...baseConditions];
      if (start) conditions.push(['createdAt', '>=', start]);
      if (end) conditions.push(['createdAt', endOp, end]);
      conditions.push(...extraConditions);
      try {
        const read = () => readWindow<ItemHistory>(this.cloud, ITEM_HISTORIES, conditions, 'createdAt', desc);
        const docs = await this.finished.read(cacheKey, readDate(end), read);
        found.push(...docs.flatMap(doc => doc.data() ?? []));
      } catch (error) {
        report('[113.013]', error, { cacheKey });
        // One failed window rejects the whole read, since a list with a gap would look complete to
        // the caller.
        throw new Error(`load item_histories window failed: ${start}->${end}`, { cause: error });
      }
    }
    return found.filter(history => !history._deleted);
  }
}

export const historyWrite = (history: ItemHistory): CloudWrite => newCloudRecord(ITEM_HISTORIES, history);

function itemCondition(itemId: string | string[]): Condition | undefined {
  if (!Array.isArray(itemId)) return itemId ? ['itemId', '==', itemId] : undefined;
  return itemId.length && itemId.length <= 10 ? ['itemId', 'in', itemId] : undefined;
}

/** Cuts a range into windows that touch; the last one includes the end. */
export function buildDateWindows(start: unknown, end: unknown, days: number): DateWindow[] {
  const from = readDate(start);
  const to = readDate(end);
  // Equal ends pass and give one window that holds just that instant.
  if (!from || !to || from > to) return [];
  const windows: DateWindow[] = [];
  for (let step = from; ;) {
    // From 1 to 12 June by 5 days: 1 to 6 and 6 to 11 with "<", then 11 to 12 with "<=". A record
    // at the very start of 6 June falls into the second window alone. Up to 11 June the second
    // window is the last, so no empty third one follows. `days` must be positive, or the loop
    // would not reach the end.
    const next = addDays(step, days);
    const isLast = next >= to;
    windows.push({
      startJSON: step.toISOString(),
      endJSON: (isLast ? to : next).toISOString(),
      endOp: isLast ? '<=' : '<',
    });
    if (isLast) return windows;
    step = next;
  }
}

const toJSON = (date: unknown) => readDate(date)?.toISOString();
