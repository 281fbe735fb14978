import { startOfDay } from 'date-fns';
import {
  amountOrNull,
  toNumber,
  type DocumentItemMode,
  type DocumentSummary,
  type ItemContent,
  type ItemRecord,
  type Party,
  type PaymentSplit,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../cloud/cloud-database.api';
import type { LocalDatabaseApi } from '../database/local-database.api';
import { Logger } from '../logger';
import { BaseModel, WALK_IN, isPresent, presentFields } from '../records';
import { isPricedForAnother, priceFor } from './customer-prices';
import { summariseDocuments, sumDocuments } from './document-mode';
import { changeOpenReceipts, type OpenReceiptCache, type OpenReceiptEntry } from './open-receipts';
import { takeStock } from './pending-stock';
import { TradeDocument, type DocumentLine, type StoredLine } from './trade-document';

/** Registers that the server fills from receipts. Their sales wait for it before they count as reported. */
const DRUG_REGISTERS = ['report10', 'report11', 'report12', 'report13'];

const ADDRESSED = ['_id', 'name', 'phoneNumber', 'email', 'taxId', 'address', 'province', 'postalCode'] as const;
const BRANCHED = [...ADDRESSED, 'branchName', 'branchCode'] as const;
const BUYER = [...BRANCHED, 'historyId', 'customerType'] as const;

/** The sale receipt: rung up line by line, paid, and turned into its record and the stock that it takes. */
export class Receipt extends TradeDocument {
  /** Where the open receipts are kept. */
  static cache: OpenReceiptCache | undefined;

  override itemType: DocumentItemMode;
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
    this.status = 'idle';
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
    this.cash = cash;
    this.isPromptpayQRWithGrandTotal = withGrandTotal === true;
    this.paymentChannel = paymentSplit(channels) ?? channels ?? '';
    this.change = cash - toNumber(this.grandTotal);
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
    const items = this.itemType === 'document' ? summariseDocuments(this.documents) : this.items.map(storedLine);
    const isRegistered = this.items.some(({ reports }) => reports?.some(slug => DRUG_REGISTERS.includes(slug)));
    const rounding = this.thaiBahtCalculation === true ? 'satang' : this.thaiBahtCalculation;
    return {
      _id: id || this._id,
      type: 'receipt',
      itemType: this.itemType === 'document' ? 'document' : 'item',
      items,
      keywords: this.createKeywords(),
      documentNo: this.documentNo,
      status: this.status,
      date: this.date || '',
      paidAt: this.paidAt,
      archivedAt,
      paymentChannel: this.paymentChannel,
      cash: this.cash,
      change: this.change,
      materialTotal: this.materialTotal,
      subtotal: this.subtotal,
      grandTotal: this.grandTotal,
      totalBeforeDiscount: amountOrNull(this.totalBeforeDiscount),
      totalAfterDiscount: amountOrNull(this.totalAfterDiscount),
      taxableValue: amountOrNull(this.taxableValue),
      nonTaxableValue: amountOrNull(this.nonTaxableValue),
      billPrices: this.getBillPriceData(),
      hasVAT: this.hasVAT ?? null,
      includeVAT: this.includeVAT ?? null,
      thaiBahtCalculation: rounding || '',
      isPromptpayQRWithGrandTotal: this.isPromptpayQRWithGrandTotal === true,
      inventoryUpdatedAt: this.inventoryUpdatedAt || '',
      reportUpdatedAt: this.reportUpdatedAt || (isRegistered ? '' : archivedAt || ''),
      info: this.info,
      documentRemark: this.documentRemark || '',
      remark: this.remark || '',
      from: presentFields(this.from ?? {}, BRANCHED, ['_id']),
      branch: presentFields(this.branch ?? {}, ['_id', 'name', 'branchName', 'branchCode'], ['_id']),
      user: presentFields(this.user ?? {}, ADDRESSED, ['_id']),
      ...this.storedParties(),
      ...presentFields(this as TradeDocument, ['creditSaleDays', 'refNo', 'refNo2', 'sentDate', 'dueDate']),
      ...this.storedLinks(),
    };
  }

  /** Sides that have no record of their own are left out. */
  private storedParties(): Pick<StoredReceipt, 'to' | 'toContact' | 'fromContact' | 'shipTo' | 'shipBy'> {
    const stored = (party: Party | undefined, fields: readonly (keyof Party)[]) =>
      party?._id ? presentFields(party, fields) : undefined;
    return withoutGaps({
      to: stored(this.to, BUYER),
      toContact: stored(this.toContact, BRANCHED),
      fromContact: stored(this.fromContact, BRANCHED),
      shipTo: stored(this.shipTo, BRANCHED),
      shipBy: stored(this.shipBy, BRANCHED),
    });
  }

  private storedLinks(): Pick<StoredReceipt, 'deliveryNote' | 'quotation' | 'billingNote'> {
    const { deliveryNote, quotation, billingNote } = this;
    return withoutGaps({
      deliveryNote: deliveryNote?._id ? deliveryNote : undefined,
      quotation: quotation?._id ? quotation : undefined,
      billingNote: billingNote?._id ? billingNote : undefined,
    });
  }

  /** What a search finds the receipt by. */
  private createKeywords(): string {
    const { name, phoneNumber, email, taxId } = this.to ?? {};
    const lines = this.items.flatMap(line => {
      const lineName = line.name || line.displayName;
      if (!lineName) return [];
      return [lineName, ...(line.unit?.barcode ? [line.unit.barcode] : (line.unit?.barcodes ?? []))];
    });
    const head = [this.documentNo, name, phoneNumber, email, taxId, this.refNo, this.refNo2];
    return [...head, ...lines].filter(Boolean).join(':').toLowerCase();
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
    return this.changeOpenReceipts(list => {
      const place = list.findIndex(({ _id }) => _id === entry._id);
      return place < 0 ? [...list, entry] : list.with(place, entry);
    });
  }

  /** Takes the receipt's slot from the open ones. */
  removeFrontReceiptStore(): Promise<boolean> {
    const slot = this.index;
    return this.changeOpenReceipts(list => list.filter(({ index }) => index !== slot));
  }

  private async changeOpenReceipts(change: (list: OpenReceiptEntry[]) => OpenReceiptEntry[]): Promise<boolean> {
    return Receipt.cache ? changeOpenReceipts(Receipt.cache, `pos:${this.storeId}`, change) : false;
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

  /** Writes the record to the cloud and, with the local copy's id and revision, to this computer. */
  async updateReceiptDat(
    database: Pick<LocalDatabaseApi, 'update'>,
    cloudDatabase: Pick<CloudDatabaseApi, 'update'>,
    id: string,
    rev: string | null | undefined,
    record: StoredReceipt,
  ): Promise<StoredReceipt> {
    const write = async (result: Promise<unknown>) => {
      try {
        return !!(await result);
      } catch (error) {
        Logger.error('receipt not updated', id, error);
        return false;
      }
    };
    const key = BaseModel.convertIdToDocId(id || record._id || '');
    const updateResult1 = await write(cloudDatabase.update('receipts', key, record));
    if (!updateResult1) throw { updateResult1 };
    const updateResult2 = !id || !rev || (await write(database.update(id, rev, record, {}, false)));
    if (!updateResult2) throw { updateResult1, updateResult2 };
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

function withoutGaps<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => isPresent(value))) as Fields;
}

function storedLine(line: DocumentLine): StoredReceiptLine {
  const name = line.name || line.displayName || '';
  const { prices: _, stocks: __, ...unit } = line.unit ?? {};
  return {
    _id: line._id,
    displayName: name,
    name,
    product: { name },
    itemType: line.itemType || '',
    category: line.category?._id ? line.category : null,
    barcode: line.barcode || null,
    commonName: line.commonName || '',
    pricePerUnit: line.pricePerUnit || null,
    quantity: line.quantity || null,
    vatType: line.vatType || 'vat7',
    reports: line.reports || null,
    price: { name: line.price?.name || '', pricePerUnit: line.price?.pricePerUnit ?? null },
    subtotal: amountOrNull(line.subtotal),
    total: amountOrNull(line.total),
    vat: amountOrNull(line.vat),
    discountPrice: amountOrNull(line.discountPrice) || null,
    discountPercent: amountOrNull(line.discountPercent) || null,
    promotion: line.promotion || null,
    unit,
    stock: line.stock ? storedLot(line.stock) : null,
    stocks: (line.stocks ?? []).map(storedLot),
    content: storedContent(line),
    stockStatus: 'pending',
    manufacturer: line.manufacturer || null,
  };
}

/** A lot as part of a receipt: without the bookkeeping of the lot's own record. */
function storedLot({ _rev, $createdAt, $updatedAt, $syncedAt, ...lot }: StockLot): StockLot {
  return lot;
}

function storedContent({ content = {}, remarks }: DocumentLine): ItemContent {
  const count = (value: number | string | undefined) => (toNumber(value) > 0 ? value : '');
  return {
    medicineDescription: content.medicineDescription || remarks?.remark || '',
    takeDescription: content.takeDescription || '',
    suggestion: content.suggestion || remarks?.customer || '',
    dosage: content.dosage || '',
    times: content.times || '',
    hours: content.hours || '',
    unit: content.unit || '',
    exp: content.exp || '',
    beforeMeals: content.beforeMeals === true,
    afterMeals: content.afterMeals === true,
    immediatelyAfterMeals: content.immediatelyAfterMeals === true,
    numBreakfast: count(content.numBreakfast),
    numLunch: count(content.numLunch),
    numDinner: count(content.numDinner),
    numBeforeBed: count(content.numBeforeBed),
  };
}
