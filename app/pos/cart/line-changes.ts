import { toNumber, type PriceRecord, type StockLot, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import { promotionOf, type ItemPromotions } from '../counter/item-promotions';

export interface LineDetails {
  unit?: UnitRecord | null;
  stock?: StockLot | null;
  price?: PriceRecord | null;
  /** The unit's price list, for a buyer who is chosen later. */
  prices?: readonly PriceRecord[];
  quantity?: number | null;
  discountPercent?: number | null;
  discountPrice?: number | null;
}

/** The next place of a cursor in a ring of rows. Without a cursor it starts from the first. */
export const steppedCursor = (cursor: number, step: 1 | -1, rows: number): number =>
  rows ? (Math.min(Math.max(cursor, 0), rows) + step + rows) % rows : 0;

/** One product and unit stands on one line only. */
export const hasUnitTwice = (lines: readonly DocumentLine[], line: DocumentLine, unit?: UnitRecord | null): boolean =>
  lines.some(
    other =>
      other !== line &&
      other._id === line._id &&
      other.unit?.name === unit?.name &&
      toNumber(other.unit?.contains) === toNumber(unit?.contains),
  );

/** Puts what the cashier has set in the details onto the line. */
export function applyDetails(line: DocumentLine, details: LineDetails, promotions: ItemPromotions = {}): void {
  const { unit, stock, price, prices, quantity, discountPercent, discountPrice } = details;
  Object.assign(line, { quantity: toNumber(quantity), discountPercent, discountPrice });
  if (!unit) return;
  const isOtherUnit = unit.name !== line.unit?.name;
  // The label tells the expiry of the goods that are handed over.
  if (isOtherUnit || (stock && stock._id !== line.stock?._id))
    line.content = { ...line.content, exp: dateInWords(stock?.expiredDate, 'dd/MM/yyyy', '') };
  Object.assign(line, { unit: { ...unit }, unitName: unit.name, stock: stock ? { ...stock } : null });
  if (price || isOtherUnit) charge(line, price);
  if (!isOtherUnit) return;

  line.barcode = unit.barcode || unit.barcodes?.[0] || null;
  line.prices = prices?.map(entry => ({ ...entry }));
  line.isPriceLower = toNumber(line.pricePerUnit) <= toNumber(unit.costPerUnit);
  // A promotion is for one unit: the price of a box is not that of a strip.
  if (line.promotion) Object.assign(line, { promotion: null, discountPercent: 0, discountPrice: 0 });
  // The new unit's own applies as on its tile, unless the cashier has granted a discount.
  if (!line.discountPrice) line.promotion = promotionOf(promotions, line, unit.name);
}

function charge(line: DocumentLine, price: PriceRecord | null | undefined): void {
  line.price = price ? { ...price } : null;
  line.pricePerUnit = toNumber(price?.pricePerUnit);
  line.pos = {
    name: price?.customerTypeText || price?.name || '',
    customerType: price?.customerType || '',
    pricePerUnit: line.pricePerUnit,
    isNotDefault: !price?.isDefault,
  };
  line.defaultPOS = { ...line.pos };
}
