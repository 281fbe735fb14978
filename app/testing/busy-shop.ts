/*
 * Drives three tills with seeded random deeds and keeps its own books of what should come out, to
 * be compared with the stores afterwards. A run is opened, stepped as often as wanted, brought
 * together and closed. In a step the tills act at the same time, and they share the list of sales,
 * so two of them can work on the same receipt. Lines are cut, answers get lost and tills end after
 * a few writes; where the outcome can't be known, the sale is marked as contested instead of being
 * given one certain status.
 */
import { ErrorHandler, type Provider } from '@angular/core';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { vi } from 'vitest';
import { isOfBranch, MAIN_BRANCH, withoutNoise, type StoredReceipt, type UnitRecord } from '../../contracts/rules';
import { CloudLink } from '../core/cloud';
import { PosItem, Receipt } from '../core/documents';
import { fillModel } from '../core/records';
import { AppServices } from '../platform/host';
import { ReceiptServices, Settlement } from '../services/sale';
import { StockInventoryServices, StockOperations } from '../services/stock';
import { InventoryBalanceSnapshotService } from '../services/stock-card';
import { provideAppStore } from '../store';
import { InventoryActions } from '../store/inventory';
import { BOX, type Product, type Till } from './counter';
import { SuddenTill } from './sudden-till';
import { openTestShop, type ShopOptions, type TestShop } from './test-shop';

/**
 * A box holds 10 tablets at 7 each, which matches its own cost of 70.
 */
export const UNITS: UnitRecord[] = [BOX, { _id: 'item_units:tablet', name: 'เม็ด', contains: 1, costPerUnit: 7 }];
export const BRANCHES = [
  { _id: MAIN_BRANCH, name: 'ร้านยา' },
  { _id: 'contacts:second', name: 'สาขาสอง' },
];
/** Of the second one, every sale stands in a drug register. */
export const PRODUCTS = [0, 1, 2].map((index): Product => ({
  _id: `items:2026-05-01T00:00:00.00${index}`,
  type: 'item',
  name: `Medicine ${index}`,
  displayName: `Medicine ${index}`,
  units: UNITS,
  reports: index === 1 ? ['report11'] : [],
}));
/**
 * The empty place stands for a sale without a named buyer, one in three on average.
 */
const BUYERS = [undefined, { _id: 'customers:1', name: 'สมชาย' }, { _id: 'customers:2', name: 'สมหญิง' }];

/**
 * One entry of the books, shared by all tills and changed in place by undo.
 */
export interface Sale {
  id: string;
  total: number;
  buyer?: string;
  lines: { goods: string; quantity: number; isRegistered: boolean }[];
  /**
   * The last change that a till reported as done; a failed attempt leaves it as it was.
   */
  status: string;
  /** What its status may be when nobody can know who was first, or whether a change that was cut off has arrived. */
  possible: Set<string>;
  /**
   * Once true it stays true: two tills overlapped on this sale, or one ended or was offline during
   * a change. From then on only the set of possible statuses can be relied on.
   */
  isContested?: boolean;
  /**
   * True while a till is cancelling or restoring the sale, so that a second one can notice the
   * overlap.
   */
  isInWork?: boolean;
}

/** A number from 0 to below a limit. */
type Pick = (below: number) => number;

/** The same numbers at every run. */
function numbers(seed: number): Pick {
  // The 1 keeps seed 0 from starting at zero, where multiplying would yield zero for good.
  let state = seed * 7919 + 1;
  return below => {
    // The product stays far below 2^53, so it is exact. The quotient is below 1, so the limit
    // itself is never returned, and a limit of 0 gives 0, which callers use on empty lists.
    state = (state * 48271) % 2147483647;
    return Math.floor((state / 2147483647) * below);
  };
}

/** One product in one unit in one branch. */
export const goodsOf = (itemId?: string | null, unitName?: string | null, branchId?: string | null): string =>
  `${itemId} ${unitName} ${branchId}`;

/**
 * Three tills of two branches at which everybody does at the same time whatever comes to mind, over bad lines and with
 * computers that end in the middle of it. Remembers by itself what was sold and stocked.
 */
export class BusyShop {
  readonly sales: Sale[] = [];
  /** Goods that came in and were carried from branch to branch; what was sold is not taken off. */
  readonly stocked = new Map<string, number>();
  /** What happened, to be read when something is wrong in the end. */
  readonly story: string[] = [];
  /**
   * The position in this list decides a till's user and branch, and names it in the story.
   */
  readonly tills: SuddenTill[] = [];

  /**
   * Shares are weights, here 100 in all: a draw from 0 to 32 sells, 33 to 50 undoes a sale, and so
   * on down the list. Lines are restored more often than cut, so that work gets through. The last
   * deed lets the till end in the middle of a sale or, one time in three, of an undo.
   */
  private readonly deeds: [share: number, deed: (till: SuddenTill, pick: Pick) => unknown][] = [
    [33, (till, pick) => this.sell(till, pick)],
    [18, (till, pick) => this.undo(till, pick)],
    [18, (till, pick) => this.keepStock(till, pick)],
    [4, (till, pick) => this.readCard(till, pick)],
    [3, (till, pick) => this.sendAgain(till, pick)],
    [4, till => this.pull(till).catch(() => undefined)],
    [4, ({ network }) => network.cut()],
    [6, ({ network }) => network.restore()],
    [3, ({ network }) => (network.losesAnswers = !network.losesAnswers)],
    [2, ({ network }) => (network.deliveries = network.deliveries === 1 ? 3 : 1)],
    [3, till => this.restart(till)],
    [2, (till, pick) => (pick(3) ? this.sell(till, pick, true) : this.undo(till, pick, true))],
  ];

  /**
   * Private because a usable shop needs asynchronous preparation, which open does.
   */
  private constructor(
    readonly shop: TestShop,
    private readonly pick: Pick,
  ) {}

  /**
   * Products and lots come first, so that the first pull of each till finds them. Each of the 12
   * combinations of product, unit and branch gets 3 to 17 pieces.
   */
  static async open(seed: number, options?: ShopOptions): Promise<BusyShop> {
    const busy = new BusyShop(await openTestShop(options), numbers(seed));
    const { shop, pick, tills } = busy;
    await shop.db.commit(PRODUCTS);
    for (const item of PRODUCTS)
      for (const unit of UNITS) for (const branch of BRANCHES) await busy.add(shop, item, unit, branch, 3 + pick(15));
    while (tills.length < 3) {
      const providers = [
        { provide: ErrorHandler, useValue: new ErrorHandler() },
        provideAppStore() as unknown as Provider,
      ];
      const till = await SuddenTill.open(shop, undefined, providers);
      // Must come before start, which looks up the till's place in this list; a till not yet in it
      // would get place -1 and no branch.
      tills.push(till);
      await busy.start(till);
    }
    return busy;
  }

  /** Everybody does something. */
  async step(): Promise<void> {
    const shares = this.deeds.reduce((sum, [share]) => sum + share, 0);
    // Both draws from the shared generator happen before the first await, so their order does not
    // depend on which till is faster. Each deed gets a generator of its own, as its later draws
    // come at unforeseeable moments.
    const work = this.tills.map(async till => {
      let place = this.pick(shares);
      // Takes the shares off until the number falls below zero: 40 - 33 = 7, then 7 - 18 < 0, so
      // the second deed is chosen. One is always found, because place starts below the sum.
      const [, deed] = this.deeds.find(([share]) => (place -= share) < 0)!;
      await deed(till, numbers(this.pick(1_000_000)));
    });
    await Promise.all(work);
  }

  /** Mends all lines and waits until everybody knows everything. */
  async comeTogether(): Promise<void> {
    // All lines are mended before the first wait, since one till may need what another has yet to
    // send.
    for (const { network } of this.tills) {
      network.restore();
      network.losesAnswers = false;
      network.deliveries = 1;
    }
    for (const till of this.tills)
      await vi.waitFor(async () => {
        if (!(await this.isOnline(till))) throw new Error('still offline');
        // Answered after everything that waited has been sent.
        await till.dbCloud.getDatabaseSyncStatus();
      }, 60_000);
    // Everybody settles before anybody pulls; in a single loop the first till would miss the lots
    // that a later one changes by settling.
    for (const till of this.tills) await till.get(Settlement).settle();
    for (const till of this.tills) await this.pull(till);
  }

  async close(): Promise<void> {
    // The tills go before the shop on which they were opened.
    for (const till of this.tills) await till.close();
    await this.shop.close();
  }

  private note(till: Till, ...what: unknown[]) {
    this.story.push([`till ${this.tills.indexOf(till as SuddenTill)}`, ...what].join(' '));
  }

  /**
   * Asks the link itself, because the stage in AppServices only follows its events.
   */
  private async isOnline(till: Till): Promise<boolean> {
    return (await till.get(CloudLink).session()).online;
  }

  /** What the shell does at the start of the program. */
  private async start(till: SuddenTill) {
    const app = till.get(AppServices);
    const place = this.tills.indexOf(till);
    // Places 0 and 2 stand in the main branch, place 1 in the second.
    app.setBranch(BRANCHES[place % 2]);
    app.setUser({ _id: `contacts:user${place}`, name: `User ${place}` });
    const link = till.get(CloudLink);
    // Listens before the present state is asked for, so that a change in between is not missed.
    for (const stage of ['online', 'offline'] as const) link.on(stage, () => app.appStage.changeStage(stage));
    app.appStage.changeStage((await this.isOnline(till)) ? 'online' : 'offline');
    // May fail on a bad line; the till then starts with the lots it has.
    await this.pull(till).catch(() => undefined);
    app.syncSubject.next(true);
    // Read after the pull, so that the watch begins behind what has just come in. It is empty when
    // no pull has ever succeeded.
    const syncedAt = (await till.db.getAppDatabase('inventory_stocks'))?.$syncedAt ?? '';
    const watched = { uid: till.db.userUID!, branchId: app.branch!._id, syncedAt, delay: 10 };
    till.get<Store>(Store).dispatch(InventoryActions.watchItemStocks(watched));
  }

  private async restart(till: SuddenTill) {
    this.note(till, 'restarts');
    await till.restart();
    // Branch, user, listeners and watch are set up again; the till keeps its place in the list and
    // so its branch.
    await this.start(till);
  }

  private async pull({ db, dbCloud }: Till) {
    for (const collection of ['items', 'inventory_stocks']) {
      // With a stamp only later changes are asked for, deletions among them. Without one,
      // everything that is not deleted is fetched, as there is nothing here yet to be removed.
      const stamp = (await db.getAppDatabase(collection))?.$syncedAt;
      const { syncedAt } = await dbCloud.sync(collection, [
        stamp ? ['$syncedAt', '>', stamp] : ['_deleted', '==', false],
      ]);
      // Noted only after the sync has succeeded; after a failure the next pull asks for the same
      // span again.
      if (syncedAt) await db.updateAppCollection(collection, syncedAt);
    }
  }

  private stock(goods: string, quantity: number) {
    this.stocked.set(goods, withoutNoise((this.stocked.get(goods) ?? 0) + quantity));
  }

  private async add(till: Till, item: Product, unit: UnitRecord, branch: { _id: string }, addedQuantity: number) {
    await till.get(StockOperations).add(item, unit, branch, { addedQuantity, date: new Date().toISOString() });
    // Counted only once the operation has gone through; if it throws, the books stay as they are.
    this.stock(goodsOf(item._id, unit.name, branch._id), addedQuantity);
  }

  private async sell(till: SuddenTill, pick: Pick, ends = false) {
    // The till's own branch and user, as set by start.
    const { branch, user, appStage } = till.get(AppServices);
    const buyer = BUYERS[pick(3)];
    const receipt = new Receipt();
    receipt.index = pick(8);
    receipt.setUser(user as never);
    receipt.setFrom(branch);
    receipt.setBranch(branch);
    receipt.updateFrontReceiptStoreId();
    if (buyer) receipt.setTo(buyer);
    // Fills the receipt and the books side by side with one to three lines. The same goods may
    // come up twice in one sale, so a check has to add the lines up.
    const lines = Array.from({ length: 1 + pick(3) }, () => {
      const item = PRODUCTS[pick(3)]!;
      const unit = UNITS[pick(2)]!;
      // One sale line in five is for half a unit, the others for 1 to 4.
      const quantity = pick(5) ? 1 + pick(4) : 0.5;
      const product = fillModel(new PosItem(), { ...item, pricePerUnit: 10 + pick(90), discountPrice: pick(4) });
      receipt.addItem(product, quantity, { unit }, true);
      return { goods: goodsOf(item._id, unit.name, branch!._id), quantity, isRegistered: !!item.reports?.length };
    });
    receipt.calculate();
    receipt.generateDocumentNo();
    const total = receipt.grandTotal!;
    // Half of the sales are paid in two parts: a total of 25 becomes 12.5 by qrcode and 12.5 in
    // cash. The two always make the total, while the sum handed over may lie up to 49 above it.
    const qrcode = pick(2) ? withoutNoise(total / 2) : 0;
    receipt.pay(total + pick(50), { cash: total - qrcode, qrcode });

    // Has to be set before the sale is stored: the till then ends after 0 to 3 more writes.
    if (ends) till.writesLeft = pick(4);
    const sale = await till.get(ReceiptServices).sync(receipt, appStage.stage);
    // A till that ended must run again before its database can be read. Without such an end, a
    // refused sale is an error.
    if (ends) await this.restart(till);
    else if (!sale.isStored) throw new Error(`The sale was refused: ${JSON.stringify(sale)}`);
    // The database decides, not the answer: a till may end after writing the receipt but before
    // confirming it. Such a sale counts when its document number is found, and an unconfirmed one
    // without a row is left out.
    const { rows } = await till.db.get<StoredReceipt>('receipts');
    const id = rows.find(({ doc }) => doc?.documentNo === receipt.documentNo)?.id;
    if (sale.isStored && !id) throw new Error('A confirmed sale was lost.');
    this.note(till, 'sells', id, JSON.stringify(lines));
    if (id) this.sales.push({ id, total, buyer: buyer?._id, lines, status: 'paid', possible: new Set(['paid']) });
  }

  /** Cancels a receipt of any till, or restores it. */
  private async undo(till: SuddenTill, pick: Pick, ends = false) {
    // Half of the time a paid sale is looked for to be cancelled, otherwise a cancelled one to be
    // restored.
    const wanted = pick(2) > 0;
    const sales = this.sales.filter(({ status }) => (status === 'paid') === wanted);
    // One of the last, so that several tills often want the same.
    const sale = sales.at(-1 - pick(3));
    // Happens when no sale has the wanted status, or when fewer exist than the draw counts back
    // from the end.
    if (!sale) return;
    const status = sale.status !== 'paid' ? 'paid' : pick(3) ? 'canceled_and_return' : 'canceled_and_no_return';
    // Checked before this till marks the sale itself; otherwise it would see its own mark and
    // contest every sale.
    sale.isContested ||= sale.isInWork || ends;
    sale.isInWork = true;
    // Added before the attempt, because a change may arrive even though its answer gets lost and
    // the till reports a failure.
    sale.possible.add(status);
    if (ends) till.writesLeft = pick(4);
    try {
      const services = till.get(ReceiptServices);
      const receipt = await firstValueFrom(services.getReceiptByOnline(sale.id));
      // Not yet sent by the till that sold it.
      if (!receipt.documentNo) return;
      await (status === 'paid' ? services.restore(receipt) : services.cancel(receipt, status));
      // Reached only when the till has confirmed the change; otherwise the old status stands
      // beside the wider set of possible ones.
      sale.status = status;
      this.note(till, 'makes', sale.id, status);
    } catch (error) {
      this.note(till, 'cannot make', sale.id, status, JSON.stringify(error));
    } finally {
      sale.isInWork = false;
      // A till that is offline afterwards can't tell whether its change has arrived, so the sale
      // counts as contested. The question is skipped for a sale that is contested already.
      if (ends) await this.restart(till);
      else sale.isContested ||= !(await this.isOnline(till));
    }
  }

  private async keepStock(till: SuddenTill, pick: Pick) {
    const operations = till.get(StockOperations);
    const item = PRODUCTS[pick(3)]!;
    const lots = await till.get(StockInventoryServices).getNormalStocks(item._id);
    const lot = lots[pick(lots.length)];
    // Also the way out for an empty list, where the draw gives 0 and finds no lot.
    if (!lot) return;
    const unit = UNITS.find(({ name }) => name === lot.unitName)!;
    // Turned so that the first is the branch where the lot lies and the other is where a transfer
    // goes.
    const [branch, other] = isOfBranch(lot, MAIN_BRANCH) ? BRANCHES : BRANCHES.toReversed();
    const quantity = 1 + pick(9);
    // The order of the keys matters, as the choice below goes by position. Only add and transfer
    // write to the books of stocked goods.
    const works = {
      clear: () => operations.clear(item, unit, lot),
      unpack: () => operations.unpack(item, unit, lot),
      add: () => this.add(till, item, unit, branch!, quantity),
      adjust: () => operations.adjust(item, unit, branch!, lot, quantity),
      edit: () => operations.edit(item, unit, branch!, lot, { ...lot, lotNo: `N${quantity}` }),
      delete: () => operations.delete(item, unit, branch!, lot),
      transfer: async () => {
        // A transfer that answers false has moved nothing, so neither branch is booked.
        if (!(await operations.transfer(item, unit, branch!, lot, quantity, other!))) return;
        this.stock(goodsOf(item._id, unit.name, branch!._id), -quantity);
        this.stock(goodsOf(item._id, unit.name, other!._id), quantity);
      },
    };
    const names = Object.keys(works) as (keyof typeof works)[];
    // A lot below zero is cleared or unpacked, positions 0 and 1; any other lot gets one of
    // positions 2 to 6, from add to transfer.
    const name = names[lot.quantity! < 0 ? pick(2) : 2 + pick(5)]!;
    this.note(till, name, lot._id, lot.quantity, quantity);
    // A refused operation belongs to the game and goes into the story instead of stopping the run.
    await works[name]().catch((error: unknown) => this.note(till, 'cannot', name, JSON.stringify(error)));
  }

  /** Somebody looks at a stock card, which keeps its opening balance from then on. */
  private async readCard(till: SuddenTill, pick: Pick) {
    const unit = UNITS[pick(2)]!;
    // Any branch may be read, not just the till's own.
    const card = { itemId: PRODUCTS[pick(3)]!._id, branchId: BRANCHES[pick(2)]!._id };
    await till
      .get(InventoryBalanceSnapshotService)
      .getOrCreateOpeningSnapshot({ ...card, unitId: unit._id, unitName: unit.name })
      .catch(() => this.note(till, 'cannot read the card'));
  }

  private async sendAgain(till: SuddenTill, pick: Pick) {
    // No sale is found before the first one has been made.
    const sale = this.sales[pick(this.sales.length)];
    if (!sale) return;
    const services = till.get(ReceiptServices);
    const receipt = await firstValueFrom(services.getReceiptByOnline(sale.id)).catch(() => undefined);
    // Stores a known receipt once more, perhaps from another till. Nothing is added to the books,
    // so a sale that took effect twice would show up as a difference.
    if (receipt?.documentNo) await services.sync(receipt, 'online', true, null, false);
  }
}
