import { Injectable, inject } from '@angular/core';
import { isOfBranch, MAIN_BRANCH, toNumber, type PriceRecord, type UnitRecord } from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import { ItemPrices } from './item-prices';

export interface ShopPrice {
  /** What a walk-in customer pays; 0 when no such price is set. */
  pricePerUnit: number;
  /** The list that it comes from. */
  prices: PriceRecord[];
}

const isGeneral = (price: PriceRecord): boolean => !price.customerType || isDefaultPrice(price);

/**
 * A unit's prices at a branch, out of all prices of its product: the branch's own, with the main branch's walk-in price
 * in front when it has none, or else the main branch's list. The counter, documents and reports all go by it.
 */
export function shopPrice(ofProduct: readonly PriceRecord[], unit: UnitRecord, branchId: string): ShopPrice {
  const at = (id: string): PriceRecord[] => {
    const there = ofProduct.filter(price => isOfBranch(price, id));
    const byId = there.filter(({ unitId }) => !!unit._id && unitId === unit._id);
    return byId.length ? byId : there.filter(({ unitName }) => unitName === unit.name);
  };
  const [own, defaults] = [at(branchId), at(MAIN_BRANCH)];
  const borrowed = own.length ? defaults.filter(isGeneral).slice(0, 1) : defaults;
  const prices = own.some(isGeneral) ? own : [...borrowed, ...own];
  return { pricePerUnit: toNumber(prices.find(isDefaultPrice)?.pricePerUnit), prices };
}

/** The prices with which products enter a document. */
@Injectable({ providedIn: 'root' })
export class ShopPrices {
  private readonly prices = inject(ItemPrices);

  /** In the order of the lines. Only their products' prices are read. */
  async of(
    lines: readonly { itemId?: string; unit?: UnitRecord | null }[],
    branchId = MAIN_BRANCH,
  ): Promise<ShopPrice[]> {
    const ids = [...new Set(lines.flatMap(({ itemId }) => itemId || []))];
    const all = ids.length ? await this.prices.getItemPrices(ids) : [];
    const byProduct = new Map(ids.map(id => [id, all.filter(({ _id }) => _id.startsWith(`item_prices:${id}:`))]));
    return lines.map(({ itemId = '', unit }) =>
      shopPrice(unit ? (byProduct.get(itemId) ?? []) : [], unit ?? { name: '' }, branchId),
    );
  }
}
