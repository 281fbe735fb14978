import type { Action, ActionReducer } from '@ngrx/store';
import { PictureCache } from '../../core/attachments';
import { logout } from './actions';

/** Nothing of an account is left in the window after its sign-out, pictures included. */
export function logoutMetaReducer<State>(reducer: ActionReducer<State>): ActionReducer<State> {
  return (state, action: Action) => {
    const kept = action.type === logout.type ? undefined : state;
    if (kept === undefined) PictureCache.Clear();
    return reducer(kept, action);
  };
}
