/*
 * Describes the purchasing documents to the shared document pages: address, view, list row and
 * wording. The page modules hand these objects to documentRoutes. Each row callback spreads
 * purchaseRow first and then adds or replaces fields, so the order of the keys matters.
 */
import type { GoodsReceipt, PurchaseOrder, PurchaseReturnOrder, TradeDocument } from '../core/documents';
import { partyTag, successorTag, type DocumentDescription, type RowContent } from '../documents';
import { isInRegister, isInStock } from '../services/purchasing';
import { GoodsReceiptView } from './goods-receipts/goods-receipt-view';
import { inStockWords } from './in-stock-words';
import { PurchaseOrderView } from './views/purchase-order-view';
import { PurchaseReturnOrderView } from './views/purchase-return-order-view';

/**
 * The part that the rows share. Without a supplier's name the tag is made from undefined, while
 * the tooltip says that no seller is given.
 */
const purchaseRow = ({ documentNo, date, from }: TradeDocument): RowContent => ({
  heading: documentNo,
  maxDecimals: 4,
  date,
  tags: [partyTag(from?.name)],
  tooltip: from?.name || 'ยังไม่ระบุผู้ขาย',
});

export const PURCHASE_ORDERS: DocumentDescription<PurchaseOrder> = {
  kind: 'purchaseOrder',
  path: 'purchase_order',
  viewName: 'purchase_order',
  view: PurchaseOrderView,
  row: order => ({ ...purchaseRow(order), status: successorTag(order.goodsReceipt) }),
  ownParty: 'branchReceives',
  noun: 'ใบสั่งซื้อสินค้า',
  noLines: 'ยังไม่พบรายการสินค้าที่ต้องการสั่งซื้อ',
};

export const GOODS_RECEIPTS: DocumentDescription<GoodsReceipt> = {
  kind: 'goodsReceipt',
  path: 'goods_receipt',
  viewName: 'goods_receipt',
  view: GoodsReceiptView,
  // The mark needs both steps: a receipt in stock that isn't in the register yet has no status.
  row: receipt => ({
    ...purchaseRow(receipt),
    totalLabel: 'document.grand_total',
    status: isInStock(receipt) && isInRegister(receipt) ? { tone: 'good', icon: 'cloud-done' } : undefined,
  }),
  namesSingleDay: true,
  ownParty: 'branchReceives',
  // Gives the reason against deleting, or undefined when the goods aren't in stock.
  deleteRefusal: receipt => (isInStock(receipt) ? inStockWords(receipt, 'cancel') : undefined),
  noun: 'ใบรับสินค้า',
  noLines: 'ยังไม่พบรายการสินค้าที่ต้องการรับ',
};

export const PURCHASE_RETURN_ORDERS: DocumentDescription<PurchaseReturnOrder> = {
  kind: 'purchaseReturnOrder',
  path: 'purchase_return_order',
  viewName: 'purchaseReturnOrder',
  view: PurchaseReturnOrderView,
  // Replaces the 4 decimals of purchaseRow, so it has to stand after the spread.
  row: order => ({ ...purchaseRow(order), maxDecimals: 2 }),
  ownParty: 'branchReceives',
  noun: 'ใบคืนสินค้า',
  noLines: 'ยังไม่พบรายการสินค้าที่ต้องการคืน',
  alwaysAsksToAdd: true,
};
