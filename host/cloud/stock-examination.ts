import { randomUUID } from 'node:crypto';
import { increment, type CloudWrite, type Condition } from '../../contracts/cloud';
import { ROUTES, type QueryAnswer } from '../../contracts/cloud-api';
import type { StockExamined } from '../../contracts/gateway';
import { sameValue } from '../../contracts/record-changes';
import {
  EXPIRED_DATE_STOCKS,
  MOST_NOTIFICATIONS,
  NOTIFICATIONS,
  OUT_OF_STOCKS,
  QUIET_HOURS,
  STOCK_ALERT_LISTS,
  STOCK_ALERT_RULES,
  createNotifications,
  hoursBetween,
  isStockNews,
  unitStocks,
  unreadCounter,
  type StockAlert,
  type StockAlertList,
  type StockAlerts,
  type StockCheck,
  type StockLot,
  type UnitStock,
} from '../../contracts/rules';
import type { Access } from './access';
import type { OutboxSender } from './outbox-sender';

/** Products that are gone through at a time: a scan passes through this thread and the database's, between two. */
const PORTION = 20;
const WRITES_AT_ONCE = 100;
const LAST = '\uffff';

const NOT_DELETED = { [OUT_OF_STOCKS]: '[103.003]', [EXPIRED_DATE_STOCKS]: '[103.002]' };

type Item = UnitStock['item'];

/** An entry that the bell may tell of. */
interface Due {
  collection: StockAlertList;
  key: string;
  entry: StockAlert;
  /** Empty for what has never been told. */
  toldAt: string;
}

/** One of a branch's two lists. */
interface List {
  name: StockAlertList;
  check: StockCheck;
  due: Due[];
}

/**
 * One pass through this computer's products and lots: keeps the branches' lists of units that run out and of lots that
 * expire in step with them, and has the bell tell of them.
 */
export class StockExamination {
  private readonly failures = new Map<string, StockExamined['failures'][number]>();

  constructor(
    private readonly access: Access,
    private readonly sender: OutboxSender,
  ) {}

  /** Rejects when the lists can't be read: written blindly, they would forget since when goods are short. */
  async run(branchIds: string[]): Promise<StockExamined> {
    const now = new Date();
    const utcOffsetMinutes = -now.getTimezoneOffset();
    const branches = await this.sender.store.read({ keys: branchIds });
    const checks = branchIds.map(branchId => {
      const inventoryStockMin = branches.find(({ _id }) => _id === branchId)?.['inventoryStockMin'] === true;
      return { branchId, inventoryStockMin, now, utcOffsetMinutes };
    });
    const lists = checks.flatMap(check => STOCK_ALERT_LISTS.map((name): List => ({ name, check, due: [] })));
    for (let after = ''; after !== LAST;) {
      const range = { startkey: after ? `${after}\0` : 'items:', endkey: `items:${LAST}`, limit: PORTION };
      const items = await this.sender.store.read<Item>(range);
      if (!after && !items.length) return { hasProducts: false, failures: [] };
      const last = items.length < PORTION ? LAST : items.at(-1)!._id;
      // By the range of their ids, so that the entries of removed products are found too.
      await this.examine(items, lists, [
        ['itemId', '>', after],
        ['itemId', '<=', last],
      ]);
      after = last;
    }
    for (const check of checks) {
      const due = lists.flatMap(list => (list.check === check ? list.due : []));
      if (due.length) await this.announce(due, check);
    }
    return { hasProducts: true, failures: [...this.failures.values()] };
  }

  private async examine(items: Item[], lists: List[], range: Condition[]): Promise<void> {
    const read = new Map<List, StockAlerts>();
    for (const list of lists) read.set(list, await this.read(list, range));
    // After the lists, so that what the server has just listed for a sale is never undone by lots from before it.
    const lots = await this.lotsOf(items);
    for (const [list, known] of read) {
      const { name: collection, check } = list;
      const stocks = items.flatMap(item => unitStocks(item, lots.get(item._id)!, check.branchId));
      const wanted = STOCK_ALERT_RULES[collection](stocks, known, check);
      const stale = [...known.keys()].filter(key => !wanted.has(key));
      const changed = [...wanted].filter(([key, entry]) => !sameValue(entry, known.get(key)));
      const deletions = stale.map((key): CloudWrite => ({ collection, key, kind: 'delete', fields: {} }));
      const sets = changed.map(([key, fields]): CloudWrite => ({ collection, key, kind: 'set', fields }));
      await this.write(NOT_DELETED[collection], deletions);
      await this.write('[103.001]', sets);
      list.due = mostDue([...list.due, ...dueOf(list, wanted, known)]);
    }
  }

  private async read({ name: collection, check }: List, range: Condition[]): Promise<StockAlerts> {
    const body = { collection, where: [...range, ['branch._id', '==', check.branchId]] };
    const { documents } = await this.access.json<QueryAnswer>(ROUTES.query, { body });
    return new Map(documents.map(({ key, data }) => [key, data as StockAlert]));
  }

  /** By product, with what sales hold back until the server has settled them. */
  private async lotsOf(items: Item[]): Promise<Map<string | undefined, StockLot[]>> {
    const prefixes = items.flatMap(({ _id }) => [`inventory_stocks:${_id}:`, `inventory_stocks:pending:${_id}:`]);
    const lots = new Map<string | undefined, StockLot[]>(items.map(({ _id }) => [_id, []]));
    for (const lot of await this.sender.store.read<StockLot>({ prefixes })) lots.get(lot.itemId)?.push(lot);
    return lots;
  }

  /** Past the outbox: no sale shall wait behind thousands of entries, and the next pass makes good what is lost. */
  private async write(code: string, all: CloudWrite[]): Promise<void> {
    for (let start = 0; start < all.length; start += WRITES_AT_ONCE) {
      const writes = all.slice(start, start + WRITES_AT_ONCE);
      await this.noting(code, writes, this.access.json(ROUTES.commit, { body: { id: randomUUID(), writes } }));
    }
  }

  private async announce(due: Due[], check: StockCheck): Promise<void> {
    const now = new Date();
    const entries = due.map(({ entry }) => entry);
    const notifications = createNotifications(entries, { ...check, now }, this.access.account.uid);
    const notifiedAt = now.toISOString();
    const writes = [
      ...notifications.map((fields): CloudWrite => ({
        collection: NOTIFICATIONS,
        key: fields.key,
        kind: 'set',
        fields,
      })),
      { ...unreadCounter(check.branchId), kind: 'merge', fields: { size: increment(due.length) } } satisfies CloudWrite,
      // An entry that new stock has taken off the list meanwhile comes back as a bare mark, which no list shows.
      ...due.map(({ collection, key }): CloudWrite => ({ collection, key, kind: 'merge', fields: { notifiedAt } })),
    ];
    await this.noting('[103.004]', writes, this.sender.write(writes, true));
  }

  /** The pass goes on after a write that has failed. */
  private async noting(code: string, writes: CloudWrite[], writing: Promise<unknown>): Promise<void> {
    await writing.catch(({ message }: Error) => {
      this.failures.set(code, { code, message, count: (this.failures.get(code)?.count ?? 0) + writes.length });
    });
  }
}

/** What is still on a list is told again, but not within the quiet hours after the server or another till has. */
function dueOf({ name: collection, check }: List, wanted: StockAlerts, known: StockAlerts): Due[] {
  return [...wanted].flatMap(([key, entry]) => {
    const toldAt = isStockNews(entry, known.get(key)) ? '' : (entry.notifiedAt ?? '');
    return hoursBetween(toldAt, check.now) <= QUIET_HOURS ? [] : { collection, key, entry, toldAt };
  });
}

/** Those that have waited longest: of a long list every entry gets its turn. */
const mostDue = (due: Due[]): Due[] =>
  due.sort((a, b) => (a.toldAt < b.toldAt ? -1 : a.toldAt > b.toldAt ? 1 : 0)).slice(0, MOST_NOTIFICATIONS);
