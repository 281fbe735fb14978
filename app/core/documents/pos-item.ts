import {
  amountOrNull,
  isOfUnit,
  toNumber,
  type ItemContent,
  type ItemPromotion,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { Logger } from '../logger';
import { WALK_IN, recordModel } from '../records';
import { dateInWords } from '../utils';
import { doseAndTimes, frequencyAndExpiry } from './dosage-text';
import { lineTotal, promotionDiscount } from './line-total';

/** Price classes besides the customer types: the price on a stock lot, and no price at all. */
export const STOCK_PRICE = 'stock_price';
export const UNKNOWN_PRICE = 'unknown';

const NO_NAME = 'ไม่ได้ระบุชื่อ';

export const isDefaultPrice = (price: PriceRecord): boolean =>
  price.customerType === WALK_IN || price.isDefault === true;

/** A product prepared for sale: as the tile that shows it, and as a line of a document. */
export class PosItem extends recordModel<Omit<ItemRecord, 'name' | 'type'>>() {
  type = 'item';
  /** The place and the index letter in the list that shows the product. */
  index?: number;
  charIndex?: string | null;
  private _name?: string;

  id?: string;
  docId?: string;
  /** Tells two lines of the same product apart. */
  tmp_id?: string;
  childItem?: boolean;
  selectorType?: string;
  itemKey?: string;
  product?: { name?: string };

  unit?: UnitRecord | null;
  unitName?: string;
  barcode?: string | null;
  /** The branch's lots of the chosen unit; on a paid receipt the pending lots of the sale. */
  stocks?: StockLot[];
  /** The lots a settled sale drew from. */
  useStocks?: StockLot[];
  stock?: StockLot | null;
  stockStatus?: string;
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;

  prices?: PriceRecord[];
  price?: PriceRecord | null;
  /** The price shown and charged at the counter. */
  pos?: PriceRecord | null;
  /** The price the line started with. */
  defaultPOS?: PriceRecord | null;
  defaultPricePerUnit?: number | null;
  costPerUnitPOS?: number | null;
  pricePerUnit?: number | null;
  quantity?: number | null;
  discountPrice?: number | null;
  discountPercent?: number | null;
  promotion?: ItemPromotion | null;
  isPriceLower?: boolean;
  sumQuantity?: number | null;

  subtotal?: number | null;
  total?: number | null;
  vat?: number | null;

  foundDrugAllergy?: boolean;
  isPriceLoading?: boolean;
  isStockLoading?: boolean;
  isHeader?: boolean;
  headerText?: string;
  isNotCRM?: boolean;
  exp?: string;
  hasUpdated?: boolean;
  isDeleted?: boolean;
  updatedAt?: string;

  constructor(index?: number, charIndex?: string | null, name?: string) {
    super('items');
    this.index = index;
    this.charIndex = charIndex;
    if (name) this._name = name;
  }

  get name(): string {
    return this._name || this.displayName || NO_NAME;
  }

  set name(name: string) {
    this.displayName = name;
  }

  get shortDescription(): string {
    if (this.itemType === 'cost_goods') return 'สินค้าต้นทุน/การโฆษณา';
    return (this.units ?? []).map(unit => unit.name).join(', ');
  }

  get takeDescription1(): string {
    return doseAndTimes(this.content, this.dosageUnitName);
  }

  get takeDescription2(): string {
    return frequencyAndExpiry(this.content);
  }

  setUnit(unit: UnitRecord): UnitRecord {
    this.unit = { ...unit };
    return this.unit;
  }

  setPrices(prices: readonly PriceRecord[] | null | undefined): void {
    this.prices = (prices ?? []).map(price => ({ ...price }));
  }

  setStocks(lots: readonly StockLot[] | null | undefined, unitId?: string | null, unitName?: unknown): boolean {
    const unit = { _id: unitId, name: typeof unitName === 'string' ? unitName : '' };
    this.stocks = (lots ?? [])
      .filter(lot => lot.unitName && toNumber(lot.quantity) > 0 && isOfUnit(lot, unit))
      .map(lot => ({ ...lot }));
    return !!(unit._id || unit.name);
  }

  findDefaultUnit(): UnitRecord | null {
    return this.units?.[0] ?? null;
  }

  clonePrices(): PriceRecord[] {
    return (this.prices ?? []).map(price => ({ ...price }));
  }

  /** The first lot in stock, else the one that holds what was sold beyond the stock. */
  findDefaultStock(): StockLot | null {
    const lots = this.stocks ?? [];
    const lot = lots.find(({ quantity }) => toNumber(quantity) > 0) ?? lots.find(({ negative }) => negative === true);
    if (lot?.costPerUnit === '')
      lot.costPerUnit = amountOrNull(this.unit?.costPerUnit) ?? amountOrNull(this.costPerUnit) ?? '';
    return lot ?? null;
  }

  /** The price printed on a lot in stock. It becomes the counter price. */
  getStockPrice(lot: StockLot | null | undefined): PriceRecord | null {
    if (!lot || !(toNumber(lot.quantity) > 0) || !toNumber(lot.pricePerUnit)) return null;
    const pricePerUnit = toNumber(lot.pricePerUnit);
    return this.chargePrice(
      { name: lotName(lot), pricePerUnit, customerType: STOCK_PRICE, isNotDefault: true, isDefault: false },
      lot.costPerUnit,
    );
  }

  /** The counter price: of the lot that is sold first, else the unit's default price. */
  findPOSPrice(): PriceRecord | null {
    const unit = this.unit;
    const lots = [this.stock, ...(unit ? (this.stocks ?? []).filter(lot => isOfUnit(lot, unit)) : [])];
    for (const lot of lots) {
      const price = this.getStockPrice(lot);
      if (price) return price;
    }
    const listPrice = unit && this.prices?.find(price => isOfUnit(price, unit) && isDefaultPrice(price));
    if (listPrice) return this.chargePrice(listPrice, unit.costPerUnit);
    this.chargePrice({ name: 'UNKNOWN', customerType: UNKNOWN_PRICE, pricePerUnit: 0, isDefault: false }, null);
    return null;
  }

  private chargePrice(price: PriceRecord, cost: unknown): PriceRecord {
    this.pos = this.defaultPOS = price;
    this.defaultPricePerUnit = toNumber(price.pricePerUnit);
    this.costPerUnitPOS = amountOrNull(cost);
    return price;
  }

  /** Whether the counter price is below the default price or not above the cost: the cashier is asked first. */
  checkPriceIsLower(): boolean {
    const unit = this.unit;
    const charged = amountOrNull(this.pos?.pricePerUnit);
    this.isPriceLower =
      !!unit &&
      charged !== null &&
      (this.prices ?? [])
        .filter(price => isOfUnit(price, unit) && isDefaultPrice(price))
        .some(price => {
          const cost = toNumber(unit.costPerUnit);
          return charged === 0 || toNumber(price.pricePerUnit) > charged || (cost > 0 && charged <= cost);
        });
    return this.isPriceLower;
  }

  /** What the price picker offers for the chosen unit: the prices of its lots, then those of the list. */
  findPrices(): PriceRecord[] {
    const unit = this.unit;
    if (!unit) return [];
    const lots = (this.stocks ?? []).filter(lot => isOfUnit(lot, unit) && toNumber(lot.pricePerUnit));
    for (const lot of lots) if (!lot.lotNo && !lot.date) Logger.warn('stock lot without date', lot._id);
    return [
      ...lots.map(lot => ({ name: lotName(lot), pricePerUnit: toNumber(lot.pricePerUnit) })),
      ...(this.prices ?? []).filter(price => isOfUnit(price, unit)),
    ];
  }

  /** Fills in what the drug label takes from the product and the chosen lot. */
  setContent(): void {
    this.content = {
      ...this.content,
      // A sale line keeps no more of the product than this: without it every product would print a label.
      ...(this.isPrintLabelAfterPaid === false && { isPrintLabelAfterPaid: false }),
      suggestion: this.remarks?.customer || '',
      medicineDescription: this.remarks?.remark || '',
      unit: this.dosageUnitName || '',
      exp: dateInWords(this.stock?.expiredDate, 'dd/MM/yyyy', ''),
    } satisfies ItemContent;
  }

  calculate(hasVAT?: boolean | null, includeVAT?: boolean | null, customerType?: string | null): number {
    const line = { pricePerUnit: toNumber(this.pricePerUnit), quantity: toNumber(this.quantity) };
    Object.assign(this, promotionDiscount(this.promotion, line, customerType || WALK_IN));
    const amount = (line.pricePerUnit - toNumber(this.discountPrice)) * line.quantity;
    const sums = lineTotal(amount, this.vatType || 'vat7', hasVAT === true, includeVAT !== false);
    Object.assign(this, sums);
    return sums.total;
  }
}

/** What a lot is called in a list of prices. */
function lotName(lot: StockLot): string {
  return lot.lotNo || `สต๊อก ${dateInWords(lot.date, 'dd/MM/yy', 'UNKNOWN')}`;
}
