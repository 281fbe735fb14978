/*
 * Turns rows of sample products into database records: for a row with a picture and a known
 * category, the prices of its units, lots if its position is even, then the product.
 * `sampleRecords` reads its clock once for the time that product and unit ids share, then hands
 * the same clock on, so that prices and lots get later times of their own. Units need their ids
 * before prices and lots are built, since those refer to them.
 */
import type { SeedCategory, SeedRecord } from './seed-records';
import { SeedCategories } from './seed-records';

export interface SamplePrice {
  name?: string;
  isDefault?: boolean;
  pricePerUnit?: number;
}

export interface SampleUnit {
  _id?: string;
  id?: number;
  name: string;
  barcodes?: string[];
  prices?: SamplePrice[];
  [field: string]: unknown;
}

/** A row of the sample products file. */
export interface SampleProduct {
  name: string;
  pictureURL?: string;
  categories?: string[];
  units?: (SampleUnit | null)[];
  [field: string]: unknown;
}

interface ProductUnit extends SampleUnit {
  _id: string;
  barcode: string;
}

/**
 * What a lot doesn't name becomes null in its record, except the quantity: that falls back to the
 * added quantity, then to 1.
 */
export interface LotValues {
  quantity?: number;
  addedQuantity?: number;
  costPerUnit?: number;
  pricePerUnit?: number;
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;
}

const MAIN_BRANCH = 'contacts:profile';

/** ISO times that always rise: the ids of records made in one go end in their time. */
function risingClock(now = Date.now): () => string {
  // The time given out last, in milliseconds. Three calls within millisecond 1000 give 1000, 1001
  // and 1002, and a system clock that is set back can't repeat a time.
  let last = 0;
  return () => new Date((last = Math.max(now(), last + 1))).toISOString();
}

/** The records of the demo's products: prices, lots and product of each row, in the rows' order. */
export function sampleRecords(
  rows: readonly SampleProduct[],
  categories: readonly Pick<SeedCategory, '_id' | 'name'>[] = SeedCategories,
  now = risingClock(),
): SeedRecord[] {
  const time = now();
  return rows.flatMap((row, position) => {
    // Only the first category of a row counts. A missing or blank one leaves `name` falsy, and the
    // row is dropped below.
    const name = row.categories?.[0]?.trim();
    const category = name && categories.find(entry => entry.name.trim() === name);
    if (!row.pictureURL || !category) return [];
    // The rows share `time`, so the position alone keeps their ids apart. It counts dropped rows
    // too.
    const productId = `items:${time}:${String(position).padStart(4, '0')}:0000`;
    const units = productUnits(productId, row, time);
    // An empty array flattens to nothing, so a unit without a barcode leaves no blank entry in
    // `barcodes` or `keywords`.
    const barcodes = units.flatMap(({ barcode }) => barcode || []);
    // The row is spread first so that the fixed fields win over its own. The picture moves into
    // the attachment, and `pictureURL` is nulled after that.
    const product: SeedRecord = {
      ...row,
      keywords: [row.name, ...barcodes].join(';'),
      barcodes,
      category: { _id: category._id, name: category.name },
      status: 'public',
      units,
      $createdAt: time,
      $updatedAt: time,
      $syncedAt: time,
      $deletedAt: null,
      type: 'item',
      _deleted: false,
      ...getSampleProductPictureURL(productId, row),
      pictureURL: null,
    };
    // Goes by the place in the input: of kept rows at 0, 3 and 4, the first and the last get lots.
    const stocked = position % 2 === 0;
    return [
      ...getSampleProductPrices(productId, row, units, now),
      ...(stocked ? getSampleProductStockInventory(productId, row, units, now) : []),
      product,
    ];
  });
}

function getSampleProductPictureURL(_id: string, row: SampleProduct) {
  return { _id, _attachments: { 'pictureURL.jpg': pictureAttachment(row.pictureURL) } };
}

/**
 * Missing and empty data alike give an empty text attachment, so the attachment itself is there in
 * either case.
 */
export function pictureAttachment(data: string | undefined) {
  return { content_type: data ? 'image/jpeg' : 'text/plain', data: data ?? '' };
}

/**
 * Nulls go before the index is taken, so the numbers in new ids have no gaps. A unit that brings
 * an `_id` keeps it.
 */
function productUnits(productId: string, row: SampleProduct, time: string): ProductUnit[] {
  return (row.units ?? [])
    .filter(unit => unit !== null)
    .map((unit, index) => ({
      ...unit,
      // Its place in the product keeps the id its own.
      _id: unit._id ?? `item_units:${productId}:${time}:${index}`,
      barcode: unit.barcodes?.[0] ?? '',
    }));
}

function getSampleProductPrices(
  productId: string,
  _row: SampleProduct,
  units: readonly ProductUnit[],
  now = risingClock(),
): SeedRecord[] {
  return units.flatMap(unit => {
    if (!unit.prices?.length)
      return [createProductPriceInstance(productId, MAIN_BRANCH, unit, 'ลูกค้าทั่วไป', 'irregular_customer', 80, now())];
    return unit.prices.map(({ name, isDefault, pricePerUnit }) => {
      const type = isDefault ? 'irregular_customer' : 'regular_customer';
      // Zero is a valid price; a missing or negative one becomes 100.
      const price = pricePerUnit !== undefined && pricePerUnit >= 0 ? pricePerUnit : 100;
      return createProductPriceInstance(productId, MAIN_BRANCH, unit, name ?? 'ลูกค้าพิเศษ', type, price, now());
    });
  });
}

function getSampleProductStockInventory(
  productId: string,
  _row: SampleProduct,
  units: readonly ProductUnit[],
  now = risingClock(),
): SeedRecord[] {
  // One lot for each unit; `undefined` picks the default sequence `0000`.
  return units.map(unit =>
    createStockInstance(productId, MAIN_BRANCH, unit, { quantity: 80, addedQuantity: 100 }, undefined, now()),
  );
}

function createProductPriceInstance(
  itemId: string,
  branchId: string,
  unit: ProductUnit,
  name: string,
  customerType: string,
  price: number,
  time = new Date().toISOString(),
): SeedRecord {
  // Two prices of one unit differ only by the time in their ids, so the caller must pass a new
  // time for each.
  return {
    _id: `item_prices:${itemId}:${branchId}:${unit._id}:${time}`,
    name,
    type: 'item_price',
    pricePerUnit: Number(price) || 0,
    branch: { _id: branchId, name: '' },
    itemId,
    unitId: unit._id,
    unitName: unit.name,
    customerType,
  };
}

function createStockInstance(
  itemId: string,
  branchId: string,
  unit: ProductUnit,
  lot: LotValues,
  sequence = '0000',
  time = new Date().toISOString(),
): SeedRecord {
  return {
    itemId,
    unitId: unit._id,
    unitName: unit.name,
    _id: `inventory_stocks:${itemId}:${branchId}:${unit._id}:${time}:${sequence}`,
    // Some readers of lots know the branch by the one name, some by the other.
    branch: { _id: branchId, branchId },
    type: 'inventory_stock',
    name: 'สต๊อกทดสอบ',
    quantity: lot.quantity ?? lot.addedQuantity ?? 1,
    stockType: 'normal',
    negative: false,
    date: time,
    addedQuantity: lot.addedQuantity ?? null,
    costPerUnit: lot.costPerUnit ?? null,
    pricePerUnit: lot.pricePerUnit ?? null,
    lotNo: lot.lotNo ?? null,
    manufacturedDate: lot.manufacturedDate ?? null,
    expiredDate: lot.expiredDate ?? null,
  };
}
