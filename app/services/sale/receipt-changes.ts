import { Injectable, inject } from '@angular/core';
import { keyOf, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, type CloudReference } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { InventoryMovementService } from '../movements';
import { InventoryServices } from '../products';
import { againOnConflict, readRecord } from '../shared';
import { StockInventoryServices } from '../stock';
import { cancelSale, type CanceledStatus } from './receipt-cancel';
import { ReceiptCopies } from './receipt-copies';
import { RECEIPTS } from './receipt-records';
import { ReceiptReport } from './receipt-report';
import { restoreSale } from './receipt-restore';
import type { UndoServices } from './receipt-undo';
import { Settlement } from './settlement';

/** Undoing sales: always here and in the cloud together. */
@Injectable({ providedIn: 'root' })
export class ReceiptChanges {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly settlement = inject(Settlement);
  private readonly copies = inject(ReceiptCopies);
  private readonly report = inject(ReceiptReport);
  private readonly services: UndoServices = {
    db: this.db,
    dbCloud: this.dbCloud,
    settlement: this.settlement,
    items: inject(InventoryServices),
    movements: inject(InventoryMovementService),
    stock: inject(StockInventoryServices),
  };

  /** Rejects with a `ReceiptUpdateError`, or with null when the cloud doesn't have the receipt or can't be asked. */
  async cancel(receipt: Receipt, status: CanceledStatus): Promise<StoredReceipt> {
    const canceled = await againOnConflict(() => cancelSale(this.services, receipt, status));
    await this.follow(receipt);
    return canceled;
  }

  /** Rejects like `cancel`. With `force` it goes on without goods that had come back and are gone since. */
  async restore(receipt: Receipt, force = false): Promise<Record<string, never>> {
    const restored = await againOnConflict(() => restoreSale(this.services, receipt, force));
    await this.follow(receipt);
    return restored;
  }

  /** Cancels a receipt that took no goods itself, such as one over a billing note. False for an empty id. */
  async cancelReceipt(id: string): Promise<boolean> {
    if (!id) return false;
    await this.write(id, { status: 'canceled_and_no_return', canceledAt: new Date().toISOString() });
    this.report.forget();
    return true;
  }

  /** Other tills hear of it too: the cloud keeps the receipt, marked as deleted. Null for one without an id. */
  async deleteReceipt(receipt: Receipt, ref?: CloudReference): Promise<Receipt | null> {
    if (!receipt._id) return null;
    await this.write(receipt._id, { _deleted: true }, ref);
    this.report.forget();
    return receipt;
  }

  /** Brings what the server has written to this computer. Should the network be gone, it comes with the next one. */
  private async follow({ _id }: Receipt): Promise<void> {
    this.report.forget();
    const lots = this.settlement.settleReceipt(_id).catch((error: unknown) => Logger.warn('lots not read', _id, error));
    await Promise.all([lots, this.copies.refresh()]);
  }

  /** The copy on this computer tells the cloud what has changed; a receipt of another till is changed there alone. */
  private write(id: string, change: object, ref = this.dbCloud.getDocRef(RECEIPTS, keyOf(id))): Promise<unknown> {
    const fields = { ...change, $updatedAt: new Date().toISOString() };
    return againOnConflict(async () => {
      const stored = await readRecord<StoredReceipt>(this.db, id);
      return stored ? this.db.commit([{ ...stored, ...fields }]) : ref.set(fields, { merge: true });
    });
  }
}
