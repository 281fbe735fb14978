import {
  isOfBranch,
  isOfUnit,
  sellableLots,
  type ItemRecord,
  type PriceRecord,
  type RecordDate,
  type StockLot,
} from '../../../../contracts/rules';
import { isDefaultPrice } from '../../../core/documents';
import { CUSTOMER_TYPES, isPresent } from '../../../core/records';
import { shopPrice } from '../../products';

type Amount = number | '';

/** A unit of a product ("item"), or one of the lots that follow it. The prices stand under their customer types. */
export type PriceRow = {
  type: 'item' | 'inventory_stock';
  displayName: string;
  costPerUnit: Amount;
  _id?: string;
  barcode?: string | null;
  unitName?: string;
  quantity?: number;
  date?: RecordDate;
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;
} & Record<string, unknown>;

/** The first that is set; 0 is. */
const amountOf = (...amounts: (Amount | null | undefined)[]): Amount => amounts.find(isPresent) ?? '';

/** The rows of one product, from its prices and lots of all branches. */
export function priceRows(
  item: ItemRecord,
  prices: readonly PriceRecord[],
  lots: readonly StockLot[],
  branchId: string,
): PriceRow[] {
  const displayName = item.name || item.displayName || '';
  const livePrices = prices.filter(({ $deletedAt }) => !$deletedAt);
  const inStock = sellableLots(lots.filter(lot => !lot.$deletedAt && isOfBranch(lot, branchId)));
  return (item.units ?? [])
    .filter(({ name }) => name)
    .flatMap((unit): PriceRow[] => {
      const own = livePrices.filter(price => isOfBranch(price, branchId) && isOfUnit(price, unit));
      const priceFor = (type: string) => amountOf(own.find(({ customerType }) => customerType === type)?.pricePerUnit);
      // A lot without a price of its own goes at what the till asks: the figure in the unit may be an old one.
      const charged = shopPrice(livePrices, unit, branchId).prices.find(isDefaultPrice)?.pricePerUnit;
      const lotRows = inStock
        .filter(lot => isOfUnit(lot, unit))
        .map((lot): PriceRow => ({
          type: 'inventory_stock',
          displayName,
          quantity: lot.quantity,
          date: lot.date ?? '',
          lotNo: lot.lotNo ?? '',
          manufacturedDate: lot.manufacturedDate ?? '',
          expiredDate: lot.expiredDate ?? '',
          costPerUnit: amountOf(lot.costPerUnit, unit.costPerUnit || ''),
          irregular_customer: amountOf(lot.pricePerUnit, charged, unit.pricePerUnit),
        }));
      const unitRow: PriceRow = {
        type: 'item',
        _id: item._id,
        barcode: unit.barcode || null,
        displayName,
        unitName: unit.name,
        costPerUnit: amountOf(unit.costPerUnit),
        ...Object.fromEntries(CUSTOMER_TYPES.map(({ value }) => [value, priceFor(value)])),
      };
      return [unitRow, ...lotRows];
    });
}
