import { inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Asked } from '../../store';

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
