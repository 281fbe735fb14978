import type { Party } from '../../../contracts/rules';
import type { TradeDocument } from '../../core/documents';

/** Notes in one batch or merge. */
export const MAX_NOTES = 20;
/** More numbers than these don't fit a toast. */
const MAX_NAMED = 5;

type Note = Pick<TradeDocument, 'documentNo' | 'to'> & { items: readonly unknown[] };

export type MergeParties = Partial<Record<'from' | 'fromContact' | 'to' | 'toContact', Party>>;

/** Why these delivery notes can't be delivered as a batch, in words. */
export function deliveryComplaint(notes: readonly Note[], from: Party | undefined): string | undefined {
  if (!notes.length) return 'โปรดเลือกใบส่งสินค้าเพื่อจัดส่งสินค้า';
  if (!from?._id) return 'โปรดระบุข้อมูลผู้ออกเอกสาร';
  if (notes.length > MAX_NOTES) return `สามารถจัดส่งสินค้าจากใบส่งสินค้าได้สูงสุด ${MAX_NOTES} รายการ`;
  const empty = notes.filter(({ items }) => !items.length).map(({ documentNo }) => documentNo);
  if (!empty.length) return undefined;
  return `ไม่พบรายการสินค้าในใบส่งสินค้า ${empty.length > MAX_NAMED ? `${empty.length} รายการ` : empty.join(',')}`;
}

const NEEDED_PARTIES = [
  ['to', 'invalid_to'],
  ['toContact', 'invalid_to_contact'],
  ['from', 'invalid_from'],
  ['fromContact', 'invalid_from_contact'],
] as const;

/** Why these billing notes can't be merged: the end of the message's key, and the number that it names. */
export function mergeComplaint(
  notes: readonly Note[],
  parties: MergeParties,
): { key: string; value?: string } | undefined {
  const [first] = notes;
  if (!first) return { key: 'required_document' };
  if (notes.length > MAX_NOTES) return { key: 'max' };
  if (!first.to?._id) return { key: 'unknown_customer', value: first.documentNo };
  const stranger = notes.find(({ to }) => to?._id !== first.to?._id);
  if (stranger) return { key: 'match_customer', value: stranger.documentNo };
  const missing = NEEDED_PARTIES.find(([party]) => !parties[party]?._id);
  return missing && { key: missing[1] };
}
