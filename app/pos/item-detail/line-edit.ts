import {
  sellableLots,
  toNumber,
  withoutNoise,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { PosItem, STOCK_PRICE, UNKNOWN_PRICE, type DocumentLine } from '../../core/documents';
import { WALK_IN } from '../../core/records';
import { lotsOfUnit, saleItem, type ProductFigures } from '../grid/sale-item';

/** What the dialog makes of a line. It begins as the line is, so that whatever isn't touched comes back unchanged. */
export type LineEdit = {
  unit: UnitRecord;
  stock: StockLot | null;
  price: PriceRecord;
  /** The price list of the unit, from which a later buyer's price is taken. */
  prices: PriceRecord[];
  quantity: number;
  discountPercent: number;
  /** Baht off each piece. */
  discountPrice: number;
};

/** A product as it stands now. */
export interface Product extends ProductFigures {
  record: ItemRecord;
}

export const editOf = (line: DocumentLine): LineEdit => ({
  unit: line.unit ?? {},
  stock: line.stock ?? null,
  price: { ...(line.price ?? line.pos), pricePerUnit: toNumber(line.pricePerUnit ?? line.price?.pricePerUnit) },
  prices: line.prices ?? [],
  quantity: toNumber(line.quantity),
  discountPercent: toNumber(line.discountPercent),
  discountPrice: toNumber(line.discountPrice),
});

export const isSameUnit = (one: UnitRecord, other: UnitRecord): boolean =>
  one._id && other._id ? one._id === other._id : one.name === other.name;

const classOf = (price: PriceRecord) => price.customerType || WALK_IN;

export const isSamePrice = (one: PriceRecord, other: PriceRecord): boolean =>
  toNumber(one.pricePerUnit) === toNumber(other.pricePerUnit) &&
  classOf(one) === classOf(other) &&
  (classOf(one) !== STOCK_PRICE || one.name === other.name);

/** The lots of a unit that goods can be taken from, in the order of selling. */
export const lotsToSell = ({ lots, branchId }: Product, unit: UnitRecord): StockLot[] =>
  sellableLots(lotsOfUnit(lots, unit, branchId));

/** The unit's price list, then the prices on its lots. A price that the line has and the shop no longer stays on offer. */
export function priceChoices(product: Product, unit: UnitRecord, line: LineEdit): PriceRecord[] {
  const onLots = lotsToSell(product, unit).flatMap(lot => new PosItem().getStockPrice(lot) ?? []);
  const choices = [...saleItem(product.record, unit, product).clonePrices(), ...onLots];
  const isGone = isSameUnit(unit, line.unit) && !choices.some(price => isSamePrice(price, line.price));
  const all = isGone && line.price.customerType !== UNKNOWN_PRICE ? [line.price, ...choices] : choices;
  return all.filter((price, place) => all.findIndex(other => isSamePrice(price, other)) === place);
}

/** Another unit, at its price for the same type of customer. A discount keeps its percentage, not its baht. */
export function withUnit(edit: LineEdit, unit: UnitRecord, product: Product): LineEdit {
  const item = saleItem(product.record, unit, product);
  const prices = item.clonePrices();
  const ofClass = classOf(edit.price) === WALK_IN ? undefined : prices.find(p => classOf(p) === classOf(edit.price));
  const stock = lotsToSell(product, unit)[0] ?? null;
  const changed = { ...edit, unit: item.unit!, stock, prices, price: { ...(ofClass ?? item.pos) } };
  return withPercentOff(changed, edit.discountPercent || percentOf(edit.discountPrice, edit.price));
}

export const withPrice = (edit: LineEdit, price: PriceRecord): LineEdit =>
  isSamePrice(price, edit.price) ? edit : { ...edit, price: { ...price }, discountPercent: 0, discountPrice: 0 };

export const withPercentOff = (edit: LineEdit, discountPercent: number): LineEdit => ({
  ...edit,
  discountPercent,
  discountPrice: withoutNoise((discountPercent * toNumber(edit.price.pricePerUnit)) / 100),
});

export const withBahtOff = (edit: LineEdit, discountPrice: number): LineEdit => ({
  ...edit,
  discountPrice,
  discountPercent: percentOf(discountPrice, edit.price),
});

const percentOf = (baht: number, { pricePerUnit }: PriceRecord) => (pricePerUnit ? (100 * baht) / pricePerUnit : 0);
