/*
 * Lets one document stand over others: it condenses each to a summary for storage and adds up
 * their amounts. `BillingNote` uses both in document mode. The sums are returned, but discount and
 * VAT are also written into the `billPrices` passed in.
 */
import { toNumber, type DocumentSummary, type PersonLink } from '../../../contracts/rules';
import { isPresent } from '../records';
import type { BillPrice } from './bill-price';
import { VAT_RATE } from './line-total';

/**
 * A party without an `_id` becomes null, even if it has a name.
 */
const person = (party: PersonLink | null | undefined): PersonLink | null =>
  party?._id ? { _id: party._id, name: party.name } : null;

const footPrice = (line: DocumentSummary, slug: string): number | null => {
  const price = line.billPrices?.find(entry => entry.slug === slug)?.price;
  return isPresent(price) ? Number(price) : null;
};

/** What a receipt or billing note over other documents stores of each of them. */
export function summariseDocuments(lines: readonly DocumentSummary[]): DocumentSummary[] {
  // `billPrices` is kept beside `vat` and `discountPrice` because `sumDocuments` reads the amounts
  // from there, so summaries can be summed again.
  return lines.map(line => ({
    selectorType: line.selectorType,
    quantity: 1,
    _id: line._id,
    documentNo: line.documentNo,
    date: line.date,
    refNo: line.refNo,
    refNo2: line.refNo2,
    contact: person(line.contact),
    to: person(line.to),
    toContact: person(line.toContact),
    from: person(line.from),
    fromContact: person(line.fromContact),
    subtotal: line.subtotal,
    deliveryNote: line.deliveryNote,
    vat: footPrice(line, 'vat7'),
    discountPrice: footPrice(line, 'discount'),
    grandTotal: line.grandTotal,
    hasVAT: line.hasVAT,
    includeVAT: line.includeVAT,
    itemsLength: line.itemsLength,
    billPrices: line.billPrices,
    items: line.items ?? [],
  }));
}

export interface DocumentSums {
  subtotal: number;
  grandTotal: number;
  vat: number;
}

/** Adds up the documents, and writes their discounts and VAT into the document's own foot. */
export function sumDocuments({
  documents,
  billPrices,
}: {
  documents: readonly DocumentSummary[];
  billPrices: BillPrice[];
}): DocumentSums {
  const sum = (lines: readonly DocumentSummary[], amount: (line: DocumentSummary) => number) =>
    lines.reduce((total, line) => total + amount(line), 0);
  // Only these documents count towards VAT and discount; the subtotal and grand total take in all
  // of them.
  const withVAT = documents.filter(line => line.hasVAT === true && line.billPrices?.length);
  const vat = sum(withVAT, line => toNumber(footPrice(line, 'vat7')));
  // A discount on prices that include VAT contains VAT itself, which is divided out: at a rate of
  // 0.07, -107 counts as -100. The sign stays negative.
  const discount = sum(
    withVAT,
    line => toNumber(footPrice(line, 'discount')) / (line.includeVAT === true ? 1 + VAT_RATE : 1),
  );
  // Overwrites the amount whatever the entry's `priceType` or `enabled` says; other slugs keep
  // theirs.
  for (const entry of billPrices) {
    if (entry.slug === 'discount') entry.price = discount;
    if (entry.slug === 'vat7') entry.price = vat;
  }
  return {
    subtotal: sum(documents, line => toNumber(line.subtotal)),
    grandTotal: sum(documents, line => toNumber(line.grandTotal)),
    vat,
  };
}
