import { inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { PosItem } from '../../core/documents';
import type { Category } from '../../core/records';
import type { CategoryData } from '../../services/categories';
import { CategoryActions, InventoryActions, Requests, type Asked } from '../../store';

/**
 * The record that the address names, and no other, whatever the store has been asked for meanwhile. Its page is made
 * anew for another one.
 */
export class RoutedRecord<Record, Answer = unknown> {
  readonly id: string | undefined = inject(ActivatedRoute).snapshot.params['_id'];
  readonly record = signal<Record | undefined>(undefined);
  readonly failure = signal<string | undefined>(undefined);

  constructor(
    private readonly ask: (id: string) => Promise<Asked<Answer>>,
    private readonly recordOf: (answer: Answer) => Record,
  ) {
    void this.load();
  }

  async load(): Promise<void> {
    if (!this.id) return;
    this.failure.set(undefined);
    const read = await this.ask(this.id);
    this.record.set(read.ok ? this.recordOf(read.answer) : undefined);
    if (!read.ok) this.failure.set(read.code);
  }
}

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
