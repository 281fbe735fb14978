/*
 * Sends the ticked delivery notes off for delivery and billing in one request. `submit` checks the
 * form and the selection, asks for confirmation, sends the request through the store and waits for
 * its answer. A batch can succeed in part, so the answer lists the failures, and these decide
 * between a success toast with a cleared form and an error that keeps the input.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import type { Party } from '../../../contracts/rules';
import { DocumentDeeds } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import type { BatchOutcome } from '../../services/sales-documents';
import { DOCUMENT_FAMILIES, Requests, SalesDocumentActions } from '../../store';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { showFaults } from '../../widgets/text-fields';
import { shortDay } from '../views/chain-steps';
import { BillingFields, billingForm, billingValues } from './billing-fields';
import { PartyField } from './party-field';
import { MAX_NOTES, deliveryComplaint } from './selection-rules';

/** Delivers and bills the delivery notes that are ticked in the list beside it. */
@Component({
  selector: 'sv-delivery-page',
  imports: [BillingFields, PageBar, PartyField, SharedCommonModule],
  templateUrl: './batch-delivery.html',
  styles: '.sv-foot { justify-content: flex-end }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BatchDelivery {
  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly deeds = inject(DocumentDeeds);
  private readonly i18n = inject(I18nService);
  private readonly requests = inject(Requests);
  private readonly toast = inject(ToastService);

  protected readonly maxDeliveryNotes = MAX_NOTES;
  protected readonly selected = inject(Store).selectSignal(DOCUMENT_FAMILIES.deliveryNote.selectors.selected);
  protected readonly form = billingForm();
  protected readonly from = signal<Party | undefined>(undefined);
  protected readonly fromContact = signal<Party | undefined>(undefined);

  protected async submit(): Promise<void> {
    // Faults in the form come first; the selection and the issuer are judged only when the fields
    // are in order. A single complaint is shown at a time.
    const complaint = showFaults(this.form)
      ? 'โปรดตรวจสอบข้อมูลให้ถูกต้อง'
      : deliveryComplaint(this.selected(), this.from());
    if (complaint) return void this.toast.danger(complaint);
    // Collected before the question, so the billing date that the user confirms is the one that is
    // sent.
    const documentRef = { ...billingValues(this.form), from: this.from(), fromContact: this.fromContact() };
    // The permission is checked first, so a user who may not act is not asked to confirm.
    if (!this.deeds.mayAct() || !(await this.confirms(documentRef.date))) return;
    const { user, branch } = this.app;
    const outcome = await this.deeds.perform(async () => {
      const request = SalesDocumentActions.delivery({ documentRef, user, branch });
      const asked = await this.requests.ask(request, SalesDocumentActions.delivered);
      // A refusal becomes an exception, so that `perform` sees it as a failed deed and not as a
      // result.
      if (!asked.ok) throw new Error(asked.code);
      return asked.answer;
    });
    // Without an outcome there is nothing to report, and the input stays as it is.
    if (!outcome) return;
    // The form stays for another try.
    if (outcome.failed.length) return this.tellFailures(outcome);
    // Reached only when no note failed.
    void this.toast.success('ดำเนินการจัดส่งสินค้าสำเร็จ');
    this.form.reset();
    // The two parties live in signals outside the form, so its reset doesn't clear them.
    this.from.set(undefined);
    this.fromContact.set(undefined);
  }

  /**
   * The question names the billing date and the number of notes, because confirming also cuts
   * stock. It warns as well that notes without a delivery date take the billing date.
   */
  private confirms(date: string): Promise<boolean> {
    const message =
      `ยืนยันการตัดสต๊อกและจัดส่งสินค้าพร้อมออกใบวางบิล (วันที่วางบิล ${shortDay(date)}) ` +
      `จากใบส่งสินค้า ${this.selected().length} รายการ กรณีใบส่งสินค้าไม่ได้ระบุวันที่จัดส่ง ระบบจะเลือกวันเดียวกับวันที่วางบิล`;
    return this.alert.ask({ message, submit: 'ตัดสต๊อกและจัดส่งสินค้า' });
  }

  private async tellFailures({ list, failed }: BatchOutcome): Promise<void> {
    // A refusal that carries a `document` is worded as it is; the others get the number of the
    // delivery note in front, so that each line can be traced to its note.
    const lines = failed.map(({ deliveryNote, refusal }) =>
      refusal?.document ? this.deeds.wordsFor(refusal) : `${deliveryNote.documentNo}: ${this.deeds.wordsFor(refusal)}`,
    );
    // The counts head the message, followed by one line for each failed note: with 5 in `list` and
    // 2 in `failed` it has three lines.
    const counts = this.i18n.text('document.batch_failed', { done: list.length, failed: failed.length });
    await this.alert.error([counts, ...lines].join('\n'));
  }
}
