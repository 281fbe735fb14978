/*
 * Shows a purchase order with one button, which issues its goods receipt or, once there is one,
 * offers to view, open or cancel it. Which of the two applies derives from the order that
 * ViewedDocument holds. Issuing and cancelling therefore both end by showing a changed order, and
 * the button's label and colour and the refusal to edit follow from it. The service calls run
 * inside viewed.perform.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { DocumentLink } from '../../../contracts/rules';
import type { GoodsReceipt, PurchaseOrder } from '../../core/documents';
import { DocumentView, ViewedDocument, headRows } from '../../documents';
import { ActionSheetService, AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { DocumentRefusal, TradeDocumentServices, documentModel, successorOf } from '../../services/documents';
import { GoodsReceiptServices, isInStock } from '../../services/purchasing';
import { SharedCommonModule } from '../../widgets/shared';
import { inStockWords } from '../in-stock-words';
import { partyRows } from './party-rows';

/** An order, and what is done with its goods receipt: issuing, showing and cancelling it. */
@Component({
  selector: 'sv-purchase-order-view',
  imports: [DocumentView, SharedCommonModule],
  template: `
    <sv-document-view [viewed]="viewed">
      <ion-button foot [color]="goodsReceipt() ? 'success' : 'primary'" (click)="createOrViewGoodsReceipt()">
        @if (goodsReceipt(); as issued) {
          {{ 'database.purchase_order.view.button.view_goods_receipt' | translate }}&nbsp;"{{ issued.documentNo }}"
        } @else {
          {{ 'database.purchase_order.view.button.create_goods_receipt' | translate }}
        }
      </ion-button>
    </sv-document-view>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PurchaseOrderView {
  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly documents = inject(TradeDocumentServices);
  private readonly goodsReceipts = inject(GoodsReceiptServices);
  private readonly router = inject(Router);
  private readonly sheet = inject(ActionSheetService);
  private readonly toast = inject(ToastService);

  protected readonly viewed = new ViewedDocument({
    kind: 'purchaseOrder',
    path: 'purchase_order',
    groups: order => [headRows(order), ...partyRows(order)],
    showsZeroSubtotal: true,
    rateMark: 'aboveZero',
    editRefusal: order => {
      // The message is built even without an issued receipt, hence the question mark in it. The
      // result is then the missing receipt itself, so there is no refusal.
      const issued = successorOf('purchaseOrder', order);
      const message = `ใบสั่งซื้อสินค้านี้ ได้ออกใบรับสินค้าเลขที่ "${issued?.documentNo}" จึงไม่อนุญาตให้แก้ไข`;
      return issued && { message, as: 'alert' };
    },
  });

  protected readonly goodsReceipt = computed(() => successorOf('purchaseOrder', this.viewed.document() ?? {}));

  protected async createOrViewGoodsReceipt(): Promise<void> {
    // Both are read once, before any question, so the later steps work with the order and receipt
    // that were shown at the click.
    const [order, issued] = [this.viewed.document(), this.goodsReceipt()];
    if (!order || !this.viewed.mayAct()) return;
    if (!issued) return this.issue(order);
    // The data 'cancel' cancels the goods receipt, while the role 'cancel' marks the button that
    // only closes the sheet. That button carries no data and so stands for none of the choices
    // below.
    const choice = await this.sheet.ask<'pdf' | 'open' | 'cancel'>({
      header: titleOf(issued),
      buttons: [
        { text: 'เรียกดูเอกสาร (PDF)', data: 'pdf' },
        { text: 'ไปยังหน้าใบรับสินค้า', data: 'open' },
        { text: 'ยกเลิกใบรับสินค้า', data: 'cancel', role: 'destructive' },
        { text: 'close', role: 'cancel' },
      ],
    });
    if (choice === 'pdf') await this.openGoodsReceiptPDF(issued);
    if (choice === 'open')
      await this.router.navigate(['/database/goods_receipt/view', issued._id], { replaceUrl: true });
    if (choice === 'cancel') await this.deleteGoodsReceipt(order, issued);
  }

  /**
   * Issues the receipt after a confirmation. Without a result from perform it stops there: the
   * order shown stays as it is and no success is reported.
   */
  private async issue(order: PurchaseOrder): Promise<void> {
    const message = `คุณต้องการออกใบรับสินค้าจาก ใบสั่งซื้อสินค้า "${order.documentNo}" ใช่หรือไม่?`;
    if (!(await this.alert.ask({ header: 'confirm', message, submit: 'ออกใบรับสินค้า' }))) return;
    const { user } = this.app;
    const done = await this.viewed.perform(() => this.goodsReceipts.createGoodsReceiptByPurchaseOrder(order, user));
    if (!done) return;
    // The returned order replaces the shown one before the PDF opens, so the button is already
    // worked out from the new state behind it.
    this.viewed.show(done.purchaseOrder);
    void this.toast.success(`ออกใบรับสินค้าเลขที่ "${done.goodsReceipt.documentNo}" สำเร็จ`);
    await this.openGoodsReceiptPDF(done.goodsReceipt);
  }

  private openGoodsReceiptPDF(issued: DocumentLink): Promise<void> {
    return this.viewed.preview('goodsReceipt', issued._id ?? '', titleOf(issued));
  }

  /**
   * Cancels a receipt in a fixed order: read it, refuse if its goods are in stock, ask, delete,
   * then show the order without it. The stock is looked at before the question, so nobody confirms
   * a cancelling that is already ruled out.
   */
  private async deleteGoodsReceipt(order: PurchaseOrder, { _id = '', documentNo }: DocumentLink): Promise<void> {
    // The order holds only a link, which is why the receipt itself is read to learn whether its
    // goods are in stock.
    const stored = await this.viewed.perform(() => this.documents.get('goodsReceipt', _id));
    if (!stored) return;
    if (isInStock(stored)) return void this.alert.danger(inStockWords(stored, 'cancel'));
    const message = `ยืนยันการยกเลิกใบรับสินค้า ${documentNo} ใช่หรือไม่?`;
    if (!(await this.alert.ask({ message, submit: 'ยกเลิกใบรับสินค้า', danger: true }))) return;
    // The refusal of a locked receipt is caught inside the callback and gets its own words; other
    // errors are thrown on to perform.
    await this.viewed.perform(async () => {
      try {
        await this.goodsReceipts.deleteGoodsReceipt(_id, order._id);
      } catch (error) {
        // Another till has added it while the question stood.
        if (!(error instanceof DocumentRefusal) || error.reason !== 'locked') throw error;
        // The refusal brings the receipt as stored, and inStockWords names its time of adding.
        // Returning here skips the update below, which would otherwise show the order without a
        // receipt that still exists.
        return void this.alert.danger(inStockWords(error.document as GoodsReceipt, 'cancel'));
      }
      // The order is rebuilt from the one at hand instead of being read again. The empty link and
      // the status must follow the spread, or the old values would win.
      this.viewed.show(documentModel('purchaseOrder', { ...order.toJSON(), goodsReceipt: {}, status: 'idle' }));
      void this.toast.success(`ยกเลิกใบรับสินค้า ${documentNo} สำเร็จ`);
    });
  }
}

/**
 * Serves both as the header of the action sheet and as the title of the PDF preview.
 */
const titleOf = ({ documentNo }: DocumentLink): string => `ใบรับสินค้า "${documentNo}"`;
