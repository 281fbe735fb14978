/*
 * Undoes a sale line by line, going through the lots that the goods came from. A return puts a new
 * stock lot for each lot it takes back, and both kinds of cancelling tell a history entry with the
 * sum in stock. One `ReceiptUndo` carries the branch, the moment and the changes through the whole
 * run, and its `write` comes last. The refusals in the loop are thrown before that call.
 */
import {
  arrivalOf,
  type ReceiptStatus,
  type StockLot,
  type StoredReceipt,
  type UnitRecord,
} from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { isPresent } from '../../core/records';
import { dateInWords } from '../../core/utils';
import { MovementType } from '../movements';
import {
  lotsOfLine,
  readSettled,
  ReceiptUndo,
  refusal,
  unitOfLot,
  type LineLot,
  type UndoServices,
} from './receipt-undo';

export type CanceledStatus = Extract<ReceiptStatus, `canceled_${string}`>;

/** Cancels a stored receipt; its goods go back to the shelf as lots of their own, or stay away. */
export async function cancelSale(
  services: UndoServices,
  receipt: Receipt,
  status: CanceledStatus,
): Promise<StoredReceipt> {
  const stored = await readSettled(receipt, services);
  // Checked on the stored record and not on the model passed in, which may be older. Without it a
  // second cancel would put the same goods back again.
  if (stored.status?.startsWith('canceled')) throw refusal('already_updated', stored);
  const undo = new ReceiptUndo(receipt, stored, MovementType.RETURN_IN, services);
  const returns = status === 'canceled_and_return';
  // Counts the lots returned per product, branch and unit. They share one moment, so two lots of
  // the same goods would get the same id without the ending :0 and :1.
  const places = new Map<string, number>();
  let returned = 0;

  for (const line of undo.lines) {
    if (!line._id) continue;
    const lots = lotsOfLine(line);
    if (!lots.length) {
      Logger.warn('item have no any stocks', line._id);
      continue;
    }
    const product = await undo.product(line);
    for (const lot of lots) {
      const named = { itemName: line.displayName, unitName: lot.unitName };
      // A lot without a unit name or a quantity has nothing to give back and is passed over, but a
      // negative one refuses the whole cancel, whichever status was asked for.
      if (!lot.unitName || !lot.quantity) {
        if (lot.negative) throw refusal('not_found_stock', named);
        continue;
      }
      const unit = unitOfLot(product, lot);
      // Goods can't go back in a unit that the product no longer has. When they stay away, the lot
      // is merely left out of the history.
      if (!unit && returns) throw refusal('not_found_unit', named);
      if (!unit) continue;
      if (returns && lot.negative) throw refusal('negative_stock', named);
      const sumInStock = await undo.sumAfter(line._id, unit, returns ? lot.quantity : 0);
      if (returns) {
        const goods = `${line._id}:${undo.branchId}:${unit._id ?? ''}`;
        const place = places.get(goods) ?? 0;
        places.set(goods, place + 1);
        const _id = `inventory_stocks:${goods}:${undo.now}:${place}`;
        const back = { ...returnedLot(receipt, undo, lot, unit), _id, itemId: line._id, orderIndex: returned++ };
        undo.put(_id, 'set', back);
      }
      undo.tell({
        item: product,
        unit,
        branch: receipt.branch ?? {},
        sumInStock,
        ...(returns ? returnHistory(receipt, lot, unit) : cancelHistory(receipt)),
      });
    }
  }
  return undo.write(status, undo.now);
}

function returnedLot(
  { _id, documentNo }: Receipt,
  { now, branchId }: ReceiptUndo,
  lot: LineLot,
  unit: UnitRecord,
): StockLot {
  // The default price wins over the price of the lot; with neither present the new lot stores an
  // empty string.
  const price = [lot.defaultPricePerUnit, lot.pricePerUnit].find(isPresent);
  return {
    refId: lot._id,
    type: 'inventory_stock',
    unitId: unit._id ?? '',
    unitName: unit.name,
    date: now,
    quantity: lot.quantity,
    addedQuantity: lot.quantity,
    arrival: arrivalOf(lot),
    remark: `คืนสินค้าจากใบเสร็จ "${documentNo}"`,
    lotNo: lot.lotNo || '',
    manufacturedDate: lot.manufacturedDate || '',
    expiredDate: lot.expiredDate || '',
    pricePerUnit: price ?? '',
    costPerUnit: lot.costPerUnit ?? '',
    isUsed: true,
    branch: { branchId, branchName: '' },
    receipt: { _id, documentNo },
    _deleted: false,
    $createdAt: now,
    $updatedAt: now,
    $syncedAt: null,
  };
}

const returnHistory = ({ documentNo }: Receipt, lot: LineLot, { name }: UnitRecord) => ({
  title: 'คืนสินค้า',
  remark:
    `จำนวนที่คืน ${lot.quantity} ${name} , จากสต๊อก ${lot.lotNo || dateInWords(lot.date, 'dd/MM/yy', 'UNKNOWN')}` +
    ` (เลขที่ใบเสร็จ ${documentNo})`,
  historyType: 'stock:receipt_canceled_and_return',
  props: { quantity: lot.quantity ?? 0 },
});

/**
 * Nothing moves here, so the quantity is an empty string, whereas a returned lot without a
 * quantity tells 0.
 */
const cancelHistory = ({ documentNo }: Receipt) => ({
  title: 'ยกเลิกใบเสร็จ',
  remark: `ไม่คืนสินค้าจากการยกเลิกใบเสร็จ (เลขที่ใบเสร็จ ${documentNo})`,
  historyType: 'stock:receipt_canceled_and_no_return',
  props: { quantity: '' as const },
});
