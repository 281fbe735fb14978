import { EventEmitter } from '@angular/core';
import { BehaviorSubject, type Observable, type Subscription } from 'rxjs';

/** The rows behind a table. A page pushes rows into it, or a subclass derives them from the store. */
export class TableDataSource<Row = unknown> {
  readonly entitySubject = new BehaviorSubject<Row[]>([]);
  /** What a subclass listens to; released by `disconnect`. */
  readonly subscriptions: Subscription[] = [];
  /** A subclass emits the rows here once they are complete. */
  readonly onLoaded = new EventEmitter<Row[]>();
  private isConnected = true;

  get data(): Row[] {
    return this.entitySubject.value ?? [];
  }

  get numItems(): number {
    return this.data.length;
  }

  get hasItems(): boolean {
    return this.numItems > 0;
  }

  set(rows: Row[]): void {
    if (this.isConnected) this.entitySubject.next(rows);
  }

  clear(): void {
    this.set([]);
  }

  /** The rows, beginning with the current ones. */
  connect(_table?: unknown): Observable<Row[]> {
    return this.entitySubject.asObservable();
  }

  /** For good: a page that is shown again makes a new source. */
  disconnect(_table?: unknown): void {
    this.isConnected = false;
    this.entitySubject.complete();
    for (const subscription of this.subscriptions.splice(0)) subscription.unsubscribe();
  }
}
