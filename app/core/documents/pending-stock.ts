import {
  amountOrNull,
  isOfUnit,
  toNumber,
  type PersonLink,
  type PriceRecord,
  type StockLot,
} from '../../../contracts/rules';
import { isPresent } from '../records';
import { isNumeric } from '../utils/utilities';
import { isDefaultPrice } from './pos-item';
import type { DocumentLine } from './document-line';

/** The document that takes the goods. */
export interface StockTaker {
  branchId?: string | null;
  user?: PersonLink | null;
  link: Pick<StockLot, 'receipt' | 'deliveryNote'>;
}

const LOT_FIELDS = ['date', 'costPerUnit', 'lotNo', 'manufacturedDate', 'expiredDate'] as const;

/** The highest of the prices that the line knows: what a returned piece is worth on the shelf again. */
export function findMaxPricePerUnit(line: DocumentLine, lot?: StockLot | null, price?: PriceRecord | null): number {
  // A line may carry the prices of all units: a returned tablet must not be priced like the box.
  const listPrice = line.prices?.find(entry => isDefaultPrice(entry) && isOfUnit(entry, line.unit ?? {}));
  const prices = [line.pricePerUnit, lot?.pricePerUnit, price?.pricePerUnit, listPrice?.pricePerUnit];
  return Math.max(...prices.map(amount => amountOrNull(amount) ?? 0));
}

/**
 * For each line the goods that it takes, until the server has taken them from the lots. Lines without a product
 * or unit take nothing; their place holds nothing.
 */
export function takeStock(lines: readonly DocumentLine[], taker: StockTaker, now: Date): (StockLot | undefined)[] {
  const keys = new Set<string>();
  const time = now.toISOString();
  return lines.map(line => {
    const unit = line.unit?._id || line.unit?.name ? line.unit : line.units?.[0];
    const unitKey = unit?._id || unit?.name;
    if (!line._id || !taker.branchId || !unit || !unitKey) return undefined;

    // Two lines of one product and unit must not overwrite each other's lot.
    let key = '';
    for (let at = now.getTime(); !key || keys.has(key); at++)
      key = `pending:${line._id}:${taker.branchId}:${unitKey}:${new Date(at).toISOString()}`;
    keys.add(key);

    const { stocks: _, prices: __, ...plainUnit } = unit;
    const lot: StockLot = {
      _id: `inventory_stocks:${key}`,
      key,
      type: 'inventory_stock',
      stockType: 'pending',
      branchId: taker.branchId,
      branch: { branchId: taker.branchId },
      itemId: line._id,
      quantity: 0 - toNumber(line.quantity),
      unitName: unit.name || '',
      unitId: unit._id || '',
      unit: plainUnit,
      sumInStock: isNumeric(unit.sumQuantity) ? Number(unit.sumQuantity) : null,
      pricePerUnit: amountOrNull(line.pricePerUnit) ?? amountOrNull(line.stock?.pricePerUnit),
      defaultPricePerUnit: findMaxPricePerUnit(line, line.stock, line.price),
      user: taker.user?._id && taker.user.name ? { _id: taker.user._id, name: taker.user.name } : null,
      $createdAt: time,
      $updatedAt: time,
      $syncedAt: time,
      _deleted: false,
      ...taker.link,
    };
    for (const field of LOT_FIELDS)
      if (isPresent(line.stock?.[field])) Object.assign(lot, { [field]: line.stock?.[field] });
    if (isPresent(line.stock?.addedQuantity)) lot.addedQuantity = toNumber(line.stock?.addedQuantity);
    return lot;
  });
}
