/*
 * Builds the lines of a document at both ends of their life: `newLine` makes a full `PosItem` from
 * a product and the caller's choices, and `storedLine` reduces a line to the plain record that is
 * saved. What serves only the open line, such as `tmp_id`, `pictureURL` and `isPriceLoading`,
 * isn't stored. Both replace missing values with defaults, but not always the same ones: a missing
 * `vatType` becomes "vat7" in a new line and null in a stored one.
 */
import {
  toNumber,
  type CategoryLink,
  type ItemContent,
  type ItemPromotion,
  type ItemRemarks,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { PosItem } from './pos-item';

/** A line as it stands in a document: a sale line or, in one read back from a database, its plain record. */
export type DocumentLine = Partial<PosItem>;

/**
 * For `price`, `stock`, `content` and `remarks`, null means not chosen, and the product's own is
 * taken; an empty object counts as a choice. `pos` and `promotion` have no such fallback and end
 * up null.
 */
export interface NewLineOptions {
  unit?: UnitRecord | null;
  stock?: StockLot | null;
  price?: PriceRecord | null;
  defaultPOS?: PriceRecord | null;
  /**
   * Left null, the line counts as sold at the walk-in price: `isPricedForAnother` reads a missing
   * customer type as `WALK_IN`.
   */
  pos?: PriceRecord | null;
  content?: ItemContent | null;
  remarks?: ItemRemarks | null;
  promotion?: ItemPromotion | null;
}

/** A line as the trade documents and the open receipts store it. */
export type StoredLine = {
  _id?: string;
  childItem: boolean;
  status: string;
  itemType: string;
  /**
   * Null doesn't make a line free of VAT: `documentTotal` treats a missing type as "vat7".
   */
  vatType: string | null;
  /**
   * A category without an `_id` is stored as null.
   */
  category: CategoryLink | null;
  barcode: string | null;
  content: ItemContent;
  remarks: ItemRemarks;
  isPriceLower: boolean;
  /**
   * Taken from the line's `name` first; its own `displayName` counts only when that is empty.
   */
  displayName: string;
  commonName: string | null;
  quantity: number;
  unit?: UnitRecord | null;
  defaultPOS?: PriceRecord | null;
  pos?: PriceRecord | null;
  stock?: StockLot | null;
  price?: PriceRecord | null;
  /**
   * Each price is copied, whereas `unit`, `pos`, `stock`, `price` and a present `content` remain
   * the line's own objects: changing one of those in place changes the stored record too.
   */
  prices: PriceRecord[];
  pricePerUnit?: number | null;
  /**
   * Passed on as it stands, unlike the quantity and the discounts, which go through `toNumber`; so
   * an empty text can be stored.
   */
  costPerUnit?: number | '' | null;
  discountPercent: number;
  /**
   * In baht, and tied to `pricePerUnit`: when `priceFor` changes the price from 100 to 80, a
   * discount of 10 becomes 8.
   */
  discountPrice: number;
  total?: number | null;
  subtotal?: number | null;
  reports: string[];
  lotNo: string;
  manufacturedDate: string;
  expiredDate: string;
  unitName: string;
  selectorType: string;
  itemKey: string;
  promotion: ItemPromotion | null;
  /** The drug registers ask for it. */
  manufacturer?: string;
};

/**
 * The copy is shallow: objects nested in the value stay shared with the original.
 */
const copy = <Value extends object>(value: Value | null | undefined): Value | null => (value ? { ...value } : null);

/** A new line with what the product brings and the caller has chosen. */
export function newLine(item: PosItem, quantity: number, options: NewLineOptions): PosItem {
  const line = new PosItem();
  // Without a `defaultPOS` from the caller, this one object becomes both `price` and `defaultPOS`.
  // Replace `line.price` as `priceFor` does; changing it in place would also change the original
  // price that a walk-in customer returns to.
  const price = copy(options.price ?? item.findPOSPrice());
  // Assigning onto a `PosItem` keeps its methods, which a plain object would lack. `pricePerUnit`
  // is the item's and isn't derived from the chosen `price`.
  return Object.assign(line, {
    tmp_id: crypto.randomUUID(),
    _id: item._id,
    childItem: item.childItem === true,
    category: item.category?._id ? item.category : null,
    itemType: item.itemType || 'medicine',
    vatType: item.vatType || 'vat7',
    status: item.status === 'private' ? 'private' : 'public',
    pictureURL: item.pictureURL || '',
    commonName: item.commonName || '',
    displayName: item.name || '',
    barcode: options.unit?.barcode || options.unit?.barcodes?.[0] || null,
    reports: item.reports ?? [],
    isPriceLower: item.isPriceLower === true,
    quantity,
    discountPercent: item.discountPercent || 0,
    discountPrice: item.discountPrice || 0,
    pricePerUnit: item.pricePerUnit,
    costPerUnit: item.costPerUnit,
    unit: { ...options.unit },
    unitName: item.unitName || options.unit?.name || '',
    selectorType: item.selectorType || '',
    itemKey: item.itemKey || '',
    stock: copy(options.stock ?? item.findDefaultStock()),
    price,
    defaultPOS: copy(options.defaultPOS) ?? price,
    pos: copy(options.pos),
    isPriceLoading: false,
    content: { ...(options.content ?? item.content) },
    remarks: { ...(options.remarks ?? item.remarks) },
    lotNo: item.lotNo || '',
    manufacturedDate: item.manufacturedDate || '',
    expiredDate: item.expiredDate || '',
    prices: item.clonePrices(),
    promotion: options.promotion ?? null,
    manufacturer: item.manufacturer || null,
  } satisfies Partial<PosItem>);
}

/** The line as trade documents and open receipts store it. */
export const storedLine = (line: DocumentLine): StoredLine => ({
  _id: line._id,
  childItem: line.childItem === true,
  status: line.status || 'public',
  itemType: line.itemType || 'medicine',
  vatType: line.vatType || null,
  category: line.category?._id ? line.category : null,
  barcode: line.barcode || line.unit?.barcode || null,
  content: line.content || {},
  remarks: line.remarks || {},
  isPriceLower: line.isPriceLower === true,
  displayName: line.name || line.displayName || '',
  commonName: line.commonName || null,
  quantity: toNumber(line.quantity),
  unit: line.unit,
  defaultPOS: line.defaultPOS,
  pos: line.pos,
  stock: line.stock,
  price: line.price,
  prices: (line.prices ?? []).map(price => ({ ...price })),
  pricePerUnit: line.pricePerUnit,
  costPerUnit: line.costPerUnit,
  discountPercent: toNumber(line.discountPercent),
  discountPrice: toNumber(line.discountPrice),
  total: line.total,
  subtotal: line.subtotal,
  reports: line.reports || [],
  lotNo: line.lotNo || '',
  manufacturedDate: line.manufacturedDate || '',
  expiredDate: line.expiredDate || '',
  unitName: line.unitName || '',
  selectorType: line.selectorType || '',
  itemKey: line.itemKey || '',
  promotion: line.promotion || null,
  ...(line.manufacturer && { manufacturer: line.manufacturer }),
});
