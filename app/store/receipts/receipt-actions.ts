import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { StoredReceipt } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import type { DateRange, ReceiptsOfRange } from '../../services/sale';

/** A receipt as a list holds it: the model of a local one, the record of one from the cloud. */
export type ListedReceipt = (Receipt | StoredReceipt) & { _key?: string };

export interface ReceiptRequest {
  find?: string | null;
  date?: DateRange | null;
  branch?: { _id?: string } | null;
  isLoading?: boolean;
}

export interface ReceiptListPage {
  receipts: ListedReceipt[];
  latestReceipt?: ListedReceipt;
  skip: number;
  startkey: string | null;
}

/** The answer to an export. After a failure it holds no receipts, and says why. */
export type ExportedReceipts = ReceiptsOfRange | { receipts: []; error: true; message: string };

export const ReceiptActions = createActionGroup({
  source: 'Receipt API',
  events: {
    watchTodayReceipts: props<{ uid: string; branchId: string }>(),
    unwatchTodayReceipts: emptyProps(),
    updateTodayReceipts: props<{ size?: number }>(),
    updatedTodayReceipts: props<{ numTodayReceipts: number }>(),

    requestReceiptsByOnline: props<ReceiptRequest>(),
    requestedReceiptsByOnline: props<ReceiptListPage>(),
    requestLocalReceipts: props<ReceiptRequest & { descending?: boolean }>(),
    requestedLocalReceipts: props<ReceiptListPage>(),
    createdReceiptReports: props<{ receiptIds: string[] }>(),
    resetReceipts: emptyProps(),

    requestReceiptByOnline: props<{ id: string }>(),
    requestedReceiptByOnline: props<{ receipt: Receipt }>(),
    requestLocalReceipt: props<{ id: string }>(),
    requestedLocalReceipt: props<{ receipt: Receipt }>(),
    resetReceipt: emptyProps(),

    deleteReceipt: props<{ receipt: Receipt }>(),
    deletedReceipt: props<{ receipt: Receipt | null }>(),
    canceledReceipt: props<{ receipt: { _id?: string }; status: string; canceledAt: string }>(),
    restoredReceipt: props<{ receipt: { _id?: string } }>(),

    /** For the export of a range of days; no slice holds the answer. */
    requestReceipts: props<{ date: { startDate: Date; endDate: Date }; branch?: { _id?: string } | null }>(),
    requestedReceipts: props<{ [field: string]: unknown } & { receipts: StoredReceipt[] }>(),
  },
});
