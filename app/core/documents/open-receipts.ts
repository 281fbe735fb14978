import type { DocumentSummary, Party, StoredBillPrice } from '../../../contracts/rules';
import { CacheStore } from '../database/cache-store';
import { Logger } from '../logger';
import type { StoredLine } from './document-line';

/** A receipt that is still being rung up, as it survives a restart. */
export interface OpenReceiptEntry {
  _id: string;
  branchId: string;
  userId: string;
  /** The slot of the sale screen. */
  index?: number;
  to: Party;
  items: StoredLine[] | DocumentSummary[];
  billPrices: StoredBillPrice[];
  refNo: string | null;
  refNo2: string | null;
  documentRemark: string | null;
  remark: string | null;
}

export interface OpenReceiptList {
  _id: string;
  list: OpenReceiptEntry[];
}

let last: Promise<unknown> = Promise.resolve();

/**
 * Changes the list of open receipts under the key; false when that failed. The list is read, changed and written
 * back whole, so one change waits for the other, and after a failed read nothing is written: it would drop the
 * other slots. A change that comes after its account was signed out is dropped, for the keys of two accounts are
 * the same.
 */
export function changeOpenReceipts(
  key: string,
  change: (list: OpenReceiptEntry[]) => OpenReceiptEntry[],
): Promise<boolean> {
  const store = CacheStore.instance;
  const turn = last.then(async () => {
    try {
      const stored = await CacheStore.getCacheData<OpenReceiptList>(key);
      if (!store || store !== CacheStore.instance) return false;
      const list = change((stored?.data?.list ?? []).filter(entry => !!entry));
      return !!(await CacheStore.addCacheData(key, { _id: key, list } satisfies OpenReceiptList));
    } catch (error) {
      Logger.warn('open receipts not kept', error);
      return false;
    }
  });
  last = turn;
  return turn;
}
