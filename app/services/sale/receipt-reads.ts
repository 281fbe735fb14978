import { Injectable, inject } from '@angular/core';
import {
  Observable,
  debounceTime,
  defer,
  distinctUntilChanged,
  finalize,
  interval,
  map,
  of,
  startWith,
  Subject,
  switchMap,
  takeUntil,
} from 'rxjs';
import type { Condition } from '../../../contracts/cloud';
import { keyOf, MAIN_BRANCH, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, type CloudSelection, type CloudSnapshot } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { readDate } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { LAST, partyIds, readRecord, type Stored } from '../shared';
import { demoReceipts } from './demo-receipts';
import { receiptModel } from './receipt-instances';
import { counterKeyOf, RECEIPTS, WATCH_LIST } from './receipt-records';

export interface DateRange {
  start?: Date | string | null;
  end?: Date | string | null;
}

export interface ReceiptPage {
  docs: CloudSnapshot<StoredReceipt>[];
  /** What the page was asked for, joined into a name. */
  cacheName: string[];
  data: StoredReceipt[];
}

export interface PageOptions {
  limit?: number;
  /** The last receipt of the page before: its id or, from callers that know only that, its `paidAt`. */
  startkey?: string | null;
  [option: string]: unknown;
}

const PAGE = 16;
/** How soon after midnight the new day is noticed. */
const CLOCK_INTERVAL = 30_000;
const QUIET = 500;

/** Stored receipts as the pages list, search and count them. */
@Injectable({ providedIn: 'root' })
export class ReceiptReads {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly auth = inject(AuthServices);
  private ended: Subject<void> | undefined;

  /** Receipts of this computer, the oldest first unless asked otherwise. */
  getReceipts(
    branchId: string = MAIN_BRANCH,
    find?: string | null,
    range?: DateRange | Date | null,
    { startkey }: { startkey?: string | null; [option: string]: unknown } = {},
    descending = false,
  ): Observable<Receipt[]> {
    return defer(async () => {
      const [lower, upper] = idBounds(branchId, range, startkey);
      const records = find
        ? await this.search(branchId, find, range, lower, upper)
        : await this.list(branchId, lower, upper, descending);
      return records.map(record => Object.assign(receiptModel(record), find ? {} : { _key: record._id }));
    });
  }

  /** Receipts of all tills, page by page. What doesn't match is left out before a page is cut, not after. */
  getReceiptsByOnline(
    branchId: string = MAIN_BRANCH,
    find?: string | null,
    range?: DateRange | null,
    options: PageOptions = {},
  ): Observable<ReceiptPage> {
    return defer(async () => {
      const [start, end] = [toText(range?.start), toText(range?.end)];
      const conditions: Condition[] = [['_deleted', '==', false]];
      if (start && end) conditions.push(['paidAt', '>=', start], ['paidAt', '<=', end], ['branch._id', '==', branchId]);
      const text = find?.trim() ?? '';
      const limit = options.limit || PAGE;
      const cacheName = [
        'getReceiptsByOnline',
        branchId,
        ...(start && end ? [start, end] : []),
        JSON.stringify(options),
      ];
      const ids = partyIds(text, 'customers');
      if (this.auth.user?.isAnonymous) {
        const found = (await demoReceipts(this.db, start && end ? { start, end, branchId } : undefined)).filter(
          ({ to, documentNo = '' }) => (ids ? ids.includes(to?._id ?? '') : documentNo.includes(text.toUpperCase())),
        );
        if (ids) found.reverse();
        const first = found.findIndex(({ _id }) => _id === options.startkey) + 1;
        return { docs: [], cacheName, data: found.slice(first, first + limit) };
      }
      const from = await this.after(options.startkey);
      if (ids) {
        conditions.push(ids.length === 1 ? ['to._id', '==', ids[0]] : ['to._id', 'in', ids]);
      } else if (text) conditions.push(['documentNo', 'contains', text.toUpperCase()]);
      const { docs } = await this.dbCloud.getDataListOnCloud<StoredReceipt>(RECEIPTS, conditions, selection =>
        page(selection.orderBy('paidAt', ids ? 'desc' : 'asc'), from, limit),
      );
      return { docs, cacheName, data: docs.map(doc => doc.data()!) };
    });
  }

  /** The number of the branch's receipts on this computer, whatever their status. */
  countReceipts(range: DateRange, branchId: string = MAIN_BRANCH, _status?: string): Observable<number> {
    return defer(async () => {
      const [startkey, upper] = idBounds(branchId, range);
      const { rows } = await this.db.instance!.allDocs({ startkey, endkey: upper + LAST });
      return rows.length;
    });
  }

  getReceipt(id: string): Observable<Receipt> {
    return defer(async () => receiptModel(await this.db.one(id)));
  }

  /** A receipt that the cloud doesn't have comes back empty. */
  getReceiptByOnline(id: string): Observable<Receipt> {
    if (this.auth.user?.isAnonymous) return defer(async () => receiptModel(await readRecord(this.db, id)));
    return defer(async () => receiptModel(await this.dbCloud.getDataOnCloud<StoredReceipt>(RECEIPTS, keyOf(id))));
  }

  receiptBranchFilter({ branch }: Pick<Receipt, 'branch'>, branchId?: string | null): boolean {
    return !branchId || (branch?._id || MAIN_BRANCH) === branchId;
  }

  /** The branch's counter of today, as it and the day change; nothing while it is followed already. */
  watchTodayReceipts(_account: string, branchId: string): Observable<{ size?: number }> | undefined {
    if (this.ended) return undefined;
    const ended = (this.ended = new Subject<void>());
    const counter = (key: string) =>
      new Observable<{ size?: number }>(observer =>
        this.dbCloud.getDocRef(WATCH_LIST, key).watch<{ size?: number }>(
          snapshot => observer.next(snapshot.data() ?? {}),
          error => observer.error(error),
        ),
      );
    return interval(CLOCK_INTERVAL).pipe(
      startWith(0),
      map(() => counterKeyOf(branchId, new Date())),
      distinctUntilChanged(),
      // A new day begins at nothing, also while the server can't be asked.
      switchMap((key, day) => (day ? counter(key).pipe(startWith({})) : counter(key))),
      debounceTime(QUIET),
      takeUntil(ended),
      finalize(() => {
        // Ended by a failure: it may be followed anew.
        if (this.ended === ended) this.ended = undefined;
      }),
    );
  }

  unwatchTodayReceipts(): Observable<null> {
    const { ended } = this;
    this.ended = undefined;
    ended?.next();
    ended?.complete();
    return of(null);
  }

  private async list(branchId: string, startkey: string, upper: string, descending: boolean) {
    const { rows } = await this.db.instance!.allDocs<Stored<StoredReceipt>>({
      ...(descending ? { startkey: upper + LAST, endkey: startkey } : { startkey, endkey: upper + LAST }),
      descending,
      include_docs: true,
    });
    return rows.flatMap(({ doc }) => (doc?.branch?._id === branchId ? doc : []));
  }

  private async search(
    branchId: string,
    text: string,
    range: DateRange | Date | null | undefined,
    lower: string,
    upper: string,
  ) {
    const fields = ['documentNo', 'refNo', 'documentNo', 'grandTotal', 'keywords'];
    const { docs } = await this.db.find<Stored<StoredReceipt>>(fields, text, [upper, lower], 'find_receipts');
    const { start, end } = (range instanceof Date ? {} : (range ?? {})) as DateRange;
    const isInTime = ({ paidAt, date }: StoredReceipt) => {
      if (!date || !(start instanceof Date) || !(end instanceof Date)) return true;
      const time = readDate(paidAt || date);
      return !!time && time >= start && time <= end;
    };
    return docs.filter(record => isInTime(record) && this.receiptBranchFilter(record, branchId)).reverse();
  }

  /** Times of payment aren't unique: a page goes on after the document, wherever the caller knows it. */
  private async after(startkey: string | null | undefined): Promise<unknown> {
    if (!startkey?.startsWith(`${RECEIPTS}:`)) return startkey || undefined;
    const last = await this.dbCloud.getDocRef(RECEIPTS, keyOf(startkey)).get();
    return last.exists ? last : undefined;
  }
}

/** The ids between which a branch's receipts of a range lie; they end in the time of the sale. */
function idBounds(
  branchId: string,
  range?: DateRange | Date | null,
  startkey?: string | null,
): [lower: string, upper: string] {
  const prefix = `${RECEIPTS}:${branchId}:`;
  if (range instanceof Date) return [startkey || prefix + range.toISOString(), prefix];
  const [start, end] = [toText(range?.start), toText(range?.end)];
  return [startkey || prefix + (start ?? ''), prefix + (end ?? '')];
}

const toText = (date: Date | string | null | undefined): string | undefined =>
  date instanceof Date ? date.toISOString() : date || undefined;

const page = <Doc>(selection: CloudSelection<Doc>, from: unknown, limit: number): CloudSelection<Doc> =>
  (from === undefined ? selection : selection.startAfter(from)).limit(limit);
