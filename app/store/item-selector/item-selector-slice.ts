/*
 * Holds the products chosen in the item picker, together with the settings it was opened with,
 * until the form takes them. A new choice replaces the earlier one as a whole. Both reset actions
 * go back to the initial state, so resetItems clears the filters and the document name too.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { PosItem } from '../../core/documents';
import { sliceReducer } from '../frame';
import { ItemSelectorActions } from './item-selector-actions';

export interface ItemSelectorState {
  items: PosItem[];
  /** The filters that the picker opens with. */
  itemStatus: string;
  itemType: string;
  /** The kind of document that the picker works for. */
  documentName?: string;
}

const initial: ItemSelectorState = { items: [], itemStatus: '', itemType: '' };

/**
 * The waiting table is empty, as the state has no loading flag. Settings left out of
 * setItemComponent fall back to empty, while the products stay.
 */
export const itemSelectorReducer = sliceReducer(
  initial,
  [],
  on(ItemSelectorActions.selectedItems, (state, { items }) => ({ ...state, items: [...items] })),
  on(ItemSelectorActions.setItemComponent, (state, { itemStatus = '', itemType = '', documentName }) => ({
    ...state,
    itemStatus,
    itemType,
    documentName,
  })),
  on(ItemSelectorActions.resetItems, ItemSelectorActions.resetItemSelectorState, () => initial),
);

const slice = createFeatureSelector<ItemSelectorState>('itemSelector');
export const selectPickedItems = createSelector(slice, ({ items }) => items);
