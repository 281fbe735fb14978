import { createReducer, type Action, type ActionCreator, type ActionReducer, type ReducerTypes } from '@ngrx/store';
import { requestFailed } from './actions';

/** A request, the answer that it waits for, and the flag that tells so. */
export type Waiting<State> = [request: ActionCreator, answer: ActionCreator, flag: keyof State & string];

/**
 * A slice's reducer. Its waiting flags follow the table: set by the request (unless that says `isLoading` false, for
 * a refresh without a placeholder), cleared by the answer and by a failure.
 */
export function sliceReducer<State extends object>(
  initial: State,
  waiting: Waiting<State>[],
  ...cases: ReducerTypes<State, readonly ActionCreator[]>[]
): ActionReducer<State> {
  const reduce = createReducer(initial, ...cases);
  return (state, action: Action & { isLoading?: boolean; request?: string }) => {
    const next = reduce(state, action);
    for (const [request, answer, flag] of waiting) {
      const isRequest = action.type === request.type;
      const isEnd =
        action.type === answer.type || (action.type === requestFailed.type && action.request === request.type);
      if (isRequest || isEnd) return { ...next, [flag]: isRequest && action.isLoading !== false };
    }
    return next;
  };
}
