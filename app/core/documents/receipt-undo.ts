import type { CloudWrite } from '../../../contracts/cloud';
import type { NewDocument } from '../../../contracts/database';
import {
  keyOf,
  toNumber,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
  type UnitRecord,
} from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../cloud/cloud-database.api';
import type { LocalDatabaseApi } from '../database/local-database.api';
import { Logger } from '../logger';
import type { Receipt } from './receipt';

/** Why a receipt can't be cancelled or restored; the page has words for each type. */
export interface ReceiptUpdateError {
  type:
    'already_updated' | 'not_found' | 'not_found_unit' | 'not_found_stock' | 'not_found_quantity' | 'negative_stock';
  data: StoredReceipt | { itemName: string; unitName?: string; stockQuantity?: number; quantity?: number };
}

export const refusal = (type: ReceiptUpdateError['type'], data: ReceiptUpdateError['data']): ReceiptUpdateError => ({
  type,
  data,
});

/** What undoing a sale asks of the stock. */
export interface ReceiptStock {
  /** Has the server take what the receipt still holds back, and brings the lots of the receipt up to date here. */
  settleReceipt(receiptId: string): Promise<unknown>;
  getSumQuantityInUnit(
    itemId: string,
    branchId: string,
    unitId: string | undefined,
    unitName: string | undefined,
  ): Promise<{ sumQTYInUnit: number }>;
  getItemStocks(itemId: string): Promise<(StockLot & { _id: string })[]>;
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

export interface ReceiptHistories {
  addItemHistory(entry: HistoryEntry & { key: string; itemHistoryId: string }): object;
}

export interface ReceiptMovements<Movement = never> {
  createMovement(input: object): Movement;
  /** The movements as cloud writes. */
  entries(movements: Movement[]): CloudWrite[];
}

export type ReceiptDatabase = Pick<LocalDatabaseApi, 'one' | 'commit'>;

/**
 * Everything that a cancelled or restored receipt changes. It is written together or not at all, and under ids that
 * any other till would choose too: when two undo the same receipt at the same moment, it happens once.
 */
export class ReceiptUndo<Movement> {
  readonly now = new Date().toISOString();
  readonly docs: NewDocument[] = [];
  readonly writes: CloudWrite[] = [];
  private readonly moved: Movement[] = [];
  private readonly sums = new Map<string, number | null>();
  private told = 0;

  constructor(
    private readonly receipt: Receipt,
    readonly stored: StoredReceipt,
    private readonly local: StoredReceipt | null,
    private readonly direction: 'return_in' | 'return_out',
    private readonly movements: ReceiptMovements<Movement>,
    private readonly stock: ReceiptStock,
    private readonly items: ReceiptHistories,
  ) {}

  /** Which state of the receipt is undone: the same on every till. */
  get version(): string {
    return this.stored.$updatedAt ?? this.now;
  }

  get branchId(): string {
    return this.stored.branch?._id || 'contacts:profile';
  }

  get lines(): StoredReceiptLine[] {
    return this.stored.itemType === 'document' ? [] : (this.stored.items as StoredReceiptLine[]);
  }

  async product(database: ReceiptDatabase, line: StoredReceiptLine): Promise<ItemRecord> {
    try {
      return await this.receipt.getItemDat(database, line._id ?? '');
    } catch {
      throw refusal('not_found', { itemName: line.displayName });
    }
  }

  /** What the branch has of a unit after the change; null when that isn't known. */
  async sumAfter(itemId: string, unit: UnitRecord, change: number): Promise<number | null> {
    const key = `${itemId} ${unit.name}`;
    if (!this.sums.has(key)) {
      const sum = await this.stock.getSumQuantityInUnit(itemId, this.branchId, unit._id, unit.name).then(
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

  /** Tells the product's history and, when goods moved, the stock card. */
  tell(entry: HistoryEntry): void {
    const key = `${entry.item._id}:${this.branchId}:${this.version}:${this.told++}`;
    const fields = { ...this.items.addItemHistory({ ...entry, key, itemHistoryId: `item_histories:${key}` }) };
    this.writes.push({ collection: 'item_histories', key, kind: 'create', fields });
    const { quantity } = entry.props;
    if (quantity === '') return;
    const { user, _id, documentNo } = this.receipt;
    this.moved.push(
      this.movements.createMovement({
        movementType: this.direction,
        source: 'admin',
        branchId: entry.branch._id || entry.branch.branchId,
        itemId: entry.item._id,
        quantity: this.direction === 'return_in' ? quantity : 0 - quantity,
        unitId: entry.unit._id || null,
        unitName: entry.unit.name,
        contains: entry.unit.contains,
        userId: user?._id,
        userName: user?.name,
        remark: entry.title,
        referenceType: 'receipt',
        referenceId: _id,
        referenceNo: documentNo,
      }),
    );
  }

  /** Writes it all, the receipt's new state among it, here at the revision that this computer has. */
  async write(database: ReceiptDatabase, status: string, canceledAt: string | null): Promise<StoredReceipt> {
    const change = { status, canceledAt, $updatedAt: this.now };
    const { _rev, ...record } = this.stored;
    const changed = { ...record, ...change, $syncedAt: null };
    const _id = this.receipt._id;
    if (this.local) this.docs.push({ ...changed, _id, _rev: this.local._rev });
    this.writes.push({ collection: 'receipts', key: keyOf(_id), kind: 'merge', fields: change });
    const historyId = this.stored.to?.historyId;
    if (historyId)
      this.writes.push({
        collection: 'customer_histories',
        key: keyOf(historyId),
        kind: 'merge',
        fields: { receiptCanceledAt: canceledAt },
      });
    await database.commit(this.docs, [...this.writes, ...this.card()], { sync: false });
    return changed;
  }

  private card(): CloudWrite[] {
    return this.movements.entries(this.moved).map((write, place) => {
      const key = `${keyOf(this.receipt._id)}:${this.version}:${place}`;
      const fields = { ...write.fields, _id: `${write.collection}:${key}` };
      return { ...write, key, kind: 'create', fields };
    });
  }
}

/**
 * Both copies of a receipt whose goods the server has taken from the stock: a settlement that came later would take
 * returned goods again. Rejects with null when the cloud doesn't have the receipt or can't be asked.
 */
export async function readSettled(
  receipt: Receipt,
  stock: ReceiptStock,
  database: ReceiptDatabase,
  cloudDatabase: Pick<CloudDatabaseApi, 'getDataOnCloud'>,
): Promise<{ cloud: StoredReceipt; local: StoredReceipt | null }> {
  try {
    await stock.settleReceipt(receipt._id);
    const { cloud, local } = await receipt.getReceiptDat(database, cloudDatabase);
    if (cloud) return { cloud, local };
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
  product.units?.find(({ name }) => name === lot.unitName) ??
  // Renamed since.
  product.units?.find(({ _id }) => !!_id && _id === lot.unitId);
