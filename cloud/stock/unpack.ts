import { MAIN_BRANCH, keyOf, type ItemRecord } from '../../contracts/rules';
import { OWN, type Changes } from '../documents/changes';
import { LOTS, branchOf, lotsOf, type Lot } from './lots';
import { recordUnpacking } from './movements';
import { unpackInto } from './unpacking';

/** What was done for a request, by the lot's key: enough to know the same request again and repeat its answer. */
const UNPACKED = `${OWN}unpacked`;

interface Unpacked {
  /** The version of the lot that the request showed. */
  version: string;
  changed: string[];
}

/** Covers a lot of goods sold beyond the stock from the product's other units; answers the ids of all changed lots. */
export async function unpack(changes: Changes, sent: Lot): Promise<string[]> {
  const key = keyOf(sent._id) ?? '';
  const version = sent.$updatedAt ?? '';
  const done = await changes.get<Unpacked>(UNPACKED, key);
  if (version && done?.version === version) return done.changed;
  const negative = await changes.get<Lot>(LOTS, key);
  if (!negative?.itemId || negative._deleted) return [];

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
  for (const { unit, quantity } of sums) await recordUnpacking(changes, negative, unit, quantity);
  const ids = changed.map(lot => lot._id);
  if (ids.length) await changes.put<Unpacked>(UNPACKED, key, { version, changed: ids });
  return ids;
}
