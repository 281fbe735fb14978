import { Injectable, inject } from '@angular/core';
import type { CloudWrite } from '../../../contracts/cloud';
import { keyOf, type StoredReceipt } from '../../../contracts/rules';
import { CloudDatabase, type CloudReference } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { InventoryMovementService } from '../movements';
import { InventoryServices } from '../products';
import { againOnConflict, readRecord } from '../shared';
import { StockInventoryServices } from '../stock';
import { freeBillingNote } from './receipt-billing-note';
import { cancelSale, type CanceledStatus } from './receipt-cancel';
import { ReceiptCopies } from './receipt-copies';
import { RECEIPTS } from './receipt-records';
import { ReceiptReport } from './receipt-report';
import { restoreSale } from './receipt-restore';
import type { UndoServices } from './receipt-undo';
import { Settlement } from './settlement';

/** Undoing and correcting sales: always here and in the cloud together. */
@Injectable({ providedIn: 'root' })
export class ReceiptChanges {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly auth = inject(AuthServices);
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
    await this.write(id, () => ({ status: 'canceled_and_no_return', canceledAt: new Date().toISOString() }));
    this.report.forget();
    return true;
  }

  /** Other tills hear of it too: the cloud keeps the receipt, marked as deleted. Null for one without an id. */
  async deleteReceipt(receipt: Receipt, ref?: CloudReference): Promise<Receipt | null> {
    if (!receipt._id) return null;
    if (receipt.billingNote?._id) await this.deleteAndFreeNote(receipt);
    else await this.write(receipt._id, () => ({ _deleted: true }), ref);
    this.report.forget();
    return receipt;
  }

  /**
   * Writes the fields that `change` answers and no others, offline too: another till may have cancelled the receipt.
   * It is given the newest copy that can be had; none for another till's receipt while offline.
   */
  async edit<Fields extends object>(
    id: string,
    change: (stored: StoredReceipt | undefined) => Fields,
  ): Promise<Fields> {
    const inCloud = await this.copies.refreshOne(id);
    const fields = await this.write(id, stored => change(stored ?? inCloud));
    this.report.forget();
    return fields;
  }

  /** In one commit: a note is never left locked by a receipt that is gone, nor free beside one that stands. */
  private async deleteAndFreeNote(receipt: Receipt): Promise<void> {
    const fields = { _deleted: true, $updatedAt: new Date().toISOString() };
    const deletion: CloudWrite = { collection: RECEIPTS, key: keyOf(receipt._id), kind: 'merge', fields };
    const isConfirmed = await againOnConflict(async () =>
      this.dbCloud.commitConfirmed([...(await freeBillingNote(this.dbCloud, receipt)), deletion]),
    );
    if (!isConfirmed) throw new Error('The deletion was not confirmed.');
    await this.copies.refreshOne(receipt._id);
  }

  /** Brings what the server has written to this computer. Should the network be gone, it comes with the next one. */
  private async follow({ _id }: Receipt): Promise<void> {
    this.report.forget();
    const lots = this.settlement.settleReceipt(_id).catch((error: unknown) => Logger.warn('lots not read', _id, error));
    await Promise.all([lots, this.copies.refresh()]);
  }

  /** The copy on this computer tells the cloud what has changed; a receipt of another till is changed there alone. */
  private write<Fields extends object>(
    id: string,
    change: (stored: StoredReceipt | undefined) => Fields,
    ref = this.dbCloud.getDocRef(RECEIPTS, keyOf(id)),
  ): Promise<Fields> {
    return againOnConflict(async () => {
      const stored = (await readRecord<StoredReceipt>(this.db, id)) ?? undefined;
      const changed = change(stored);
      const fields = { ...changed, $updatedAt: new Date().toISOString() };
      if (stored) await this.db.commit([{ ...stored, ...fields }]);
      // The demo's copies tell the cloud nothing.
      const isDemoCopy = this.auth.user?.isAnonymous && stored?.billingNote?._id;
      if (!stored || isDemoCopy) await ref.set(fields, { merge: true });
      return changed;
    });
  }
}
