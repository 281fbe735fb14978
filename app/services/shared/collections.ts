import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';
import { collectionOf, keyOf } from '../../../contracts/rules';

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

/** The cloud's copy of a new local record. */
export function cloudCopy({ _rev, _attachments, ...fields }: StoredDocument): CloudWrite {
  return { collection: collectionOf(fields._id), key: keyOf(fields._id), kind: 'set', fields };
}
