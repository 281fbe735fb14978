import { addDays, differenceInDays } from 'date-fns';
import {
  amountOrNull,
  sumQuantity,
  toNumber,
  unitStocks,
  withoutNoise,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../../contracts/rules';
import { readDate } from '../../../core/utils';
import { shopPrice } from '../../products';
import { lotsInOrder } from '../../stock';

/** A lot, or a unit that is sold out. Fields without a value are left out. */
export type InventoryRow = {
  displayName?: string;
  unitName?: string;
  min?: number;
  sku?: string;
  barcode?: string;
  /** When the lot came in. */
  date?: string;
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;
  quantity?: number;
  addedQuantity?: number;
  costPerUnit?: number;
  pricePerUnit?: number;
  cost?: number;
  addedCost?: number;
  price?: number;
};

const NOTHING = {
  /** Rows. */
  numStocks: 0,
  /** Units of products, as are the empty ones and those at their minimum. */
  numItems: 0,
  numEmptyStocks: 0,
  numMinStocks: 0,
  /** Quantities, each in its own unit, as are the expired and almost expired ones. */
  sumQuantity: 0,
  numExpireds: 0,
  numAlmostExpireds: 0,
  sumAddedCost: 0,
  sumCost: 0,
  sumPrice: 0,
};

export type InventoryTotals = typeof NOTHING;

/** A product with its lots, pending ones included, and its prices: those of every branch. */
export interface StockedProduct {
  item: ItemRecord & { _id: string };
  lots: readonly StockLot[];
  prices: readonly PriceRecord[];
}

export interface CountRules {
  branchId: string;
  now: Date;
  /** Only the lots that expire within so many days, or have expired. */
  notice?: number | null;
}

/** The rows and totals of an inventory report, gathered product by product. */
export class StockCount {
  readonly rows: InventoryRow[] = [];
  private readonly sums = { ...NOTHING };

  constructor(private readonly rules: CountRules) {}

  get totals(): InventoryTotals {
    const sums = Object.entries(this.sums).map(([name, sum]) => [name, withoutNoise(sum)]);
    return { ...(Object.fromEntries(sums) as InventoryTotals), numStocks: this.rows.length };
  }

  add({ item, lots, prices }: StockedProduct): void {
    const { branchId, notice } = this.rules;
    for (const { unit, lots: own } of unitStocks(item, lots, branchId)) {
      const listed = inListOrder(own).filter(lot => !notice || this.expiresWithin(lot, notice));
      if (!unit.name || (notice && !listed.length)) continue;
      const bare = unitRow(item, unit);
      // Units bear no price of their own as a rule: a lot without one sells at the walk-in price.
      const usualPrice = shopPrice(prices, unit, branchId).pricePerUnit || amountOrNull(unit.pricePerUnit);
      for (const lot of listed) this.addLot(item, { ...bare, ...lotRow(lot, unit, usualPrice) });

      const quantity = sumQuantity(listed);
      const min = toNumber(unit.min);
      this.sums.numItems++;
      if (min > 0 && quantity <= min && (quantity > 0 || !listed.length)) this.sums.numMinStocks++;
      if (notice || quantity > 0) continue;
      this.sums.numEmptyStocks++;
      if (quantity === 0) this.rows.push(bare);
    }
  }

  private addLot({ noticeExpireBeforeDays }: ItemRecord, row: InventoryRow): void {
    const { quantity = 0, addedCost = 0, cost = 0, price = 0 } = row;
    this.rows.push(row);
    this.sums.sumQuantity += quantity;
    this.sums.sumAddedCost += addedCost;
    this.sums.sumCost += cost;
    this.sums.sumPrice += price;

    const expiry = readDate(row.expiredDate);
    if (!expiry || quantity <= 0) return;
    const noticeDays = Math.max(0, ...[noticeExpireBeforeDays ?? []].flat().map(toNumber));
    if (expiry <= this.rules.now) this.sums.numExpireds += quantity;
    else if (expiry <= addDays(this.rules.now, noticeDays)) this.sums.numAlmostExpireds += quantity;
  }

  private expiresWithin({ expiredDate }: StockLot, days: number): boolean {
    const expiry = readDate(expiredDate);
    return !!expiry && differenceInDays(expiry, this.rules.now) <= days;
  }
}

const isPending = ({ stockType }: StockLot) => stockType === 'pending';

/** As on the product's stock page: in the order of selling, then what waits for the server. */
const inListOrder = (lots: readonly StockLot[]): StockLot[] =>
  lotsInOrder(lots).sort((a, b) => Number(isPending(a)) - Number(isPending(b)));

function unitRow({ name, displayName }: ItemRecord, unit: UnitRecord): InventoryRow {
  const { sku, barcode, min } = unit;
  return given({ displayName: name || displayName, unitName: unit.name, sku, barcode, min: amountOrNull(min) });
}

function lotRow(lot: StockLot, unit: UnitRecord, usualPrice: number | null): InventoryRow {
  const quantity = toNumber(lot.quantity);
  // A pending lot repeats the intake of the lot that it was sold from, which has a row of its own.
  const addedQuantity = isPending(lot) ? null : toNumber(lot.addedQuantity);
  const costPerUnit = amountOrNull(lot.costPerUnit) ?? amountOrNull(unit.costPerUnit);
  const pricePerUnit = amountOrNull(lot.pricePerUnit) ?? usualPrice;
  return given({
    date: quantity > 0 ? readDate(lot.date)?.toISOString() : null,
    lotNo: lot.lotNo,
    manufacturedDate: lot.manufacturedDate,
    expiredDate: lot.expiredDate,
    quantity,
    addedQuantity,
    costPerUnit,
    pricePerUnit,
    cost: worth(quantity, costPerUnit),
    addedCost: worth(addedQuantity, costPerUnit),
    price: worth(quantity, pricePerUnit),
  });
}

/** Goods that are missing have no worth. */
const worth = (quantity: number | null, perUnit: number | null): number | null =>
  quantity === null || quantity < 0 ? null : withoutNoise(quantity * (perUnit ?? 0));

const given = (fields: { [Name in keyof InventoryRow]: InventoryRow[Name] | null }): InventoryRow =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value || value === 0));
