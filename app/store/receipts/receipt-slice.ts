/*
 * Holds the receipt list with the place where its last page ended, the receipt of the view and the
 * number of today's receipts. Local and cloud pages go through the same function into the same
 * list. A change of source, text or dates therefore needs resetReceipts first, or the new page is
 * added to the old list.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import { toNumber } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { appendedNew, sliceReducer, without } from '../frame';
import { ReceiptActions, type ListedReceipt, type ReceiptListPage } from './receipt-actions';

export interface ReceiptState {
  /** Today's receipts of the branch, on all tills. */
  numTodayReceipts: number;
  receipts: ListedReceipt[];
  /** Of the receipt view. */
  receipt?: Receipt | null;
  latestReceipts: ListedReceipt[];
  latestReceipt?: ListedReceipt;
  skip?: number;
  startkey?: string | null;
  isListLoading: boolean;
}

/**
 * What resetReceipts puts back. The undefined fields are written out because spreading must
 * overwrite the old paging values. Today's number and the receipt of the view are not part of it
 * and survive the reset.
 */
const emptyList = {
  receipts: [],
  latestReceipt: undefined,
  skip: undefined,
  startkey: undefined,
  isListLoading: true,
};
const initial: ReceiptState = { numTodayReceipts: 0, latestReceipts: [], ...emptyList };

const A = ReceiptActions;

/**
 * A counter without a size sets today's number to 0, while a count can only raise it: with 7 in
 * the state, a count of 5 leaves 7. A cancelled receipt stays in the list with its new status,
 * whereas a deleted one is taken out, unless the answer is null.
 */
export const receiptReducer = sliceReducer(
  initial,
  [
    [A.requestReceiptsByOnline, A.requestedReceiptsByOnline, 'isListLoading'],
    [A.requestLocalReceipts, A.requestedLocalReceipts, 'isListLoading'],
  ],
  on(A.updateTodayReceipts, (state, { size }) => ({ ...state, numTodayReceipts: size ?? 0 })),
  // Counted on this computer: the branch's counter, which knows the other tills too, may say more.
  on(A.updatedTodayReceipts, (state, { numTodayReceipts }) => ({
    ...state,
    numTodayReceipts: Math.max(numTodayReceipts, state.numTodayReceipts),
  })),
  on(A.requestedReceiptsByOnline, withPage),
  on(A.requestedLocalReceipts, withPage),
  on(A.resetReceipts, state => ({ ...state, ...emptyList })),
  on(A.requestedReceiptByOnline, (state, { receipt }) => ({ ...state, receipt })),
  on(A.requestedLocalReceipt, (state, { receipt }) => ({ ...state, receipt })),
  on(A.resetReceipt, state => ({ ...state, receipt: null })),
  on(A.canceledReceipt, (state, { receipt, status, canceledAt }) => marked(state, receipt, { status, canceledAt })),
  on(A.restoredReceipt, (state, { receipt }) => marked(state, receipt, { status: 'paid', canceledAt: null })),
  on(A.deletedReceipt, (state, { receipt }) => ({
    ...state,
    receipts: receipt ? without(state.receipts, receipt) : state.receipts,
  })),
);

/**
 * An empty page brings no startkey, so the earlier one is kept and a later request goes on from
 * the same receipt. latestReceipt has no such fallback and becomes undefined, which marks the end
 * of the list.
 */
function withPage(state: ReceiptState, { receipts, latestReceipt, skip, startkey }: ReceiptListPage): ReceiptState {
  return {
    ...state,
    receipts: appendedNew(state.receipts, receipts),
    latestReceipt,
    skip,
    startkey: startkey || state.startkey || null,
  };
}

/** Models keep their kind: a copy made by spreading would lose what they compute. */
function marked(state: ReceiptState, { _id }: { _id?: string }, changes: object): ReceiptState {
  // The new object gets the prototype of the old one, then its own fields, then the changes, which
  // come last so that they win. The old receipt is not touched, as state must not be changed in
  // place.
  const change = (receipt: ListedReceipt): ListedReceipt =>
    Object.assign(Object.create(Object.getPrototypeOf(receipt) as object) as ListedReceipt, receipt, changes);
  // Receipts with another id keep their identity; only the matching one is replaced.
  return { ...state, receipts: state.receipts.map(receipt => (receipt._id === _id ? change(receipt) : receipt)) };
}

/**
 * The key has to be the name under which the reducer is registered in the store.
 */
export const selectReceiptSlice = createFeatureSelector<ReceiptState>('receipt');
export const selectNumTodayReceipts = createSelector(selectReceiptSlice, ({ numTodayReceipts }) =>
  toNumber(numTodayReceipts),
);
export const selectReceipts = createSelector(selectReceiptSlice, ({ receipts }) => receipts);
