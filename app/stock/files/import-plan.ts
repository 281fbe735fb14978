import { sameValue } from '../../../contracts/record-changes';
import type { CategoryLink, ItemContent, ItemRecord, UnitRecord } from '../../../contracts/rules';
import { WALK_IN } from '../../core/records';
import type { ImportedUnit, ItemData } from '../../services/products';
import { withoutCommas } from '../../widgets/csv/write-csv';
import { isBlankRow } from '../../widgets/import-sheet/sheet-rules';
import { exportedRow, type FiledProduct } from './export-rows';
import { numberIn, valuesOf, type RowValues } from './product-cells';
import { FILE_FIELDS, nameOf, type ProductRow } from './product-columns';
import { groupRows, repeatedUnits, type ProductGroup, type RowFault } from './product-groups';
import { invalidRequired } from './row-checks';

/** What the shop has, as far as an import must know it. */
export interface Catalogue {
  /** Those at least whose IDs the rows carry, or whose names they would take. */
  items: readonly ItemRecord[];
  categories: readonly CategoryLink[];
  /** The products whose IDs the rows carry. */
  named: ReadonlyMap<string, FiledProduct>;
  /** Whoever imports may not change the price of a stored product. */
  arePricesLocked?: boolean;
}

export interface ImportPlan {
  created: ItemData[];
  /** The stored products that the grid changes, with no more than what is to change. */
  updated: ItemData[];
  /** How many stored products the grid holds, changed or not. */
  stored: number;
}

const MEALS = [
  ['numBreakfast', 'breakfast'],
  ['numLunch', 'lunch'],
  ['numDinner', 'dinner'],
  ['numBeforeBed', 'beforeBed'],
] as const;

const nameKey = (name: string | undefined) => name?.trim().toLowerCase() ?? '';
const asFiled = (text: string | undefined) => withoutCommas(text).trim();

/** The rows that would give a product the name of another one. */
export function takenNames(rows: readonly ProductRow[], items: readonly ItemRecord[]): RowFault[] {
  const taken = new Set(items.map(({ displayName }) => nameKey(displayName)));
  const nameById = new Map(items.map(({ _id, displayName }) => [_id, displayName]));
  return rows.flatMap((row, place) => {
    const [value, own] = [nameOf(row), nameById.get(row._id)];
    const isOwn = [own, asFiled(own)].map(nameKey).includes(nameKey(value));
    if (isOwn || !value || !taken.has(nameKey(value))) return [];
    return { row: place, field: 'displayName', key: 'toast.exists', values: { value } };
  });
}

/** Everything that keeps the grid from being imported. The rows are compared once their own cells are sound. */
export function importFaults(rows: readonly ProductRow[], catalogue: Catalogue): RowFault[] {
  const ofCells = rows.flatMap((row, place) => {
    if (isBlankRow(row)) return [];
    const product = catalogue.named.get(row._id ?? '');
    const unit = product && storedUnit(product, row);
    const stored = product && exportedRow(product, unit ?? {});
    const faults = invalidRequired(row, place + 1, stored);
    const isRepriced = unit && numberIn(row.pricePerUnit) !== numberIn(stored?.pricePerUnit);
    if (isRepriced && catalogue.arePricesLocked) {
      const values = { value: place + 1, value2: stored?.pricePerUnit };
      faults.unshift({ field: 'pricePerUnit', key: 'toast.ownersPrice', values });
    }
    return faults.map(fault => ({ ...fault, row: place }));
  });
  if (ofCells.length) return ofCells;
  const groups = groupRows(rows);
  return [
    ...takenNames(rows, catalogue.items),
    ...sharedNames(groups, catalogue),
    ...groups.flatMap(repeatedUnits),
    ...groups.flatMap(group => (group.id ? invalidUpdateItemUnit(group, catalogue) : withoutDefaultUnit(group))),
  ].sort((a, b) => a.row - b.row);
}

/** What a grid without faults says. `now` is an ISO time. */
export function prepareData(rows: readonly ProductRow[], catalogue: Catalogue, now: string): ImportPlan {
  const groups = groupRows(rows);
  const stored = groups.filter(({ id }) => id);
  return {
    created: groups.filter(({ id }) => !id).map(group => newProduct(group, catalogue, now)),
    updated: stored.flatMap(group => productChanges(group, catalogue) ?? []),
    stored: stored.length,
  };
}

function storedUnit({ item }: FiledProduct, row: ProductRow): UnitRecord | undefined {
  const [name, size] = [row.unitName?.trim(), numberIn(row.contains)];
  return item.units?.find(unit => Number(unit.contains) === size && [unit.name, asFiled(unit.name)].includes(name));
}

/** Stored products that are given one and the same new name. */
function sharedNames(groups: readonly ProductGroup[], { named }: Catalogue): RowFault[] {
  const given = new Set<string>();
  return groups.flatMap(({ id, rows: [{ row, place }] }) => {
    const value = nameOf(row);
    if (!id || value === asFiled(named.get(id)?.item.displayName)) return [];
    if (given.has(value)) return { row: place, field: 'displayName', key: 'toast.duplicate', values: { value } };
    given.add(value);
    return [];
  });
}

function invalidUpdateItemUnit({ id, rows }: ProductGroup, { named }: Catalogue): RowFault[] {
  const [product, name] = [named.get(id), nameOf(rows[0].row)];
  if (!product)
    return [{ row: rows[0].place, field: '_id', key: 'toast.notFoundItemsToUpdate', values: { value: name } }];
  return rows
    .filter(({ row }) => !storedUnit(product, row))
    .map(({ row, place }) => ({
      row: place,
      field: 'unitName',
      key: 'toast.notFoundItemsUnitToUpdate',
      values: { value: row.unitName, value2: row.contains, value3: name },
    }));
}

function withoutDefaultUnit({ rows }: ProductGroup): RowFault[] {
  const [{ row, place }] = rows;
  if (rows.some(({ row }) => numberIn(row.contains) === 1)) return [];
  return [{ row: place, field: 'contains', key: 'toast.notFoundItemsContains', values: { value: nameOf(row) } }];
}

function newProduct({ rows }: ProductGroup, { categories }: Catalogue, now: string): ItemData {
  const values = rows.map(({ row }) => valuesOf(row));
  const units = values
    .map(unit => ({
      ...unitFields(unit),
      name: unit.unitName,
      contains: unit.contains!,
      isDefault: unit.contains === 1,
      min: unit.min,
      addedQuantity: unit.quantity,
      customerType: WALK_IN,
    }))
    .sort((a, b) => a.contains - b.contains);
  return {
    _id: `items:${now}:${String(rows[0].place).padStart(4, '0')}`,
    ...productFields(values[0]!, categories),
    units,
    // The product's history tells these as its default unit's.
    addedQuantity: units[0]!.addedQuantity,
    defaultPrice: units[0]!.pricePerUnit,
    $createdAt: now,
    $updatedAt: now,
  };
}

/**
 * A file can't hold all that is stored (commas, a dose of "1/2", a cost of 0). So a cell counts only where it differs
 * from what an export would have put there, and a shop's own file changes nothing.
 */
function productChanges({ id, rows }: ProductGroup, { named, categories }: Catalogue): ItemData | undefined {
  const product = named.get(id)!;
  const changes = rows.map(({ row }) => {
    const unit = storedUnit(product, row)!;
    const [before, after] = [valuesOf(exportedRow(product, unit)), valuesOf(row)];
    const changed = FILE_FIELDS.filter(field => after[field] !== undefined && !sameValue(before[field], after[field]));
    return { unit, values: Object.fromEntries(changed.map(field => [field, after[field]])) as Partial<RowValues> };
  });
  if (changes.every(({ values }) => !Object.keys(values).length)) return undefined;
  return {
    _id: id,
    ...productFields(changes[0]!.values, categories),
    units: changes.map(({ unit, values }) => ({ name: unit.name, ...unitFields(values) })),
  };
}

function productFields(values: Partial<RowValues>, categories: readonly CategoryLink[]): ItemRecord {
  const content: ItemContent = given(values, [
    ...(['dosage', 'times', 'hours', 'beforeMeals', 'afterMeals', 'immediatelyAfterMeals'] as const),
    ...MEALS.map(([count]) => count),
  ]);
  for (const [count, meal] of MEALS) if (count in values) content[meal] = !!values[count];
  const { medicineDescription: remark, suggestion: customer, remarkSeller: seller } = values;
  const remarks = { remark, customer, seller, distributor: values.remarkDistributor };
  return {
    ...given(values, ['displayName', 'itemType', 'commonName', 'shortName', 'status', 'vatType']),
    ...given(values, ['noticeExpireBeforeDays', 'treatmentClasses', 'reports', 'dosageUnitName']),
    ...(values.category !== undefined && { category: categoryNamed(values.category, categories) }),
    content,
    remarks: given(remarks, ['remark', 'customer', 'seller', 'distributor']),
  };
}

const unitFields = (values: Partial<RowValues>): ImportedUnit =>
  given(values, ['pricePerUnit', 'costPerUnit', 'sku', 'barcode', 'weight', 'weightUnit', 'shelf', 'rows']);

function categoryNamed(text: string, categories: readonly CategoryLink[]): CategoryLink | null {
  const found =
    categories.find(({ name }) => name?.trim() === text) ?? categories.find(({ name }) => asFiled(name) === text);
  return text && found ? { _id: found._id } : null;
}

function given<Values, Name extends keyof Values>(values: Values, names: readonly Name[]): Pick<Values, Name> {
  const entries = names.filter(name => values[name] !== undefined).map(name => [name, values[name]]);
  return Object.fromEntries(entries) as Pick<Values, Name>;
}
