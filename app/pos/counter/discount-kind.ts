import { PriceType } from '../../core/documents';

const KEY = 'receiptDiscountPriceType';

/** Whether the cashier last gave the bill's discount in percent or in baht. */
export const lastDiscountKind = (): PriceType | undefined =>
  [PriceType.PERCENTAGE, PriceType.PRICE].find(kind => String(kind) === localStorage.getItem(KEY));

export const rememberDiscountKind = (kind: PriceType): void => localStorage.setItem(KEY, String(kind));
