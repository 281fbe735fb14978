/*
 * Turns a receipt in memory into the plain record that is stored. receiptRecord copies the totals
 * and parties, and gives its lines to storedLine, which passes lots to storedLot and label text to
 * storedContent; a receipt over documents stores a summary of those documents instead. Optional
 * parties, links and references go through withoutGaps, so a missing one leaves no key, while many
 * other missing values become '' or null. Nothing here saves the record or changes the receipt.
 */
import {
  SALE_REGISTERS,
  amountOrNull,
  toNumber,
  type DocumentLink,
  type ItemContent,
  type Party,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../contracts/rules';
import { isPresent, presentFields } from '../records';
import { summariseDocuments } from './document-mode';
import type { DocumentLine } from './document-line';
import { isDose } from './dosage-text';
import { roundingOf, type TradeDocument } from './trade-document';

/** A document with what its payment and the server have added. */
type PaidDocument = TradeDocument &
  Pick<StoredReceipt, 'status'> &
  Partial<Pick<StoredReceipt, 'paidAt' | 'paymentChannel' | 'cash' | 'change' | 'isPromptpayQRWithGrandTotal'>> & {
    inventoryUpdatedAt?: string | null;
    /**
     * When this is missing, receiptRecord stores archivedAt in its place, but '' if a line belongs
     * to one of SALE_REGISTERS.
     */
    reportUpdatedAt?: string | null;
  };

const USER = ['_id', 'name', 'phoneNumber', 'email', 'taxId', 'address', 'province', 'postalCode'] as const;
const CONTACT = [...USER, 'branchName', 'branchCode'] as const;
/**
 * ReceiptUndo.write reads to.historyId from the stored receipt to mark the buyer's history as
 * cancelled or restored; without historyId in this list that write would be skipped.
 */
const BUYER = [...CONTACT, 'historyId', 'customerType'] as const;

/** The receipt as it is stored. */
export function receiptRecord(receipt: PaidDocument, _id: string, archivedAt?: string | null): StoredReceipt {
  const isOverDocuments = receipt.itemType === 'document';
  // Such a sale waits for the server before it counts as reported.
  const isRegistered = receipt.items.some(({ reports }) => reports?.some(slug => SALE_REGISTERS.includes(slug)));
  return {
    _id,
    type: 'receipt',
    itemType: isOverDocuments ? 'document' : 'item',
    items: isOverDocuments ? summariseDocuments(receipt.documents) : receipt.items.map(storedLine),
    keywords: keywordsOf(receipt),
    documentNo: receipt.documentNo,
    status: receipt.status,
    date: receipt.date || '',
    paidAt: receipt.paidAt,
    archivedAt,
    paymentChannel: receipt.paymentChannel,
    cash: receipt.cash,
    change: receipt.change,
    materialTotal: receipt.materialTotal,
    subtotal: receipt.subtotal,
    grandTotal: receipt.grandTotal,
    totalBeforeDiscount: amountOrNull(receipt.totalBeforeDiscount),
    totalAfterDiscount: amountOrNull(receipt.totalAfterDiscount),
    taxableValue: amountOrNull(receipt.taxableValue),
    nonTaxableValue: amountOrNull(receipt.nonTaxableValue),
    billPrices: receipt.getBillPriceData(),
    hasVAT: receipt.hasVAT ?? null,
    includeVAT: receipt.includeVAT ?? null,
    thaiBahtCalculation: roundingOf(receipt.thaiBahtCalculation),
    isPromptpayQRWithGrandTotal: receipt.isPromptpayQRWithGrandTotal === true,
    inventoryUpdatedAt: receipt.inventoryUpdatedAt || '',
    reportUpdatedAt: receipt.reportUpdatedAt || (isRegistered ? '' : archivedAt || ''),
    info: receipt.info,
    documentRemark: receipt.documentRemark || '',
    remark: receipt.remark || '',
    from: presentFields(receipt.from ?? {}, CONTACT, ['_id']),
    branch: presentFields(receipt.branch ?? {}, ['_id', 'name', 'branchName', 'branchCode'], ['_id']),
    user: presentFields(receipt.user ?? {}, USER, ['_id']),
    ...withoutGaps({
      to: storedParty(receipt.to, BUYER),
      toContact: storedParty(receipt.toContact, CONTACT),
      fromContact: storedParty(receipt.fromContact, CONTACT),
      shipTo: storedParty(receipt.shipTo, CONTACT),
      shipBy: storedParty(receipt.shipBy, CONTACT),
      creditSaleDays: receipt.creditSaleDays,
      refNo: receipt.refNo,
      refNo2: receipt.refNo2,
      sentDate: receipt.sentDate,
      dueDate: receipt.dueDate,
      deliveryNote: storedLink(receipt.deliveryNote),
      quotation: storedLink(receipt.quotation),
      billingNote: storedLink(receipt.billingNote),
    }),
  };
}

/**
 * A party without an _id counts as none, even if it has a name or a customer type: undefined makes
 * withoutGaps drop its key.
 */
const storedParty = (party: Party | undefined, fields: readonly (keyof Party)[]) =>
  party?._id ? presentFields(party, fields) : undefined;

const storedLink = (link: DocumentLink | null | undefined) => (link?._id ? link : undefined);

/**
 * Looks at the top level only. The cast keeps the full type although keys may be gone, so readers
 * must still expect undefined.
 */
function withoutGaps<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => isPresent(value))) as Fields;
}

/** What a search finds the receipt by. */
function keywordsOf({ to, items, documentNo, refNo, refNo2 }: TradeDocument): string {
  // The order shapes the text: number, buyer, references, then lines. The spec's walk-in sale
  // gives "260503-abcdefgh:paracetamol 500:123:456".
  const head = [documentNo, to?.name, to?.phoneNumber, to?.email, to?.taxId, refNo, refNo2];
  const lines = items.flatMap(line => {
    const name = line.name || line.displayName;
    // A unit's single barcode wins over its list, and a line without a name adds nothing, not even
    // its barcodes.
    return name ? [name, ...(line.unit?.barcode ? [line.unit.barcode] : (line.unit?.barcodes ?? []))] : [];
  });
  // Dropping empty parts first keeps "::" out of the text. Because it is stored in lower case, a
  // search term has to be lowered too.
  return [...head, ...lines].filter(Boolean).join(':').toLowerCase();
}

/**
 * A price, quantity or discount of 0 is stored as null, so a free item has pricePerUnit null, not
 * 0. A missing vatType becomes 'vat7'.
 */
function storedLine(line: DocumentLine): StoredReceiptLine {
  const name = line.name || line.displayName || '';
  // The unit's price list and stocks stay out of the record; a line without a unit stores {}.
  const { prices: _, stocks: __, ...unit } = line.unit ?? {};
  const { lotNo, manufacturedDate, expiredDate } = line;
  return {
    _id: line._id,
    displayName: name,
    name,
    product: { name },
    itemType: line.itemType || '',
    category: line.category?._id ? line.category : null,
    barcode: line.barcode || null,
    commonName: line.commonName || '',
    pricePerUnit: toNumber(line.pricePerUnit) || null,
    quantity: toNumber(line.quantity) || null,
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
    ...withoutGaps({ lotNo, manufacturedDate, expiredDate }),
    content: storedContent(line),
    stockStatus: 'pending',
    manufacturer: line.manufacturer || null,
  };
}

/** A lot as part of a receipt: without the bookkeeping of the lot's own record. */
function storedLot({ _rev, $createdAt, $updatedAt, $syncedAt, ...lot }: StockLot): StockLot {
  // This is a new object, so the lot on the open receipt keeps its _rev and times; objects nested
  // in it are shared.
  return lot;
}

/** All that its label said, for it may be printed again: half a tablet too, and no advice that was struck out. */
function storedContent({ content = {}, remarks }: DocumentLine): ItemContent {
  // A dose is kept in the form it was typed: '1' stays a string, and a missing one becomes ''.
  const count = (value: number | string | undefined) => (isDose(value) ? value : '');
  // Until the content has been edited, the line's remarks fill an empty description or suggestion.
  // With hasUpdate set, an emptied text stays ''.
  const fallback = content.hasUpdate ? undefined : remarks;
  // Only the keys named here survive. displayDosageTable is written only when it is false, so a
  // record without it means that the table wasn't turned off.
  return {
    medicineDescription: content.medicineDescription || fallback?.remark || '',
    takeDescription: content.takeDescription || '',
    suggestion: content.suggestion || fallback?.customer || '',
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
    ...(content.displayDosageTable === false && { displayDosageTable: false }),
  };
}
