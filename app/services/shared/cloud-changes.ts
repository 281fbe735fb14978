import { type CloudWrite, type FieldMap, increment, removal } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';

/** Fields that belong to the copy on one computer, or that the server stamps itself. */
const OWN_FIELDS = new Set(['_id', '_rev', '_attachments', '$syncedAt']);

/**
 * What the cloud is told of a changed record: the fields that changed, and an amount as its difference. Two tills
 * that sell from one lot at the same time both count.
 */
export function cloudChange(before: StoredDocument, after: StoredDocument, amounts: string[] = []): CloudWrite[] {
  const fields: FieldMap = {};
  for (const name of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (OWN_FIELDS.has(name) || isSame(before[name], after[name])) continue;
    if (amounts.includes(name)) fields[name] = increment(Number(after[name] ?? 0) - Number(before[name] ?? 0));
    else fields[name] = after[name] === undefined ? removal() : after[name];
  }
  if (!Object.keys(fields).length) return [];
  return [{ ...cloudPlace(after._id), kind: 'update', fields }];
}

/** A new record as a whole. */
export function cloudCopy(record: StoredDocument): CloudWrite {
  const { _rev, _attachments, ...fields } = record;
  return { ...cloudPlace(record._id), kind: 'set', fields };
}

/** An id is the collection, a colon and the key of the record's cloud copy. */
export function cloudPlace(id: string): { collection: string; key: string } {
  const colon = id.indexOf(':');
  return { collection: id.slice(0, colon), key: id.slice(colon + 1) };
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);
