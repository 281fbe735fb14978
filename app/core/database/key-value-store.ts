const TABLE = 'entries';

/** A named store in the browser's own database, which keeps it over a restart. */
export class KeyValueStore {
  private readonly opened: Promise<IDBDatabase>;

  constructor(readonly name: string) {
    this.opened = new Promise((done, failed) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(TABLE);
      request.onsuccess = () => done(request.result);
      request.onerror = () => failed(request.error ?? new Error(`The store ${name} can't be opened.`));
    });
    // Whoever uses the store hears of the failure.
    this.opened.catch(() => {});
  }

  async get(key: string): Promise<unknown> {
    return this.run('readonly', table => table.get(key));
  }

  async set(key: string, value: unknown): Promise<void> {
    await this.run('readwrite', table => table.put(value, key));
  }

  async keys(): Promise<string[]> {
    return (await this.run('readonly', table => table.getAllKeys())) as string[];
  }

  async remove(key: string): Promise<void> {
    await this.run('readwrite', table => table.delete(key));
  }

  async removeByPrefix(prefix: string): Promise<void> {
    await this.run('readwrite', table => table.delete(IDBKeyRange.bound(prefix, `${prefix}\uffff`)));
  }

  async clear(): Promise<void> {
    await this.run('readwrite', table => table.clear());
  }

  private async run<Result>(
    mode: IDBTransactionMode,
    work: (table: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result> {
    const database = await this.opened;
    return new Promise((done, failed) => {
      const transaction = database.transaction(TABLE, mode);
      const request = work(transaction.objectStore(TABLE));
      transaction.oncomplete = () => done(request.result);
      transaction.onabort = transaction.onerror = () =>
        failed(transaction.error ?? request.error ?? new Error(`The store ${this.name} refused the change.`));
    });
  }
}
