import { type CloudWrite, type FieldMap, increment, removal } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';
import { sameValue } from '../../../contracts/record-changes';
import { collectionOf, keyOf, toNumber, withoutNoise } from '../../../contracts/rules';

/** Fields that belong to the copy on one computer, or that the server stamps itself. */
const OWN_FIELDS = new Set(['_id', '_rev', '_attachments', '$syncedAt']);

/**
 * What the cloud is told of a changed record: the fields that changed, and an amount as its difference. Two tills
 * that sell from one lot at the same time both count.
 */
export function cloudChange(before: StoredDocument, after: StoredDocument, amounts: string[] = []): CloudWrite[] {
  const fields: FieldMap = {};
  for (const name of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (OWN_FIELDS.has(name) || sameValue(before[name], after[name])) continue;
    if (amounts.includes(name)) fields[name] = increment(withoutNoise(toNumber(after[name]) - toNumber(before[name])));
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

const cloudPlace = (id: string) => ({ collection: collectionOf(id), key: keyOf(id) });
