import type { PriceEntry, PromotedUnit, StoredPromotion } from '../promotion-kinds';

/** A product of the table, with a line for each of its promotional prices. */
interface ItemRow {
  no: number;
  product: PromotedUnit;
  prices: Partial<PriceEntry>[];
}

/** A discounted product that is offered to nobody has no row, but keeps its number. */
export function itemRows({
  promotionType,
  items,
  secondaryItems,
}: Pick<StoredPromotion, 'promotionType' | 'items' | 'secondaryItems'>): ItemRow[] {
  const rows = (products: PromotedUnit[] | null | undefined, pricesOf: (product: PromotedUnit) => ItemRow['prices']) =>
    (products ?? []).map((product, index) => ({ no: index + 1, product, prices: pricesOf(product) }));

  if (promotionType === 'add-on') return rows(secondaryItems, product => [product]);
  if (promotionType !== 'discount') return rows(items, () => [{}]);
  return rows(
    items?.filter(({ prices }) => prices?.length),
    ({ prices = [] }) => prices.filter(({ selected, customerType }) => selected !== false && customerType),
  ).filter(({ prices }) => prices.length);
}
