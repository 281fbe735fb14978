import {
  isOfBranch,
  isOfUnit,
  MAIN_BRANCH,
  sumQuantity,
  withoutNoise,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { isDefaultPrice, PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';

/** What there is to know of one product besides its record. Prices and lots are of all its units and branches. */
export interface ProductFigures {
  prices: readonly PriceRecord[];
  lots: readonly StockLot[];
  branchId: string;
  /** Sold goods of the unit that its lots don't know of yet. */
  held?: number;
}

const isWalkInPrice = (price: PriceRecord) => !price.customerType || isDefaultPrice(price);

/**
 * A unit's price list at a branch, out of all prices of its product: the branch's own, with the main branch's walk-in
 * price in front when it has none, or else the main branch's list.
 */
export function pricesOfUnit(prices: readonly PriceRecord[], unit: UnitRecord, branchId: string): PriceRecord[] {
  const at = (branch: string) => {
    const ofBranch = prices.filter(price => isOfBranch(price, branch));
    const byId = ofBranch.filter(({ unitId }) => !!unit._id && unitId === unit._id);
    return byId.length ? byId : ofBranch.filter(({ unitName }) => unitName === unit.name);
  };
  const [own, main] = [at(branchId), at(MAIN_BRANCH)];
  if (!own.length) return main;
  return own.some(isWalkInPrice) ? own : [...main.filter(isWalkInPrice).slice(0, 1), ...own];
}

/** The lots of a product that count for one unit at a branch, those held back for sales among them. */
export const lotsOfUnit = (lots: readonly StockLot[], unit: UnitRecord, branchId: string): StockLot[] =>
  lots.filter(lot => !lot.canceledAt && isOfBranch(lot, branchId) && isOfUnit(lot, unit));

/** One unit of a product, ready to be rung up. Tiles and scans are both made here, so that they charge the same. */
export function saleItem(product: Omit<ItemRecord, 'slug'>, unit: UnitRecord, figures: ProductFigures): PosItem {
  const item = fillModel(new PosItem(), product);
  const lots = lotsOfUnit(figures.lots, unit, figures.branchId);
  item.units = [item.setUnit({ ...unit, sumQuantity: withoutNoise(sumQuantity(lots) - (figures.held ?? 0)) })];
  item.barcode = unit.barcode || unit.barcodes?.[0] || '';
  item.isPriceLoading = item.isStockLoading = false;
  item.setContent();
  item.setPrices(pricesOfUnit(figures.prices, unit, figures.branchId));
  item.setStocks(lots, unit._id, unit.name);
  item.findPOSPrice();
  item.checkPriceIsLower();
  return item;
}
