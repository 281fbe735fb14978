import { Injectable, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store, type Action } from '@ngrx/store';
import {
  catchError,
  concatMap,
  defer,
  filter,
  map,
  mergeMap,
  of,
  repeat,
  takeUntil,
  tap,
  type Observable,
  type ObservableInput,
} from 'rxjs';
import { report } from '../../services/shared';
import { logout, requestFailed } from './actions';

type Creator<Made extends Action> = { type: string } & ((...fields: never[]) => Made);

/**
 * What a request came to. `isLate`: a newer read of its kind or a reset has come since, so the store hasn't taken this
 * answer. `code` is empty when the account has signed out meanwhile; `instead` is what came in the answer's place.
 */
export type Asked<Answer> =
  { ok: true; answer: Answer; isLate: boolean } | { ok: false; code: string; instead?: Action };

interface Reply {
  action?: Action;
  code: string;
  isLate: boolean;
}

/** Lets a page wait for the answer to its own request, whatever others of its kind are under way. */
@Injectable({ providedIn: 'root' })
export class Requests {
  private readonly store = inject(Store);
  private readonly served = new Set<string>();
  private readonly waiting = new Map<Action, (reply: Reply) => void>();

  constructor() {
    inject(Actions)
      .pipe(ofType(logout), takeUntilDestroyed())
      .subscribe(() => [...this.waiting.keys()].forEach(request => this.reply(request, { code: '', isLate: true })));
  }

  /** Dispatches the request. When the answer arrives here, the store has taken it. */
  async ask<Answer extends Action>(request: Action, answer: Creator<Answer>): Promise<Asked<Answer>> {
    if (!this.served.has(request.type)) throw new Error(`No effect answers "${request.type}".`);
    const { action, code, isLate } = await new Promise<Reply>(settle => {
      this.waiting.set(request, settle);
      this.store.dispatch(request);
    });
    if (action?.type === answer.type) return { ok: true, answer: action as Answer, isLate };
    return action && action.type !== requestFailed.type ? { ok: false, code, instead: action } : { ok: false, code };
  }

  /** For the effects, as are the next two. */
  register(type: string): void {
    this.served.add(type);
  }

  isAwaited(request: Action): boolean {
    return this.waiting.has(request);
  }

  reply(request: Action, reply: Reply): void {
    this.waiting.get(request)?.(reply);
    this.waiting.delete(request);
  }
}

export interface RequestHandling<Request extends Action, Outcome> {
  /** Reported to error tracking, and shown to the user, when the work fails. */
  code: string;
  /** The name reported with the code; the request's type unless given. */
  name?: string;
  work(request: Request): ObservableInput<Outcome>;
  answer(outcome: Outcome, request: Request): Action;
}

export interface ReadHandling<Request extends Action, Outcome> extends RequestHandling<Request, Outcome> {
  /** The resets of what is read: a page that comes after one would land in another list. */
  endedBy?: readonly { type: string }[];
}

/**
 * Makes the effects of one family, each for one kind of request. A failure is reported and answered too, and what is
 * still under way at a sign-out is dropped.
 */
export function requestServer() {
  const actions = inject(Actions);
  const requests = inject(Requests);

  const effect = <Request extends Action>(
    { type }: Creator<Request>,
    serve: (requests: Observable<Request>) => Observable<Action>,
  ) => {
    requests.register(type);
    return createEffect(() =>
      serve(actions.pipe(ofType<Request>(type))).pipe(takeUntil(actions.pipe(ofType(logout))), repeat()),
    );
  };

  const answerTo = <Request extends Action, Outcome>(
    request: Request,
    { code, name, work, answer }: RequestHandling<Request, Outcome>,
  ) =>
    defer(() => work(request)).pipe(
      map(outcome => answer(outcome, request)),
      catchError((error: unknown) => {
        report(code, error, { action: name ?? request.type });
        return of(requestFailed({ request: request.type, code }));
      }),
    );

  return {
    /** Only the newest read reaches the store; an older one goes on only for a page that waits for it. */
    read<Request extends Action, Outcome>(creator: Creator<Request>, handling: ReadHandling<Request, Outcome>) {
      const overtaking = actions.pipe(ofType(creator.type, ...(handling.endedBy ?? []).map(({ type }) => type)));
      return effect(
        creator,
        mergeMap(request => {
          let isLate = false;
          const abandoned = overtaking.pipe(
            tap(() => (isLate = true)),
            filter(() => !requests.isAwaited(request)),
          );
          return answerTo(request, handling).pipe(
            takeUntil(abandoned),
            tap(action => requests.reply(request, { action, code: handling.code, isLate })),
            filter(() => !isLate),
          );
        }),
      );
    },

    /** Every write is done and answered, in the order they came. */
    write<Request extends Action, Outcome>(creator: Creator<Request>, handling: RequestHandling<Request, Outcome>) {
      return effect(
        creator,
        concatMap(request =>
          answerTo(request, handling).pipe(
            tap(action => requests.reply(request, { action, code: handling.code, isLate: false })),
          ),
        ),
      );
    },
  };
}
