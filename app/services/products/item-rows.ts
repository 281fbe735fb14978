import type { ItemRecord } from '../../../contracts/rules';
import type { LocalDatabase } from '../../core/database';

export interface Range {
  startkey: string;
  endkey: string;
  skip: number;
  contains?: readonly string[];
}

const LARGEST_READ = 1000;

/**
 * The products of a view from a place on, each with the place right behind it. They are read in portions that grow:
 * whoever wants a page stops early, and whoever looks for few among many doesn't ask a hundred times.
 */
export async function* rowsFrom(db: LocalDatabase, view: string, range: Range, firstRead?: number) {
  let { startkey, skip } = range;
  // Some rows are always passed over, and a second question costs more than a few rows too many.
  for (let limit = firstRead && Math.ceil(firstRead * 1.25); ; limit = limit && Math.min(limit * 4, LARGEST_READ)) {
    // Whole documents cost the host less than the summaries that it would have to make of them.
    const { rows } = await db.query<ItemRecord>(view, { ...range, startkey, skip, limit, include_docs: true });
    for (const row of rows) {
      skip = row.key === startkey ? skip + 1 : 1;
      startkey = row.key;
      yield { row, place: { startkey, skip } };
    }
    if (!limit || rows.length < limit) return;
  }
}
