/*
 * Keeps the tiles of the sale screen, the letters reached so far and the paging cursor. Each page
 * is added to the tiles and moves the cursor, from which the effect asks for the next page;
 * promotion tiles replace the list instead.
 */
import { createFeatureSelector, on } from '@ngrx/store';
import type { CategoryLink } from '../../../contracts/rules';
import { appended, lettersWith, sliceReducer, turned } from '../frame';
import { ItemActions } from './item-actions';
import type { ProductList } from './product-pages';

export interface ItemState extends ProductList {
  /** Of the quick panel. */
  categories: CategoryLink[];
  /**
   * Shared by the page and promotion requests: an answer to either clears it. After resetPOSItems
   * it is true only if the action says so.
   */
  isLoading: boolean;
}

/**
 * Has no cursor, which is how the effect recognizes a first page after a reset.
 */
const initial: ItemState = { items: [], categories: [], charIndexes: [], isLoading: true };

export const itemReducer = sliceReducer(
  initial,
  [
    [ItemActions.requestPOSItems, ItemActions.requestedPOSItems, 'isLoading'],
    [ItemActions.requestPOSItemsByPromotion, ItemActions.requestedPOSItemsByPromotion, 'isLoading'],
  ],
  on(ItemActions.setCategories, (state, { categories }) => ({ ...state, categories: categories ?? [] })),
  on(ItemActions.requestedPOSItems, (state, page) => ({
    ...state,
    ...turned(state, page),
    items: appended(state.items, page.items, page.latestItem),
    charIndexes: lettersWith(state.charIndexes, page.charIndex),
    methodType: page.methodType,
  })),
  // The quick panel hands its categories over once: they name the categories of every tile, also after a new search.
  on(ItemActions.resetPOSItems, ({ categories }, { isLoading }) => ({
    ...initial,
    categories,
    isLoading: isLoading === true,
  })),
  on(ItemActions.requestedPOSItemsByPromotion, (state, { items }) => ({ ...state, items: items ?? [] })),
);

export const selectItemSlice = createFeatureSelector<ItemState>('item');
