/*
 * Undoes a cancellation by checking each line of the receipt against the stored copy and the
 * stock. Depending on the stored status, a line gets just a history entry, or the lots that came
 * back are found and emptied, each with an entry of its own. Changes and entries go to one
 * `ReceiptUndo`, whose `write` comes last, so a refusal on any line leaves the function before it.
 */
import { isOfBranch, toNumber, type StockLot, type StoredReceiptLine } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { MovementType } from '../movements';
import { lotsOfLine, readSettled, ReceiptUndo, refusal, unitOfLot, type UndoServices } from './receipt-undo';

/**
 * Makes a cancelled receipt a paid one again. Goods that had come back leave once more; with `force` the receipt is
 * restored even where they are no longer there.
 */
export async function restoreSale(
  services: UndoServices,
  receipt: Receipt,
  force: boolean,
): Promise<Record<string, never>> {
  const stored = await readSettled(receipt, services);
  if (stored.status === 'paid') throw refusal('already_updated', stored);
  const undo = new ReceiptUndo(receipt, stored, MovementType.RETURN_OUT, services);
  // Two equal parts of a line need two lots; without this set both would match the same one.
  const used = new Set<string>();

  for (const line of undo.lines) {
    if (!line._id) continue;
    const product = await undo.product(line);
    const named = { itemName: line.displayName, unitName: line.unit?.name };
    const unit = unitOfLot(product, { unitId: line.unit?._id, unitName: line.unit?.name });
    if (!unit) throw refusal('not_found_unit', named);
    const common = { item: line, unit, branch: stored.branch };
    const pricePerUnit = line.pricePerUnit ?? '';

    // With this status no goods came back, so no lot is looked for: the sum is taken with a change
    // of 0 and the entry's quantity stays empty.
    if (stored.status === 'canceled_and_no_return') {
      const sumInStock = await undo.sumAfter(line._id, unit, 0);
      undo.tell({ ...common, ...restoreHistory(receipt), sumInStock, props: { quantity: '', pricePerUnit } });
      continue;
    }

    // A failed read counts as no lots: a returned part is then refused, or skipped under `force`.
    const lots = await services.stock.getItemStocks(line._id).catch(() => []);
    // Goods that went on to another branch have taken their receipt along.
    const back = lots.filter(
      lot => lot.receipt?._id === receipt._id && lot.stockType !== 'pending' && isOfBranch(lot, undo.branchId),
    );
    for (const { _id, quantity = 0 } of returnedParts(line)) {
      const candidates = back.filter(lot => lot.refId === _id && !used.has(lot._id));
      // The lot must still be whole. If 10 came back and 7 are left, the restore is refused even
      // with `force`, which is looked at only when there is no candidate.
      const lot = candidates.find(candidate => toNumber(candidate.quantity) === quantity);
      if (!lot) {
        if (candidates.length)
          throw refusal('not_found_quantity', { ...named, stockQuantity: candidates[0].quantity, quantity });
        // A part skipped here gets no history entry either.
        if (force) continue;
        throw refusal('not_found_stock', named);
      }
      used.add(lot._id);
      const gone = { quantity: 0, _deleted: true, $updatedAt: undo.now };
      undo.put(lot._id, 'merge', gone, { quantity, _deleted: false });
      const sumInStock = await undo.sumAfter(line._id, unit, 0 - quantity);
      undo.tell({
        ...common,
        ...cutHistory(receipt, quantity, unit.name),
        sumInStock,
        props: { quantity, pricePerUnit },
      });
    }
  }
  await undo.write('paid', null);
  return {};
}

/** The parts of a line that came back as lots when the receipt was cancelled. */
const returnedParts = (line: StoredReceiptLine): StockLot[] =>
  lotsOfLine(line).filter(({ unitName, quantity }) => unitName && quantity);

const cutHistory = ({ documentNo }: Receipt, quantity: number, unitName = '') => ({
  title: 'ตัดสต๊อกสินค้า',
  remark: `เลขที่ใบเสร็จ "${documentNo}", จำนวนที่ตัด ${quantity} ${unitName}`,
  historyType: 'stock:receipt_restore_and_cut_stock',
});

/**
 * Told once for a line, not for each part; the remark says that no stock was cut.
 */
const restoreHistory = ({ documentNo }: Receipt) => ({
  title: 'ใบเสร็จถูกนำกลับ',
  remark: `เลขที่ใบเสร็จ "${documentNo}", ไม่มีการตัดสต๊อกสินค้า`,
  historyType: 'stock:receipt_restore',
});
