import { isOfUnit, toNumber, type StockLot, type UnitRecord } from '../../../contracts/rules';

/**
 * The lots that hold anything of one of a product's units, in every branch. A lot that names another of the product's
 * units by its id is that unit's, whatever name it still bears.
 */
export function lotsOfUnit<Lot extends StockLot>(
  lots: readonly Lot[],
  unit: UnitRecord,
  units: readonly UnitRecord[],
): Lot[] {
  const isOfAnother = ({ unitId }: Lot) => !!unitId && unitId !== unit._id && units.some(({ _id }) => _id === unitId);
  return lots.filter(lot => toNumber(lot.quantity) !== 0 && isOfUnit(lot, unit) && !isOfAnother(lot));
}

/** The lot under its unit's new name. */
export const renamedLot = <Lot extends StockLot>(lot: Lot, name: string | undefined): Lot => ({
  ...lot,
  unitName: name,
  ...(lot.unit && { unit: { ...lot.unit, name } }),
});
