import { toNumber, type StockLot, type StoredReceiptLine } from '../../../contracts/rules';

type TakenLot = StockLot & { negative?: boolean; fromUnitName?: string };

/** One lot that a line's goods came from. */
export interface CostEditRow {
  /** The place of its line on the receipt. */
  line: number;
  /** Its own place among the line's lots. */
  place: number;
  isSettled: boolean;
  /** None for a line without lots: there is nothing to write its cost to. */
  _id?: string;
  itemName: string;
  unitName: string;
  lotNo?: string | null;
  pricePerUnit: number;
  quantity: number;
  costPerUnit: number;
}

export type CostEdit = Pick<CostEditRow, 'line' | 'place' | 'isSettled' | 'costPerUnit'>;

const isSettled = (line: StoredReceiptLine): boolean => line.stockStatus === 'done' && !!line.useStocks?.length;

function lotsOf(line: StoredReceiptLine): TakenLot[] {
  if (isSettled(line)) return line.useStocks ?? [];
  return line.stock ? [line.stock] : (line.stocks ?? []);
}

export function costRows(lines: readonly StoredReceiptLine[]): CostEditRow[] {
  return lines.flatMap((line, index) => {
    const unitName = line.unit?.name;
    if (!unitName) return [];
    const lots = lotsOf(line);
    return (lots.length ? lots : [undefined]).map((lot, place) => {
      const { quantity, cost } = lot ? figuresOf(line, lot) : {};
      return {
        line: index,
        place,
        isSettled: isSettled(line),
        _id: lot?._id,
        itemName: line.name,
        unitName,
        lotNo: lot?.lotNo,
        pricePerUnit: toNumber(line.pricePerUnit),
        quantity: quantity || toNumber(line.quantity),
        costPerUnit: cost ?? (toNumber(line.stock?.costPerUnit) || toNumber(line.unit.costPerUnit)),
      };
    });
  });
}

/** What a lot itself says, in the unit that was sold. Goods opened from a larger unit go by the sold unit's cost. */
function figuresOf(line: StoredReceiptLine, lot: TakenLot): { quantity?: number; cost?: number } {
  const quantity = Math.abs(toNumber(lot.quantity));
  const cost = (lot.costPerUnit ?? '') === '' ? undefined : toNumber(lot.costPerUnit);
  if (!isSettled(line)) return line.stock ? { cost } : { quantity, cost };
  const unitCost = toNumber(line.unit.costPerUnit);
  const soundCost = cost !== undefined && cost >= 0 ? cost : undefined;
  if (lot.unitName !== line.unit.name) return { cost: unitCost || (soundCost ?? 0) };
  if (lot.fromUnitName === lot.unitName) return { quantity, cost };
  return { quantity, cost: lot.negative ? soundCost : unitCost };
}

/** The lines with the new costs. A line that the server has settled since its row was shown takes it for all its lots. */
export function withCosts(lines: readonly StoredReceiptLine[], edits: readonly CostEdit[]): StoredReceiptLine[] {
  const changed = structuredClone([...lines]);
  for (const { line, place, isSettled: wasSettled, costPerUnit } of edits) {
    const lots = lotsOf(changed[line]);
    for (const lot of wasSettled === isSettled(changed[line]) ? lots.slice(place, place + 1) : lots)
      Object.assign(lot, { costPerUnit, costCorrections: toNumber(lot.costCorrections) + 1 });
  }
  return changed;
}
