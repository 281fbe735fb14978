import type { DocumentSummary, StoredReceipt, StoredReceiptLine } from './records';

/** All goods that a receipt is paid for, also those inside merged billing notes. */
export const soldLines = (receipt: StoredReceipt): StoredReceiptLine[] =>
  [receipt, ...billedNotes(receipt)].flatMap(document => productLines(document) ?? []);

export const billedNotes = ({ itemType, items }: StoredReceipt): DocumentSummary[] =>
  itemType === 'document' && areRecords(items) ? (items as DocumentSummary[]) : [];

/**
 * The lines of a receipt over products; a receipt over other documents has none. Neither has one that can't be read:
 * it is stored as it came, for a sale must not be lost over its form.
 */
export function productLines({
  itemType,
  items,
}: {
  itemType?: string;
  items?: unknown;
}): StoredReceiptLine[] | undefined {
  return itemType !== 'document' && areRecords(items) && items.every(isLine)
    ? (items as StoredReceiptLine[])
    : undefined;
}

const isLine = ({ reports, stocks, useStocks }: Record<string, unknown>): boolean =>
  Array.isArray(reports ?? []) && areRecords(stocks ?? []) && areRecords(useStocks ?? []);

const areRecords = (list: unknown): list is Record<string, unknown>[] =>
  Array.isArray(list) && list.every(record => typeof record === 'object' && record !== null);
