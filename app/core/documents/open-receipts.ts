import type { DocumentSummary, Party, StoredBillPrice } from '../../../contracts/rules';
import { Logger } from '../logger';
import type { StoredLine } from './trade-document';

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

/** The account's lasting cache, as far as the open receipts need it. */
export interface OpenReceiptCache {
  getCacheData(key: string): Promise<{ data?: unknown } | null>;
  addCacheData(key: string, data: unknown): Promise<unknown>;
}

let last: Promise<unknown> = Promise.resolve();

/**
 * Changes the list of open receipts under the key. The list is read, changed and written back whole, so one
 * change waits for the other, and after a failed read nothing is written: it would drop the other slots.
 */
export function changeOpenReceipts(
  cache: OpenReceiptCache,
  key: string,
  change: (list: OpenReceiptEntry[]) => OpenReceiptEntry[],
): Promise<boolean> {
  const turn = last.then(async () => {
    try {
      const stored = (await cache.getCacheData(key))?.data as OpenReceiptList | undefined;
      const list = change((stored?.list ?? []).filter(entry => !!entry));
      await cache.addCacheData(key, { _id: key, list } satisfies OpenReceiptList);
      return true;
    } catch (error) {
      Logger.warn('open receipts not kept', error);
      return false;
    }
  });
  last = turn;
  return turn;
}
