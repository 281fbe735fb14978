/*
 * Shows one quotation and leads from it to its delivery note. The foot has two states, decided by
 * whether a delivery note with an id is linked: view that note, or issue one. Issuing asks for a
 * day and a confirmation, then makes one request that returns both documents. The updated
 * quotation replaces the one on display, and the new delivery note goes to the print preview.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import type { DocumentLink } from '../../../contracts/rules';
import type { Quotation } from '../../core/documents';
import { DocumentPrinting, DocumentView, ViewedDocument } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { SalesDocumentServices } from '../../services/sales-documents';
import { SharedCommonModule } from '../../widgets/shared';
import { ChainSteps, shortDay } from './chain-steps';
import { QUOTATION_VIEW } from './view-descriptions';

/** A quotation, and the way to its delivery note. */
@Component({
  selector: 'sv-quotation-view',
  imports: [DocumentView, SharedCommonModule],
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-document-view [viewed]="viewed">
      @if (viewed.document(); as quotation) {
        <ng-container foot>
          @if (quotation.deliveryNote?._id) {
            <ion-button color="success" (click)="offerDeliveryNote(quotation.deliveryNote!)">
              เรียกดูใบส่งสินค้า "{{ quotation.deliveryNote?.documentNo }}"
            </ion-button>
          } @else {
            <ion-button (click)="createDeliveryNote(quotation, $event)">ออกใบส่งสินค้า</ion-button>
          }
        </ng-container>
      }
    </sv-document-view>
  `,
})
export class QuotationView {
  protected readonly viewed = new ViewedDocument(QUOTATION_VIEW);

  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly printing = inject(DocumentPrinting);
  private readonly sales = inject(SalesDocumentServices);
  private readonly steps = inject(ChainSteps);
  private readonly toast = inject(ToastService);

  protected async createDeliveryNote(quotation: Quotation, event: Event): Promise<void> {
    if (!this.viewed.mayAct()) return;
    // No preset is passed, so the calendar opens on today; closing it gives no date and ends the
    // process.
    const date = await this.steps.askDay(event, 'ระบุวันที่จัดส่งสินค้า');
    if (!date) return;
    const message =
      `ยืนยันการออกใบส่งสินค้าและระบุวันที่จัดส่งสินค้า ${shortDay(date)} จากใบเสนอราคา ${quotation.documentNo} ` +
      `มีจำนวนสินค้าทั้งหมด ${quotation.numItems} รายการ ใช่หรือไม่?`;
    // Last way out before anything is stored; the question repeats the day, the quotation's number
    // and its count of items.
    if (!(await this.alert.ask({ message, submit: 'ออกใบส่งสินค้า' }))) return;
    // Unlike the calls in the sibling views, this one hands perform a message of its own besides
    // the work.
    const issued = await this.viewed.perform(
      () => this.sales.issueDeliveryNote(quotation, date.toISOString(), this.app.user),
      'เกิดข้อผิดพลาดระหว่างการออกใบส่งสินค้า โปรดลองใหม่อีกครั้ง',
    );
    if (!issued) return;
    // Must follow the check for a result. Showing the returned quotation with its new link is what
    // removes the issue button, so the same page doesn't offer a second delivery note.
    this.viewed.show(issued.quotation);
    void this.toast.success(`ออกใบส่งสินค้า ${issued.deliveryNote.documentNo} สำเร็จ`);
    await this.printing.preview('deliveryNote', issued.deliveryNote);
  }

  protected offerDeliveryNote(link: DocumentLink): Promise<void> {
    const texts = { header: `ใบส่งสินค้า "${link.documentNo}"`, page: 'ไปยังหน้าใบส่งสินค้า' };
    // The PDF route hands only the id to viewed.preview, so nothing about the delivery note is
    // loaded before the user chooses it.
    return this.steps.offer(link, 'delivery_note', texts, id => this.viewed.preview('deliveryNote', id));
  }
}
