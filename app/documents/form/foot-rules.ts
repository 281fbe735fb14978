import { amountOrNull } from '../../../contracts/rules';
import { PriceType, type BillPrice, type TradeDocument } from '../../core/documents';

/** Whether the prices include VAT; null for a document without VAT. */
export type VATChoice = boolean | null;

export interface ShopVAT {
  hasVAT?: boolean | null;
  includeVAT?: boolean | null;
}

/** What the user decides about the whole bill. */
export interface FootChoices {
  discount: number | null;
  discountType: PriceType;
  includeVAT: VATChoice;
}

export interface DocumentFooterData {
  billPrices: Partial<BillPrice>[];
  documentRemark: string | null;
  remark: string | null;
  hasVAT: boolean;
}

type StoredFoot = Pick<TradeDocument, '_id' | 'hasVAT' | 'includeVAT'> & {
  billPrices?: Pick<BillPrice, 'slug' | 'enabled' | 'value' | 'priceType' | 'isInclude'>[];
};

/** The shop's way with VAT is for new documents: a stored one keeps its own, also when that is none. */
export function firstChoices(document: StoredFoot | null | undefined, shop: ShopVAT | null | undefined): FootChoices {
  const stored = document?._id ? document : undefined;
  const [discount, vat] = ['discount', 'vat7'].map(slug => stored?.billPrices?.find(entry => entry.slug === slug));
  // Not every kind stores `hasVAT`: the VAT among the bill prices is what counts.
  const { hasVAT, includeVAT } = vat ? { hasVAT: vat.enabled, includeVAT: vat.isInclude } : (stored ?? shop ?? {});
  return {
    discount: discount?.enabled ? amountOrNull(discount.value) : null,
    discountType: discount?.priceType || PriceType.PERCENTAGE,
    includeVAT: hasVAT === true ? includeVAT !== false : null,
  };
}

export function billPricesOf(defaults: readonly BillPrice[], choices: FootChoices): Partial<BillPrice>[] {
  return defaults.map(({ _id, slug, name, priceType, defaultValue, isDiscount }) => ({
    _id,
    slug,
    name,
    isDiscount,
    ...(slug === 'vat7'
      ? { priceType, value: defaultValue, enabled: choices.includeVAT !== null, isInclude: choices.includeVAT === true }
      : { priceType: choices.discountType, value: choices.discount, enabled: true, isInclude: false }),
  }));
}
