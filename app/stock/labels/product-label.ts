import { isOfBranch, isOfUnit, sellableLots, type ItemRecord, type StockLot } from '../../../contracts/rules';
import type { LabelFormValue } from '../../printouts';

type Product = Pick<ItemRecord, 'displayName' | 'dosageUnitName' | 'content' | 'remarks' | 'units'>;

/** The expiry of the first lot of the usual unit that the branch would hand out, and that has one. */
export function findEXP({ units = [] }: Product, lots: readonly StockLot[], branchId: string): string | undefined {
  const unit = units.find(({ isDefault }) => isDefault) ?? units[0];
  return sellableLots(lots).find(lot => !!unit && lot.expiredDate && isOfUnit(lot, unit) && isOfBranch(lot, branchId))
    ?.expiredDate;
}

/** What a product's label says before the pharmacist has touched it. Its expiry is a lot's, never a stored one. */
export const productLabel = (product: Product): LabelFormValue => ({
  ...product.content,
  displayName: product.displayName,
  dosageUnitName: product.dosageUnitName,
  remark: product.remarks?.remark,
  customer: product.remarks?.customer,
  exp: undefined,
});
