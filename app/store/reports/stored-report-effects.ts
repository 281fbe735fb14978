/*
 * Runs creation, listing, reading and deletion for the different kinds of report with one set of
 * code. For each kind it takes the actions and slice from `REPORT_FAMILIES` and its error codes
 * from a table, and merges the resulting streams into a single effect.
 */
import { Injectable, inject } from '@angular/core';
import { createEffect } from '@ngrx/effects';
import { Store, type Action } from '@ngrx/store';
import { merge, type Observable } from 'rxjs';
import { ReportRefusal, StoredReports, type ReportKind } from '../../services/reports';
import { requestServer } from '../frame';
import { REPORT_FAMILIES } from './report-family';

/**
 * The keys also decide which kinds are served, and the `Record` type makes a new kind without
 * codes a compile error.
 */
const CODES: Record<ReportKind, [creation: string, list: string, one: string, deletion: string]> = {
  daily: ['[131.001]', '[131.004]', '[131.003]', '[131.002]'],
  product: ['[128.001]', '[128.004]', '[128.003]', '[128.002]'],
  inventoryDaily: ['[129.001]', '[129.004]', '[129.003]', '[129.005]'],
  goodsReceiptDaily: ['[130.001]', '[130.004]', '[130.003]', '[130.005]'],
  salePrice: ['[127.001]', '[127.005]', '[127.004]', '[127.003]'],
};

/** Makes, lists, reads and deletes the reports of every kind. */
@Injectable()
export class StoredReportEffects {
  private readonly serve = requestServer();
  private readonly store = inject(Store);
  private readonly reports = inject(StoredReports);

  readonly families$ = createEffect(() =>
    merge(...(Object.keys(CODES) as ReportKind[]).flatMap(kind => this.family(kind))),
  );

  private family(kind: ReportKind): Observable<Action>[] {
    const { actions, selectState } = REPORT_FAMILIES[kind];
    const [creation, list, one, deletion] = CODES[kind];
    // A signal, so that `state()` gives the entries as they are when a request is worked on.
    const state = this.store.selectSignal(selectState);
    return [
      this.serve.write(actions.create, {
        code: creation,
        // A refusal is turned into a plain result, so it arrives as `created` with its reason;
        // other errors are rejected again and end as a failure with the creation code.
        work: ({ generator, request }) =>
          this.reports
            .create(generator, request, progress => this.store.dispatch(actions.progressed({ progress })))
            .catch((error: unknown) => (error instanceof ReportRefusal ? error : Promise.reject(error))),
        answer: outcome =>
          actions.created(outcome instanceof ReportRefusal ? { refusal: outcome.reason } : { entry: outcome }),
      }),
      this.serve.read(actions.requestList, {
        code: list,
        endedBy: [actions.resetList],
        // The last entry listed is where the next page begins. On an empty list this is undefined,
        // which asks for the first page.
        work: ({ branchId }) => this.reports.list(kind, branchId, state().entries.at(-1)?._id),
        answer: entries => actions.requestedList({ entries }),
      }),
      this.serve.read(actions.request, {
        code: one,
        work: ({ id }) => this.reports.get(kind, id),
        // `get` gives undefined for a deleted report, and the action promises null.
        answer: report => actions.requested({ report: report ?? null }),
      }),
      this.serve.write(actions.delete, {
        code: deletion,
        work: ({ id }) => this.reports.delete(kind, id),
        answer: (_, { id }) => actions.deleted({ id }),
      }),
    ];
  }
}
