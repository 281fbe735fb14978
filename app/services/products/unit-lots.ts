import { isOfUnit, toNumber, type StockLot, type UnitRecord } from '../../../contracts/rules';

/** The lots that hold anything of one of a product's units, in every branch. */
export const lotsOfUnit = <Lot extends StockLot>(lots: readonly Lot[], unit: UnitRecord): Lot[] =>
  lots.filter(lot => toNumber(lot.quantity) !== 0 && isOfUnit(lot, unit));

/** The lot under its unit's new name. */
export const renamedLot = <Lot extends StockLot>(lot: Lot, name: string | undefined): Lot => ({
  ...lot,
  unitName: name,
  ...(lot.unit && { unit: { ...lot.unit, name } }),
});
