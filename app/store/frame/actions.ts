import { createAction, props } from '@ngrx/store';

/** Sent by the sign-out: every slice returns to its beginning, and no answer for the former account arrives. */
export const logout = createAction('[Auth API] logout');

/** How every request ends that finds no answer: the slice that waits for it stops waiting. */
export const requestFailed = createAction('[Store] requestFailed', props<{ request: string; code: string }>());
