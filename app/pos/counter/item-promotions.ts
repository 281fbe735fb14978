import type { ItemPromotion, PromotionOffer, PromotionTier } from '../../../contracts/rules';

export type PromotedItem = {
  _id?: string;
  unit?: { name?: string } | null;
  prices?: (PromotionOffer & { customerType?: string })[];
};

export interface ActivePromotion {
  _id: string;
  name?: string;
  promotionType?: string;
  customerTypes?: string[];
  data?: unknown;
  items?: PromotedItem[];
}

/** Under "product:unit" the promotion that the counter applies, under "promotion:product:unit" each one. */
export type ItemPromotions = Record<string, ItemPromotion>;

/**
 * What a sale line carries of a promotion. One that changes no price leaves it nothing: an add-on, or a discount
 * that offers this unit to no type of customer.
 */
export function createItemPromotion(promotion: ActivePromotion, item: PromotedItem): ItemPromotion {
  const { _id, name, promotionType, data, customerTypes } = promotion;
  if (promotionType === 'bundle') return { _id, name, promotionType, data: data as PromotionTier[], customerTypes };
  if (promotionType !== 'discount' || !item.prices?.some(({ selected }) => selected !== false)) return {};
  const prices: ItemPromotion['prices'] = {};
  for (const { customerType, selected, discountedPrice, discountedPercentage } of item.prices ?? [])
    if (customerType)
      prices[customerType] ??= selected === false ? { selected } : { discountedPrice, discountedPercentage };
  return { _id, name, promotionType, prices };
}

/** Of several promotions of a unit the first in the shop's order applies that changes its price. */
export function itemPromotionsOf(promotions: readonly ActivePromotion[]): ItemPromotions {
  const found: ItemPromotions = {};
  for (const promotion of promotions)
    for (const item of promotion.items ?? []) {
      if (!item._id || !item.unit) continue;
      const key = `${item._id}:${item.unit.name}`;
      const summary = createItemPromotion(promotion, item);
      found[`${promotion._id}:${key}`] = summary;
      if (summary._id) found[key] ??= summary;
    }
  return found;
}

/** A tile of the promotions view stands under one promotion, and asks for that one. */
export function promotionOf(
  promotions: ItemPromotions,
  item: { _id?: string; promotion?: { _id?: string } | null },
  unitName: string | undefined,
): ItemPromotion | null {
  const key = `${item._id}:${unitName}`;
  const chosen = item.promotion?._id ? promotions[`${item.promotion._id}:${key}`] : undefined;
  return chosen?._id ? chosen : (promotions[key] ?? null);
}
