import { day, firstAmount, joined, aboveZero, type PrintLine } from './print-input';

/** A document that a billing note or a receipt lists in place of goods. */
export interface SourceLine {
  deliveryNoteNo: string;
  description: string;
  sentDate: string;
  price?: number | null;
  discount?: number | null;
  vat?: number | null;
  amount: number;
  /** The continuous form has room for one amount only. */
  formAmount?: number;
}

const billPrice = (line: PrintLine, slug: string) => line.billPrices?.find(price => price.slug === slug)?.price;

function describe(line: PrintLine, unless?: string): string {
  const references = [line.refNo, line.refNo2].filter(reference => reference && reference !== unless);
  const count = line.items?.length && `สินค้า ${line.items.length} รายการ`;
  return joined([...references, count && references.length ? `(${count})` : count], ', ');
}

/** A line picked from a delivery note is that note itself, and has its figures under other names. */
export function billedSource(line: PrintLine): SourceLine {
  const own = line.selectorType === 'deliveryNote' ? line : undefined;
  const deliveryNoteNo = line.deliveryNote?.documentNo || line.documentNo || '';
  const hasBillPrices = !!line.billPrices?.length;
  return {
    deliveryNoteNo,
    description: describe(line, deliveryNoteNo),
    sentDate: day(line.deliveryNote?.sentDate || own?.sentDate),
    price: line.subtotal ?? own?.pricePerUnit,
    discount: hasBillPrices ? billPrice(line, 'discount') : own?.discountPrice,
    vat: hasBillPrices ? billPrice(line, 'vat7') : own?.vat,
    amount: line.grandTotal ?? own?.total ?? 0,
    formAmount: line.subtotal ?? line.total ?? undefined,
  };
}

export const paidSource = (line: PrintLine): SourceLine => ({
  deliveryNoteNo: line.deliveryNote?.documentNo ?? '',
  description: describe(line),
  sentDate: day(line.deliveryNote?.sentDate),
  price: line.subtotal,
  discount: billPrice(line, 'discount'),
  vat: billPrice(line, 'vat7'),
  amount: aboveZero(line.grandTotal),
  formAmount: firstAmount(line.subtotal, line.grandTotal) ?? 0,
});
