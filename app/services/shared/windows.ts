import type { Condition } from '../../../contracts/cloud';
import type { CloudDatabaseApi, CloudSnapshot } from '../../core/cloud';

export const WINDOW_PAGE_SIZE = 50;

/** Every record of one window of time in the order of a date, read page by page: no single query is unbounded. */
export async function readWindow<Doc>(
  cloud: CloudDatabaseApi,
  collection: string,
  conditions: Condition[],
  field: string,
  isDescending = false,
): Promise<CloudSnapshot<Doc>[]> {
  const found: CloudSnapshot<Doc>[] = [];
  for (;;) {
    const { docs } = await cloud.getDataListOnCloud<Doc>(collection, conditions, selection => {
      const page = selection.orderBy(field, isDescending ? 'desc' : 'asc').limit(WINDOW_PAGE_SIZE);
      return found.length ? page.startAfter(found.at(-1)) : page;
    });
    found.push(...docs);
    if (docs.length < WINDOW_PAGE_SIZE) return found;
  }
}

/**
 * What was read of windows that ended before today: nothing is added to them any more. Belongs to one account and
 * is forgotten with it.
 */
export class FinishedWindows<Doc> {
  private owner: string | undefined;
  private readonly windows = new Map<string, Doc[]>();

  constructor(private readonly account: () => string | undefined) {}

  async read(key: string, end: Date | undefined, load: () => Promise<Doc[]>): Promise<Doc[]> {
    const known = this.ofAccount().get(key);
    if (known) return known;
    const owner = this.owner;
    const docs = await load();
    if (end && end < startOfToday() && owner === this.account()) this.ofAccount().set(key, docs);
    return docs;
  }

  private ofAccount(): Map<string, Doc[]> {
    const account = this.account();
    if (account !== this.owner) this.windows.clear();
    this.owner = account;
    return this.windows;
  }
}

export function startOfToday(): Date {
  const today = new Date();
  today.setHours(0, 0, 0, 0);
  return today;
}

/** The same time of day, a number of calendar days later. */
export function addDays(date: Date, days: number): Date {
  const later = new Date(date);
  later.setDate(later.getDate() + days);
  return later;
}
