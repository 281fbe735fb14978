import { toNumber, withoutNoise } from '../../../contracts/rules';
import { PriceType, applyBillPrice, type BillPrice } from './bill-price';
import { VAT_RATE } from './line-total';

interface TotalledLine {
  subtotal?: number | null;
  total?: number | null;
  vat?: number | null;
  vatType?: string | null;
}

export interface TotalledDocument {
  items: readonly TotalledLine[];
  /** The amounts of the discount and of the VAT are written into their lines. */
  billPrices: BillPrice[];
  hasVAT: boolean;
  includeVAT: boolean;
}

/** The totals of a document from those of its lines. Nothing is rounded. */
export function documentTotal({ items, billPrices, hasVAT, includeVAT }: TotalledDocument) {
  const sum = (amount: (line: TotalledLine) => number) => items.reduce((total, line) => total + amount(line), 0);
  const subtotal = sum(line => toNumber(line.subtotal));
  const totalBeforeDiscount = hasVAT && includeVAT ? sum(line => toNumber(line.total)) : subtotal;

  const discount = billPrices.find(({ slug, enabled }) => slug === 'discount' && enabled);
  const totalAfterDiscount = discounted(discount, totalBeforeDiscount, true);
  const VATLine = billPrices.find(({ slug }) => slug === 'vat7');
  const totals = { subtotal, totalBeforeDiscount, totalAfterDiscount };
  if (!hasVAT) {
    if (VATLine && VATLine.priceType !== PriceType.ASSIGN) VATLine.price = 0;
    const vat = Math.max(0, toNumber(VATLine?.price));
    return { ...totals, vat, taxableValue: 0, nonTaxableValue: 0, grandTotal: totalAfterDiscount };
  }

  const isTaxed = (line: TotalledLine) => (line.vatType || 'vat7') === 'vat7';
  const base = (line: TotalledLine) => Math.max(0, toNumber(includeVAT ? line.total : line.subtotal));
  const taxed = discounted(
    discount,
    sum(line => (isTaxed(line) ? base(line) : 0)),
  );
  // Whatever of the discount the taxed goods haven't borne lies on the others.
  const untaxed = items.every(isTaxed) ? 0 : Math.max(0, withoutNoise(totalAfterDiscount - Math.max(0, taxed)));
  const beforeVAT = includeVAT ? taxed / (1 + VAT_RATE) : taxed;
  if (VATLine && VATLine.priceType !== PriceType.ASSIGN) {
    const lineVAT = sum(line => Math.max(0, toNumber(line.vat)));
    const isShared = !discount || discount.priceType === PriceType.PERCENTAGE;
    VATLine.price = Math.max(0, isShared ? discounted(discount, lineVAT) : beforeVAT * VAT_RATE);
  }
  const vat = Math.max(0, toNumber(VATLine?.price));
  return {
    ...totals,
    vat,
    taxableValue: billPrices.length ? Math.max(0, beforeVAT) : 0,
    nonTaxableValue: untaxed,
    grandTotal: includeVAT ? totalAfterDiscount : totalAfterDiscount + vat,
  };
}

/** The amount less the bill's discount. One that was set from outside is taken off as it is. */
function discounted(discount: BillPrice | undefined, amount: number, record = false): number {
  if (!discount) return amount;
  if (discount.priceType === PriceType.ASSIGN) return amount + toNumber(discount.price);
  return applyBillPrice(discount, amount, record);
}
