/*
 * Takes one source through its life, from store to listener to disconnection, and checks what each
 * stage lets through.
 */
import { Subject } from 'rxjs';
import { expect, it } from 'vitest';
import { TableDataSource } from './table-data-source';

it('replays its rows, follows a subscription, and falls silent when it is disconnected', () => {
  const store = new Subject<string[]>();
  const source = new TableDataSource<string>();
  source.subscriptions.push(store.subscribe(rows => source.set(rows)));
  const seen: string[][] = [];
  source.connect().subscribe(rows => seen.push(rows));

  store.next(['a', 'b']);
  expect([source.hasItems, source.numItems]).toEqual([true, 2]);
  source.clear();
  source.disconnect();
  // Comes after the disconnect, so it adds no fourth entry to `seen`.
  source.set(['c']);

  expect(seen).toEqual([[], ['a', 'b'], []]);
  expect([source.hasItems, store.observed]).toEqual([false, false]);
});
