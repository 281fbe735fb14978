import { toNumber, toSatang } from '../../../contracts/rules';
import { PriceType } from '../../core/documents';

/** A discount may take everything, but no more. An empty cart takes any amount: its goods are yet to come. */
export function isDiscountTooHigh(kind: PriceType, value: number | null, subtotal: number | null | undefined): boolean {
  if (kind === PriceType.PERCENTAGE) return toNumber(value) > 100;
  return toNumber(subtotal) > 0 && toSatang(toNumber(value)) > toSatang(toNumber(subtotal));
}
