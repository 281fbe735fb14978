/*
 * Turns a stored document into a cloud write that sets the record, leaving the local database's
 * revision and attachments behind.
 */
import type { CloudWrite } from '../../../contracts/cloud';
import type { StoredDocument } from '../../../contracts/database';
import { collectionOf, keyOf } from '../../../contracts/rules';

/** A new record as a whole. */
export function cloudCopy({ _rev, _attachments, ...fields }: StoredDocument): CloudWrite {
  return { collection: collectionOf(fields._id), key: keyOf(fields._id), kind: 'set', fields };
}
