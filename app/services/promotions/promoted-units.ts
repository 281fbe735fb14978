import type { UnitRecord } from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../../core/cloud';
import type { LocalDatabaseApi } from '../../core/database';
import { Logger } from '../../core/logger';
import { withinTime } from '../../platform/waiting';
import type { Stored } from '../shared';
import { PROMOTIONS, type PromotionRecord } from './promotion-services';
import { statusOn } from './promotion-status';

type Entry = PromotionRecord['items'][number] & { unit?: UnitRecord | null };

const PULL_LIMIT = 5000;

export const promotedUnitKey = (itemId: string, unitName?: string): string => `${itemId}_${unitName}`;

/**
 * A promotion knows a unit by its name. These are the promotions, not yet over, as they must be once that unit has a new
 * name or, without one, is gone: otherwise they would end unnoticed, and pass to the next unit that is called so.
 */
export async function promotionsFollowing(
  db: LocalDatabaseApi,
  dbCloud: CloudDatabaseApi,
  itemId: string,
  unitName: string | undefined,
  name?: string,
): Promise<Stored<PromotionRecord>[]> {
  if (name === unitName) return [];
  const isOfIt = ({ _id, unit }: Entry) => _id === itemId && unit?.name === unitName;
  const renamed = (entry: Entry) => ({
    ...entry,
    key: promotedUnitKey(itemId, name),
    unitName: name,
    unit: { ...entry.unit, name },
  });
  const follow = (entries: Entry[]) =>
    entries.flatMap<Entry>(entry => (!isOfIt(entry) ? entry : name ? renamed(entry) : []));

  await pullPromotions(db, dbCloud);
  const { rows } = await db.get<Stored<PromotionRecord>>(PROMOTIONS);
  return rows.flatMap(({ doc }) => {
    if (!doc || statusOn(new Date(), doc) === 'completed') return [];
    const { items = [], secondaryItems } = doc;
    if (![...items, ...(secondaryItems ?? [])].some(isOfIt)) return [];
    return { ...doc, items: follow(items), secondaryItems: secondaryItems && follow(secondaryItems) };
  });
}

/** Their products are written as a whole: a copy from this till's start would undo what others have changed since. */
async function pullPromotions(db: LocalDatabaseApi, dbCloud: CloudDatabaseApi): Promise<void> {
  try {
    const since = (await db.getAppDatabase(PROMOTIONS))?.$syncedAt ?? '';
    await withinTime(PROMOTIONS, PULL_LIMIT, dbCloud.sync(PROMOTIONS, [['$syncedAt', '>', since]]));
  } catch (error) {
    Logger.warn('promotions not fetched', error);
  }
}
