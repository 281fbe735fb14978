import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { MAIN_BRANCH, type StockLot } from '../../../contracts/rules';
import { CloudDatabase, CloudLink } from '../../core/cloud';
import { CacheStore, LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { INVENTORY_STOCKS, LAST } from '../shared';
import { isLeakedPendingLot, StockInventoryServices, withFreshToken, type Lot } from '../stock';
import { HeldStock } from './held-stock';
import { ReceiptCopies } from './receipt-copies';

/** Lots in one request. */
const PORTION = 200;
const FIRST_PAUSE = 5_000;
const LONGEST_PAUSE = 5 * 60_000;

/**
 * Has the server take sold goods out of the stock. Until it has, pending lots hold them back: here, and on every till
 * that has pulled them.
 */
@Injectable({ providedIn: 'root' })
export class Settlement {
  /** Lots that the server has changed, as they now stand on this computer; removed ones carry `_deleted`. */
  readonly changed = new Subject<Lot[]>();

  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly link = inject(CloudLink);
  private readonly app = inject(AppServices);
  private readonly stock = inject(StockInventoryServices);
  private readonly copies = inject(ReceiptCopies);
  private running: Promise<void> | undefined;
  private isAsked = false;
  private endPause: (() => void) | undefined;

  /** From now on settles what is open after each start and each reconnect; both come after everything was uploaded. */
  follow(): void {
    this.link.on('online', () => void this.settle());
    this.app.syncSubject.subscribe(() => void this.settle());
  }

  /** Settles everything open. What fails is tried again, with growing pauses, as long as there is a network. */
  settle(): Promise<void> {
    this.isAsked = true;
    this.endPause?.();
    return (this.running ??= this.run().finally(() => {
      this.running = undefined;
      // Asked for at the last moment.
      if (this.isAsked) void this.settle();
    }));
  }

  /** Has the server settle what a receipt still holds back, whichever till sold it, and reads its lots anew. */
  async settleReceipt(receiptId: string): Promise<void> {
    // From the cloud, as another till may have sold it; and only after what waits here has been sent.
    const { data } = await this.dbCloud.getDataListOnCloud<Lot>(INVENTORY_STOCKS, [
      ['receipt._id', '==', receiptId],
      ['stockType', '==', 'pending'],
      ['_deleted', '==', false],
    ]);
    await this.send(data.filter(lot => isOpen(lot) && !isLeakedPendingLot(lot)));
    await this.dbCloud.sync(INVENTORY_STOCKS, [['receipt._id', '==', receiptId]]);
  }

  /**
   * Writes the lots of the server's answer, in one go with the removal of the settled ones: at no moment is a sale
   * counted twice or not at all.
   */
  async take(answer: readonly StockLot[]): Promise<Lot[]> {
    if (!answer.length) return [];
    const ids = answer.flatMap(({ _id }) => _id ?? []);
    await this.dbCloud.pull(INVENTORY_STOCKS, [...answer]);
    await this.removeSettled(answer);
    await CacheStore.clearCacheDataByStartkey(`${INVENTORY_STOCKS}:`);
    await CacheStore.clearCacheDataByStartkey(`find_${INVENTORY_STOCKS}`);
    const here = new Map((await this.read({ keys: ids })).map(lot => [lot._id, lot]));
    const now = answer.flatMap(lot => (lot._id ? (here.get(lot._id) ?? ({ ...lot, _deleted: true } as Lot)) : []));
    this.changed.next(now);
    // The receipts now name the lots that their goods came from.
    void this.copies.refresh();
    return now;
  }

  /** The lots know of these sales now: the tiles need no longer take them off. */
  release(lots: readonly StockLot[]): void {
    for (const { unitId } of lots) if (unitId) HeldStock.RemovePendingInventoryStocks(unitId);
  }

  private async run(): Promise<void> {
    for (let pause = FIRST_PAUSE; this.isAsked;) {
      this.isAsked = false;
      try {
        await this.send((await this.read({ startkey: PENDING, endkey: PENDING + LAST })).filter(isOpen));
        await this.copies.refresh();
      } catch (error) {
        Logger.warn('sold goods not settled yet', error);
        // Without a network nobody need try: the next connection begins anew.
        if (this.app.appStage.stage === 'offline' || !this.db.instance) return;
        await new Promise<void>(done => {
          const timer = setTimeout(done, pause);
          this.endPause = () => {
            clearTimeout(timer);
            done();
          };
        });
        this.endPause = undefined;
        pause = Math.min(pause * 2, LONGEST_PAUSE);
        this.isAsked = true;
      }
    }
  }

  private async send(lots: readonly Lot[]): Promise<void> {
    for (const branchId of new Set(lots.map(branchOf))) {
      const open = lots.filter(lot => branchOf(lot) === branchId);
      for (let start = 0; start < open.length; start += PORTION) {
        const portion = open.slice(start, start + PORTION);
        const answer = await withFreshToken(isForced =>
          this.stock.updatePendingStocks(portion, branchId, undefined, isForced),
        );
        if (!answer) continue;
        await this.take(answer.data as StockLot[]);
        this.release(answer.data as StockLot[]);
      }
    }
  }

  /** A settled lot is final, also when this till's own first word of it is still on its way to the cloud. */
  private async removeSettled(answer: readonly StockLot[]): Promise<void> {
    const keys = answer.flatMap(({ _id, status, stockType }) =>
      _id && status === 'done' && stockType === 'pending' ? _id : [],
    );
    const left = await this.read({ keys });
    const removals = left.map(({ _id, _rev }) => ({ _id, _rev, _deleted: true }));
    if (removals.length) await this.db.commit(removals, [], { sync: false });
  }

  private async read(range: { keys: string[] } | { startkey: string; endkey: string }): Promise<Lot[]> {
    if (!this.db.instance || ('keys' in range && !range.keys.length)) return [];
    const { rows } = await this.db.instance.allDocs<Lot>({ ...range, include_docs: true });
    return rows.flatMap(({ doc }) => doc ?? []);
  }
}

const PENDING = `${INVENTORY_STOCKS}:pending:`;

const isOpen = (lot: Lot): boolean => lot.stockType === 'pending' && !lot._deleted && lot.status !== 'done';

const branchOf = ({ branch, branchId }: StockLot): string => branch?.branchId || branch?._id || branchId || MAIN_BRANCH;
