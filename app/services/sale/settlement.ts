import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import type { CloudWrite } from '../../../contracts/cloud';
import { MAIN_BRANCH, type StockLot, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, CloudLink } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { INVENTORY_STOCKS, LAST, statusOf, withFreshToken } from '../shared';
import { isLeakedPendingLot, StockInventoryServices, type Lot } from '../stock';
import { DemoSettlement } from './demo-settlement';
import { LotCopies } from './lot-copies';
import { ReceiptCopies } from './receipt-copies';

/** Lots in one request. */
const PORTION = 200;
const FIRST_PAUSE = 5_000;
const LONGEST_PAUSE = 5 * 60_000;
const PENDING = `${INVENTORY_STOCKS}:pending:`;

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
  private readonly auth = inject(AuthServices);
  private readonly demo = inject(DemoSettlement);
  private readonly stock = inject(StockInventoryServices);
  private readonly lots = inject(LotCopies);
  private readonly receipts = inject(ReceiptCopies);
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
    return this.start(0);
  }

  /** The same after a while, for a payment that the server did not answer: it needs no further questions now. */
  settleLater(): void {
    this.isAsked = true;
    void this.start(FIRST_PAUSE);
  }

  /** Has the server settle what a receipt still holds back, whichever till sold it, and reads its lots anew. */
  async settleReceipt(receiptId: string): Promise<void> {
    if (this.auth.user?.isAnonymous)
      return this.send(await this.lots.read({ startkey: PENDING, endkey: PENDING + LAST }));
    // From the cloud, as another till may have sold it; and only after what waits here has been sent.
    const { data } = await this.dbCloud.getDataListOnCloud<Lot>(INVENTORY_STOCKS, [
      ['receipt._id', '==', receiptId],
      ['stockType', '==', 'pending'],
      ['_deleted', '==', false],
    ]);
    await this.send(data.filter(lot => !isLeakedPendingLot(lot)));
    await this.dbCloud.sync(INVENTORY_STOCKS, [['receipt._id', '==', receiptId]]);
  }

  /** Whether this computer alone has the receipt: the demo's sales at the counter never reach the server. */
  isDemoSale(receipt: { billingNote?: { _id?: string } | null }): boolean {
    return !!this.auth.user?.isAnonymous && !receipt.billingNote?._id;
  }

  /** Writes here what the server would write when such a sale is cancelled or restored. */
  async undoDemoSale(receipt: StoredReceipt, writes: readonly CloudWrite[]): Promise<void> {
    const lots = await this.demo.undo(receipt, writes);
    await this.lots.clearCaches();
    this.changed.next(lots);
  }

  /** Has the server settle the open ones among these lots. Rejects when it doesn't. */
  async send(lots: readonly StockLot[]): Promise<void> {
    const open = lots.filter(isOpen);
    if (open.length && this.auth.user?.isAnonymous) return this.changed.next(await this.demo.settle(open));
    for (const branchId of new Set(open.map(branchOf))) {
      const ofBranch = open.filter(lot => branchOf(lot) === branchId);
      for (let start = 0; start < ofBranch.length; start += PORTION) {
        const portion = ofBranch.slice(start, start + PORTION);
        const answer = await withFreshToken(isForced =>
          this.stock.updatePendingStocks(portion, branchId, undefined, isForced),
        );
        if (!answer) continue;
        await this.take(answer.data as StockLot[]);
        this.lots.release(answer.data as StockLot[]);
      }
    }
  }

  /** Takes over the lots of the server's answer to a settlement. */
  async take(answer: readonly StockLot[]): Promise<void> {
    this.changed.next(await this.lots.lay(answer));
    // The receipts now name the lots that their goods came from.
    void this.receipts.refresh();
  }

  private start(pause: number): Promise<void> {
    return (this.running ??= this.run(pause).finally(() => {
      this.running = undefined;
      // Asked for at the last moment.
      if (this.isAsked) void this.settle();
    }));
  }

  private async run(pause: number): Promise<void> {
    while (this.isAsked) {
      if (pause) await this.rest(pause);
      this.isAsked = false;
      // A window without the account's database, or nobody signed in.
      if (!this.db.instance) return;
      try {
        await this.send(await this.lots.read({ startkey: PENDING, endkey: PENDING + LAST }));
        await this.receipts.refresh();
        pause = 0;
      } catch (error) {
        // Signed out meanwhile: these are no longer our goods.
        if (statusOf(error) === 410) return;
        Logger.warn('sold goods not settled yet', error);
        // Without a network nobody need try: the next connection begins anew.
        if (this.app.appStage.stage === 'offline') return;
        pause = Math.min(Math.max(pause * 2, FIRST_PAUSE), LONGEST_PAUSE);
        this.isAsked = true;
      }
    }
  }

  private async rest(milliseconds: number): Promise<void> {
    await new Promise<void>(done => {
      const timer = setTimeout(done, milliseconds);
      this.endPause = () => {
        clearTimeout(timer);
        done();
      };
    });
    this.endPause = undefined;
  }
}

const isOpen = (lot: StockLot): boolean => lot.stockType === 'pending' && !lot._deleted && lot.status !== 'done';

const branchOf = ({ branch, branchId }: StockLot): string => branch?.branchId || branch?._id || branchId || MAIN_BRANCH;
