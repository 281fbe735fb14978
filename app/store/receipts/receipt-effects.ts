/*
 * Answers receipt actions from the local records or from the cloud, and gives both kinds of list
 * the same page shape. A list request reads its place from the slice, so the next page has to wait
 * until the reducer has stored the last one. An answered local list also asks for the reports that
 * its receipts lack. Today's number comes from a watched counter and, after a cancellation, from a
 * new count.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { endOfDay, startOfDay } from 'date-fns';
import { catchError, EMPTY, exhaustMap, firstValueFrom, map, mergeMap, takeUntil } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { AppServices } from '../../platform/host';
import { documentSearch } from '../../services/documents';
import { CustomerServices } from '../../services/people';
import { ReceiptServices } from '../../services/sale';
import { report, withFreshToken } from '../../services/shared';
import { logout, requestServer } from '../frame';
import { ReceiptActions, type ListedReceipt, type ReceiptListPage } from './receipt-actions';
import { selectReceiptSlice } from './receipt-slice';

export const RECEIPT_PAGE_SIZE = 12;

@Injectable()
export class ReceiptEffects {
  private readonly actions = inject(Actions);
  private readonly services = inject(ReceiptServices);
  private readonly customers = inject(CustomerServices);
  private readonly app = inject(AppServices);
  private readonly state = inject(Store).selectSignal(selectReceiptSlice);
  private readonly serve = requestServer();

  readonly localPage = this.serve.read(ReceiptActions.requestLocalReceipts, {
    code: '[134.001]',
    endedBy: [ReceiptActions.resetReceipts],
    // Only an explicit true asks for descending order; a missing flag counts as false.
    work: ({ branch, find, date, descending }) =>
      this.services.getReceipts(branch?._id || MAIN_BRANCH, find, date, this.options(), descending === true),
    answer: receipts => ReceiptActions.requestedLocalReceipts(pageOf(receipts)),
  });

  readonly cloudPage = this.serve.read(ReceiptActions.requestReceiptsByOnline, {
    code: '[134.002]',
    endedBy: [ReceiptActions.resetReceipts],
    work: async ({ branch, find, date }) => {
      // Read before the first await: the place is that of the moment of the request, even if the
      // list changes while customers are being looked up.
      const options = this.options();
      // An empty text skips the lookup and goes to the query as it is. Otherwise documentSearch
      // gets a way to find customers by name.
      const sought = find && (await documentSearch(find, name => this.customers.findCustomersV1(name)));
      // The query is an observable, but only its first value becomes the page; firstValueFrom then
      // unsubscribes, so later changes in the cloud don't reach the list.
      return firstValueFrom(this.services.getReceiptsByOnline(branch?._id || MAIN_BRANCH, sought, date, options));
    },
    answer: ({ data }) => ReceiptActions.requestedReceiptsByOnline(pageOf(data)),
  });

  readonly localReceipt = this.serve.read(ReceiptActions.requestLocalReceipt, {
    code: '[134.003]',
    endedBy: [ReceiptActions.resetReceipt],
    work: ({ id }) => this.services.getReceipt(id),
    answer: receipt => ReceiptActions.requestedLocalReceipt({ receipt }),
  });

  readonly cloudReceipt = this.serve.read(ReceiptActions.requestReceiptByOnline, {
    code: '[134.004]',
    endedBy: [ReceiptActions.resetReceipt],
    work: ({ id }) => this.services.getReceiptByOnline(id),
    answer: receipt => ReceiptActions.requestedReceiptByOnline({ receipt }),
  });

  readonly delete = this.serve.write(ReceiptActions.deleteReceipt, {
    code: '[134.005]',
    work: ({ receipt }) => this.services.deleteReceipt(receipt),
    answer: receipt => ReceiptActions.deletedReceipt({ receipt }),
  });

  /** The register lines that listed receipts still lack. */
  readonly reports = this.serve.read(ReceiptActions.requestedLocalReceipts, {
    code: '[134.006]',
    // Started by the answer of a local list, not by a request, so the list is shown without
    // waiting for the reports. Cloud lists don't come through here.
    work: ({ receipts }) => this.createReports(receipts),
    answer: receiptIds => ReceiptActions.createdReceiptReports({ receiptIds }),
  });

  /**
   * The service may return nothing to watch, and EMPTY then ends that watch without an action.
   * Both takeUntil and catchError belong to the inner stream: a logout or a failing counter ends
   * the current watch, while the effect itself goes on listening for the next watchTodayReceipts.
   */
  readonly watch = createEffect(() =>
    this.actions.pipe(
      ofType(ReceiptActions.watchTodayReceipts),
      // The service follows one counter at a time, until it is told to stop.
      mergeMap(({ uid, branchId }) =>
        (this.services.watchTodayReceipts(uid, branchId) ?? EMPTY).pipe(
          map(counter => ReceiptActions.updateTodayReceipts({ size: counter.size })),
          takeUntil(this.actions.pipe(ofType(logout))),
          catchError((error: unknown) => {
            report('[134.007]', error);
            return EMPTY;
          }),
        ),
      ),
    ),
  );

  /**
   * While one call is still running, exhaustMap ignores further requests to stop. Nothing is
   * dispatched, so the number shown last stays in the slice.
   */
  readonly unwatch = createEffect(
    () =>
      this.actions.pipe(
        ofType(ReceiptActions.unwatchTodayReceipts),
        exhaustMap(() => this.services.unwatchTodayReceipts()),
      ),
    { dispatch: false },
  );

  readonly recount = this.serve.read(ReceiptActions.canceledReceipt, {
    code: '[134.008]',
    work: () => {
      const today = new Date();
      // From 00:00 to 23:59:59.999 in the computer's own time zone, worked out anew for each count
      // so that it stays right after midnight.
      const range = { start: startOfDay(today), end: endOfDay(today) };
      return this.services.countReceipts(range, this.app.branch?._id ?? '', 'paid');
    },
    answer: numTodayReceipts => ReceiptActions.updatedTodayReceipts({ numTodayReceipts }),
  });

  /**
   * After a reset the list is empty and skip and startkey are undefined, so the search begins at
   * the start. After a first page of 12 receipts, startIndex is 12, skip is 1 and startkey is that
   * of the twelfth receipt.
   */
  private options() {
    const { receipts, skip, startkey } = this.state();
    return { limit: RECEIPT_PAGE_SIZE, startIndex: receipts.length, skip, startkey };
  }

  /** A list is there without them: what fails now is asked for with the next list. */
  private async createReports(receipts: readonly ListedReceipt[]): Promise<string[]> {
    // Returning [] from flatMap drops a receipt. Of three receipts, one already reported and one
    // without an id, a single id is left.
    const ids = receipts.flatMap(({ _id, reportUpdatedAt }) => (_id && !reportUpdatedAt ? _id : []));
    // With nothing to report, or offline, no call is made.
    if (!ids.length || this.app.appStage.stage === 'offline') return [];
    try {
      const answer = await withFreshToken(isForced => this.services.createReports(ids, isForced));
      return answer ? answer.ids : [];
    } catch (error) {
      // The failure ends here and becomes an empty list of ids, so the read still gets an ordinary
      // answer. Those receipts still have no reportUpdatedAt and are picked up again when they are
      // next listed.
      report('[134.006]', error, { count: ids.length });
      return [];
    }
  }
}

/** Times of payment aren't unique: the next page begins after the last receipt itself. */
function pageOf(receipts: ListedReceipt[]): ReceiptListPage {
  const latestReceipt = receipts.at(-1);
  // A _key goes before the _id. An empty page gives null, and the reducer then keeps the startkey
  // it already has.
  return { receipts, latestReceipt, skip: 1, startkey: latestReceipt?._key || latestReceipt?._id || null };
}
