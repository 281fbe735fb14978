/*
 * Brings a cancelled receipt back to paid. Once readSettled has settled the stock and read both
 * copies, the lines of the cloud copy are walked and their changes gathered in one ReceiptUndo.
 * They are committed together at the end, so a refusal halfway leaves none of them written.
 */
import { toNumber, type StockLot, type StoredReceiptLine } from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../cloud/cloud-database.api';
import type { Receipt } from './receipt';
import {
  lotsOfLine,
  readSettled,
  ReceiptUndo,
  refusal,
  unitOfLot,
  type ReceiptDatabase,
  type ReceiptHistories,
  type ReceiptMovements,
  type ReceiptStock,
} from './receipt-undo';

/**
 * Makes a cancelled receipt a paid one again. Goods that had come back leave once more; with `force` the receipt is
 * restored even where they are no longer there.
 */
export async function restoreReceipt<Movement>(
  receipt: Receipt,
  movements: ReceiptMovements<Movement>,
  stock: ReceiptStock,
  items: ReceiptHistories,
  database: ReceiptDatabase,
  cloudDatabase: Pick<CloudDatabaseApi, 'getDataOnCloud'>,
  force = false,
): Promise<Record<string, never>> {
  const { cloud, local } = await readSettled(receipt, stock, database, cloudDatabase);
  if (cloud.status === 'paid') throw refusal('already_updated', cloud);
  const undo = new ReceiptUndo(receipt, cloud, local, 'return_out', movements, stock, items);
  // Two lines of one product look through the same lots; this keeps them from both claiming one
  // lot.
  const used = new Set<string>();

  for (const line of undo.lines) {
    if (!line._id) continue;
    const product = await undo.product(database, line);
    const named = { itemName: line.displayName, unitName: line.unit?.name };
    const unit = unitOfLot(product, { unitId: line.unit?._id, unitName: line.unit?.name });
    if (!unit) throw refusal('not_found_unit', named);
    const common = { item: line, unit, branch: cloud.branch };
    const pricePerUnit = line.pricePerUnit ?? '';

    // No goods came back at this cancellation, so none leave now. The change is 0, and the
    // quantity '' makes tell write the history without a stock movement.
    if (cloud.status === 'canceled_and_no_return') {
      const sumInStock = await undo.sumAfter(line._id, unit, 0);
      undo.tell({ ...common, ...restoreHistory(receipt), sumInStock, props: { quantity: '', pricePerUnit } });
      continue;
    }

    // A failed lookup counts as no lots, which ends in not_found_stock unless force is set.
    const back = (await stock.getItemStocks(line._id).catch(() => [])).filter(
      lot => lot.receipt?._id === receipt._id && lot.stockType !== 'pending' && !used.has(lot._id),
    );
    for (const { _id, quantity = 0 } of returnedParts(line)) {
      const candidates = back.filter(lot => lot.refId === _id && !used.has(lot._id));
      // The lot must still hold exactly what came back: if 3 returned and 2 are left, the restore
      // is refused, with force too. Force only passes over a part that has no candidate at all.
      const lot = candidates.find(candidate => toNumber(candidate.quantity) === quantity);
      if (!lot) {
        if (candidates.length)
          throw refusal('not_found_quantity', { ...named, stockQuantity: candidates[0].quantity, quantity });
        if (force) continue;
        throw refusal('not_found_stock', named);
      }
      used.add(lot._id);
      // Here the lot is deleted at its revision; in the cloud it is marked deleted with quantity
      // 0.
      undo.docs.push({ _id: lot._id, _rev: lot._rev, _deleted: true });
      undo.writes.push({
        collection: 'inventory_stocks',
        key: lot._id.slice('inventory_stocks:'.length),
        kind: 'merge',
        fields: { quantity: 0, _deleted: true, $updatedAt: undo.now },
      });
      // sumAfter keeps a running sum per product and unit: two parts of 2 taken from 10 are told
      // as 8, then 6.
      const sumInStock = await undo.sumAfter(line._id, unit, 0 - quantity);
      undo.tell({
        ...common,
        ...cutHistory(receipt, quantity, unit.name),
        sumInStock,
        props: { quantity, pricePerUnit },
      });
    }
  }
  // The null clears canceledAt, and receiptCanceledAt in the buyer's history.
  await undo.write(database, 'paid', null);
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

const restoreHistory = ({ documentNo }: Receipt) => ({
  title: 'ใบเสร็จถูกนำกลับ',
  remark: `เลขที่ใบเสร็จ "${documentNo}", ไม่มีการตัดสต๊อกสินค้า`,
  historyType: 'stock:receipt_restore',
});
