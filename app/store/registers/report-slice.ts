import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { RegisterMonth } from '../../../contracts/rules';
import { sliceReducer } from '../frame';
import { ReportActions } from './report-actions';

/** An opened register isn't kept here: its view has the answer to its own request, and so never another's lines. */
export interface ReportState {
  /** The months of the year that was asked for, by the register's slug. */
  reports: Partial<Record<string, RegisterMonth[]>>;
  isLoading: boolean;
}

const initial: ReportState = { reports: {}, isLoading: true };

export const reportReducer = sliceReducer(
  initial,
  [[ReportActions.requestReports, ReportActions.requestedReports, 'isLoading']],
  on(ReportActions.resetReports, state => ({ ...state, reports: {} })),
  on(ReportActions.requestedReports, (state, { slug, reports }) => ({
    ...state,
    reports: { ...state.reports, [slug]: reports },
  })),
);

const slice = createFeatureSelector<ReportState>('report');
export const selectRegisterMonths = createSelector(slice, ({ reports }) => reports);
export const selectIsRegisterListLoading = createSelector(slice, ({ isLoading }) => isLoading);
