import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { readRecord } from '../../services/shared';

/** How the product list is narrowed down. An empty list lets everything through. */
export type InventoryOptions = {
  sortBy: 'displayName';
  category: string | null;
  itemTypes: string[];
  status: string[];
  noticeExpireBeforeDays: number[];
};

export const NO_OPTIONS: InventoryOptions = {
  sortBy: 'displayName',
  category: null,
  itemTypes: [],
  status: [],
  noticeExpireBeforeDays: [],
};

export const haveOptions = ({ category, itemTypes, status, noticeExpireBeforeDays }: InventoryOptions): boolean =>
  !!(category || itemTypes.length || status.length || noticeExpireBeforeDays.length);

const ID = 'inventory:options';

/** The options as this computer keeps them; they don't travel to the cloud. */
@Injectable({ providedIn: 'root' })
export class StoredInventoryOptions {
  private readonly db = inject(LocalDatabase);

  async getInventoryOptions(): Promise<InventoryOptions> {
    const stored = await readRecord<Partial<InventoryOptions>>(this.db, ID);
    return {
      sortBy: 'displayName',
      category: stored?.category ?? null,
      itemTypes: stored?.itemTypes ?? [],
      status: stored?.status ?? [],
      noticeExpireBeforeDays: stored?.noticeExpireBeforeDays ?? [],
    };
  }

  /** The list goes on with the options whether or not they could be kept. */
  async updateInventoryOptions(options: InventoryOptions): Promise<void> {
    try {
      await this.db.commit([{ ...(await readRecord(this.db, ID)), ...options, _id: ID }], [], { sync: false });
    } catch (error) {
      Logger.warn('options of the product list not stored', error);
    }
  }
}
