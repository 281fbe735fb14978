/*
 * Makes the loaders for pages that show one product or one category: each gives `RoutedRecord` a
 * function that asks the store by id and one that takes the record out of the answer. Both call
 * `inject`, so use them in a field initialiser or constructor.
 */
import { inject } from '@angular/core';
import type { PosItem } from '../../core/documents';
import type { Category } from '../../core/records';
import type { CategoryData } from '../../services/categories';
import { CategoryActions, InventoryActions, Requests } from '../../store';
import { RoutedRecord } from '../../widgets/page-parts';

export function routedProduct() {
  const requests = inject(Requests);
  return new RoutedRecord(
    id => requests.ask(InventoryActions.requestItem({ id }), InventoryActions.requestedItem),
    ({ item }): PosItem => item,
  );
}

export function routedCategory() {
  const requests = inject(Requests);
  return new RoutedRecord(
    id => requests.ask(CategoryActions.requestCategory({ id }), CategoryActions.requestedCategory),
    ({ category }): CategoryData & Pick<Category, '$deletedAt'> => category,
  );
}
