import { Logger } from '../logger';
import { KeyValueStore } from './key-value-store';

export interface CacheEntry<Data = unknown> {
  name: string;
  data: Data;
}

/**
 * What the signed-in account's pages keep between two starts: results of searches, and the open sales. Without an
 * open store reads and writes answer null and clears do nothing, so that callers need no guard.
 */
export class CacheStore {
  static instance: KeyValueStore | undefined;

  static initial(account: string): void {
    if (this.instance) {
      Logger.warn('already cache instance', account);
      return;
    }
    this.instance = new KeyValueStore(`cache-storage-${account}`);
  }

  static async addCacheData(key: string, data: unknown): Promise<CacheEntry | null> {
    const entry = { name: `cache:${key}`, data };
    if (!this.instance) return null;
    await this.instance.set(entry.name, entry);
    return entry;
  }

  static async getCacheData<Data = unknown>(key: string): Promise<CacheEntry<Data> | null> {
    return ((await this.instance?.get(`cache:${key}`)) as CacheEntry<Data> | undefined) ?? null;
  }

  static async clearCacheDataByStartkey(prefix: string): Promise<void> {
    await this.instance?.removeByPrefix(`cache:${prefix}`);
  }

  static async clearCacheData(key?: string): Promise<void> {
    if (key === undefined) await this.instance?.clear();
    else await this.instance?.remove(`cache:${key}`);
  }

  static removeCacheInstance(): void {
    this.instance = undefined;
  }

  /**
   * The kept rows, or those that `read` gives, which are then kept. Rows read before a clear are not, whichever window
   * made it: they may be what the clear was meant to forget.
   */
  static async rows<Row>(key: string, read: () => Promise<Row[]>): Promise<Row[]> {
    const { instance } = this;
    const name = `cache:${key}`;
    const failed = (error: unknown) => Logger.error('cache', key, error);
    const known = await this.getCacheData<Row[]>(key).catch(failed);
    if (known?.data) return known.data;
    const lastClear = await instance?.lastRemoval().catch(failed);
    const rows = await read();
    if (rows.length) await instance?.setUnlessRemoved(name, { name, data: rows }, lastClear).catch(failed);
    return rows;
  }
}
