import { randomUUID } from 'node:crypto';
import type { Deed } from '../../contracts/history';
import { MAIN_BRANCH, keyOf, type ItemRecord } from '../../contracts/rules';
import { OWN, type Changes } from '../documents/changes';
import { COMMITS, type Applied } from '../documents/documents';
import { lotWrite } from './deeds';
import { LOTS, branchOf, lotsOf, type Lot } from './lots';
import { recordUnpacking } from './movements';
import { unpackInto } from './unpacking';

/** What was done for a request, by the lot's key: enough to know the same request again and repeat its answer. */
const UNPACKED = `${OWN}unpacked`;

interface Unpacked {
  /** The version of the lot that the request showed. */
  version: string;
  /** The ids of all changed lots. */
  changed: string[];
  deed?: Deed;
}

/** Covers a lot of goods sold beyond the stock from the product's other units. */
export async function unpack(changes: Changes, sent: Lot): Promise<Omit<Unpacked, 'version'>> {
  const key = keyOf(sent._id) ?? '';
  const version = sent.$updatedAt ?? '';
  const done = await changes.get<Unpacked>(UNPACKED, key);
  if (version && done?.version === version) return done;
  const negative = await changes.get<Lot>(LOTS, key);
  if (!negative?.itemId || negative._deleted) return { changed: [] };

  const lots = await lotsOf(changes, negative.itemId, branchOf(negative) ?? MAIN_BRANCH);
  const item = await changes.get<ItemRecord>('items', keyOf(negative.itemId) ?? '');
  const { changed, rest, sums } = unpackInto(negative, lots, item?.units ?? []);
  if (rest) {
    const { itemId, unitId, unitName } = negative;
    const _id = `${LOTS}:${itemId}:${branchOf(negative) ?? MAIN_BRANCH}:${unitId || unitName}:${changes.stamp}:0`;
    changed.push({ ...rest, _id, createdAt: changes.stamp, $createdAt: changes.stamp });
  }
  for (const lot of changed)
    await changes.put(LOTS, keyOf(lot._id) ?? '', { ...lot, $updatedAt: changes.updatedAt(lot) });
  const before = new Map([negative, ...lots].map(lot => [lot._id, lot]));
  const writes = changed.map(lot => lotWrite(before.get(lot._id), lot));
  for (const { unit, quantity } of sums) writes.push(await recordUnpacking(changes, negative, unit, quantity));
  if (!changed.length) return { changed: [] };
  // Should a till send it again, it is known like a commit.
  const deed: Deed = { kind: 'deed', id: randomUUID(), at: changes.stamp, writes, made: [] };
  await changes.put<Applied>(COMMITS, deed.id, { stamp: changes.stamp });
  return changes.put<Unpacked>(UNPACKED, key, { version, changed: changed.map(lot => lot._id), deed });
}
