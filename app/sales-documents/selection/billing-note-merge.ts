/*
 * Turns the billing notes selected in the store into one merged note. The parties start as those
 * of the first selected note and can be changed through pick, while date and references live in a
 * form that the page creates itself. submit checks both, asks for confirmation and runs merge,
 * which sends an action and waits for its answer. After a success it resets form and selection,
 * then lets the user choose between printing the new note and opening it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import type { Party } from '../../../contracts/rules';
import type { BillingNote } from '../../core/documents';
import { DocumentDeeds, DocumentPrinting } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { ReceiptServices } from '../../services/sale';
import { DOCUMENT_FAMILIES, Requests, SalesDocumentActions } from '../../store';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { showFaults } from '../../widgets/text-fields';
import { BillingFields, billingForm, billingValues } from './billing-fields';
import { PartyField } from './party-field';
import { MAX_NOTES, mergeComplaint, type MergeParties } from './selection-rules';

const { actions, selectors } = DOCUMENT_FAMILIES.billingNote;

/** Merges the billing notes that are ticked in the list beside it. */
@Component({
  selector: 'sv-merge-billing-note-page',
  imports: [BillingFields, PageBar, PartyField, SharedCommonModule],
  templateUrl: './billing-note-merge.html',
  styles: '.sv-foot { justify-content: flex-end }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BillingNoteMerge {
  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly deeds = inject(DocumentDeeds);
  private readonly i18n = inject(I18nService);
  private readonly printing = inject(DocumentPrinting);
  private readonly receipts = inject(ReceiptServices);
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly toast = inject(ToastService);

  protected readonly maxBillingNotes = MAX_NOTES;
  protected readonly selected = this.store.selectSignal(selectors.selected);
  /**
   * Starts at the current moment, so the required date is filled from the beginning.
   */
  protected readonly form = billingForm(new Date().toISOString());

  private readonly first = computed(() => this.selected().at(0));
  /** The user has cleared a picker: the parties are his from then on, as long as the customer is the same. */
  private hasUpdate = false;

  /** Those of the first note, and what the user has picked since it became the first. */
  protected readonly parties = linkedSignal<BillingNote | undefined, MergeParties>({
    source: this.first,
    // Runs again when the first note changes; held is the previous result and is missing on the
    // first run. With the flag set, going from a note of customer A to another of A keeps the held
    // parties, while a note of customer B lowers the flag and brings its own.
    computation: (note, held) => {
      if (note && this.hasUpdate && held && held.value.to?._id === note.to?._id) return held.value;
      this.hasUpdate = false;
      return { from: note?.from, fromContact: note?.fromContact, to: note?.to, toContact: note?.toContact };
    },
  });

  protected pick(role: keyof MergeParties, party: Party | undefined): void {
    // Only clearing raises the flag. A party picked without clearing first lasts until the first
    // note changes.
    if (!party) this.hasUpdate = true;
    this.parties.update(parties => ({ ...parties, [role]: party }));
  }

  protected async submit(): Promise<void> {
    const parties = this.parties();
    // Form faults come first: mergeComplaint runs only when showFaults reports nothing. The
    // complaint also serves as the values of its own text, which is how a document number gets
    // into the toast.
    const complaint = showFaults(this.form) ? { key: 'unknown' } : mergeComplaint(this.selected(), parties);
    if (complaint) return void this.toast.danger(this.text(`toast.${complaint.key}`, complaint));
    if (!this.deeds.mayAct()) return;
    const message = this.text('confirm_message', { value1: this.selected().length, value2: parties.to?.name });
    if (!(await this.alert.ask({ message, submit: this.text('button.submit') }))) return;
    // Merges the parties read at the start of submit, the ones that passed the check, even if a
    // picker has changed since.
    const merged = await this.deeds.perform(() => this.merge(parties));
    if (!merged) return;
    // The resets wait for success, so after a failed merge the input and the selection are still
    // there for another try.
    this.form.reset();
    this.store.dispatch(actions.resetSelected());
    const prints = await this.alert.ask({
      header: 'successfully',
      message: this.text('alert.successfully', { value: merged.documentNo }),
      submit: 'พิมพ์ใบวางบิล',
      cancel: 'ไปยังหน้าใบวางบิล',
    });
    // The merged note is at hand, so printing needs no second load. Otherwise replaceUrl puts its
    // page in place of this one in the history, and going back doesn't return to the merge.
    if (prints) await this.printing.preview('billingNote', merged);
    else await this.router.navigate(['/database/billing_note/view', merged._id], { replaceUrl: true });
  }

  /**
   * Translates the outcome of a store request into what perform works with: a returned note or a
   * thrown error.
   */
  private async merge(parties: MergeParties): Promise<BillingNote> {
    const { mergeBillingNotes, mergedBillingNotes, notMergedBillingNotes } = SalesDocumentActions;
    const { user, branch } = this.app;
    const header = { ...billingValues(this.form), ...parties, billPrices: this.receipts.getBillPrices() };
    const asked = await this.requests.ask(mergeBillingNotes({ ...header, user, branch }), mergedBillingNotes);
    if (asked.ok) return asked.answer.billingNote;
    // The refusal is recognised by its action type before the cast and thrown unchanged, which
    // keeps its details; another failure becomes an Error that carries only the code.
    const refused = asked.instead?.type === notMergedBillingNotes.type;
    throw refused ? (asked.instead as ReturnType<typeof notMergedBillingNotes>).refusal : new Error(asked.code);
  }

  private text(key: string, values?: Record<string, unknown>): string {
    return this.i18n.text(`database.billing_note.merge.${key}`, values);
  }
}
