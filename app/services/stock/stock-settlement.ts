import { Injectable, inject } from '@angular/core';
import { Observable, Subject, takeUntil } from 'rxjs';
import type { PendingStocksAnswer } from '../../../contracts/cloud-api';
import { isOfBranch, type BranchLink, type StockLot, type UnitRecord } from '../../../contracts/rules';
import { CloudDatabase, CloudLink } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { takeStock, type DocumentLine } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { DesktopBridge } from '../../platform/host';
import { hasShopToken, INVENTORY_STOCKS, report, withFreshToken } from '../shared';
import { isLeakedPendingLot } from './lots';
import type { Lot } from './stock-lots';

/** A sale or delivery that takes goods. */
export interface StockTakingDocument {
  _id: string;
  documentNo?: string;
  branch?: BranchLink | null;
  items: readonly DocumentLine[];
  paidAt?: string | null;
  sentDate?: string | null;
}

/** A product whose stock has changed, as the lists of goods that run out or expire are told. */
export interface StockReportItem {
  _id?: string;
  unitName?: string;
  /** The lots that have changed. */
  stocks: object[];
  sumInStock?: number | null | false;
}

const CHANGES_WAIT = 3000;

/** Goods that came in a moment ago must be there when the server takes goods out. */
const BEHIND_OUTBOX = { behindOutbox: true };

/** Goods that were taken at the counter until the server has taken them from the lots, and what else it is told. */
@Injectable({ providedIn: 'root' })
export class StockSettlement {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  private readonly link = inject(CloudLink);
  private readonly auth = inject(AuthServices);
  private readonly rest = inject(RestClient);
  private readonly bridge = inject(DesktopBridge);
  private readonly unwatched = new Subject<void>();

  /** For each line of a document the goods that it holds back. Nothing is stored here. */
  generatePendingStocks(document: StockTakingDocument, extra: Partial<StockLot> = {}): StockLot[] {
    const { _id, documentNo } = document;
    const link = _id.startsWith('receipts:')
      ? { receipt: { _id, documentNo, paidAt: document.paidAt ?? null } }
      : { deliveryNote: { _id, documentNo, sentDate: document.sentDate ?? null } };
    const taken = takeStock(document.items, { branchId: document.branch?._id, link }, new Date());
    return taken.flatMap(lot => (lot ? { ...lot, ...extra, ...link } : []));
  }

  /** Has the server settle the branch's pending lots. False when there was nothing to send, or nobody to send it for. */
  async updatePendingStocks(
    lots: readonly StockLot[],
    branchId: string,
    atMost = Infinity,
    isForced = false,
  ): Promise<PendingStocksAnswer | false> {
    if (!(await hasShopToken(this.auth, isForced))) return false;
    const taken = lots.filter(lot => isOfBranch(lot, branchId)).slice(0, atMost);
    const leaked = this.getOldLeakedPendingStockIds(taken);
    if (leaked.length) void this.forceDeleteOldPendingStock(taken);
    const pendingStocks = taken.filter(({ _id }) => !leaked.includes(_id ?? ''));
    if (!pendingStocks.length) return false;
    const answer = await this.rest.post('inventory/pending', { branchId, pendingStocks }, BEHIND_OUTBOX);
    if (!answer.ok) throw answer;
    return answer;
  }

  /** Of stored lots only: one that was just made can't have leaked. */
  getOldLeakedPendingStockIds(lots: readonly StockLot[]): string[] {
    return lots.flatMap(lot => (lot._id && lot._rev && isLeakedPendingLot(lot) ? lot._id : []));
  }

  async forceDeleteOldPendingStock(lots: readonly StockLot[]): Promise<string[]> {
    const deleted: string[] = [];
    for (const id of this.getOldLeakedPendingStockIds(lots))
      try {
        await this.db.deleteById(id);
        deleted.push(id);
      } catch (error) {
        report('[102.010]', error, { stockId: id });
      }
    Logger.warn('[forceDeleteOldPendingStock] deleted old pending stock', deleted);
    return deleted;
  }

  /** Has the server cover a lot below zero from the product's other units. False when it didn't. */
  async unpackStock(_item: object, _unit: UnitRecord, lot: StockLot): Promise<PendingStocksAnswer | false> {
    const branchId = lot.branch?.branchId || lot.branch?._id || lot.branchId;
    if (!branchId) return false;
    let code = '[107.002]';
    try {
      return await withFreshToken(isForced => {
        if (isForced) code = '[107.001]';
        return this.updatePendingStocks([lot], branchId, undefined, isForced);
      });
    } catch (error) {
      report(code, error, { stockId: lot._id });
      const message = `เกิดข้อผิดพลาด โปรดติดต่อทีมผู้ดูแลระบบ ${code} (${shownText(error)})`;
      this.bridge.hostChannel?.send('app-alert', { message });
      return false;
    }
  }

  /** Brings the branch's lists of goods that run out or expire up to date. */
  async outOfStocksAndExpiredStocks(
    branchId: string,
    items: readonly StockReportItem[],
    actions?: string,
    isForced = false,
  ): Promise<{ ok: true } | false> {
    if (this.auth.user?.isAnonymous) this.examineDemoStock(branchId);
    if (!(await hasShopToken(this.auth, isForced))) return false;
    const answer = await this.rest.post('inventory/stocks', { branchId, items, actions }, BEHIND_OUTBOX);
    if (!answer.ok) throw answer;
    return answer;
  }

  /** No server knows the demo's lots: its lists follow those on this computer. Nobody waits for it. */
  examineDemoStock(branchId: string): void {
    this.link
      .call('examineStock', this.db.userUID ?? '', [branchId])
      .catch((error: unknown) => Logger.warn('The stock could not be examined', error));
  }

  /**
   * Lots that change in the cloud from a moment on, gathered for a while so that a busy shop isn't redrawn with every
   * sale. Pending lots are left out.
   */
  watchItemStocks(_account: string, _branchId: string, since: string, wait = CHANGES_WAIT): Observable<Lot[]> {
    const changes = new Observable<Lot[]>(observer => {
      const gathered = new Map<string, Lot>();
      let timer: ReturnType<typeof setTimeout> | undefined;
      const hand = () => {
        timer = undefined;
        const lots = [...gathered.values()];
        gathered.clear();
        observer.next(lots);
      };
      const stop = this.cloud.accountRoot
        .collection<Lot>(INVENTORY_STOCKS)
        .where('$syncedAt', '>=', since)
        .where('_id', '<', 'inventory_stocks:pending:items:')
        .orderBy('$syncedAt')
        .watch(
          list => {
            for (const change of list.changes) gathered.set(change.key, change.data()!);
            if (gathered.size) timer ??= setTimeout(hand, wait >= 0 ? wait : CHANGES_WAIT);
          },
          error => observer.error(error),
        );
      return () => {
        clearTimeout(timer);
        stop();
      };
    });
    return changes.pipe(takeUntil(this.unwatched));
  }

  async unwatchItemStocks(): Promise<null> {
    this.unwatched.next();
    return null;
  }
}

/** What people are shown of a failure: never a whole request. */
function shownText(error: unknown): string {
  const { code, status, message } = (error ?? {}) as { code?: unknown; status?: unknown; message?: unknown };
  return JSON.stringify({ code, status, message });
}
