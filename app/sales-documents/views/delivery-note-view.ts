/*
 * Shows one delivery note and leads from it to its billing note. The foot offers deletion for a
 * canceled note, the billing note where one is linked, and otherwise the button that creates one.
 * Creating goes through permission, item check, an extra question for a missing delivery date, the
 * calendar and a final confirmation before the single call that delivers and bills. Its answer
 * holds both documents: the delivery note goes back on display and the billing note goes to the
 * print preview.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import type { DocumentLink } from '../../../contracts/rules';
import type { DeliveryNote } from '../../core/documents';
import { DocumentPrinting, DocumentView, ViewedDocument } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { SalesDocumentServices } from '../../services/sales-documents';
import { SharedCommonModule } from '../../widgets/shared';
import { ChainSteps, shortDay } from './chain-steps';
import { DELIVERY_NOTE_VIEW } from './view-descriptions';

/** A delivery note, and its billing, with which the goods leave the stock. */
@Component({
  selector: 'sv-delivery-note-view',
  imports: [DocumentView, SharedCommonModule],
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-document-view [viewed]="viewed">
      @if (viewed.document(); as note) {
        <ng-container foot>
          @if (note.status === 'canceled') {
            <ion-button fill="outline" color="danger" (click)="delete(note)">
              ใบส่งสินค้าถูกยกเลิก {{ note.canceledAt | dateText: 'medium' }}
            </ion-button>
          } @else if (note.billingNote?._id) {
            <ion-button color="success" (click)="offerBillingNote(note.billingNote!)">
              {{ 'database.delivery_note.view.button.view_billing_note' | translate }}&nbsp;"{{
                note.billingNote?.documentNo
              }}"
            </ion-button>
          } @else {
            <ion-button (click)="createBillingNote(note, $event)">
              {{ 'database.delivery_note.view.button.create_billing_note' | translate }}
            </ion-button>
          }
        </ng-container>
      }
    </sv-document-view>
  `,
})
export class DeliveryNoteView {
  protected readonly viewed = new ViewedDocument(DELIVERY_NOTE_VIEW);

  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly printing = inject(DocumentPrinting);
  private readonly sales = inject(SalesDocumentServices);
  private readonly steps = inject(ChainSteps);
  private readonly toast = inject(ToastService);

  /**
   * Each question can end the process, and the stored data stays untouched until perform. Keep the
   * call to deliver last, after the confirmation that names its effects.
   */
  protected async createBillingNote(note: DeliveryNote, event: Event): Promise<void> {
    if (!this.viewed.mayAct()) return;
    if (!note.hasItems) return this.alert.tell(`ยังไม่พบรายการสินค้าในใบส่งสินค้า "${note.documentNo}" โปรดลองใหม่อีกครั้ง`);
    // Asked only when the note has no delivery date, because the billing day is then announced as
    // the delivery day too. Notes with a date go straight to the calendar.
    if (!note.sentDate && !(await this.acceptsBillingDate())) return;
    // The due date is the suggested day; without one the calendar opens on today.
    const date = await this.steps.askDay(event, 'ระบุวันที่วางบิล', note.dueDate);
    if (!date || !(await this.confirms(note, date))) return;
    const { user, branch } = this.app;
    // The chosen day travels as an ISO string in UTC, whereas the questions show it in local time.
    const billed = await this.viewed.perform(() =>
      this.sales.deliver(note, { date: date.toISOString() }, { user, branch }),
    );
    // No result means that nothing was billed, so the old note stays on display and no success is
    // announced.
    if (!billed) return;
    // The returned note decides the foot again: with a linked billing note, the create button
    // gives way to the view button.
    this.viewed.show(billed.deliveryNote);
    void this.toast.success(`ออกใบวางบิล "${billed.billingNote.documentNo}" สำเร็จ`);
    await this.printing.preview('billingNote', billed.billingNote);
  }

  protected offerBillingNote(link: DocumentLink): Promise<void> {
    // No PDF text is given, so the action sheet falls back on its own standard wording.
    const texts = { header: `ใบวางบิล "${link.documentNo}"`, page: 'ไปยังหน้าใบวางบิล' };
    return this.steps.offer(link, 'billing_note', texts, id => this.viewed.preview('billingNote', id));
  }

  /**
   * Takes the note from the template, since the question names its number; the deletion itself
   * works on the document that viewed holds.
   */
  protected async delete({ documentNo }: DeliveryNote): Promise<void> {
    if (!this.viewed.mayAct()) return;
    const message = `ยืนยันการยกเลิกใบส่งสินค้า ${documentNo} และจะไม่สามารถนำกลับอีกครั้ง`;
    if (await this.alert.ask({ message, submit: 'ยกเลิกใบส่งสินค้า', danger: true })) await this.viewed.delete();
  }

  private acceptsBillingDate(): Promise<boolean> {
    return this.alert.ask({
      message: 'ใบส่งสินค้านี้ไม่ได้ระบุวันที่จัดส่ง ระบบจะเลือกวันเดียวกับวันที่วางบิล ยืนยันการจัดส่งสินค้าและออกใบวางบิล ใช่หรือไม่?',
      submit: 'เลือกวันที่จัดส่ง และออกใบวางบิล',
    });
  }

  private confirms({ documentNo, sentDate, deliveredAt }: DeliveryNote, date: Date): Promise<boolean> {
    const source = `(วันที่วางบิล ${shortDay(date)}) จากใบส่งสินค้า "${documentNo}"`;
    // A note with deliveredAt gets the wording that stock isn't reduced again. Otherwise the
    // delivery day is named as well: with sentDate on the 3rd and billing on the 7th, the text
    // shows the 7th and the 3rd; without sentDate it shows the 7th twice.
    const message = deliveredAt
      ? `ใบส่งสินค้านี้ตัดสต๊อกแล้ว และจะไม่ตัดสต๊อกอีก ยืนยันการออกใบวางบิล ${source} ใช่หรือไม่?`
      : `ยืนยันการตัดสต๊อกและจัดส่งสินค้าพร้อมออกใบวางบิล ${source} ` +
        `และระบุวันที่จัดส่งสินค้า "${shortDay(sentDate || date)}" ใช่หรือไม่?`;
    return this.alert.ask({ header: 'confirm', message, submit: 'จัดส่งสินค้า และออกใบวางบิล' });
  }
}
