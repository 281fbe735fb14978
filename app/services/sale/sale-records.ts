import { format } from 'date-fns';
import {
  toNumber,
  withoutNoise,
  type DocumentSummary,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { isPresent } from '../../core/records';
import { isNumeric, randomCode } from '../../core/utils';
import { MovementReferenceType, MovementSource, MovementType, type MovementInput } from '../movements';
import type { HistoryInput } from '../products';

/** Goods that a sale holds back, with the history that tells of it. */
export type SoldLot = StockLot & { itemHistoryId?: string };

/** What makes a sale's id its own: the moment, and a mark for two tills that sell in the same millisecond. */
export interface SaleName {
  time: string;
  mark: string;
}

/**
 * The lots named after their sale. A sale that is stored once more, because the first attempt failed, so holds the
 * same goods back and not further ones.
 */
export function namedAfter({ time, mark }: SaleName, lots: StockLot[]): SoldLot[] {
  const keys = new Set<string>();
  for (const lot of lots) {
    const goods = `pending:${lot.itemId}:${lot.branchId}:${lot.unitId || lot.unitName}`;
    let key = '';
    for (let at = Date.parse(time); !key || keys.has(key); at++) key = `${goods}:${new Date(at).toISOString()}:${mark}`;
    keys.add(key);
    // The server alone stamps what it has: a stamp by a clock that runs ahead would hide its answers.
    Object.assign(lot, { key, _id: `inventory_stocks:${key}`, $syncedAt: null });
  }
  return lots;
}

/** What the products' histories tell of a sale; each lot learns the id of its history. */
export function saleHistories(lots: SoldLot[], branchId: string, now: Date): (HistoryInput & { key: string })[] {
  const stamp = format(now, 'yyMMdd:HH:mm:ss');
  return lots.map((lot, position) => {
    const random = String(Math.floor(Math.random() * 9999)).padStart(4, '0');
    const key = [lot.itemId, branchId, stamp, String(position).padStart(3, '0'), random].join(':');
    const quantity = Math.abs(toNumber(lot.quantity));
    const { sumInStock, unit } = lot;
    lot.itemHistoryId = `item_histories:${key}`;
    return {
      key,
      itemHistoryId: lot.itemHistoryId,
      item: { _id: lot.itemId },
      unit,
      branch: lot.branch,
      title: 'ขายสินค้า',
      remark: `จำนวน ${quantity} ${unit?.name ?? ''}, เลขที่ใบเสร็จ ${lot.receipt?.documentNo ?? ''}`,
      historyType: 'pos:sell',
      pendingQtyToCommit: lot.quantity || null,
      pendingOperationId: lot._id || null,
      sumInStock: typeof sumInStock === 'number' ? withoutNoise(sumInStock - quantity) : null,
      props: {
        quantity,
        costPerUnit: [lot.costPerUnit, unit?.costPerUnit].find(isPresent) ?? '',
        pricePerUnit: [lot.pricePerUnit, unit?.pricePerUnit].find(isPresent) ?? '',
      },
    };
  });
}

/** The stock card's line for each lot of a sale. */
export function saleMovements(lots: readonly SoldLot[], { user, documentNo }: Receipt): MovementInput[] {
  return lots.map(lot => ({
    movementType: MovementType.SALE,
    source: MovementSource.POS,
    branchId: lot.branchId,
    itemId: lot.itemId,
    quantity: lot.quantity,
    unitId: lot.unit?._id,
    unitName: lot.unit?.name,
    contains: lot.unit?.contains,
    userId: user?._id,
    userName: user?.name,
    remark: 'ขายหน้าร้าน',
    referenceType: MovementReferenceType.RECEIPT,
    referenceId: lot.receipt?._id,
    referenceNo: documentNo,
  }));
}

export type CustomerHistory = {
  _id: string;
  key: string;
  type: 'customer_history';
  historyType: 'receipt';
  customerId: string;
  title: string;
  remark: string;
  grandTotal: number | null;
  items: CustomerHistoryItem[];
  discount: number;
  createdAt: string;
  branch: { _id: string; branchId: string };
  receipt: { _id: string; documentNo: string };
};

export type CustomerHistoryItem = {
  _id: string;
  name: string;
  barcode: string | null;
  unitName: string | null;
  quantity: number;
  pricePerUnit: number;
  subtotal: number;
  total: number;
  unitId: string | null;
  stockId: string | null;
};

/** What the customer's page tells of a sale; false for a buyer without a record. */
export function customerHistory(receipt: Receipt, receiptId: string, now: Date): CustomerHistory | false {
  const customerId = receipt.to?._id;
  if (!customerId) return false;
  const createdAt = now.toISOString();
  // Two tills may sell to one buyer in the same millisecond.
  const key = `${customerId}:${createdAt}:${randomCode(4)}`;
  const documentNo = receipt.documentNo ?? '';
  const branchId = receipt.branch?._id ?? '';
  const items =
    receipt.itemType === 'document' ? receipt.documents.flatMap(soldDocument) : receipt.items.flatMap(soldItem);
  return {
    customerId,
    title: `ใบเสร็จรับเงิน ${documentNo}`,
    remark: '',
    grandTotal: receipt.grandTotal ?? null,
    items,
    discount: toNumber((receipt as { discountPrice?: number }).discountPrice),
    key,
    _id: `customer_histories:${key}`,
    createdAt,
    type: 'customer_history',
    historyType: 'receipt',
    branch: { _id: branchId, branchId },
    receipt: { _id: receiptId, documentNo },
  };
}

export function soldItem(line: Receipt['items'][number]): CustomerHistoryItem[] {
  if (!line._id) return [];
  const { unit } = line;
  return [
    {
      _id: line._id,
      name: line.displayName || '',
      barcode: unit?.barcode || '',
      unitName: unit?.name || '',
      quantity: toNumber(line.quantity),
      pricePerUnit: toNumber(line.pricePerUnit),
      subtotal: toNumber(line.subtotal),
      total: toNumber(line.total),
      unitId: unit?._id || '',
      stockId: line.stock?._id || '',
    },
  ];
}

function soldDocument(line: DocumentSummary): CustomerHistoryItem[] {
  if (!line._id) return [];
  const subtotal = toNumber(line.subtotal);
  return [
    {
      _id: line._id,
      name: line.documentNo ?? '',
      barcode: null,
      unitName: null,
      quantity: 1,
      pricePerUnit: subtotal,
      subtotal,
      total: toNumber(line.grandTotal),
      unitId: null,
      stockId: null,
    },
  ];
}

/** The products whose stock a payment changes, each once, with what is left of it. */
export function stockLeft(lots: readonly SoldLot[]) {
  const first = new Map<string, SoldLot>();
  for (const lot of lots) if (lot.itemId && !first.has(lot.itemId)) first.set(lot.itemId, lot);
  return [...first.values()].map(({ itemId, unitId, unitName, sumInStock, quantity }) => ({
    _id: itemId,
    unitId,
    unitName,
    sumInStock: isNumeric(sumInStock) ? withoutNoise(toNumber(sumInStock) + toNumber(quantity)) : sumInStock,
  }));
}

/** The goods that a stored receipt holds, or held, back. */
export function lotsOfStored({ items, itemType, archivedAt }: StoredReceipt): (SoldLot & { _id: string })[] {
  if (itemType === 'document') return [];
  const times = { $createdAt: archivedAt, $updatedAt: archivedAt };
  return (items as StoredReceiptLine[]).flatMap(({ stocks }) =>
    (stocks ?? []).flatMap(lot => (lot.stockType === 'pending' && lot._id ? { ...times, ...lot, _id: lot._id } : [])),
  );
}
