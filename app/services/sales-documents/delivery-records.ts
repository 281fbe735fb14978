/*
 * Builds the plain records that go with a delivery: a history and a stock card movement for each
 * lot taken, and one history for the customer. Nothing is stored here; the records go back to the
 * caller. The customer's record needs the delivery note with its `deliveredAt` already set,
 * because its id is built from that time.
 */
import { MAIN_BRANCH, toNumber } from '../../../contracts/rules';
import type { BillingNote, DeliveryNote } from '../../core/documents';
import { MovementReferenceType, MovementSource, MovementType, type MovementInput } from '../movements';
import type { HistoryInput } from '../products';
import { saleHistories, soldItem, type SoldLot } from '../sale';

const DELIVERED = 'จัดส่งสินค้า';

/** What the products' histories tell of a delivery; each lot learns the id of its history. */
export function createItemHistories(lots: SoldLot[], note: DeliveryNote, now: Date): HistoryInput[] {
  // Histories are matched to lots by position, so `saleHistories` has to answer one for each lot
  // in the same order.
  return saleHistories(lots, note.branch?._id ?? '', now).map((history, position) => {
    // Goods going out have a negative quantity, which the remark shows without its sign: -5 is
    // told as 5.
    const { quantity, unit } = lots[position];
    return {
      ...history,
      title: DELIVERED,
      remark: `จำนวน ${Math.abs(toNumber(quantity))} ${unit?.name ?? ''}, เลขที่ใบส่งสินค้า ${note.documentNo ?? ''}`,
      historyType: 'delivery_note:delivery',
    };
  });
}

/** The stock card's line for each lot of a delivery. */
export const deliveryMovements = (lots: readonly SoldLot[], { _id, documentNo }: DeliveryNote): MovementInput[] =>
  lots.map(({ branchId, itemId, quantity, unit, user }) => ({
    movementType: MovementType.DELIVERY_NOTE_OUT,
    source: MovementSource.ADMIN,
    branchId,
    itemId,
    quantity,
    unitId: unit?._id,
    unitName: unit?.name,
    contains: unit?.contains,
    userId: user?._id,
    userName: user?.name,
    remark: DELIVERED,
    referenceType: MovementReferenceType.DELIVERY_NOTE,
    referenceId: _id,
    referenceNo: documentNo ?? '',
  }));

/** What the customer's page tells of a delivery, under one id however often it is billed. Nothing without a customer. */
export function createCustomerHistory(note: DeliveryNote, billingNote: BillingNote) {
  const customerId = note.to?._id;
  if (!customerId) return undefined;
  const createdAt = note.deliveredAt;
  // A later billing keeps the first `deliveredAt`, so it arrives at the same key and replaces the
  // record instead of adding one.
  const key = `${customerId}:${createdAt}`;
  // `||` rather than `??`, so that an empty id falls through to the next branch too.
  const branchId = note.branch?._id || billingNote.branch?._id || MAIN_BRANCH;
  return {
    _id: `customer_histories:${key}`,
    key,
    customerId,
    title: historyTitle(note, billingNote),
    remark: '',
    grandTotal: note.grandTotal ?? null,
    items: note.items.flatMap(soldItem),
    discount: 0,
    branch: { _id: branchId, branchId },
    createdAt,
    type: 'customer_history',
    historyType: 'delivery_note',
    deliveryNote: { _id: note._id, documentNo: note.documentNo },
    billingNote: { _id: billingNote._id, documentNo: billingNote.documentNo },
  };
}

const historyTitle = (note: DeliveryNote, billingNote: BillingNote): string =>
  `ใบส่งสินค้า ${note.documentNo}, ใบวางบิล ${billingNote.documentNo}`;
