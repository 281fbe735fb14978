const ENTRIES = 'entries';
const REMOVALS = 'removals';
const LAST = 'last';

/** A named store in the browser's own database, which keeps it over a restart and shows it to every window. */
export class KeyValueStore {
  private database: Promise<IDBDatabase> | undefined;

  constructor(readonly name: string) {}

  get(key: string): Promise<unknown> {
    return this.run('readonly', ({ entries }) => entries.get(key));
  }

  async set(key: string, value: unknown): Promise<void> {
    await this.run('readwrite', ({ entries }) => entries.put(value, key));
  }

  keys(): Promise<string[]> {
    return this.run('readonly', ({ entries }) => entries.getAllKeys()) as Promise<string[]>;
  }

  async remove(key: string): Promise<void> {
    await this.removal(entries => entries.delete(key));
  }

  async removeByPrefix(prefix: string): Promise<void> {
    await this.removal(entries => entries.delete(IDBKeyRange.bound(prefix, `${prefix}\uffff`)));
  }

  async clear(): Promise<void> {
    await this.removal(entries => entries.clear());
  }

  /** Another value after each removal, whichever window it was made in. */
  lastRemoval(): Promise<unknown> {
    return this.run('readonly', ({ removals }) => removals.get(LAST));
  }

  /** Stores the value unless something has been removed since. */
  async setUnlessRemoved(key: string, value: unknown, lastRemoval: unknown): Promise<void> {
    await this.run('readwrite', ({ entries, removals }) => {
      const last = removals.get(LAST);
      last.onsuccess = () => last.result === lastRemoval && entries.put(value, key);
      return last;
    });
  }

  private removal(work: (entries: IDBObjectStore) => unknown): Promise<unknown> {
    return this.run('readwrite', ({ entries, removals }) => {
      work(entries);
      return removals.put(crypto.randomUUID(), LAST);
    });
  }

  private async run<Result>(
    mode: IDBTransactionMode,
    work: (tables: { entries: IDBObjectStore; removals: IDBObjectStore }) => IDBRequest<Result>,
  ): Promise<Result> {
    // A store that can't be opened is tried anew the next time.
    const database = await (this.database ??= this.open().catch((error: unknown) => {
      this.database = undefined;
      throw error;
    }));
    return new Promise((done, failed) => {
      const transaction = database.transaction([ENTRIES, REMOVALS], mode);
      const request = work({
        entries: transaction.objectStore(ENTRIES),
        removals: transaction.objectStore(REMOVALS),
      });
      transaction.oncomplete = () => done(request.result);
      transaction.onabort = transaction.onerror = () =>
        failed(transaction.error ?? request.error ?? new Error(`The store ${this.name} refused the change.`));
    });
  }

  private open(): Promise<IDBDatabase> {
    return new Promise((done, failed) => {
      const request = indexedDB.open(this.name, 2);
      request.onupgradeneeded = () => {
        const { result } = request;
        for (const table of [ENTRIES, REMOVALS])
          if (!result.objectStoreNames.contains(table)) result.createObjectStore(table);
      };
      request.onsuccess = () => {
        // The browser closes it when the disk fails; the next call opens it again.
        request.result.onclose = () => (this.database = undefined);
        done(request.result);
      };
      request.onerror = () => failed(request.error ?? new Error(`The store ${this.name} can't be opened.`));
    });
  }
}
