import {
  toNumber,
  type ItemPromotion,
  type PromotionTier,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { promotionDiscount, type PosItem } from '../../core/documents';
import type { ItemRow } from '../../services/products';

/** Names one unit of a product. */
export interface ItemUnitKey {
  _id?: string;
  unitName?: string;
  unitId?: string;
}

export interface UnitStockSummary {
  _id: string;
  unitId: string;
  unitName: string;
  sumInStock: number;
  stocks: StockLot[];
}

/** The promotions at the counter, by "product:unit name" and by "promotion:product:unit name". */
export type PromotionMap = Readonly<Record<string, ItemPromotion | undefined>>;

/** The place of one unit of a product in the grid. */
export interface TilePlace {
  /** In the promotions view one unit has a tile under each of its promotions. */
  rowKey: string;
  product: ItemRow;
  unit: UnitRecord;
}

export interface Tile extends TilePlace {
  index: number;
  item: PosItem;
}

export const unitKey = (item: { _id?: string }, unit: UnitRecord | null | undefined): string =>
  `${item._id}:${unit?.name ?? ''}`;

/** A place for each unit that is shown at the counter and has none yet. */
export function newPlaces(products: readonly ItemRow[], taken: readonly TilePlace[]): TilePlace[] {
  const known = new Set(taken.map(({ rowKey }) => rowKey));
  return products.flatMap(product =>
    (product.units ?? []).flatMap(unit => {
      const rowKey = [product.promotion?.['_id'] ?? [], unitKey(product, unit)].flat().join(':');
      if (unit.unitPOSDisplay === false || known.has(rowKey)) return [];
      known.add(rowKey);
      return { rowKey, product, unit };
    }),
  );
}

export const isNamedBy = ({ product, unit }: TilePlace, key: ItemUnitKey): boolean =>
  product._id === key._id && ((!!unit._id && unit._id === key.unitId) || unit.name === key.unitName);

/** The first product of a promotion begins a row. */
export function tileRows<Entry extends TilePlace>(tiles: readonly Entry[], columns: number): Entry[][] {
  const rows: Entry[][] = [];
  for (const tile of tiles) {
    const last = rows.at(-1);
    if (last && last.length < columns && !tile.product.isHeader) last.push(tile);
    else rows.push([tile]);
  }
  return rows;
}

export const getItemPOSMaxColumns = (windowWidth: number): number =>
  3 + [1124, 1400, 1750].filter(bound => windowWidth > bound).length;

export const NO_TILE = -1;

/** Where an arrow key takes the mark. Up from the first row, and left from the first tile, it goes away. */
export function movedMark(index: number, key: string, columns: number, count: number): number {
  const down = index === NO_TILE ? 1 : columns;
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: down }[key] ?? 0;
  return Math.max(NO_TILE, Math.min(index + step, count - 1));
}

export interface TilePrice {
  price: number;
  /** The counter price, when a promotion has lowered it. */
  before?: number;
  /** The first tier of a bundle. */
  tier?: PromotionTier;
  hasMoreTiers?: boolean;
  /** One for a price on the lot, one for a price below normal. */
  stars?: string;
  isLower?: boolean;
}

export function tilePrice(item: PosItem, promotion: ItemPromotion | undefined, customerType: string): TilePrice {
  const price = toNumber(item.pos?.pricePerUnit) || toNumber(item.defaultPricePerUnit);
  if (promotion?.promotionType === 'bundle' && promotion.data?.length)
    return { price, tier: promotion.data[0], hasMoreTiers: promotion.data.length > 1 };
  // The cart's own rule: a tile promises no price that the line won't get.
  const discount = promotionDiscount(promotion, { pricePerUnit: price, quantity: 1 }, customerType)?.discountPrice;
  if (discount) return { price: price - discount, before: price };
  const isLower = item.isPriceLower === true;
  return { price, isLower, stars: `${item.pos?.isNotDefault ? '*' : ''}${isLower ? '*' : ''}` };
}

/** The name as on the face of a box: its first word large, and how many letters wide that is. */
export function tileFace(name: string): { word: string; rest: string; letters: number } {
  const [word = '', ...rest] = name.trim().split(/\s+/);
  // Thai marks stand above and below their letters and take no room.
  return { word, rest: rest.join(' '), letters: word.replace(/\p{Mn}/gu, '').length || 1 };
}
