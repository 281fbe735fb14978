/*
 * Flattens a stored goods receipt into the entry that a report shows, and sums such entries. An
 * entry is built from the receipt's head and its lines, and whether the goods are in stock is
 * settled once and handed to each line. The sums take finished entries and rely on the defaults
 * filled in there. The choice of parties works on the stored receipt instead, because an entry
 * keeps the names of the parties but not their ids.
 */
import {
  amountOrNull,
  toNumber,
  withoutNoise,
  type DocumentLink,
  type Party,
  type StoredBillPrice,
} from '../../../../contracts/rules';
import type { DocumentLine } from '../../../core/documents';
import { isInStock } from '../../purchasing';

/** What the report reads of a goods receipt in the cloud. */
export interface StoredGoodsReceipt {
  _id: string;
  _deleted?: boolean;
  documentNo?: string;
  date?: string;
  status?: string;
  addedAt?: string;
  purchaseOrder?: DocumentLink | null;
  from?: Party | null;
  to?: Party | null;
  toContact?: Party | null;
  billPrices?: StoredBillPrice[] | null;
  subtotal?: number | null;
  grandTotal?: number | null;
  items?: StoredLine[] | null;
}

type StoredLine = DocumentLine & { negative?: boolean };

export type ReceivedLine = ReturnType<typeof receivedLine>;
export type GoodsReceiptEntry = ReturnType<typeof goodsReceiptEntry>;

/** An empty text, or a party without an id, stands for anybody. */
export interface PartyChoice {
  from?: Party | '' | null;
  to?: Party | '' | null;
}

/** Goods are always addressed to the branch; who took them in stands beside it. Either may be the receiver sought. */
export function isBetween({ from, to, toContact }: StoredGoodsReceipt, choice: PartyChoice): boolean {
  // Parties are compared by id alone, so a renamed one still matches. A receipt that lacks the
  // party fails as soon as one with an id is sought.
  const isAmong = (sought: PartyChoice['from'], ...parties: (Party | null | undefined)[]) =>
    !sought || !sought._id || parties.some(party => party?._id === sought._id);
  return isAmong(choice.from, from) && isAmong(choice.to, to, toContact);
}

export function goodsReceiptEntry(stored: StoredGoodsReceipt) {
  const { _id, documentNo = '', purchaseOrder, from, to } = stored;
  // Where the receipt has bill prices, the entry shares that array with it, so changing one
  // changes the other.
  const billPrices = stored.billPrices ?? [];
  // Decides two things: the status shown when none is stored, and whether the lines take their lot
  // from the stock.
  const isAdded = isInStock(stored);
  return {
    _id,
    documentNo,
    purchaseOrderNo: purchaseOrder?.documentNo || '',
    billPrices,
    discountPrice: toNumber(billPrices.find(({ slug }) => slug === 'discount')?.price),
    grandTotal: amountOrNull(stored.grandTotal) ?? 0,
    subtotal: amountOrNull(stored.subtotal) ?? 0,
    date: stored.date || '',
    status: stored.status || (isAdded ? 'added' : 'idle'),
    fromName: from?.name || '',
    toName: to?._id ? to.name || '' : '-',
    items: (stored.items ?? []).map(line => receivedLine(line, isAdded)),
  };
}

function receivedLine(line: StoredLine, isAdded: boolean) {
  const { unit, quantity, pricePerUnit, discountPrice } = line;
  // Once the goods are in stock, the lot that was told at the adding is the one on the shelf, also where it is blank.
  const lot = (isAdded && line.stock) || {};
  // At a price of 10, a discount of 1 and a quantity of 3 the total is 27. The dates use ??, so a
  // blank text told at the adding is kept, whereas a line's cost of 0 gives way to the unit's.
  return {
    _id: line._id ?? '',
    displayName: line.displayName || '',
    commonName: line.commonName || '',
    barcode: unit?.barcode || '',
    unitName: unit?.name || '',
    pricePerUnit: orEmpty(pricePerUnit),
    discountPrice: orEmpty(discountPrice),
    discountPercent: toNumber(line.discountPercent),
    total: withoutNoise((toNumber(pricePerUnit) - toNumber(discountPrice)) * toNumber(quantity)),
    manufacturedDate: lot.manufacturedDate ?? line.manufacturedDate ?? '',
    expiredDate: lot.expiredDate ?? line.expiredDate ?? '',
    quantity: orEmpty(quantity),
    lotNo: (lot.lotNo ?? line.lotNo) || (line.negative ? 'N/A' : ''),
    costPerUnit: toNumber(line.costPerUnit) || toNumber(unit?.costPerUnit),
  };
}

/**
 * Zero turns into a blank, so whoever calculates with such a field has to put the 0 back, as the
 * totals do for the quantity.
 */
const orEmpty = (value: unknown): number | '' => toNumber(value) || '';

/** Of one goods receipt or more. */
export function goodsReceiptTotals(entries: readonly GoodsReceiptEntry[]) {
  // Rounding noise is removed once, from the finished sum, not at each addition.
  const sum = (amounts: number[]) => withoutNoise(amounts.reduce((total, amount) => total + amount, 0));
  const lines = entries.flatMap(({ items }) => items);
  const grandTotals = entries.map(({ grandTotal }) => grandTotal);
  // Needs at least one entry: of an empty list the minimum would be Infinity and the average NaN.
  return {
    numGoodsReceipts: entries.length,
    numItems: lines.length,
    sumQuantity: sum(lines.map(({ quantity }) => quantity || 0)),
    sumCost: sum(lines.map(({ quantity, costPerUnit }) => (quantity || 0) * costPerUnit)),
    sumGrandTotal: sum(grandTotals),
    minGoodsReceipt: Math.min(...grandTotals),
    maxGoodsReceipt: Math.max(...grandTotals),
    avgGoodsReceipt: sum(grandTotals) / entries.length,
  };
}
