import type { CloudWrite, FieldMap } from '../../../contracts/cloud';

export const ITEMS = 'items';
export const ITEM_HISTORIES = 'item_histories';
export const INVENTORY_STOCKS = 'inventory_stocks';
export const CATEGORIES = 'categories';

/** Sorts after every key that begins with the same text. */
export const LAST = '\uffff';

/** A cloud record of a collection that has no local copy, such as a history: written once, under its own key. */
export function newCloudRecord(collection: string, record: FieldMap & { key: string }): CloudWrite {
  return { collection, key: record.key, kind: 'set', fields: record };
}
