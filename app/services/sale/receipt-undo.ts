import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import {
  collectionOf,
  isOfUnit,
  keyOf,
  toNumber,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type ReceiptStatus,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
  type UnitRecord,
} from '../../../contracts/rules';
import type { CloudDatabase } from '../../core/cloud';
import type { LocalDatabase } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import {
  MovementReferenceType,
  MovementSource,
  type InventoryMovementService,
  type Movement,
  MovementType,
} from '../movements';
import type { InventoryServices } from '../products';
import type { StockInventoryServices } from '../stock';
import { freeBillingNote, linkBillingNote } from './receipt-billing-note';
import type { Settlement } from './settlement';

/** Why a receipt can't be cancelled or restored; the page has words for each type. */
export interface ReceiptUpdateError {
  type:
    | 'already_updated'
    | 'not_found'
    | 'not_found_unit'
    | 'not_found_stock'
    | 'not_found_quantity'
    | 'negative_stock'
    /** Its billing note has another receipt by now, or was merged or deleted. */
    | 'billing_note_closed'
    /** Its billing note was given another buyer, other goods or another total while it was free. */
    | 'billing_note_changed'
    /** The line broke before the server answered: it happens whole, or not at all, once the line is back. */
    | 'unconfirmed';
  data: StoredReceipt | { itemName: string; unitName?: string; stockQuantity?: number; quantity?: number };
}

export const refusal = (type: ReceiptUpdateError['type'], data: ReceiptUpdateError['data']): ReceiptUpdateError => ({
  type,
  data,
});

/** What undoing a sale works with. */
export interface UndoServices {
  db: LocalDatabase;
  dbCloud: CloudDatabase;
  items: InventoryServices;
  movements: InventoryMovementService;
  settlement: Settlement;
  stock: StockInventoryServices;
}

interface HistoryEntry {
  item: { _id?: string };
  unit: UnitRecord;
  branch: BranchLink;
  title: string;
  remark: string;
  historyType: string;
  sumInStock: number | null;
  props: { quantity: number | ''; pricePerUnit?: number | '' };
}

/**
 * Everything that a cancelled or restored receipt changes. The server writes it together, and only while the receipt
 * is as it was read: whatever several tills do with one receipt, its goods come back or leave once.
 */
export class ReceiptUndo {
  readonly now = new Date().toISOString();
  private readonly writes: CloudWrite[] = [];
  private readonly moved: Movement[] = [];
  private readonly sums = new Map<string, number | null>();

  constructor(
    private readonly receipt: Receipt,
    readonly stored: StoredReceipt,
    private readonly direction: MovementType.RETURN_IN | MovementType.RETURN_OUT,
    private readonly services: UndoServices,
  ) {}

  get branchId(): string {
    return this.stored.branch?._id || 'contacts:profile';
  }

  /** The lines whose goods this receipt took. Those of a billing note left with their delivery. */
  get lines(): StoredReceiptLine[] {
    return this.stored.itemType === 'document' || this.stored.billingNote?._id
      ? []
      : (this.stored.items as StoredReceiptLine[]);
  }

  async product(line: StoredReceiptLine): Promise<ItemRecord> {
    try {
      return await this.receipt.getItemDat(this.services.db, line._id ?? '');
    } catch {
      throw refusal('not_found', { itemName: line.displayName });
    }
  }

  /** What the branch has of a unit after the change; null when that isn't known. */
  async sumAfter(itemId: string, unit: UnitRecord, change: number): Promise<number | null> {
    const key = `${itemId} ${unit.name}`;
    if (!this.sums.has(key)) {
      const sum = await this.services.stock.getSumQuantityInUnit(itemId, this.branchId, unit._id, unit.name).then(
        ({ sumQTYInUnit }) => sumQTYInUnit,
        (error: unknown) => {
          Logger.warn('stock not summed', itemId, error);
          return null;
        },
      );
      this.sums.set(key, sum);
    }
    const sum = this.sums.get(key);
    const now = typeof sum === 'number' ? withoutNoise(sum + change) : null;
    this.sums.set(key, now);
    return now;
  }

  /** Changes a record. What is expected of it must still be true when the server writes. */
  put(id: string, kind: 'set' | 'merge', fields: FieldMap, expected?: FieldMap): void {
    const [collection, key] = [collectionOf(id), keyOf(id)];
    if (expected) this.writes.push({ collection, key, kind: 'expect', fields: expected });
    this.writes.push({ collection, key, kind, fields });
  }

  /** Tells the product's history and, when goods moved, the stock card. */
  tell(entry: HistoryEntry): void {
    const history = this.services.items.addItemHistory(entry);
    this.put(`item_histories:${history.key}`, 'set', history);
    const { quantity } = entry.props;
    if (quantity === '') return;
    const { user, _id, documentNo } = this.receipt;
    this.moved.push(
      this.services.movements.createMovement({
        movementType: this.direction,
        source: MovementSource.ADMIN,
        branchId: entry.branch._id || entry.branch.branchId || this.branchId,
        itemId: entry.item._id,
        quantity: this.direction === MovementType.RETURN_IN ? quantity : 0 - quantity,
        unitId: entry.unit._id || null,
        unitName: entry.unit.name,
        contains: entry.unit.contains,
        userId: user?._id,
        userName: user?.name,
        remark: entry.title,
        referenceType: MovementReferenceType.RECEIPT,
        referenceId: _id,
        referenceNo: documentNo,
      }),
    );
  }

  /** Has the server write it all, the receipt's new state among it. Rejects with `status` 409 when it came too late. */
  async write(status: ReceiptStatus, canceledAt: string | null): Promise<StoredReceipt> {
    const change = { status, canceledAt, $updatedAt: this.now };
    const { $syncedAt = null, to } = this.stored;
    this.put(this.receipt._id, 'merge', change, { $syncedAt });
    if (to?.historyId) this.put(to.historyId, 'merge', { receiptCanceledAt: canceledAt });
    const { dbCloud, movements, settlement } = this.services;
    const note = await (canceledAt
      ? freeBillingNote(dbCloud, this.stored)
      : linkBillingNote(dbCloud, this.stored, this.now));
    if (typeof note === 'string') throw refusal(note, this.stored);
    const writes = [...this.writes, ...note, ...movements.entries(this.moved)];
    if (settlement.isDemoSale(this.stored)) await settlement.undoDemoSale(this.stored, writes);
    else if (!(await dbCloud.commitConfirmed(writes))) throw refusal('unconfirmed', this.stored);
    return { ...this.stored, ...change, $syncedAt: null };
  }
}

/**
 * The cloud's copy of a receipt whose goods the server has taken from the stock: a settlement that came later would
 * take returned goods again. Rejects with null when the cloud doesn't have the receipt or can't be asked.
 */
export async function readSettled(receipt: Receipt, { settlement, db, dbCloud }: UndoServices): Promise<StoredReceipt> {
  try {
    await settlement.settleReceipt(receipt._id);
    if (settlement.isDemoSale(receipt)) return await db.one<StoredReceipt>(receipt._id);
    const { cloud } = await receipt.getReceiptDat(db, dbCloud);
    if (cloud) return cloud;
  } catch (error) {
    Logger.error('receipt not read', receipt._id, error);
  }
  throw null;
}

export interface LineLot extends StockLot {
  negative?: boolean;
}

/** The lots that a line's goods came from, each with the quantity taken. */
export function lotsOfLine(line: StoredReceiptLine): LineLot[] {
  const lots: StockLot[] = [line.useStocks, line.stocks].find(known => known?.length) ?? [];
  if (lots.length) return lots.map(lot => ({ ...lot, quantity: Math.abs(toNumber(lot.quantity)) }));
  return line.stock ? [{ ...line.stock, quantity: Math.abs(toNumber(line.quantity)) }] : [];
}

export const unitOfLot = (product: ItemRecord, lot: { unitId?: string; unitName?: string }): UnitRecord | undefined =>
  product.units?.find(unit => isOfUnit(lot, unit));
