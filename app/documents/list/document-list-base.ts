import { Directive, computed, effect, inject, signal, untracked, type Signal } from '@angular/core';
import { AppServices } from '../../platform/host';
import type { Asked } from '../../store';
import { weekOf, type ListPeriod } from './period-button';

/** What a list is asked for: a text over all dates, or a period. */
export interface ListQuery {
  find: string;
  date?: ListPeriod;
}

/**
 * What the list pages of the database share: the period, the search, and reading page by page. The list is read when
 * the page comes, and anew when the branch changes or the server answers again.
 */
@Directive()
export abstract class DocumentListBase<Row extends { _id?: string } = { _id?: string }> {
  abstract readonly rows: Signal<readonly Row[]>;
  abstract readonly hasMore: Signal<boolean>;

  protected readonly app = inject(AppServices);
  readonly date = signal(weekOf(new Date()));
  readonly searchText = signal('');
  readonly isOffline = computed(() => this.app.appStage.stage !== 'online');
  /** Which page is being read. */
  readonly reading = signal<'first' | 'further' | undefined>('first');
  /** The code of a read that failed. */
  readonly failure = signal<string | undefined>(undefined);
  private reads = 0;

  constructor() {
    const branchId = computed(() => this.app.branch?._id);
    effect(() => {
      branchId();
      if (this.isOffline()) untracked(() => this.reading() && this.giveUp());
      else untracked(() => void this.reload());
    });
  }

  /** Empties the rows, so that the next page is the first. */
  protected abstract resetList(): void;

  /** Reads the page behind the rows. */
  protected abstract readPage(query: ListQuery, isFirst: boolean): Promise<Asked<unknown>>;

  onSearchItems(text: string): void {
    this.searchText.set(text);
    void this.reload();
  }

  updateDate(date: ListPeriod): void {
    this.date.set(date);
    void this.reload();
  }

  async reload(): Promise<void> {
    if (this.isOffline()) return this.giveUp();
    this.resetList();
    await this.read('first');
  }

  async loadData(): Promise<void> {
    if (!this.reading() && this.hasMore()) await this.read('further');
  }

  private async read(page: 'first' | 'further'): Promise<void> {
    const turn = ++this.reads;
    const find = this.searchText();
    this.reading.set(page);
    this.failure.set(undefined);
    const read = await this.readPage(find ? { find } : { find, date: this.date() }, page === 'first');
    if (turn !== this.reads) return;
    this.reading.set(undefined);
    if (!read.ok) this.failure.set(read.code);
  }

  /** The documents lie in the cloud alone: there is nothing to ask. */
  private giveUp(): void {
    this.reads++;
    this.resetList();
    this.reading.set(undefined);
    this.failure.set(undefined);
  }
}
