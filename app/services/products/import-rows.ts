import type { NewDocument } from '../../../contracts/database';
import { sameValue } from '../../../contracts/record-changes';
import {
  amountOrNull,
  isOfUnit,
  MAIN_BRANCH,
  toNumber,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import type { Stored } from '../shared';
import { defaultPrice } from './default-price';
import { picturesAfter } from './item-pictures';
import { derivedFields } from './item-texts';
import type { ImportedUnit, ItemData } from './records';

/** An opening lot also tells how many smallest units its unit holds. */
export type ImportedLot = Stored<StockLot> & { unitContains?: number };

/** What a row may not set of a product that is stored already. */
const NOT_OVER_STORED = [
  ...['_id', '_rev', '_attachments', 'units', 'stock', 'addedQuantity', 'pictureURL'],
  ...['$createdAt', '$updatedAt'],
];

const UNIT_FIELDS = ['name', 'costPerUnit', 'sku', 'barcode', 'weight', 'weightUnit', 'shelf', 'rows'] as const;

export function newItem({ stock: _, pictureURL, ...row }: ItemData, now: string): Stored<ItemRecord> {
  const units = (row.units ?? []).filter(Boolean).map((unit, index) => ({
    ...unit,
    _id: unit._id || `item_units:${row._id}:${now}:${index}`,
    contains: containedIn(unit),
  }));
  const item = { ...row, _id: row._id!, units, name: row.displayName, category: row.category ?? null, type: 'item' };
  return { ...item, ...derivedFields(item, now), pictureURL: '', _attachments: picturesAfter(pictureURL, undefined) };
}

/** A walk-in price for every unit, and a lot for each that has stock. */
export function openingRecords(item: Stored<ItemRecord>, units: ImportedUnit[], now: string): NewDocument[] {
  return (item.units ?? []).flatMap((unit, index) => {
    const price = defaultPrice(item, unit, toNumber(unit.pricePerUnit), now);
    const quantity = toNumber(units[index]?.addedQuantity);
    return unit.name && quantity ? [price, openingLot(item, unit, quantity, now)] : [price];
  });
}

function openingLot(item: Stored<ItemRecord>, unit: UnitRecord, quantity: number, now: string): ImportedLot {
  return {
    _id: `inventory_stocks:${item._id}:${MAIN_BRANCH}:${unit._id}:${now}:0`,
    type: 'inventory_stock',
    itemId: item._id,
    unitId: unit._id,
    unitName: unit.name,
    unitContains: unit.contains,
    min: 0,
    date: now,
    quantity,
    addedQuantity: quantity,
    negative: quantity < 0,
    remark: 'เพิ่มสต๊อกสินค้าจากการนำเข้าข้อมูลสินค้า (IMPORT)',
    manufacturedDate: '',
    expiredDate: '',
    orderIndex: 0,
    isUsed: true,
    branch: { _id: MAIN_BRANCH, branchId: MAIN_BRANCH },
    $createdAt: now,
    $updatedAt: now,
    $syncedAt: null,
  };
}

/** What the row says of the product itself that is not stored yet. Dosage and remarks keep what the row doesn't name. */
function changedFields(stored: ItemRecord, row: ItemData): ItemRecord {
  const merged = { ...row };
  if (row.content) merged.content = laidOver(stored.content, row.content);
  if (row.remarks) merged.remarks = laidOver(stored.remarks, row.remarks);
  const before: Record<string, unknown> = stored;
  return Object.fromEntries(
    Object.entries(merged).filter(
      ([name, value]) => value !== undefined && !NOT_OVER_STORED.includes(name) && !sameValue(before[name], value),
    ),
  );
}

const laidOver = <Fields extends object>(stored: Fields | undefined, given: Fields) =>
  Object.keys(given).length ? { ...stored, ...given } : stored;

export function changedItem(stored: Stored<ItemRecord>, row: ItemData, now: string): Stored<ItemRecord> | undefined {
  const units = changedUnits(stored, row.units ?? [], now);
  const fields = changedFields(stored, row);
  if (!Object.keys(fields).length && units === stored.units) return undefined;
  const item = { ...stored, ...fields, _id: stored._id, units, name: row.displayName || stored.name };
  return { ...item, ...derivedFields(item, now), $updatedAt: now, $syncedAt: null };
}

/** The stored units with what the rows of the same name say, and those that are new; the same list when all is as it was. */
function changedUnits(stored: Stored<ItemRecord>, rows: ImportedUnit[], now: string): UnitRecord[] {
  const units = [...stored.units!];
  let isChanged = false;
  for (const row of rows) {
    const given = UNIT_FIELDS.filter(name => row[name] !== undefined);
    const valueOf = (name: (typeof UNIT_FIELDS)[number]) => (name === 'barcode' ? row.barcode || null : row[name]);
    const fields: UnitRecord = Object.fromEntries(given.map(name => [name, valueOf(name)]));
    const index = units.findIndex(({ name }) => name === row.name);
    const unit = units[index];
    if (unit && given.every(name => unit[name] === fields[name])) continue;
    isChanged = true;
    if (unit) units[index] = { ...unit, ...fields };
    else units.push({ _id: `item_units:${stored._id}:${now}:${units.length}`, ...fields, contains: containedIn(row) });
  }
  return isChanged ? units : stored.units!;
}

/** The main branch's walk-in price of each unit, where the row gives another one. A row without a price keeps it. */
export function changedPrices(
  item: Stored<ItemRecord>,
  row: ItemData,
  prices: Stored<PriceRecord>[],
  now: string,
): NewDocument[] {
  return (row.units ?? []).flatMap(({ name, pricePerUnit }): NewDocument[] => {
    const unit = item.units?.find(unit => unit.name === name);
    const amount = amountOrNull(pricePerUnit);
    if (!unit || amount === null) return [];
    const price = prices.find(price => isOfUnit(price, unit) && isDefaultPrice(price));
    if (!price) return [defaultPrice(item, unit, amount, now)];
    if (amount === price.pricePerUnit) return [];
    return [{ ...price, pricePerUnit: amount, $updatedAt: now, $syncedAt: null }];
  });
}

const containedIn = ({ contains }: UnitRecord) => (toNumber(contains) > 0 ? toNumber(contains) : 1);
