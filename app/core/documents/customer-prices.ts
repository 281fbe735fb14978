import { isOfUnit, toNumber, withoutNoise, type PriceRecord } from '../../../contracts/rules';
import { Logger } from '../logger';
import { WALK_IN } from '../records';
import { STOCK_PRICE } from './pos-item';
import type { DocumentLine } from './document-line';

/** Whether the line has a price for the customer's type but is sold at that of another type. */
export function isPricedForAnother(line: DocumentLine, customerType: string): boolean {
  const charged = line.pos?.customerType || WALK_IN;
  // The price on a stock lot is what the shelf says: it suits a walk-in customer.
  if (charged === customerType || (charged === STOCK_PRICE && customerType === WALK_IN)) return false;
  return (line.prices ?? []).some(price => price.customerType === customerType);
}

/** Sells the line at the price of the customer's type, if it has one. */
export function priceFor(line: DocumentLine, customerType: string): void {
  const original = line.defaultPOS;
  if (customerType === WALK_IN && original?.customerType === STOCK_PRICE) {
    line.pos = { ...original };
    line.price = { ...original };
    charge(line, toNumber(original.pricePerUnit));
    return;
  }
  const price = findPrice(line, customerType);
  if (!price) {
    Logger.warn('no pos price', line._id);
    return;
  }
  const name = price.name || price.customerTypeText || price.customerType || '';
  const pricePerUnit = toNumber(price.pricePerUnit);
  line.pos = { name, customerType: price.customerType || '', pricePerUnit, isNotDefault: !price.isDefault };
  line.price = { ...price, name };
  charge(line, pricePerUnit);
}

/** A discount keeps its percentage: the baht off a higher price could be more than all of the new one. */
function charge(line: DocumentLine, pricePerUnit: number): void {
  const before = toNumber(line.pricePerUnit);
  if (line.discountPrice && before) line.discountPrice = withoutNoise((line.discountPrice * pricePerUnit) / before);
  line.pricePerUnit = pricePerUnit;
}

function findPrice(line: DocumentLine, customerType: string): PriceRecord | undefined {
  const unit = line.unit;
  if (!line._id || !unit) return undefined;
  return line.prices?.find(price => isOfUnit(price, unit) && (price.customerType || WALK_IN) === customerType);
}
