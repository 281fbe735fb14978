import {
  MAIN_BRANCH,
  amountOrNull,
  isOfBranch,
  isOfUnit,
  sumQuantity,
  type CategoryLink,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import { csvList, csvText, withoutCommas } from '../../widgets/csv/write-csv';
import { READERS, gridCell, itemTypeOf, numberIn, registerNumbers, statusOf } from './product-cells';
import { FILE_FIELDS, HIDDEN_COST, guarded, type Field, type ProductRow } from './product-columns';

/** A stored product with what its rows tell besides. */
export interface FiledProduct {
  item: ItemRecord;
  categoryName?: string;
  /** Of every branch. */
  prices: readonly PriceRecord[];
  /** Of the branch whose stock is told. */
  lots: readonly StockLot[];
}

export interface ExportChoice {
  /** The ticked ones. */
  categories: readonly CategoryLink[];
  /** Also the products that have no category, or one that is gone. */
  withoutCategory: boolean;
  /** ISO times. A product needs to pass only one of those that are given. */
  createdAt?: string | null;
  updatedAt?: string | null;
}

type Value = string | number | null | undefined | (string | number)[];

export function isChosen(item: ItemRecord, categoryName: string | undefined, choice: ExportChoice): boolean {
  const { categories, withoutCategory, createdAt, updatedAt } = choice;
  const isSince = (stamp: unknown, start?: string | null) => !!start && typeof stamp === 'string' && stamp >= start;
  // Categories of one name share a box.
  const isTicked = categoryName === undefined ? withoutCategory : categories.some(({ name }) => name === categoryName);
  const isRecent = isSince(item.$createdAt, createdAt) || isSince(item.$updatedAt, updatedAt);
  return isTicked && (isRecent || !(createdAt || updatedAt));
}

/** The product's rows in the file, one for each of its units. */
export function exportRows(product: FiledProduct, withCosts: boolean): string[][] {
  if (!product.item._id) return [];
  return (product.item.units ?? [])
    .filter(unit => unit.name)
    .map(unit => {
      const values = unitValues(product, unit);
      if (!withCosts) values.costPerUnit = HIDDEN_COST;
      return FILE_FIELDS.map(field => fileField(field, values[field]));
    });
}

/** The grid's row that an export of this unit would come back as. An import changes only what differs from it. */
export function exportedRow(product: FiledProduct, unit: UnitRecord): ProductRow {
  const values = unitValues(product, unit);
  const asRead = (value: Value) => [value].flat().map(withoutCommas).join(',');
  return Object.fromEntries(FILE_FIELDS.map(field => [field, gridCell(field, asRead(values[field]))]));
}

function fileField(field: Field, value: Value): string {
  if (Array.isArray(value)) return csvList(value);
  return csvText(field === 'barcode' && value ? guarded(String(value)) : value);
}

function unitValues({ item, categoryName, prices, lots }: FiledProduct, unit: UnitRecord): Record<Field, Value> {
  const { content, remarks } = item;
  const isOwn = ({ unitId, unitName }: PriceRecord | StockLot) =>
    (!!unit._id && unitId === unit._id) || unitName === unit.name;
  // The import writes the main branch's walk-in price, so no other may stand in the file.
  const walkIn = prices.filter(price => isDefaultPrice(price) && isOfBranch(price, MAIN_BRANCH));
  const price = walkIn.find(price => isOfUnit(price, unit)) ?? walkIn.find(isOwn);
  const ascending = (a: number, b: number) => a - b;
  const days = READERS.noticeExpireBeforeDays(String(item.noticeExpireBeforeDays ?? '')).sort(ascending);
  const classes = (item.treatmentClasses ?? []).map(withoutCommas).join(',');
  return {
    _id: item._id?.trim(),
    displayName: item.displayName?.trim(),
    itemType: itemTypeOf(item.itemType).name,
    commonName: item.commonName?.trim(),
    shortName: item.shortName?.trim(),
    status: statusOf(item.status).name,
    vatType: item.vatType?.trim(),
    noticeExpireBeforeDays: days,
    pricePerUnit: price?.pricePerUnit || 0,
    unitName: unit.name?.trim(),
    contains: numberIn(String(unit.contains)),
    min: numberIn(String(unit.min)),
    costPerUnit: amountOrNull(unit.costPerUnit),
    sku: unit.sku?.trim(),
    barcode: unit.barcode?.trim(),
    quantity: sumQuantity(lots.filter(isOwn)),
    weight: amountOrNull(unit.weight) || null,
    weightUnit: READERS.weightUnit(unit.weightUnit ?? ''),
    shelf: unit.shelf?.trim(),
    rows: amountOrNull(unit.rows) || null,
    category: categoryName,
    treatmentClasses: READERS.treatmentClasses(classes),
    reports: registerNumbers(String(item.reports ?? '')).sort(ascending),
    dosageUnitName: item.dosageUnitName?.trim(),
    dosage: content?.dosage || null,
    times: content?.times || null,
    hours: content?.hours || null,
    beforeMeals: content?.beforeMeals ? 1 : null,
    afterMeals: content?.afterMeals ? 1 : null,
    immediatelyAfterMeals: content?.immediatelyAfterMeals ? 1 : null,
    numBreakfast: content?.numBreakfast || null,
    numLunch: content?.numLunch || null,
    numDinner: content?.numDinner || null,
    numBeforeBed: content?.numBeforeBed || null,
    medicineDescription: remarks?.remark,
    suggestion: remarks?.customer,
    remarkSeller: remarks?.seller,
    remarkDistributor: remarks?.distributor,
  };
}
