import type { Store } from '@ngrx/store';
import { DOCUMENT_SOURCES, ItemSelectorActions } from '../../store';

/** Empties what lies behind the item picker: no form is open any more. */
export function resetEverything(store: Store): void {
  for (const { actions } of Object.values(DOCUMENT_SOURCES)) store.dispatch(actions.resetState());
  store.dispatch(ItemSelectorActions.resetItemSelectorState());
}
