import {
  MAIN_BRANCH,
  isOfBranch,
  isOfUnit,
  sellableLots,
  toNumber,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import type { BarcodeItem } from '../../printouts';
import { groupByProduct } from '../../services/shared';

export type Product = Pick<ItemRecord, 'displayName' | 'name' | 'units'> & { _id: string };

/** One unit of a product as it stands on the branch's shelf. */
export interface ShelfUnit {
  name: string;
  unit: UnitRecord;
  smallestUnit?: UnitRecord;
  pricePerUnit: number | '';
  /** The one that is sold first. */
  lot?: StockLot;
}

/** Its texts are ready to be shown; what is missing is the empty text. */
export interface PriceTagItem extends Record<
  | 'name'
  | 'unitName'
  | 'barcode'
  | 'sku'
  | 'shelf'
  | 'rows'
  | 'lotNo'
  | 'manufacturedDate'
  | 'expiredDate'
  | 'printedDate',
  string
> {
  unit: Pick<UnitRecord, 'name' | 'contains'>;
  smallestUnit?: Pick<UnitRecord, 'name' | 'weightUnit'> & { weight?: number | string | null };
  pricePerUnit: number | '';
}

export type BarcodeLabelItem = BarcodeItem & { barcode: string | null };

export const shortDate = (date: unknown): string => dateInWords(date, 'd/M/yy', '');

/** A lot in stock that has a price of its own is sold at that price, whatever the list says. */
const lotPrice = (lots: readonly StockLot[], unit: UnitRecord): number =>
  toNumber(lots.find(lot => isOfUnit(lot, unit) && toNumber(lot.pricePerUnit))?.pricePerUnit);

/** The branch's own walk-in price, else the main branch's, which the counter charges then, else any branch's. */
function listPrice(prices: readonly PriceRecord[], unit: UnitRecord, branchId: string): number | '' {
  const ofUnit = prices.filter(
    price => isDefaultPrice(price) && (unit._id ? price.unitId === unit._id : price.unitName === unit.name),
  );
  const at = (id: string) => ofUnit.find(price => isOfBranch(price, id));
  return toNumber((at(branchId) ?? at(MAIN_BRANCH) ?? ofUnit[0])?.pricePerUnit) || '';
}

/** Every unit of the products, in their order. */
export function shelfUnits(
  products: readonly Product[],
  prices: readonly PriceRecord[],
  lots: readonly StockLot[],
  branchId: string,
): ShelfUnit[] {
  const pricesOf = groupByProduct(prices);
  const lotsOf = groupByProduct(sellableLots(lots.filter(lot => isOfBranch(lot, branchId) && !lot.negative)));
  return products.flatMap(({ _id, displayName, name, units = [] }) =>
    units.map(unit => ({
      name: String(displayName || name || '').trim(),
      unit,
      smallestUnit: units.find(({ contains }) => toNumber(contains) === 1),
      pricePerUnit: lotPrice(lotsOf.get(_id) ?? [], unit) || listPrice(pricesOf.get(_id) ?? [], unit, branchId),
      lot: lotsOf.get(_id)?.find(({ unitName }) => unitName === unit.name),
    })),
  );
}

const lotTexts = (lot: StockLot = {}) => ({
  lotNo: lot.lotNo ?? '',
  manufacturedDate: shortDate(lot.manufacturedDate),
  expiredDate: shortDate(lot.expiredDate),
});

/** By name; the tags of one product in the order of its units. */
export const priceTagItems = (units: readonly ShelfUnit[], today: Date): PriceTagItem[] =>
  units
    .map(({ name, unit, smallestUnit, pricePerUnit, lot }) => ({
      name,
      unit,
      smallestUnit,
      pricePerUnit,
      unitName: unit.name ?? '',
      barcode: unit.barcode ?? unit.barcodes?.[0] ?? '',
      sku: unit.sku ?? '',
      shelf: unit.shelf ?? '',
      rows: String(unit.rows || ''),
      printedDate: shortDate(today),
      ...lotTexts(lot),
    }))
    .sort((one, other) => one.name.localeCompare(other.name, 'th'));

export const barcodeItems = (units: readonly ShelfUnit[]): BarcodeLabelItem[] =>
  units.map(({ name, unit, smallestUnit, pricePerUnit, lot }) => ({
    displayName: name,
    unit: { contains: unit.contains ?? '' },
    unitName: unit.name,
    smallestUnitName: smallestUnit?.name ?? '',
    barcode: unit.barcode || null,
    sku: unit.sku,
    weight: unit.weight,
    weightUnit: unit.weightUnit,
    pricePerUnit,
    ...lotTexts(lot),
  }));
