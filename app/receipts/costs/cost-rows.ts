import { toNumber, type StoredReceiptLine } from '../../../contracts/rules';
import { isSettledLine, takenLots } from '../../core/documents';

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

export function costRows(lines: readonly StoredReceiptLine[]): CostEditRow[] {
  return lines.flatMap((line, index) => {
    const unitName = line.unit?.name;
    if (!unitName) return [];
    return takenLots(line).map(({ lot, quantity, costPerUnit }, place) => ({
      line: index,
      place,
      isSettled: isSettledLine(line),
      _id: lot?._id,
      itemName: line.name,
      unitName,
      lotNo: lot?.lotNo,
      pricePerUnit: toNumber(line.pricePerUnit),
      quantity,
      costPerUnit,
    }));
  });
}

/** The lines with the new costs. A line that the server has settled since its row was shown takes it for all its lots. */
export function withCosts(lines: readonly StoredReceiptLine[], edits: readonly CostEdit[]): StoredReceiptLine[] {
  const changed = structuredClone([...lines]);
  for (const { line, place, isSettled: wasSettled, costPerUnit } of edits) {
    const lots = takenLots(changed[line]).flatMap(({ lot }) => lot ?? []);
    for (const lot of wasSettled === isSettledLine(changed[line]) ? lots.slice(place, place + 1) : lots)
      Object.assign(lot, { costPerUnit, costCorrections: toNumber(lot.costCorrections) + 1 });
  }
  return changed;
}
