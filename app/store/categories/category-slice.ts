/*
 * Keeps the loaded categories and follows the answers of the effects: a list replaces the old one,
 * while a created, updated or deleted category changes only its own entry.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import { Category, fillModel } from '../../core/records';
import type { CategoryData } from '../../services/categories';
import { sliceReducer, without } from '../frame';
import { CategoryActions } from './category-actions';

export interface CategoryState {
  categories: Category[];
  /** Of the view or edit page. */
  category?: CategoryData;
  /**
   * The category created last, or an empty object before that and after a reset.
   */
  newCategory: Partial<Category>;
  isListLoading: boolean;
}

/**
 * Loading starts as true, so an empty list isn't taken for a finished one before the first answer.
 * A reset returns to this state.
 */
const initial: CategoryState = { categories: [], newCategory: {}, isListLoading: true };

/**
 * An update replaces the entry with the same _id by a fresh model; if none matches, the list's
 * contents stay as they are.
 */
export const categoryReducer = sliceReducer(
  initial,
  [[CategoryActions.requestCategories, CategoryActions.requestedCategories, 'isListLoading']],
  on(CategoryActions.requestedCategories, (state, { categories }) => ({ ...state, categories: categories ?? [] })),
  on(CategoryActions.requestedCategory, (state, { category }) => ({ ...state, category })),
  on(CategoryActions.createdCategory, (state, { newCategory }) => ({
    ...state,
    newCategory,
    categories: [...state.categories, newCategory],
  })),
  on(CategoryActions.updatedCategory, (state, { category }) => ({
    ...state,
    categories: state.categories.map(entry =>
      entry._id === category._id ? fillModel(new Category(), category) : entry,
    ),
  })),
  on(CategoryActions.deletedCategory, (state, { category }) => ({
    ...state,
    categories: without(state.categories, category),
  })),
  on(CategoryActions.resetCategories, () => initial),
);

/**
 * The name must equal the key in the store's reducers, or the selector finds no state.
 */
const slice = createFeatureSelector<CategoryState>('category');
export const selectCategories = createSelector(slice, ({ categories }) => categories);
