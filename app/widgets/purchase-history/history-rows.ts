import { format } from 'date-fns';
import { readDate } from '../../core/utils';
import type { CustomerHistory } from '../../services/people';

type PurchasedLine = NonNullable<CustomerHistory['items']>[number];

/** `index` is the place of the purchase among the histories. */
export type PurchaseRow = CustomerHistory & { isItem: false; index: number; date: string; isGroupBy: boolean };
export type LineRow = PurchasedLine & { isItem: true; index: number; no: number; isLatest: boolean };
export type HistoryRow = PurchaseRow | LineRow;

/** Each purchase followed by its lines; `isGroupBy` marks the first purchase of a day. */
export function historyRows(histories: readonly (CustomerHistory | null | undefined)[]): HistoryRow[] {
  let lastDate: string | undefined;
  return histories.flatMap((history, index) => {
    const time = readDate(history?.createdAt);
    const items = history?.items;
    if (!time || !items?.length) return [];
    const date = format(time, 'yyyyMMdd');
    const purchase: PurchaseRow = { ...history, isItem: false, index, date, isGroupBy: date !== lastDate };
    lastDate = date;
    const lines = items.flatMap((line, place): LineRow[] =>
      line ? [{ ...line, isItem: true, index, no: place + 1, isLatest: place === items.length - 1 }] : [],
    );
    return [purchase, ...lines];
  });
}
