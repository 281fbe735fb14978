import {
  isOfBranch,
  isOfUnit,
  sumQuantity,
  withoutNoise,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';
import { shopPrice } from '../../services/products';

/** What there is to know of one product besides its record. Prices and lots are of all its units and branches. */
export interface ProductFigures {
  prices: readonly PriceRecord[];
  lots: readonly StockLot[];
  branchId: string;
  /** Sold goods of the unit that its lots don't know of yet. */
  held?: number;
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
  item.setPrices(shopPrice(figures.prices, unit, figures.branchId).prices);
  item.setStocks(lots, unit._id, unit.name);
  item.findPOSPrice();
  item.checkPriceIsLower();
  return item;
}
