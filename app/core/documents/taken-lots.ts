import { toNumber, type StockLot, type StoredReceiptLine, type UsedLot } from '../../../contracts/rules';

/** A line of a receipt, or of a billing note inside one. */
export type LineWithStock = Partial<
  Pick<StoredReceiptLine, 'quantity' | 'unit' | 'stock' | 'stocks' | 'useStocks' | 'stockStatus'>
>;

/** Goods of a sold line that came from one lot, in the unit that was sold. */
export interface TakenLot {
  /** The line's own record of the lot; none for a line without lots. */
  lot?: StockLot;
  quantity: number;
  costPerUnit: number;
}

export const isSettledLine = (line: LineWithStock): boolean => line.stockStatus === 'done' && !!line.useStocks?.length;

/** Where a line's goods came from: as the server has settled it or, until then, as the till expects it. */
export function takenLots(line: LineWithStock): TakenLot[] {
  const lots = isSettledLine(line) ? line.useStocks : line.stock ? [line.stock] : line.stocks;
  return (lots?.length ? lots : [undefined]).map(lot => {
    const { quantity, cost } = lot ? figuresOf(line, lot) : {};
    return {
      lot,
      quantity: quantity || toNumber(line.quantity),
      costPerUnit: cost ?? (toNumber(line.stock?.costPerUnit) || toNumber(line.unit?.costPerUnit)),
    };
  });
}

/** What a lot itself says. Goods opened from a larger unit go by the sold unit's cost. */
function figuresOf(line: LineWithStock, lot: Partial<UsedLot>): { quantity?: number; cost?: number } {
  const quantity = Math.abs(toNumber(lot.quantity));
  const cost = (lot.costPerUnit ?? '') === '' ? undefined : toNumber(lot.costPerUnit);
  if (!isSettledLine(line)) return line.stock ? { cost } : { quantity, cost };
  const unitCost = toNumber(line.unit?.costPerUnit);
  const soundCost = cost !== undefined && cost >= 0 ? cost : undefined;
  if (lot.unitName !== line.unit?.name) return { cost: unitCost || (soundCost ?? 0) };
  if (lot.fromUnitName === lot.unitName) return { quantity, cost };
  return { quantity, cost: lot.negative ? soundCost : unitCost };
}
