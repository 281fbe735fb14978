/*
 * Names the events of product categories, mostly in pairs: a request that starts work in the
 * effects, and an answer in the past tense that the reducer takes into the state.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { Category } from '../../core/records';
import type { CategoryData } from '../../services/categories';

/**
 * The source becomes part of each action's type, as in "[Category API] requestCategories", which
 * keeps equal event names of other groups apart.
 */
export const CategoryActions = createActionGroup({
  source: 'Category API',
  events: {
    requestCategories: props<{ find?: string | null }>(),
    requestedCategories: props<{ categories: Category[] }>(),
    requestCategory: props<{ id: string }>(),
    requestedCategory: props<{ category: CategoryData }>(),
    createCategory: props<{ category: CategoryData }>(),
    createdCategory: props<{ newCategory: Category }>(),
    resetCategories: emptyProps(),
    updatedCategoriesOrderIndex: props<{ categories: CategoryData[] }>(),
    updateCategory: props<{ _id: string; category: CategoryData }>(),
    updatedCategory: props<{ category: CategoryData }>(),
    deleteCategory: props<{ category: { _id: string } }>(),
    deletedCategory: props<{ category: { _id?: string } }>(),
  },
});
