import {
  billedNotes,
  isOfUnit,
  productLines,
  toNumber,
  type DocumentSummary,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../contracts/rules';
import { isPending, type SettledLot } from '../stock/lots';

/**
 * The receipt with the lots its goods finally came from. No page writes them, and a page's write without them never
 * takes them away: what the receipt held before stays, costs corrected by hand included.
 */
export function withUsedLots(
  receipt: StoredReceipt,
  before: StoredReceipt | undefined,
  settled: readonly SettledLot[],
  now: string,
): StoredReceipt {
  const lines = productLines(receipt);
  if (!lines) return receipt;
  const items = settledLines(lines, (before && productLines(before)) ?? [], settled);
  const isOpen = items.some(line => line.stockStatus !== 'done' && line.stocks?.some(isPending));
  const inventoryUpdatedAt =
    receipt.inventoryUpdatedAt || before?.inventoryUpdatedAt || (settled.length && !isOpen ? now : '');
  return { ...receipt, items, ...(inventoryUpdatedAt && { inventoryUpdatedAt }) };
}

/** The same for a receipt over merged billing notes, whose goods stand inside each of them. */
export function withDeliveredLots(receipt: StoredReceipt, settled: readonly SettledLot[], now: string): StoredReceipt {
  const notes = billedNotes(receipt);
  if (!notes.length || !settled.length) return receipt;
  const items = notes.map(note => {
    const lines = productLines(note);
    const ids = lotIdsOf(note);
    const own = settled.filter(({ _id }) => ids.includes(_id));
    return lines ? { ...note, items: settledLines(lines, [], own) } : note;
  });
  return { ...receipt, items, inventoryUpdatedAt: receipt.inventoryUpdatedAt || now };
}

function settledLines(lines: StoredReceiptLine[], linesBefore: StoredReceiptLine[], settled: readonly SettledLot[]) {
  const lotsOfLines = assign(lines, settled);
  return lines.map((line, index) => {
    const lineBefore = linesBefore[index]?._id === line._id ? linesBefore[index] : undefined;
    const fromLots = lotsOfLines[index]?.flatMap(lot => lot.useStocks);
    const useStocks = [line.useStocks, lineBefore?.useStocks, fromLots].find(known => known?.length);
    // A line that was reduced to nothing is settled without having taken from any lot.
    const isSettled = useStocks || lotsOfLines[index]?.length || lineBefore?.stockStatus === 'done';
    if (!isSettled) return line;
    // What was corrected before a till heard of the settlement holds for all the goods of the line.
    const unsettled = [line.stock, ...(line.stocks ?? [])];
    const corrected = useStocks?.map((lot, place) =>
      withLatestCost(lot, [lineBefore?.useStocks?.[place], ...unsettled]),
    );
    return { ...line, useStocks: corrected ?? [], stockStatus: 'done' as const };
  });
}

/** A till sends all lines when it has changed one, and may have been offline while another corrected a cost. */
function withLatestCost(lot: StockLot, copies: (StockLot | null | undefined)[]): StockLot {
  return copies.reduce<StockLot>(
    (latest, copy) =>
      copy && toNumber(copy.costCorrections) > toNumber(latest.costCorrections)
        ? { ...latest, costPerUnit: copy.costPerUnit, costCorrections: copy.costCorrections }
        : latest,
    lot,
  );
}

const lotIdsOf = ({ deliveryNote }: StoredReceipt | DocumentSummary): string[] =>
  Array.isArray(deliveryNote?.lotIds) ? deliveryNote.lotIds.filter(id => typeof id === 'string') : [];

/** The pending lots of the deliveries that a receipt is paid for. */
export const deliveredLotIds = (receipt: StoredReceipt): string[] =>
  [receipt, ...billedNotes(receipt)].flatMap(lotIdsOf);

/** For each line its settled lots: those it names or, where lines name none, those of its product and unit. */
function assign(lines: StoredReceiptLine[], settled: readonly SettledLot[]): SettledLot[][] {
  const result: SettledLot[][] = lines.map(() => []);
  for (const lot of settled) {
    let index = lines.findIndex(line => line.stocks?.some(stock => stock._id === lot._id));
    if (index < 0) index = lines.findIndex((line, place) => !result[place]?.length && isSoldAs(line, lot));
    result[index]?.push(lot);
  }
  return result;
}

const isSoldAs = (line: StoredReceiptLine, lot: StockLot): boolean =>
  line._id === lot.itemId &&
  isOfUnit(lot, line.unit ?? {}) &&
  toNumber(line.quantity) === Math.abs(toNumber(lot.quantity));
