import { toNumber } from '../../../contracts/rules';
import { BaseModel } from '../records';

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
    if (!this.enabled || this.priceType === PriceType.ASSIGN) return toNumber(base);
    const value = toNumber(this.value);
    const sign = this.isDiscount === true ? -1 : 1;
    const amount = sign * (this.priceType === PriceType.PERCENTAGE ? (toNumber(base) * value) / 100 : value);
    if (record) {
      if (this.priceType === PriceType.PERCENTAGE) this.percentage = value;
      this.price = amount || 0;
    }
    return isMissing(base) ? 0 : toNumber(toNumber(base) + amount);
  }
}

const isMissing = (base: number | null | undefined) => base === null || base === undefined || Number.isNaN(base);
