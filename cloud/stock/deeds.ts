import { increment, type CloudWrite, type FieldMap } from '../../contracts/cloud';
import type { Deed } from '../../contracts/history';
import { changedFields } from '../../contracts/record-changes';
import { keyOf, toNumber, withoutNoise } from '../../contracts/rules';
import type { Changes } from '../documents/changes';
import { LOTS, type Lot, type SettledLot } from './lots';

/**
 * A settlement as a till keeps it, should the server lose it. One that was done again bears the stamp of that time, and
 * is then told without the making of its shortage lot.
 */
export async function settlementDeed(changes: Changes, settled: SettledLot): Promise<Deed> {
  const at = String((settled as FieldMap)['$syncedAt']);
  const writes: CloudWrite[] = [];
  const made: number[] = [];
  for (const { _id, quantity, negative } of settled.useStocks) {
    const place = { collection: LOTS, key: keyOf(_id) ?? '' };
    const shortage = negative ? await changes.get(LOTS, place.key) : undefined;
    if (shortage?.['$createdAt'] === at) {
      made.push(writes.length);
      writes.push({ ...place, kind: 'create', fields: { ...shortage, quantity: 0, negative, _deleted: false } });
    }
    writes.push({ ...place, kind: 'merge', fields: { quantity: increment(0 - toNumber(quantity)) } });
  }
  return { kind: 'deed', id: settled._id, at, writes, made, settled: { ...settled } };
}

/** What turns a lot into its new state, also when more or less is in it by then. */
export function lotWrite(before: Lot | undefined, after: Lot): CloudWrite {
  const place = { collection: LOTS, key: keyOf(after._id) };
  if (!before) return { ...place, kind: 'set', fields: { ...after } };
  const quantity = increment(withoutNoise(toNumber(after.quantity) - toNumber(before.quantity)));
  return { ...place, kind: 'merge', fields: { ...changedFields({ ...before }, { ...after }), quantity } };
}
