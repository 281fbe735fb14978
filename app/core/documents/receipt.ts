import { startOfDay } from 'date-fns';
import {
  toNumber,
  withoutNoise,
  type DocumentItemMode,
  type DocumentSummary,
  type ItemRecord,
  type PaymentSplit,
  type ReceiptStatus,
  type StockLot,
  type StoredReceipt,
} from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../cloud/cloud-database-api';
import type { LocalDatabaseApi } from '../database/local-database-api';
import { Logger } from '../logger';
import { BaseModel, WALK_IN } from '../records';
import { isPricedForAnother, priceFor } from './customer-prices';
import { summariseDocuments, sumDocuments } from './document-mode';
import { changeOpenReceipts, type OpenReceiptEntry } from './open-receipts';
import { takeStock } from './pending-stock';
import { receiptRecord } from './receipt-record';
import type { StoredLine } from './document-line';
import { TradeDocument } from './trade-document';

/** The sale receipt: rung up line by line, paid, and turned into its record and the stock that it takes. */
export class Receipt extends TradeDocument {
  override itemType: DocumentItemMode;
  override status: ReceiptStatus = 'idle';
  /** The slot of the sale screen, 0 to 7. */
  index?: number;
  storeId = 'receipts';
  cash?: number | null;
  change?: number | null;
  paymentChannel?: Partial<PaymentSplit> | number | '' | null;
  isPromptpayQRWithGrandTotal = false;
  paidAt?: string | null;
  archivedAt?: string | null;
  reportUpdatedAt?: string | null;
  inventoryUpdatedAt?: string | null;
  crm?: { loyaltyCard?: unknown; point?: number };

  constructor(itemType: DocumentItemMode = 'item') {
    super();
    this.itemType = itemType;
  }

  reset(): void {
    this.items = [];
    this.keywords = [];
    this.grandTotal = this.materialTotal = this.subtotal = null;
    this.status = 'idle';
  }

  getItemIds(): { _id: string; unitName?: string; unitId?: string; quantity?: number | null }[] {
    return this.items.flatMap(({ _id, unit, quantity }) =>
      _id ? [{ _id, unitName: unit?.name, unitId: unit?._id, quantity }] : [],
    );
  }

  /** Whether some line is priced for another customer type than the buyer's, though it has a price for that. */
  isNotMatchItemPricesAndCustomerType(): boolean {
    return this.items.some(line => isPricedForAnother(line, this.to?.customerType || WALK_IN));
  }

  /** Prices one line, or all of them for an index below 0, for a customer type. */
  updateSelectedItemPricesByCustomerType(customerType: string, _unused?: unknown, index = -1): void {
    const lines = index < 0 ? this.items : this.items.slice(index, index + 1);
    for (const line of lines) priceFor(line, customerType || WALK_IN);
  }

  pay(
    cash: number,
    channels?: Partial<PaymentSplit> | number | null,
    withGrandTotal?: boolean,
    options?: { paidAt?: Date | null } | null,
  ): void {
    const given = options?.paidAt;
    const moment = given instanceof Date && !Number.isNaN(given.getTime()) ? given : new Date();
    this.cash = toNumber(cash);
    this.isPromptpayQRWithGrandTotal = withGrandTotal === true;
    this.paymentChannel = paymentSplit(channels) ?? channels ?? '';
    this.change = withoutNoise(this.cash - toNumber(this.grandTotal));
    this.paidAt = moment.toISOString();
    this.date = startOfDay(moment).toISOString();
    this.status = 'paid';
  }

  getReceiptId(branchId: string): string {
    return `receipts:${branchId}:${new Date().toISOString()}`;
  }

  /** What the sale takes from the stock. Each line keeps its own lot, so that the stored receipt names it. */
  generatePendingStocks(receiptId: string): StockLot[] {
    const link = { receipt: { _id: receiptId, documentNo: this.documentNo, paidAt: this.paidAt } };
    const lots = takeStock(this.items, { branchId: this.branch?._id, user: this.user, link }, new Date());
    return lots.flatMap((lot, index) => {
      if (!lot) return [];
      const line = this.items[index];
      line.stocks = [...(line.stocks ?? []).filter(({ stockType }) => stockType !== 'pending'), lot];
      return [lot];
    });
  }

  /** Makes the stored receipt and, with a database, adds it there. */
  async archive(id?: string | null, database?: Pick<LocalDatabaseApi, 'add'> | null): Promise<StoredReceipt> {
    this.archivedAt = new Date().toISOString();
    const record = this.prepareReceipt(id || this.getReceiptId(this.branch?._id ?? ''), this.archivedAt);
    if (!record.items.length) throw { type: 'item_not_found', data: record };
    try {
      await database?.add('receipts', record);
    } catch (error) {
      Logger.error('receipt not stored', error);
      throw error;
    }
    return record;
  }

  prepareReceipt(id?: string | null, archivedAt?: string | null): StoredReceipt {
    return receiptRecord(this, id || this._id, archivedAt);
  }

  override getItemData(): StoredLine[] | DocumentSummary[] {
    return this.itemType === 'document' ? summariseDocuments(this.documents) : super.getItemData();
  }

  override calculate(): void {
    if (this.itemType !== 'document') return super.calculate();
    this.takeSums(sumDocuments(this));
  }

  updateFrontReceiptStoreId(): void {
    this.storeId = `receipts:${this.branch?._id || ''}:${this.user?._id || ''}`;
  }

  /** Keeps the receipt as it stands among the open ones. False when that failed. */
  updateFrontReceiptStore(): Promise<boolean> {
    const entry = this.openEntry();
    return changeOpenReceipts(`pos:${this.storeId}`, list => {
      const place = list.findIndex(({ _id }) => _id === entry._id);
      return place < 0 ? [...list, entry] : list.with(place, entry);
    });
  }

  /** Takes the receipt's slot from the open ones. */
  removeFrontReceiptStore(): Promise<boolean> {
    const slot = this.index;
    return changeOpenReceipts(`pos:${this.storeId}`, list => list.filter(({ index }) => index !== slot));
  }

  private openEntry(): OpenReceiptEntry {
    return {
      branchId: this.branch?._id || '',
      userId: this.user?._id || '',
      _id: this._id,
      to: this.getTo(),
      items: this.getItemData(),
      billPrices: this.getBillPriceData(),
      refNo: this.refNo || null,
      refNo2: this.refNo2 || null,
      documentRemark: this.documentRemark || null,
      remark: this.remark || null,
      index: this.index,
    };
  }

  async getItemDat(database: Pick<LocalDatabaseApi, 'one'>, itemId: string): Promise<ItemRecord> {
    try {
      return await database.one<ItemRecord>(itemId);
    } catch (error) {
      Logger.error('product not read', itemId, error);
      throw error;
    }
  }

  async getStockDat(database: Pick<LocalDatabaseApi, 'one'>, lotId: string): Promise<StockLot | false> {
    try {
      return await database.one<StockLot>(lotId);
    } catch (error) {
      Logger.warn('stock lot not read', lotId, error);
      return false;
    }
  }

  /** Both copies of this receipt; null for one that isn't there. Rejects when the cloud can't be read. */
  async getReceiptDat(
    database: Pick<LocalDatabaseApi, 'one'>,
    cloudDatabase: Pick<CloudDatabaseApi, 'getDataOnCloud'>,
  ): Promise<{ cloud: StoredReceipt | null; local: StoredReceipt | null }> {
    const key = BaseModel.convertIdToDocId(this._id);
    const cloud = await cloudDatabase.getDataOnCloud<StoredReceipt>('receipts', key);
    const local = await database.one<StoredReceipt>(this._id).catch((error: unknown) => {
      Logger.warn('receipt not read', this._id, error);
      return null;
    });
    return { cloud: cloud?._id ? cloud : null, local };
  }

  /**
   * Writes an edited record. The copy on this computer, known by its revision, tells the cloud what was changed in it
   * and nothing else: another till may have cancelled the receipt since.
   */
  async updateReceiptDat(
    database: Pick<LocalDatabaseApi, 'update'>,
    cloudDatabase: Pick<CloudDatabaseApi, 'update'>,
    id: string,
    rev: string | null | undefined,
    record: StoredReceipt,
  ): Promise<StoredReceipt> {
    if (id && rev) await database.update(id, rev, record);
    else await cloudDatabase.update('receipts', BaseModel.convertIdToDocId(id || record._id), record);
    return record;
  }
}

function paymentSplit(channels: Partial<PaymentSplit> | number | null | undefined): PaymentSplit | undefined {
  if (!channels || typeof channels === 'number') return undefined;
  const { cash, credit, qrcode, halfHalf } = channels;
  const split = {
    cash: toNumber(cash),
    credit: toNumber(credit),
    qrcode: toNumber(qrcode),
    halfHalf: toNumber(halfHalf),
  };
  return Object.values(split).some(amount => amount !== 0) ? split : undefined;
}
