/*
 * Shows one billing note with a foot that depends on its state: a canceled note gets the delete
 * button, one with a receipt gets a way to that receipt, and the others get a button to issue one.
 * The methods share the viewed object, which holds the document, decides whether the user may act
 * and runs the server work. Issuing a receipt goes from permission through item check, day and
 * confirmation to the request, and each step can end it. The note that comes back replaces the one
 * on display.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { DocumentLink } from '../../../contracts/rules';
import type { BillingNote } from '../../core/documents';
import { DocumentPrinting, DocumentView, ViewedDocument } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { DocumentRefusal } from '../../services/documents';
import { ReceiptServices } from '../../services/sale';
import { SalesDocumentServices } from '../../services/sales-documents';
import { SharedCommonModule } from '../../widgets/shared';
import { ChainSteps, shortDay } from './chain-steps';
import { BILLING_NOTE_VIEW } from './view-descriptions';

/** A billing note, and the receipt that settles it. */
@Component({
  selector: 'sv-billing-note-view',
  imports: [DocumentView, SharedCommonModule],
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-document-view [viewed]="viewed">
      @if (viewed.document(); as note) {
        <ng-container foot>
          @if (note.status === 'canceled') {
            <ion-button fill="outline" color="danger" (click)="delete()">
              {{ 'database.billing_note.view.already_cancelled' | translate }}
              {{ note.canceledAt | dateText: 'medium' }}
            </ion-button>
          } @else if (note.receipt?._id) {
            <ion-button color="success" (click)="offerReceipt(note.receipt!)">
              {{ 'database.billing_note.view.button.view_receipt' | translate }}&nbsp;"{{ note.receipt?.documentNo }}"
            </ion-button>
          } @else {
            <ion-button (click)="createReceipt(note, $event)">
              {{ 'database.billing_note.view.button.create_receipt' | translate }}
            </ion-button>
          }
        </ng-container>
      }
    </sv-document-view>
  `,
})
export class BillingNoteView {
  protected readonly viewed = new ViewedDocument(BILLING_NOTE_VIEW);

  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly printing = inject(DocumentPrinting);
  private readonly receipts = inject(ReceiptServices);
  private readonly sales = inject(SalesDocumentServices);
  private readonly steps = inject(ChainSteps);
  private readonly toast = inject(ToastService);

  /**
   * Nothing is stored until perform, so leaving at any question before it has no effect.
   */
  protected async createReceipt(note: BillingNote, event: Event): Promise<void> {
    if (!this.viewed.mayAct()) return;
    if (!note.hasItems) return void this.alert.danger(this.text('alert.no_items'));
    // The calendar opens on the note's own date, or on today when it has none.
    const date = await this.steps.askDay(event, this.text('create_receipt.date_title'), note.date);
    if (!date) return;
    const values = { value1: shortDay(date), value2: note.documentNo };
    const message = this.text('create_receipt.confirmation_message', values);
    if (!(await this.alert.ask({ header: 'confirm', message, submit: this.text('create_receipt.create') }))) return;
    const issued = await this.viewed.perform(() => this.sales.issueReceipt(note, date, this.app.user));
    if (!issued) return;
    // The foot follows the shown document, so this is what swaps the create button for the receipt
    // button once the returned note carries its receipt.
    this.viewed.show(issued.billingNote);
    // Not awaited, so the toast doesn't hold up the print preview.
    void this.toast.success(this.text('create_receipt.created_receipt_success'));
    await this.printing.preview('receipt', issued.receipt);
  }

  /**
   * Leaves the choice between PDF and page to ChainSteps.offer and supplies only the PDF part; the
   * receipt is loaded when the PDF is chosen, not before.
   */
  protected offerReceipt(link: DocumentLink): Promise<void> {
    const texts = {
      header: link.documentNo ?? '',
      pdf: this.text('alert.view_pdf'),
      page: this.text('alert.view_receipt'),
    };
    return this.steps.offer(link, 'receipt', texts, async id => {
      // Loading and checking both happen inside perform, so a failed load and the refusal below
      // take the same path, and the preview is skipped when no receipt comes out.
      const receipt = await this.viewed.perform(async () => {
        const stored = await firstValueFrom(this.receipts.getReceiptByOnline(id));
        // A record without a document number counts as gone; without this check an empty record
        // would go on to the preview.
        if (!stored.documentNo) throw new DocumentRefusal('gone', link);
        return stored;
      });
      if (receipt) await this.printing.preview('receipt', receipt);
    });
  }

  protected async delete(): Promise<void> {
    if (!this.viewed.mayAct()) return;
    const question = { message: this.text('alert.confirmation_cancel'), submit: this.text('alert.cancel') };
    // Deletes only after a yes. The permission check comes before the question, so a user who may
    // not act is never asked.
    if (await this.alert.ask({ ...question, danger: true })) await this.viewed.delete();
  }

  /**
   * Adds the common prefix: "alert.no_items" is looked up as
   * "database.billing_note.view.alert.no_items".
   */
  private text(key: string, values?: Record<string, unknown>): string {
    return this.i18n.text(`database.billing_note.view.${key}`, values);
  }
}
