import type { CloudWrite } from '../../../contracts/cloud';
import { collectionOf, keyOf, type DocumentLink } from '../../../contracts/rules';
import type { CloudDatabase } from '../../core/cloud';

interface BilledReceipt {
  _id: string;
  documentNo?: string;
  billingNote?: { _id?: string } | null;
}

interface Note {
  $syncedAt?: string | null;
  _deleted?: boolean;
  status?: string;
  receipt?: DocumentLink | null;
}

/** The writes that let a receipt's billing note be settled anew. None when the note names another receipt. */
export async function freeBillingNote(dbCloud: CloudDatabase, receipt: BilledReceipt): Promise<CloudWrite[]> {
  const id = receipt.billingNote?._id;
  if (!id) return [];
  const note = await dbCloud.getDataOnCloud<Note>(collectionOf(id), keyOf(id));
  return note?.receipt?._id === receipt._id ? linking(id, note, null) : [];
}

/** The writes that tie a restored receipt to its billing note again. Nothing when the note can't take it any more. */
export async function linkBillingNote(
  dbCloud: CloudDatabase,
  { _id, documentNo, billingNote }: BilledReceipt,
  createdAt: string,
): Promise<CloudWrite[] | undefined> {
  const id = billingNote?._id;
  if (!id) return [];
  const note = await dbCloud.getDataOnCloud<Note>(collectionOf(id), keyOf(id));
  if (!note || note._deleted || note.status === 'canceled' || (note.receipt?._id || _id) !== _id) return undefined;
  return linking(id, note, { _id, documentNo, createdAt });
}

function linking(id: string, { $syncedAt = null }: Note, receipt: DocumentLink | null): CloudWrite[] {
  const place = { collection: collectionOf(id), key: keyOf(id) };
  return [
    { ...place, kind: 'expect', fields: { $syncedAt } },
    { ...place, kind: 'merge', fields: { receipt } },
  ];
}
