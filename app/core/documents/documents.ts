import type { DocumentItemMode, DocumentLink, DocumentSummary } from '../../../contracts/rules';
import { timeStamp } from '../utils';
import { summariseDocuments, sumDocuments } from './document-mode';
import type { StoredLine } from './document-line';
import { TradeDocument } from './trade-document';

const newId = (collection: string) => `${collection}:${timeStamp()}`;

/** A quotation or a delivery note: its goods leave the stock once, whatever is deleted and issued anew afterwards. */
export class DeliverableDocument extends TradeDocument {
  /** When its goods left. From then on they can't be changed. */
  deliveredAt?: string | null;
  /** The pending lots that they left as. */
  lotIds?: string[];
}

export class Quotation extends DeliverableDocument {
  getQuotationId(): string {
    return newId('quotations');
  }
}

export class DeliveryNote extends DeliverableDocument {
  receipt?: DocumentLink | null;

  getDeliveryNoteId(): string {
    return newId('delivery_notes');
  }
}

/** Over products or, in document mode, over other documents. */
export class BillingNote extends TradeDocument {
  declare itemType?: DocumentItemMode;
  deliveryNotes?: string[] | null;
  /** The note that asks for its sum in its place, while it is cancelled. */
  mergedInto?: DocumentLink | null;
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
