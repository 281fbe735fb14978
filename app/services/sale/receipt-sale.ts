import { Injectable, inject } from '@angular/core';
import type { PayAnswer } from '../../../contracts/cloud-api';
import type { StoredReceipt, StoredReceiptLine } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { changeOpenReceipts, type Receipt } from '../../core/documents';
import { ErrorReporter, Logger } from '../../core/logger';
import { randomCode } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { InventoryMovementService } from '../movements';
import { historyWrite, InventoryServices } from '../products';
import {
  cloudCopy,
  hasShopToken,
  LAST,
  newCloudRecord,
  readRecord,
  startOfToday,
  statusOf,
  withFreshToken,
} from '../shared';
import { StockInventoryServices } from '../stock';
import { LotCopies } from './lot-copies';
import { countingWrite } from './receipt-records';
import { ReceiptReport } from './receipt-report';
import {
  customerHistory,
  lotsOfStored,
  namedAfter,
  saleHistories,
  saleMovements,
  stockLeft,
  type CustomerHistory,
  type SaleName,
  type SoldLot,
} from './sale-records';
import { Settlement } from './settlement';
import { failureText, TeamAlert, type FailureText } from './team-alert';

/** Hears what the server answers to a payment; false when it was not asked. */
export interface PayListener {
  next(answer: PayAnswer | false): void;
}

export interface StoredSale {
  isStored: true;
  /** The id under which the receipt is stored. */
  newId: string;
}

/** Nothing of the sale is stored. The receipt is open again, and keeps its id, number and lots for the next attempt. */
export interface RefusedSale extends FailureText {
  isStored: false;
  newId?: undefined;
}

interface Attempt extends SaleName {
  id: string;
  documentNo?: string;
  isStored?: true;
}

/** Marks an open receipt as sold. Written with the sale, so that a restart never offers it for payment again. */
type SoldMark = { _id: string; _rev?: string; storeId: string; openId: string };

const SOLD = 'local:sold:';

/** What a receipt sells, and for how much. */
const goodsOf = ({ grandTotal, items }: StoredReceipt): string =>
  JSON.stringify([
    grandTotal,
    (items as StoredReceiptLine[]).map(({ _id, unit, quantity }) => [_id, unit?.name, quantity]),
  ]);

/** The way of a paid receipt onto the disk, to the cloud and to the server's stock. */
@Injectable({ providedIn: 'root' })
export class ReceiptSale {
  private readonly db = inject(LocalDatabase);
  private readonly http = inject(RestClient);
  private readonly auth = inject(AuthServices);
  private readonly items = inject(InventoryServices);
  private readonly movements = inject(InventoryMovementService);
  private readonly stock = inject(StockInventoryServices);
  private readonly settlement = inject(Settlement);
  private readonly lots = inject(LotCopies);
  private readonly report = inject(ReceiptReport);
  private readonly alert = inject(TeamAlert);
  private readonly attempts = new WeakMap<Receipt, Attempt>();

  /**
   * Stores a paid receipt with everything that belongs to it: the goods it holds back, the histories of products and
   * buyer, the lines of the stock card and the day's count. All of it is on disk, or nothing. Never rejects. The
   * server settles the stock afterwards; nobody waits for that.
   *
   * A receipt that is stored already, or given with `isNew` false, is sent once more under its own id.
   */
  async sync(
    receipt: Receipt,
    stage: string | undefined,
    takesStock = true,
    payListener?: PayListener | null,
    isNew = true,
  ): Promise<StoredSale | RefusedSale> {
    receipt.isSyncing = true;
    const storedId = this.storedIdOf(receipt) ?? (isNew ? undefined : receipt._id);
    try {
      const sale = await (storedId === undefined
        ? this.store(receipt, takesStock)
        : this.sendAgain(receipt, storedId, takesStock));
      const reportId = sale.record.reportUpdatedAt ? null : sale.record._id;
      const canSettle = stage === 'online' || this.auth.user?.isAnonymous;
      if (canSettle && sale.lots.length) void this.settle(receipt, sale.lots, reportId, payListener);
      return { isStored: true, newId: sale.record._id };
    } catch (error) {
      this.alert.raise('[102.001]', error);
      if (storedId === undefined) receipt.status = 'idle';
      return { isStored: false, ...failureText(error) };
    } finally {
      receipt.isSyncing = false;
    }
  }

  /** Has the server take the goods out of the stock and, for a given receipt, enter its register lines. */
  async pay(
    branchId: string,
    lots: readonly SoldLot[],
    receiptId: string | null,
    isForced = false,
  ): Promise<PayAnswer | false> {
    if (!(await hasShopToken(this.auth, isForced))) return false;
    void this.forceDeleteOldPendingStock(lots);
    const body = {
      branchId,
      pendingStocks: [...lots],
      ids: receiptId ? [receiptId] : null,
      items: stockLeft(lots),
      actions: 'out_of_stocks',
    };
    const answer = await this.http.post('pos/pay', body, { behindOutbox: true });
    if (!answer.generateFromReceipt.ok || !answer.inventoryPending.ok) throw answer;
    return answer;
  }

  async forceDeleteOldPendingStock(lots: readonly SoldLot[]): Promise<void> {
    if (this.stock.getOldLeakedPendingStockIds(lots).length) await this.stock.forceDeleteOldPendingStock(lots);
  }

  /** The products' histories of a sale, one for each lot. Nothing is stored here. */
  createItemHistories(lots: SoldLot[], branchId: string) {
    return saleHistories(lots, branchId, new Date()).map(history => this.items.addItemHistory(history));
  }

  createCustomerHistory(receipt: Receipt, receiptId: string): CustomerHistory | false {
    return customerHistory(receipt, receiptId, new Date());
  }

  /**
   * Takes receipts that have been sold out of the open ones, where a sudden end may have left them. To be called
   * before the sale screen fills its slots; answers how many there were.
   */
  async dropSoldReceipts(storeId: string): Promise<number> {
    const marks = await this.db.get<SoldMark>('local', { startkey: SOLD, endkey: SOLD + LAST });
    const own = marks.rows.flatMap(({ doc }) => (doc?.storeId === storeId ? doc : []));
    const sold = new Set(own.map(({ openId }) => openId));
    let dropped = 0;
    const isDone = await changeOpenReceipts(`pos:${storeId}`, list => {
      const open = list.filter(({ _id }) => !sold.has(_id));
      dropped = list.length - open.length;
      return open;
    });
    if (isDone && own.length)
      await this.db.bulkDocs(
        'local',
        own.map(({ _id, _rev }) => ({ _id, _rev, _deleted: true })),
      );
    return dropped;
  }

  private async store(receipt: Receipt, takesStock: boolean): Promise<{ record: StoredReceipt; lots: SoldLot[] }> {
    const attempt = this.attemptOf(receipt);
    const { id } = attempt;
    const branchId = receipt.branch?._id ?? '';
    const lots = takesStock ? namedAfter(attempt, receipt.generatePendingStocks(id)) : [];
    const history = lots.length ? this.createCustomerHistory(receipt, id) : false;
    if (history && receipt.to) receipt.to.historyId = history._id;
    const traces = lots.length
      ? [
          ...this.createItemHistories(lots, branchId).map(historyWrite),
          ...(history ? [newCloudRecord('customer_histories', history)] : []),
          ...this.movements.entries(this.movements.createManyMovements(saleMovements(lots, receipt))),
          countingWrite(receipt),
        ]
      : [];
    const record = await receipt.archive(id);
    const { storeId, _id: openId } = receipt;
    const mark = receipt.index === undefined ? [] : [{ _id: SOLD + id, storeId, openId }];
    try {
      await this.db.commit([record, ...lots, ...mark], traces);
    } catch (error) {
      // Only the answer may have been lost, this time or the last: what is stored is stored.
      const stored = await readRecord<StoredReceipt>(this.db, id);
      if (!stored) throw error;
      if (goodsOf(stored) !== goodsOf(record)) {
        throw { type: 'already_stored', message: `Stored before, with other goods: ${stored.documentNo}` };
      }
    }
    attempt.isStored = true;
    if (record.paidAt && new Date(record.paidAt) < startOfToday()) this.report.forget();
    if (!(await receipt.removeFrontReceiptStore()))
      this.alert.raise('[104.001]', new Error('The receipt is still among the open ones.'));
    if (takesStock && !lots.length) this.alert.raise('[104.002]', new Error('The sale takes nothing from the stock.'));
    return { record, lots };
  }

  /** Of a receipt that was stored here under its present number, or read back from a database. */
  private storedIdOf(receipt: Receipt): string | undefined {
    const known = this.attempts.get(receipt);
    if (known?.isStored && known.documentNo === receipt.documentNo) return known.id;
    return receipt._rev || receipt.$syncedAt ? receipt._id : undefined;
  }

  private attemptOf(receipt: Receipt): Attempt {
    const known = this.attempts.get(receipt);
    if (known && !known.isStored) {
      receipt.documentNo = known.documentNo;
      return known;
    }
    const named = receipt.getReceiptId(receipt.branch?._id ?? '');
    const mark = randomCode(4);
    const attempt = { id: `${named}:${mark}`, time: named.slice(-24), mark, documentNo: receipt.documentNo };
    this.attempts.set(receipt, attempt);
    return attempt;
  }

  /** Brings the cloud what it lacks of a stored receipt. What it has already, it may know better: that stays. */
  private async sendAgain(receipt: Receipt, id: string, takesStock: boolean) {
    const stored = await readRecord<StoredReceipt>(this.db, id);
    const record = stored ?? receipt.prepareReceipt(id, receipt.archivedAt);
    const lots = takesStock && record.status === 'paid' ? lotsOfStored(record) : [];
    const missing = [record, ...lots].map(doc => ({ ...cloudCopy(doc), kind: 'create' as const }));
    if (!this.auth.user?.isAnonymous) await this.db.commit([], missing);
    return { record, lots };
  }

  private async settle(
    receipt: Receipt,
    lots: SoldLot[],
    reportId: string | null,
    payListener?: PayListener | null,
  ): Promise<void> {
    const branchId = receipt.branch?._id ?? '';
    let isRepeated = false;
    try {
      const answer = await withFreshToken(isForced => {
        isRepeated = isForced;
        return this.pay(branchId, lots, reportId, isForced);
      });
      if (answer) await this.settlement.take(answer.inventoryPending.data);
      else if (this.auth.user?.isAnonymous) await this.settlement.send(lots);
      payListener?.next(answer);
      if (answer) this.lots.release(lots);
    } catch (error) {
      const isExpected = typeof statusOf(error) === 'number';
      const context = { branchId, count: lots.length };
      if (isExpected) {
        Logger.warn('payment not settled yet', error);
        const code = isRepeated ? '[102.009]' : '[102.008]';
        ErrorReporter.report({ code, error: failureText(error), ...context });
      } else this.alert.raise(isRepeated ? '[102.005]' : '[102.007]', error, context);
      this.settlement.settleLater();
    }
  }
}
