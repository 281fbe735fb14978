/*
 * Builds a paid receipt in memory by driving a real Receipt through its own calls. Seller, branch,
 * buyer and VAT go in first, then the bill prices, then the lines; the sums are calculated once
 * all of that is in place, and payment comes last because the default amount is the calculated
 * total.
 */
import type { Party, PaymentSplit } from '../../contracts/rules';
import { PosItem, PriceType, Receipt, type DocumentLine, type Rounding } from '../core/documents';
import { fillModel } from '../core/records';
import { getBillPrices } from '../services/sale/bill-prices';
import { BOX, branch } from './counter';

export interface Sale {
  /** One box of one product for 100 baht, unless a line says otherwise. */
  lines?: DocumentLine[];
  /** "10%", or baht. */
  discount?: string;
  vat?: 'included' | 'on top';
  rounding?: Rounding;
  /** The exact amount in cash, unless it is given. */
  paid?: Partial<PaymentSplit>;
  paidAt?: Date;
  to?: Party;
}

/** A paid receipt whose sums the counter's own code has made. */
export function rungUp({ lines = [{}], discount, vat, rounding, paid, paidAt, to }: Sale = {}): Receipt {
  const receipt = new Receipt();
  receipt.setUser({ _id: 'contacts:owner', name: 'สมศรี' });
  receipt.setFrom(branch);
  receipt.setBranch(branch);
  if (to) receipt.setTo(to);
  receipt.thaiBahtCalculation = rounding;
  receipt.setVAT(!!vat, vat !== 'on top');
  const [discountLine, vatLine] = receipt.setBillPrices(getBillPrices(), true);
  discountLine.value = parseFloat(discount ?? '0');
  // "10%" becomes 10 as a percentage and "10" becomes 10 baht; without a discount the line stays
  // at 0 baht.
  discountLine.priceType = discount?.endsWith('%') ? PriceType.PERCENTAGE : PriceType.PRICE;
  Object.assign(vatLine, { enabled: !!vat, isInclude: vat === 'included' });
  for (const { quantity = 1, unit = BOX, stock, promotion, ...line } of lines) {
    const product = fillModel(new PosItem(), { _id: 'items:1', name: 'Amoxicillin', pricePerUnit: 100, ...line });
    receipt.addItem(product, quantity, { unit, stock, promotion }, true);
  }
  receipt.calculate();
  receipt.generateDocumentNo();
  // The cash default applies only when `paid` is missing altogether: `{ qrcode: 50 }` pays 50 with
  // cash at 0, whatever the total is.
  const amounts = paid ?? { cash: receipt.grandTotal ?? 0 };
  const received = Object.values(amounts).reduce((sum, amount) => sum + amount, 0);
  receipt.pay(received, { cash: 0, credit: 0, qrcode: 0, halfHalf: 0, ...amounts }, false, { paidAt });
  return receipt;
}
