import { createAction, createFeatureSelector, on, props } from '@ngrx/store';
import {
  REPORTS_PER_PAGE,
  type ReportEntry,
  type ReportGenerator,
  type ReportKind,
  type ReportProgress,
  type ReportRequest,
  type StoredReport,
} from '../../services/reports';
import { requestFailed, sliceReducer } from '../frame';

export interface StoredReportState {
  entries: ReportEntry[];
  hasMore: boolean;
  /** While a report is being made, which goes on when its page is left. */
  progress?: ReportProgress;
}

/** The actions and the slice of one kind of report. */
function reportFamily(kind: ReportKind) {
  const name = `${kind[0].toUpperCase()}${kind.slice(1)}Report`;
  const type = (event: string) => `[${name} API] ${event}`;
  const actions = {
    /** The generator comes with the request, so that it is loaded with its page and not at the start. */
    create: createAction(type(`create${name}`), props<{ generator: ReportGenerator; request: ReportRequest }>()),
    progressed: createAction(type(`creating${name}`), props<{ progress: ReportProgress }>()),
    /** Without an entry there was nothing to report, or a refusal says why there is none. */
    created: createAction(type(`created${name}`), props<{ entry?: ReportEntry; refusal?: string }>()),
    requestList: createAction(type(`request${name}s`), props<{ branchId?: string }>()),
    requestedList: createAction(type(`requested${name}s`), props<{ entries: ReportEntry[] }>()),
    resetList: createAction(type(`reset${name}s`)),
    request: createAction(type(`request${name}`), props<{ id: string }>()),
    /** For the view that asked, alone. Null for a report that is no longer there. */
    requested: createAction(type(`requested${name}`), props<{ report: StoredReport | null }>()),
    delete: createAction(type(`delete${name}List`), props<{ id: string }>()),
    deleted: createAction(type(`deleted${name}List`), props<{ id: string }>()),
  };
  const reducer = sliceReducer<StoredReportState>(
    { entries: [], hasMore: false },
    [],
    on(actions.create, state => ({ ...state, progress: { stage: 'reading' as const } })),
    on(actions.progressed, (state, { progress }) => (state.progress ? { ...state, progress } : state)),
    on(actions.created, state => ({ ...state, progress: undefined })),
    on(requestFailed, (state, { request }) =>
      request === actions.create.type ? { ...state, progress: undefined } : state,
    ),
    on(actions.requestedList, (state, { entries }) => ({
      ...state,
      entries: [...state.entries, ...entries],
      hasMore: entries.length === REPORTS_PER_PAGE,
    })),
    on(actions.resetList, state => ({ ...state, entries: [], hasMore: false })),
  );
  return { actions, reducer, selectState: createFeatureSelector<StoredReportState>(`${kind}Report`) };
}

export const REPORT_FAMILIES = {
  daily: reportFamily('daily'),
  product: reportFamily('product'),
  inventoryDaily: reportFamily('inventoryDaily'),
  goodsReceiptDaily: reportFamily('goodsReceiptDaily'),
  salePrice: reportFamily('salePrice'),
};

export const storedReportReducers = {
  dailyReport: REPORT_FAMILIES.daily.reducer,
  productReport: REPORT_FAMILIES.product.reducer,
  inventoryDailyReport: REPORT_FAMILIES.inventoryDaily.reducer,
  goodsReceiptDailyReport: REPORT_FAMILIES.goodsReceiptDaily.reducer,
  salePriceReport: REPORT_FAMILIES.salePrice.reducer,
};
