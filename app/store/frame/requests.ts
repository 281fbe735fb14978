import { inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import type { Action } from '@ngrx/store';
import { catchError, map, of, switchMap, takeUntil, timer, type ObservableInput } from 'rxjs';
import { report } from '../../services/shared';
import { logout, requestFailed } from './actions';

export interface RequestHandling<Request extends Action, Outcome> {
  /** Told to the people who mend it when the work fails. */
  code: string;
  /** The name reported with the code; the request's type unless given. */
  name?: string;
  /** Waits so many milliseconds and serves only the last request within them. */
  wait?: number;
  work(request: Request): ObservableInput<Outcome>;
  answer(outcome: Outcome, request: Request): Action;
}

/**
 * Makes the effects of one family. Each serves one kind of request: only the newest is answered, a failure is
 * reported and answered too, and what is still under way at a sign-out is dropped.
 */
export function requestServer() {
  const actions = inject(Actions);
  const signedOut = actions.pipe(ofType(logout));
  return <Request extends Action, Outcome>(
    creator: { type: string } & ((...fields: never[]) => Request),
    { code, name, wait, work, answer }: RequestHandling<Request, Outcome>,
  ) =>
    createEffect(() =>
      actions.pipe(
        ofType<Request>(creator.type),
        switchMap(request =>
          (wait ? timer(wait) : of(0)).pipe(
            switchMap(() => work(request)),
            map(outcome => answer(outcome, request)),
            catchError((error: unknown) => {
              report(code, error, { action: name ?? request.type });
              return of(requestFailed({ request: request.type, code }));
            }),
            takeUntil(signedOut),
          ),
        ),
      ),
    );
}
