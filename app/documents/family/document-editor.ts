/*
 * Holds the pages for writing a new trade document and for editing or deleting a stored one. Both
 * take their kind from the injected description and share one path for saving: wait for the form,
 * check it, build the document, ask if it has no lines, write it, then dispatch the news to the
 * store. The pages differ in `write`, which creates or updates. `isSaving` keeps a second save out
 * while one runs, and `isChange` decides whether the page may be left without a question.
 */
import { ChangeDetectionStrategy, Component, Directive, computed, inject, signal, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { add, documentOutline } from 'ionicons/icons';
import type { TradeDocument } from '../../core/documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { TradeDocumentServices, newDocumentId } from '../../services/documents';
import { Requests, familyOf } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RoutedRecord } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { DISCOUNT_TOO_HIGH, type ShopVAT } from '../form';
import { DocumentDeeds } from '../view';
import { DOCUMENT_DESCRIPTION, addressOf, isSale } from './document-description';
import { DocumentForm } from './document-form';
import { deleteQuestion, noLinesQuestion, type Question } from './document-words';
import { isMerged, writtenDocument } from './written-document';

addIcons({ add, documentOutline });

/** What writing a new document and editing a stored one share. The list page hears of a save and leads on. */
@Directive()
abstract class DocumentEditor {
  /**
   * Must stay the first field: the initializers below it, and those of the subclasses, read it.
   */
  protected readonly description = inject(DOCUMENT_DESCRIPTION);
  protected readonly actions = familyOf(this.description.kind).actions;
  protected readonly address = addressOf(this.description);
  protected readonly alert = inject(AlertServices);
  protected readonly app = inject(AppServices);
  protected readonly deeds = inject(DocumentDeeds);
  protected readonly documents = inject(TradeDocumentServices);
  protected readonly i18n = inject(I18nService);
  private readonly store = inject(Store);
  private readonly toast = inject(ToastService);

  /**
   * Undefined as long as the template doesn't show the form; `submit` then does nothing.
   */
  protected readonly form = viewChild(DocumentForm);
  protected readonly isSaving = signal(false);
  protected isChange = false;

  /**
   * The answer is true when there is nothing to lose, which is the form that `LeavePageGuard`
   * expects of a page.
   */
  canDeactivate(): boolean {
    return !this.isChange;
  }

  /** Stores the document, and answers it as it is stored. */
  protected abstract write(document: TradeDocument): Promise<TradeDocument>;

  /**
   * With `stored` an existing document is being edited. That selects the wording of the question
   * about missing lines and whether "updated" or "created" is dispatched.
   */
  protected async submit(stored?: TradeDocument): Promise<void> {
    const form = this.form();
    if (!form || !this.deeds.mayAct() || this.isSaving()) return;
    this.isSaving.set(true);
    try {
      // Comes before the check and before `getData`, so that both see the form after it has
      // settled.
      await form.settled();
      if (form.invalid()) return void this.toast.danger(this.i18n.text('warning.please_try_again'));
      const document = writtenDocument(this.description, form.getData(), this.app.branch, stored);
      // A discount in baht can outgrow the goods later too, when a line is taken out.
      if ((document.grandTotal ?? 0) < 0) return void this.toast.danger(DISCOUNT_TOO_HIGH);
      // A stored document that counts as merged may be without lines, so nothing is asked about
      // it.
      const isEmpty = !document.hasItems && !isMerged(stored);
      if (isEmpty && !(await this.alert.ask(noLinesQuestion(this.description, !!stored)))) return;
      // When this yields nothing, `isChange` stays as it was, so unsaved input is still protected
      // by the question on leaving.
      const saved = await this.deeds.perform(() => this.write(document));
      if (!saved) return;
      // Before the news: the list page answers it by leaving this page.
      this.isChange = false;
      this.store.dispatch(this.actions[stored ? 'updated' : 'created']({ document: saved }));
    } finally {
      // Also reached by the early returns above and after an error, so the user can try again.
      this.isSaving.set(false);
    }
  }
}

@Component({
  selector: 'sv-document-create-page',
  imports: [DocumentForm, LoadState, PageBar, SharedCommonModule],
  templateUrl: './document-create-page.html',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentCreatePage extends DocumentEditor {
  protected readonly texts = `database.${this.description.path}.create.`;
  /** The form waits for it. */
  protected readonly profile = signal<ShopVAT | undefined>(undefined);
  /** A try whose answer was lost may have been stored: the next one is the same document, not a second. */
  private tried: TradeDocument | undefined;

  constructor() {
    super();
    // Only a sale needs the shop's profile for its VAT. For other kinds an empty one is set at
    // once, so the form has nothing to wait for.
    if (!isSale(this.description)) this.profile.set({});
    else
      void inject(AuthServices)
        .getProfile()
        .then(profile => this.profile.set(profile as ShopVAT));
  }

  protected write(document: TradeDocument): Promise<TradeDocument> {
    const { kind } = this.description;
    // If the first try gets an id and number and its answer is lost, the second try sends the same
    // two, even when the user has changed the date in between. A new pair is made only when
    // nothing has been tried on this page.
    document._id = this.tried?._id ?? newDocumentId(kind);
    document.documentNo = this.tried?.documentNo ?? document.generateDocumentNo(document.date);
    document.setBranch(this.app.branch);
    document.setUser(this.app.user);
    // Must come before the request: after a failed one, this is what the next try takes its id and
    // number from.
    this.tried = document;
    return this.documents.create(kind, document as never);
  }
}

@Component({
  selector: 'sv-document-edit-page',
  imports: [DocumentForm, LoadState, PageBar, SharedCommonModule],
  templateUrl: './document-edit-page.html',
  styles: `
    /* Where the buttons leave little room, the number goes below the name. */
    h1 {
      display: flex;
      flex-wrap: wrap;
      column-gap: 6px;
      min-width: 0;
      line-height: 1.4;
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentEditPage extends DocumentEditor {
  private readonly requests = inject(Requests);
  protected readonly texts = `database.${this.description.path}.edit.`;
  /**
   * Asks the store for the record by its id, and takes the document out of the action that
   * answers.
   */
  protected readonly routed = new RoutedRecord(
    id => this.requests.ask(this.actions.request({ id }), this.actions.requested),
    ({ document }) => document,
  );
  /**
   * A record without an id doesn't count as a document, so the page has none to show or lock.
   */
  protected readonly document = computed(() => (this.routed.record()?._id ? this.routed.record() : undefined));
  /**
   * Without a document, or for a kind that defines no locks, the result is an empty object, which
   * locks nothing.
   */
  protected readonly locks = computed(() => {
    const document = this.document();
    return (document && this.description.locks?.(document)) ?? {};
  });

  protected write(document: TradeDocument): Promise<TradeDocument> {
    // The number comes from the document as it was loaded, so changing the date in the form
    // doesn't give it another one.
    document.documentNo = this.document()?.documentNo;
    return this.documents.update(this.description.kind, this.routed.id ?? '', document as never);
  }

  /**
   * A reason against deleting is told first, before the user is asked anything. Permission is
   * checked next, and the question comes last.
   */
  protected async delete(document: TradeDocument): Promise<void> {
    const refusal = this.description.deleteRefusal?.(document);
    if (refusal) return void this.alert.danger(refusal);
    if (!this.deeds.mayAct() || !(await this.alert.ask({ ...this.questionFor(document), danger: true }))) return;
    const { isChange } = this;
    // Cleared before the deletion starts, so that leaving the page meanwhile raises no question
    // about unsaved changes. If nothing was deleted, the earlier value is put back, and the
    // changes are protected again.
    this.isChange = false;
    const isDeleted = await this.deeds.perform(() => this.deeds.delete(this.description.kind, document));
    if (!isDeleted) this.isChange = isChange;
  }

  private questionFor(document: TradeDocument): Question {
    // A kind may bring its own question as text keys, which are translated here with the
    // document's number; otherwise the general question is built from the kind's noun.
    const keys = this.description.deleteQuestion?.(document);
    if (!keys) return deleteQuestion(this.description.noun, document.documentNo);
    return {
      message: this.i18n.text(keys.message, { value: document.documentNo }),
      submit: this.i18n.text(keys.button),
    };
  }
}
