import { collectionOf, keyOf, type DocumentLink } from '../../../contracts/rules';
import {
  BillingNote,
  DeliveryNote,
  GoodsReceipt,
  PurchaseOrder,
  PurchaseReturnOrder,
  Quotation,
} from '../../core/documents';
import { timeStamp } from '../shared';

/** The model of each kind of trade document. */
export interface DocumentModels {
  quotation: Quotation;
  deliveryNote: DeliveryNote;
  billingNote: BillingNote;
  purchaseOrder: PurchaseOrder;
  goodsReceipt: GoodsReceipt;
  purchaseReturnOrder: PurchaseReturnOrder;
}

export type DocumentKind = keyof DocumentModels;

/** What a kind has of these depends on its place in its chain. */
export type ChainLinks = Partial<Record<Exclude<DocumentKind, 'purchaseReturnOrder'> | 'receipt', DocumentLink | null>>;

export interface DocumentStorage<Model> {
  model: new () => Model;
  collection: string;
  /** What its ids begin with, where that isn't the collection's name. */
  idPrefix?: string;
  type?: string;
  /** Customers stand in `to`, suppliers in `from`. */
  parties: 'customers' | 'contacts';
  /** The link to the document that was issued from this one. */
  successor?: keyof ChainLinks;
  /** It names who ships the goods, and where to. */
  isShipped: boolean;
}

export const DOCUMENT_KINDS: { [Kind in DocumentKind]: DocumentStorage<DocumentModels[Kind]> } = {
  quotation: {
    model: Quotation,
    collection: 'quotations',
    type: 'quotation',
    parties: 'customers',
    successor: 'deliveryNote',
    isShipped: false,
  },
  deliveryNote: {
    model: DeliveryNote,
    collection: 'delivery_notes',
    type: 'delivery_note',
    parties: 'customers',
    successor: 'billingNote',
    isShipped: true,
  },
  billingNote: {
    model: BillingNote,
    collection: 'billing_notes',
    type: 'billingNote',
    parties: 'customers',
    successor: 'receipt',
    isShipped: false,
  },
  purchaseOrder: {
    model: PurchaseOrder,
    collection: 'purchase_orders',
    type: 'purchase_order',
    parties: 'contacts',
    successor: 'goodsReceipt',
    isShipped: true,
  },
  goodsReceipt: {
    model: GoodsReceipt,
    collection: 'goods_receipts',
    type: 'goods_receipt',
    parties: 'contacts',
    isShipped: true,
  },
  purchaseReturnOrder: {
    model: PurchaseReturnOrder,
    collection: 'purchase_return_order',
    idPrefix: 'purchase_return_orders',
    parties: 'contacts',
    isShipped: true,
  },
};

const prefixOf = ({ idPrefix, collection }: DocumentStorage<unknown>): string => idPrefix ?? collection;

export const newDocumentId = (kind: DocumentKind): string => `${prefixOf(DOCUMENT_KINDS[kind])}:${timeStamp()}`;

/** Ids come from addresses too, where they may name anything. */
export const isIdOf = (kind: DocumentKind, id: string): boolean =>
  collectionOf(id) === prefixOf(DOCUMENT_KINDS[kind]) && !!keyOf(id);

/** Where the cloud keeps a record. A kind whose ids don't begin with its collection's name has the whole id as key. */
export function cloudPlaceOf(id: string): { collection: string; key: string } {
  const odd = Object.values(DOCUMENT_KINDS).find(({ idPrefix }) => idPrefix === collectionOf(id));
  return odd ? { collection: odd.collection, key: id } : { collection: collectionOf(id), key: keyOf(id) };
}

/** The document that was issued from this one, while there is one. */
export function successorOf(kind: DocumentKind, document: ChainLinks): DocumentLink | undefined {
  const { successor } = DOCUMENT_KINDS[kind];
  const link = successor && document[successor];
  return link?._id ? link : undefined;
}

/** How one document of a chain names another. */
export const linkTo = ({ _id, documentNo }: DocumentLink, createdAt = new Date().toISOString()): DocumentLink => ({
  _id,
  documentNo,
  createdAt,
});
