import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { RegisterMonth } from '../../../contracts/rules';
import type { DrugRegisterReport } from '../../services/registers';

/** The drug registers. A `slug` names one of them, "report9" to "report13". */
export const ReportActions = createActionGroup({
  source: 'Report API',
  events: {
    resetReports: emptyProps(),
    requestReports: props<{ slug: string; year: string; branch?: { _id?: string } }>(),
    requestedReports: props<{ slug: string; year: string; reports: RegisterMonth[] }>(),
    /** By the id of a month's entry in the list. */
    requestReport: props<{ id: string; slug: string }>(),
    requestedReport: props<{ report: DrugRegisterReport }>(),
  },
});
