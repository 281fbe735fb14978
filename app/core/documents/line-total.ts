import { amountOrNull, toNumber, type ItemPromotion } from '../../../contracts/rules';
import { WALK_IN } from '../records';

export const VAT_RATE = 0.07;

export interface LineDiscount {
  /** Baht for each piece. */
  discountPrice: number;
  discountPercent: number;
}

/** What a promotion takes off the unit price for a customer type; nothing when the promotion sets no discount. */
export function promotionDiscount(
  promotion: ItemPromotion | null | undefined,
  line: { pricePerUnit: number; quantity: number },
  customerType: string,
): LineDiscount | undefined {
  if (promotion?.promotionType === 'discount' && promotion.prices) {
    const offers = [promotion.prices[customerType], promotion.prices[WALK_IN]];
    const offer = offers.find(entry => entry?.selected === false || amountOrNull(entry?.discountedPrice) !== null);
    // The promotional price is absolute, and the shelf price may have fallen below it since.
    const discountPrice = offer && offer.selected !== false ? line.pricePerUnit - toNumber(offer.discountedPrice) : 0;
    return discountPrice > 0
      ? { discountPrice, discountPercent: toNumber(offer?.discountedPercentage) }
      : { discountPrice: 0, discountPercent: 0 };
  }
  if (promotion?.promotionType === 'bundle' && promotion.data?.length) {
    const tier = promotion.customerTypes?.includes(customerType)
      ? promotion.data.findLast(
          ({ quantity, percentage }) =>
            toNumber(quantity) !== 0 && toNumber(quantity) <= line.quantity && toNumber(percentage) > 0,
        )
      : undefined;
    const percentage = toNumber(tier?.percentage);
    return { discountPrice: (line.pricePerUnit * percentage) / 100, discountPercent: percentage };
  }
  return undefined;
}

/** A line's amount before VAT, with VAT, and the VAT in it. Nothing is rounded. */
export function lineTotal(amount: number, vatType: string, hasVAT: boolean, includeVAT: boolean) {
  if (!hasVAT || vatType !== 'vat7') return { subtotal: amount, total: amount, vat: 0 };
  const subtotal = includeVAT ? amount / (1 + VAT_RATE) : amount;
  const total = includeVAT ? amount : amount * (1 + VAT_RATE);
  return { subtotal, total, vat: total - subtotal };
}
