import { toNumber } from '../../../contracts/rules';
import { BaseModel } from '../records';
import { isDefined } from '../utils';

/** How the value of a bill price is read. */
export enum PriceType {
  PERCENTAGE = 1,
  PRICE = 2,
  /** The price is set from outside and never computed. */
  ASSIGN = 3,
}

/** A line of the bill's foot that changes the bill as a whole: the discount ("discount") or the VAT ("vat7"). */
export class BillPrice extends BaseModel {
  slug?: string;
  name?: string | null;
  value?: number | null;
  /** What a new document starts with. */
  defaultValue?: number | null;
  priceType?: PriceType | null;
  isDiscount?: boolean | null;
  isInclude?: boolean;
  enabled?: boolean;
  editable?: boolean;
  orderIndex?: number;
  canChangeInclude?: boolean;
  canChangeNumeric?: boolean;
  /** The signed amount: below 0 for a discount. */
  price?: number | null;
  percentage?: number | null;

  /** The base with this line's amount. Unless told not to, it records the amount in `price`. */
  calculate(base: number | null | undefined, record = true): number {
    return applyBillPrice(this, base, record);
  }
}

type Computed = Pick<BillPrice, 'enabled' | 'priceType' | 'value' | 'isDiscount' | 'price' | 'percentage'>;

/** The same for a plain record: documents read back from a database hold such. */
export function applyBillPrice(entry: Computed, base: number | null | undefined, record = true): number {
  if (!entry.enabled || entry.priceType === PriceType.ASSIGN) return toNumber(base);
  const value = toNumber(entry.value);
  const isPercentage = entry.priceType === PriceType.PERCENTAGE;
  const amount = (isPercentage ? (toNumber(base) * value) / 100 : value) * (entry.isDiscount === true ? -1 : 1);
  if (record) {
    if (isPercentage) entry.percentage = value;
    entry.price = amount || 0;
  }
  return isDefined(base) ? toNumber(Number(base) + amount) : 0;
}
