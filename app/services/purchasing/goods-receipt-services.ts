import { Injectable, inject } from '@angular/core';
import { sameValue } from '../../../contracts/record-changes';
import { MAIN_BRANCH, type BranchLink, type Party } from '../../../contracts/rules';
import type { GoodsReceipt, PurchaseOrder } from '../../core/documents';
import { AuthServices } from '../../platform/auth';
import { RestClient } from '../../platform/cloud';
import { DocumentRefusal, TradeDocumentServices, documentModel, isLocked, linkTo, reportDeedFault } from '../documents';
import { hasToken, reported, withFreshToken } from '../shared';
import type { GoodsReceiptStockLine } from './received-lines';
import { ReceivedStock, type ReceivedLots } from './received-stock';

export interface AddedGoods extends ReceivedLots {
  goodsReceipt: GoodsReceipt;
}

/** The way from an order to goods in stock. Each step is one commit, made only while its documents are as read. */
@Injectable({ providedIn: 'root' })
export class GoodsReceiptServices {
  private readonly auth = inject(AuthServices);
  private readonly documents = inject(TradeDocumentServices);
  private readonly rest = inject(RestClient);
  private readonly stock = inject(ReceivedStock);

  /** Issues the order's one goods receipt and links the two. Answers both as they are stored now. */
  createGoodsReceiptByPurchaseOrder(
    { _id }: Pick<PurchaseOrder, '_id'>,
    user?: Party,
  ): Promise<{ goodsReceipt: GoodsReceipt; purchaseOrder: PurchaseOrder }> {
    return this.documents.perform(async deed => {
      const order = await deed.require('purchaseOrder', _id);
      if (isLocked('purchaseOrder', order)) throw new DocumentRefusal('locked', order);
      const goodsReceipt = deed.create('goodsReceipt', goodsReceiptOf(order, deed.now, user));
      const link = {
        goodsReceipt: linkTo(goodsReceipt, goodsReceipt.date),
        keywords: [order.keywords, goodsReceipt.documentNo?.toLowerCase()].flat().join(':'),
      };
      deed.change(_id, link);
      return { goodsReceipt, purchaseOrder: Object.assign(order, link) };
    });
  }

  /**
   * Refused once its goods are in stock. The order that names it is free again; `orderId` finds that one also when the
   * goods receipt is gone already. Answers the goods receipt as it was.
   */
  deleteGoodsReceipt(id: string, orderId?: string): Promise<GoodsReceipt | undefined> {
    return this.documents.perform(async deed => {
      const stored = await deed.read('goodsReceipt', id);
      if (stored && isInStock(stored)) throw new DocumentRefusal('locked', stored);
      const order = await deed.read('purchaseOrder', stored?.purchaseOrder?._id || orderId || '');
      if (order?.goodsReceipt?._id === id) deed.change(order._id, { goodsReceipt: {}, status: 'idle' });
      if (stored) deed.remove(id);
      return stored;
    });
  }

  /**
   * Makes a lot of every line, with its history and its line on the stock card, and marks the goods receipt: all of it
   * once, or nothing. `shown` is the document that the lines were made from.
   */
  async addToInventory(
    shown: GoodsReceipt,
    user: Party | undefined,
    branch: BranchLink,
    lines?: readonly GoodsReceiptStockLine[],
    date?: string | null,
  ): Promise<AddedGoods> {
    let booked: ReceivedLots | undefined;
    try {
      const added = await this.documents.perform(async deed => {
        const stored = await deed.require('goodsReceipt', shown._id);
        if (isInStock(stored)) throw new DocumentRefusal('locked', stored);
        if (!sameValue(stored.getItemData(), shown.getItemData())) throw new DocumentRefusal('changed', stored);
        const mark = { status: 'added', addedAt: date || stored.date || deed.now, items: [...(lines ?? stored.items)] };
        booked = await this.stock.book(deed, stored, mark.items, { user, branch, date: mark.addedAt });
        deed.change(stored._id, mark);
        return { ...booked, goodsReceipt: Object.assign(stored, mark) };
      });
      await this.stock.arrive(added);
      return added;
    } catch (error) {
      if (booked && error instanceof DocumentRefusal && error.reason === 'unconfirmed')
        void this.stock.arriveIfTaken(booked);
      reportDeedFault('[121.004]', error, { goodsReceiptId: shown._id });
      throw error;
    }
  }

  /** Has the server enter goods receipts into the register of purchases. False without a token. */
  generateReportFromGoodsReceipt(ids: string[]): Promise<boolean> {
    const entered = withFreshToken(async isForced => {
      if (!(await hasToken(this.auth, isForced))) return false;
      const answer = await this.rest.post('reports/generate/goods_receipt', { ids }, { behindOutbox: true });
      if (!answer.ok) throw answer;
      return true;
    });
    return reported('[155.002]', { ids }, entered);
  }
}

export const isInStock = ({ status, addedAt }: Pick<GoodsReceipt, 'status' | 'addedAt'>): boolean =>
  status === 'added' || !!addedAt;

/** The server has looked through its lines for the register of purchases. Old records tell it by `_report`. */
export const isInRegister = ({ reportUpdatedAt, _report }: { reportUpdatedAt?: string; _report?: unknown }): boolean =>
  !!reportUpdatedAt || !!_report;

/** It asks for what was ordered: nothing is calculated anew. */
function goodsReceiptOf(order: PurchaseOrder, date: string, user?: Party): GoodsReceipt {
  const { _id, documentNo, subtotal, grandTotal, items, billPrices, from, fromContact, to, toContact } = order;
  const { totalBeforeDiscount, totalAfterDiscount, taxableValue, nonTaxableValue } = order;
  const received = documentModel('goodsReceipt', {
    ...{ date, subtotal, grandTotal, items, billPrices, from, fromContact, to, toContact },
    // Without these, the totals on its paper don't add up.
    ...{ totalBeforeDiscount, totalAfterDiscount, taxableValue, nonTaxableValue },
    purchaseOrder: { _id, documentNo },
    branch: order.branch?._id ? order.branch : { _id: MAIN_BRANCH },
  });
  if (user?._id) received.setUser(user);
  received.generateDocumentNo(date);
  return received;
}
