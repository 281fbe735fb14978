import type { DocumentItemMode, DocumentLink, DocumentSummary } from '../../../contracts/rules';
import { timeStamp } from '../utils';
import { summariseDocuments, sumDocuments } from './document-mode';
import type { StoredLine } from './document-line';
import { TradeDocument } from './trade-document';

const newId = (collection: string) => `${collection}:${timeStamp()}`;

export class Quotation extends TradeDocument {
  getQuotationId(): string {
    return newId('quotations');
  }
}

export class DeliveryNote extends TradeDocument {
  receipt?: DocumentLink | null;
  /** When its goods left the stock. It outlasts the billing note: they don't leave again, and its lines stay locked. */
  deliveredAt?: string | null;

  getDeliveryNoteId(): string {
    return newId('delivery_notes');
  }
}

/** Over products or, in document mode, over other documents. */
export class BillingNote extends TradeDocument {
  declare itemType?: DocumentItemMode;
  deliveryNotes?: string[] | null;
  receipt?: DocumentLink | null;

  getBillingNoteId(): string {
    return newId('billing_notes');
  }

  override getItemData(): StoredLine[] | DocumentSummary[] {
    return this.itemType === 'document' ? summariseDocuments(this.documents) : super.getItemData();
  }

  override calculate(): void {
    if (this.itemType !== 'document') return super.calculate();
    this.takeSums(sumDocuments(this));
  }
}

export class PurchaseOrder extends TradeDocument {
  goodsReceipt?: DocumentLink | null;

  getPurchaseOrderId(): string {
    return newId('purchase_orders');
  }
}

export class GoodsReceipt extends TradeDocument {
  purchaseOrder?: DocumentLink | null;
  /** When the goods entered the stock; an empty text until then. */
  addedAt?: string;
  reportUpdatedAt?: string;

  getGoodsReceiptId(): string {
    return newId('goods_receipts');
  }
}

export class PurchaseReturnOrder extends TradeDocument {
  /** Plural, though the cloud collection bears the singular: stored documents depend on the pair. */
  getPurchaseReturnOrderId(): string {
    return newId('purchase_return_orders');
  }
}
