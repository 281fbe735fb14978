/*
 * Turns trade documents into the records that are stored, and records back into models. A new
 * record wraps its number, branch, issuer and starting links around the same fields that an edit
 * rewrites, so a field added to that list reaches both creation and editing. Search keywords are
 * computed on the way, and the kind decides which extra fields a record carries. Nothing here
 * reads or writes the database; callers pass the results on to a deed.
 */
import type { FieldMap } from '../../../contracts/cloud';
import type { DocumentLink, DocumentSummary } from '../../../contracts/rules';
import type { BillingNote, DocumentLine, TradeDocument } from '../../core/documents';
import { fillModel } from '../../core/records';
import { DOCUMENT_KINDS, type ChainLinks, type DocumentKind, type DocumentModels } from './document-kinds';

type AnyDocument = TradeDocument & ChainLinks & Pick<BillingNote, 'deliveryNotes'>;

const texts = (...all: (string | null | undefined)[]): string[] => all.filter((text): text is string => !!text);
const linkOrEmpty = (link: DocumentLink | null | undefined): DocumentLink => link ?? {};

/**
 * A line without a display name gives no keywords, not even its barcode. A unit's single barcode
 * takes precedence over its list of barcodes.
 */
const lineKeywords = ({ displayName, unit }: DocumentLine): string[] =>
  displayName ? texts(displayName, ...(unit?.barcode ? [unit.barcode] : (unit?.barcodes ?? []))) : [];

const summaryKeywords = ({ documentNo, refNo, refNo2 }: DocumentSummary): string[] => texts(documentNo, refNo, refNo2);

function createKeywords(kind: DocumentKind, document: AnyDocument): string[] {
  const order = kind === 'goodsReceipt' ? document.purchaseOrder?.documentNo : undefined;
  return [
    ...texts(document.documentNo, order, document.refNo, document.refNo2),
    ...(kind === 'billingNote' ? document.documents.flatMap(summaryKeywords) : document.items.flatMap(lineKeywords)),
  ];
}

/**
 * Both party names keep their place even when empty, except on goods receipts: a quotation
 * 260504-AAAA to Clinic, with no lines, references or sender, gives "260504-aaaa:clinic:". The
 * text is all lower case, so whatever is compared with it must be too.
 */
function storedKeywords(kind: DocumentKind, document: AnyDocument, ...further: string[]): string {
  const parties = [document.to?.name ?? '', document.from?.name ?? ''];
  const names = kind === 'goodsReceipt' ? texts(...parties) : parties;
  return [...createKeywords(kind, document), ...names, ...further].join(':').toLowerCase();
}

/** What an edit rewrites. Number, branch, issuer and links are not among it. */
export function editedFields(kind: DocumentKind, document: AnyDocument): FieldMap {
  // An update replaces just the fields it is given, so an emptied value has to be written as null
  // or '' to displace the old one.
  const { hasVAT, dueDate = null, creditSaleDays = null, sentDate = null } = document;
  return {
    date: document.date,
    refNo: document.refNo ?? '',
    refNo2: document.refNo2 ?? '',
    from: document.getFrom(),
    to: document.getTo(),
    fromContact: document.getFromContact(),
    toContact: document.getToContact(),
    items: document.getItemData(),
    billPrices: document.getBillPriceData(),
    subtotal: document.subtotal ?? null,
    grandTotal: document.grandTotal ?? null,
    taxableValue: document.taxableValue ?? null,
    nonTaxableValue: document.nonTaxableValue ?? null,
    totalBeforeDiscount: document.totalBeforeDiscount ?? null,
    totalAfterDiscount: document.totalAfterDiscount ?? null,
    keywords: storedKeywords(kind, document),
    documentRemark: document.documentRemark ?? '',
    remark: document.remark ?? '',
    ...(DOCUMENT_KINDS[kind].isShipped && { shipBy: document.getShipBy(), shipTo: document.getShipTo() }),
    ...(kind === 'billingNote' && { hasVAT }),
    ...(kind === 'deliveryNote' && { hasVAT, dueDate, creditSaleDays, sentDate }),
  };
}

/**
 * What a kind stores once, when it is created. A billing note starts with receipt as null because
 * the list of notes without a receipt compares receipt._id with null.
 */
const AT_CREATION: Partial<Record<DocumentKind, (document: AnyDocument) => FieldMap>> = {
  deliveryNote: ({ quotation }) => ({ quotation: linkOrEmpty(quotation) }),
  billingNote: ({ itemType, quotation, deliveryNote, deliveryNotes }) => ({
    itemType: itemType ?? null,
    quotation: linkOrEmpty(quotation),
    deliveryNote: linkOrEmpty(deliveryNote),
    deliveryNotes: deliveryNotes?.length ? deliveryNotes : null,
    receipt: null,
  }),
  goodsReceipt: ({ purchaseOrder }) => ({
    purchaseOrder: linkOrEmpty(purchaseOrder),
    reportUpdatedAt: '',
    addedAt: '',
  }),
};

/** The stored form of a new, calculated document. */
export function newDocumentRecord(kind: DocumentKind, document: AnyDocument): FieldMap {
  const { _id, documentNo, branch = {}, user = {} } = document;
  const { type } = DOCUMENT_KINDS[kind];
  // The order counts: the second keywords must follow editedFields, to replace its value with one
  // that also holds the branch's name. A kind without a type or an entry in AT_CREATION adds
  // nothing for it.
  return {
    _id,
    documentNo,
    ...editedFields(kind, document),
    keywords: storedKeywords(kind, document, ...(branch._id ? texts(branch.name) : [])),
    branch,
    user,
    ...(type && { type }),
    ...AT_CREATION[kind]?.(document),
  };
}

/** A stored record as a model of its kind; without a record, an empty one, which has no id either. */
export function documentModel<Kind extends DocumentKind>(kind: Kind, record?: object): DocumentModels[Kind] {
  // The empty id stands first so that a record's own id replaces it.
  const document = fillModel<DocumentModels[Kind]>(new DOCUMENT_KINDS[kind].model(), { _id: '', ...record });
  // Notes written by hand, and old ones, don't say what their lines are.
  if (kind === 'billingNote' && document._id && !document.itemType) {
    const [first] = document.documents;
    // A product picked out of a delivery note bears the same mark, but no number.
    document.itemType = first?.selectorType === 'deliveryNote' && first.documentNo ? 'document' : 'item';
  }
  return document;
}
