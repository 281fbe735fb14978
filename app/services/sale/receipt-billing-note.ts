import type { CloudWrite } from '../../../contracts/cloud';
import { collectionOf, keyOf, toNumber, toSatang, withoutNoise, type DocumentLink } from '../../../contracts/rules';
import type { CloudDatabase } from '../../core/cloud';

/** Who owes how much, and for what. */
interface Terms {
  to?: { _id?: string } | null;
  grandTotal?: number | null;
  items?: readonly { _id?: string; unit?: { name?: string } | null; quantity?: number | null }[];
}

interface BilledReceipt extends Terms {
  _id: string;
  documentNo?: string;
  billingNote?: { _id?: string } | null;
}

interface Note extends Terms {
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

/** The writes that tie a restored receipt to its billing note again, or why the note can't take it any more. */
export async function linkBillingNote(
  dbCloud: CloudDatabase,
  receipt: BilledReceipt,
  createdAt: string,
): Promise<CloudWrite[] | 'billing_note_closed' | 'billing_note_changed'> {
  const { _id, documentNo, billingNote } = receipt;
  const id = billingNote?._id;
  if (!id) return [];
  const note = await dbCloud.getDataOnCloud<Note>(collectionOf(id), keyOf(id));
  if (!note || note._deleted || note.status === 'canceled' || (note.receipt?._id || _id) !== _id)
    return 'billing_note_closed';
  return termsOf(note) === termsOf(receipt)
    ? linking(id, note, { _id, documentNo, createdAt })
    : 'billing_note_changed';
}

/** A receipt may have joined lines of its note. */
function termsOf({ to, grandTotal, items = [] }: Terms): string {
  const goods = new Map<string, number>();
  for (const { _id, unit, quantity } of items) {
    const key = `${_id} ${unit?.name}`;
    if (_id) goods.set(key, withoutNoise((goods.get(key) ?? 0) + toNumber(quantity)));
  }
  return JSON.stringify([to?._id || '', toSatang(toNumber(grandTotal)), [...goods].sort()]);
}

function linking(id: string, { $syncedAt = null }: Note, receipt: DocumentLink | null): CloudWrite[] {
  const place = { collection: collectionOf(id), key: keyOf(id) };
  return [
    { ...place, kind: 'expect', fields: { $syncedAt } },
    { ...place, kind: 'merge', fields: { receipt } },
  ];
}
