import type { DocumentItemMode, DocumentLink, DocumentSummary } from '../../../contracts/rules';
import { summariseDocuments, sumDocuments } from './document-mode';
import type { StoredLine } from './document-line';
import { TradeDocument } from './trade-document';

/** A quotation or a delivery note: its goods leave the stock once, whatever is deleted and issued anew afterwards. */
export class DeliverableDocument extends TradeDocument {
  /** When its goods left. From then on they can't be changed. */
  deliveredAt?: string | null;
  /** The pending lots that they left as. */
  lotIds?: string[];
}

export class Quotation extends DeliverableDocument {}

export class DeliveryNote extends DeliverableDocument {
  receipt?: DocumentLink | null;
}

/** Over products or, in document mode, over other documents. */
export class BillingNote extends TradeDocument {
  declare itemType?: DocumentItemMode;
  deliveryNotes?: string[] | null;
  /** The note that asks for its sum in its place, while it is cancelled. */
  mergedInto?: DocumentLink | null;
  receipt?: DocumentLink | null;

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
}

export class GoodsReceipt extends TradeDocument {
  purchaseOrder?: DocumentLink | null;
  /** When the goods entered the stock; an empty text until then. */
  addedAt?: string;
  reportUpdatedAt?: string;
}

export class PurchaseReturnOrder extends TradeDocument {}
