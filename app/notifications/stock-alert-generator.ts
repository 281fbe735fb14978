import { Injectable, inject } from '@angular/core';
import { increment, type CloudWrite, type Condition } from '../../contracts/cloud';
import { sameValue } from '../../contracts/record-changes';
import {
  EXPIRED_DATE_STOCKS,
  MOST_NOTIFICATIONS,
  NOTIFICATIONS,
  OUT_OF_STOCKS,
  STOCK_ALERT_LISTS,
  STOCK_ALERT_RULES,
  createNotifications,
  isStockNews,
  unitStocks,
  unreadCounter,
  type StockAlert,
  type StockAlertList,
  type StockAlerts,
  type StockCheck,
  type UnitStock,
} from '../../contracts/rules';
import { CloudDatabase } from '../core/cloud';
import { LocalDatabase } from '../core/database';
import { Logger } from '../core/logger';
import { AppServices } from '../platform/host';
import { ShopServices } from '../services/people';
import { groupByProduct, ITEMS, LAST, report } from '../services/shared';
import { StockInventoryServices } from '../services/stock';

/** A branch is examined, and the bell repeats itself, only after more whole hours than these. */
const QUIET_HOURS = 12;
const HOUR = 60 * 60 * 1000;

/** Products that are gone through at a time. The counter is open meanwhile: a scan gets its turn between two. */
const PORTION = 100;
const WRITES_AT_ONCE = 100;

const NOT_DELETED = { [OUT_OF_STOCKS]: '[103.003]', [EXPIRED_DATE_STOCKS]: '[103.002]' };

interface Branch {
  _id: string;
  inventoryStockMin?: unknown;
}

/** Some products in the order of their ids, and the range of ids that they stand for, removed products included. */
interface Portion {
  items: UnitStock['item'][];
  range: Condition[];
}

/** An entry that the bell may tell of. */
interface Due {
  key: string;
  entry: StockAlert;
  /** Empty for what has never been told. */
  toldAt: string;
}

/** A branch's examination while it is under way. */
interface Examination {
  check: StockCheck;
  due: Map<StockAlertList, Due[]>;
}

/**
 * Goes through the shop's stock after a start: keeps each branch's lists of units that run out and of lots that expire
 * in step with it, and has the bell tell of them.
 */
@Injectable({ providedIn: 'root' })
export class StockAlertGenerator {
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  private readonly shop = inject(ShopServices);
  private readonly stock = inject(StockInventoryServices);

  /** Examines the branches that are due. Never rejects: a branch that fails stays due. */
  async outOfStocksAndExpiredDateStocks(): Promise<void> {
    if (!this.db.userUID || this.app.appStage.stage !== 'online') return;
    try {
      const branches = (await this.shop.getBranches()) as Partial<Branch>[];
      const due = branches.filter(
        (branch): branch is Branch => !!branch._id && !this.isCheckedInLocal(branch._id, QUIET_HOURS),
      );
      if (due.length) await this.outOfStocksAndExpiredDateStocksRoute(STOCK_ALERT_LISTS, due);
    } catch (error) {
      Logger.warn('The stock could not be examined', error);
    }
  }

  /** False when the branch was not examined on this computer within so many whole hours. */
  isCheckedInLocal(branchId: string, hours: number): { diff: number; hours: number } | false {
    const diff = hoursBetween(localStorage.getItem(stampKey(branchId)), new Date());
    return diff <= hours && { diff, hours };
  }

  /** Reads products and lots once for all the branches. */
  async outOfStocksAndExpiredDateStocksRoute(lists: readonly StockAlertList[], branches: Branch[]): Promise<void> {
    const account = this.db.userUID ?? '';
    const examinations = new Set(branches.map(begin));
    let products = 0;
    for await (const portion of this.portions()) {
      products += portion.items.length;
      if (!products) return;
      await this.examine(account, portion, lists, examinations);
      if (!examinations.size) return;
    }
    for (const examination of examinations) {
      await this.announce(account, examination);
      this.updateIsCheckedInLocal(examination.check.branchId);
    }
  }

  private updateIsCheckedInLocal(branchId: string): void {
    localStorage.setItem(stampKey(branchId), new Date().toISOString());
  }

  private async *portions(): AsyncGenerator<Portion> {
    const database = this.db.instance;
    for (let after = ''; database;) {
      const { rows } = await database.allDocs<UnitStock['item']>({
        startkey: after ? `${after}\0` : `${ITEMS}:`,
        endkey: `${ITEMS}:${LAST}`,
        limit: PORTION,
        include_docs: true,
      });
      const isLast = rows.length < PORTION;
      const last = isLast ? LAST : rows.at(-1)!.id;
      const range: Condition[] = [
        ['itemId', '>', after],
        ['itemId', '<=', last],
      ];
      yield { items: rows.flatMap(({ doc }) => doc ?? []), range };
      if (isLast) return;
      after = last;
    }
  }

  /** A branch whose lists can't be read is taken out: written blindly, they would forget since when goods are short. */
  private async examine(
    account: string,
    { items, range }: Portion,
    lists: readonly StockAlertList[],
    examinations: Set<Examination>,
  ): Promise<void> {
    const read: [Examination, StockAlertList, StockAlerts][] = [];
    for (const examination of examinations)
      try {
        for (const list of lists) read.push([examination, list, await this.read(list, examination.check, range)]);
      } catch (error) {
        Logger.warn('The stock alerts could not be read', examination.check.branchId, error);
        examinations.delete(examination);
      }
    // After the lists, so that what the server has just listed for a sale is never undone by lots from before it.
    const lots = groupByProduct(await this.stock.getItemStocks(items.map(({ _id }) => _id)));
    for (const [examination, list, known] of read) {
      if (!examinations.has(examination)) continue;
      const { check, due } = examination;
      const stocks = items.flatMap(item => unitStocks(item, lots.get(item._id) ?? [], check.branchId));
      const wanted = STOCK_ALERT_RULES[list](stocks, known, check);
      const changed = [...wanted].filter(([key, entry]) => !sameValue(entry, known.get(key)));
      const sets = changed.map(([key, fields]): CloudWrite => ({ collection: list, key, kind: 'set', fields }));
      const stale = [...known.keys()].filter(key => !wanted.has(key));
      const deletions = stale.map((key): CloudWrite => ({ collection: list, key, kind: 'delete', fields: {} }));
      for (const writes of batches(deletions)) await this.commit(account, NOT_DELETED[list], writes);
      for (const writes of batches(sets)) await this.commit(account, '[103.001]', writes);
      due.set(list, mostDue([...(due.get(list) ?? []), ...dueOf(wanted, known, check.now)]));
    }
  }

  private async read(list: StockAlertList, { branchId }: StockCheck, range: Condition[]): Promise<StockAlerts> {
    const { docs } = await this.cloud.getDataListOnCloud<StockAlert>(list, [...range, ['branch._id', '==', branchId]]);
    return new Map(docs.map(doc => [doc.key, doc.data()!]));
  }

  private async announce(account: string, { check, due }: Examination): Promise<void> {
    const told = [...due].flatMap(([collection, entries]) => entries.map(entry => ({ collection, ...entry })));
    if (!told.length) return;
    const now = new Date();
    const entries = told.map(({ entry }) => entry);
    const notifications = createNotifications(entries, { ...check, now }, account);
    const notifiedAt = now.toISOString();
    await this.commit(account, '[103.004]', [
      ...notifications.map((fields): CloudWrite => ({
        collection: NOTIFICATIONS,
        key: fields.key,
        kind: 'set',
        fields,
      })),
      { ...unreadCounter(check.branchId), kind: 'merge', fields: { size: increment(told.length) } },
      // An entry that new stock has taken off the list meanwhile comes back as a bare mark, which no list shows.
      ...told.map(({ collection, key }): CloudWrite => ({ collection, key, kind: 'merge', fields: { notifiedAt } })),
    ]);
  }

  private async commit(account: string, code: string, writes: CloudWrite[]): Promise<void> {
    if (this.db.userUID !== account || !this.db.instance) throw new Error('The account has signed out.');
    await this.cloud.commit(writes).catch((error: unknown) => report(code, error, { count: writes.length }));
  }
}

function begin({ _id, inventoryStockMin }: Branch): Examination {
  const now = new Date();
  const utcOffsetMinutes = -now.getTimezoneOffset();
  return {
    check: { branchId: _id, inventoryStockMin: inventoryStockMin === true, now, utcOffsetMinutes },
    due: new Map(),
  };
}

/** What the server or another till has told of within the quiet hours is not said again. */
function dueOf(wanted: StockAlerts, known: StockAlerts, now: Date): Due[] {
  return [...wanted].flatMap(([key, entry]) => {
    const toldAt = isStockNews(entry, known.get(key)) ? '' : (entry.notifiedAt ?? '');
    return hoursBetween(toldAt, now) <= QUIET_HOURS ? [] : { key, entry, toldAt };
  });
}

/** Those that have waited longest: of a long list every entry gets its turn. */
const mostDue = (due: Due[]): Due[] =>
  due.sort((a, b) => (a.toldAt < b.toldAt ? -1 : a.toldAt > b.toldAt ? 1 : 0)).slice(0, MOST_NOTIFICATIONS);

/** Whole hours, before or after; not a number without a time. */
const hoursBetween = (time: string | null, now: Date): number =>
  Math.trunc(Math.abs(now.getTime() - Date.parse(time ?? '')) / HOUR);

const stampKey = (branchId: string) => `out_of_stocks_and_expired_date_stocks_${branchId}`;

function* batches(writes: CloudWrite[]): Generator<CloudWrite[]> {
  for (let start = 0; start < writes.length; start += WRITES_AT_ONCE) yield writes.slice(start, start + WRITES_AT_ONCE);
}
