import type { PromotionTier } from '../../contracts/rules';
import type { Promotion } from '../core/records';

/** By the stored `promotionType`: the word for it in addresses and texts. */
export const KIND_WORDS = { discount: 'discount', bundle: 'bundle', 'add-on': 'add_on' } as const;

export type PromotionKind = keyof typeof KIND_WORDS;

export const isKind = (type = ''): type is PromotionKind => Object.hasOwn(KIND_WORDS, type);

/** One product, sold in one of its units. The counter goes by `_id` and the unit's name. */
export type UnitReference = {
  _id: string;
  key: string;
  displayName: string;
  unitName: string;
  unit: { _id?: string; name: string; barcode: string | null; sku: string | null };
};

/** A usual price and what is asked in its place. The counter charges the price; the percentage is for the eye. */
export type Reduction = {
  pricePerUnit: number;
  discountedPrice: number;
  discountedPercentage: number | '';
};

export type PriceEntry = Reduction & { selected: boolean; customerType: string };

/**
 * An entry of `items` or `secondaryItems`. That of a discount has `prices`, of a bundle `pricePerUnit`; the main
 * products of an add-on have a `quantity`, its secondary ones a reduction.
 */
export type PromotedUnit = UnitReference & Partial<Reduction> & { prices?: PriceEntry[]; quantity?: number };

export type StoredPromotion = Promotion<PromotedUnit, PromotionTier[]>;
