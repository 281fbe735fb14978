/*
 * Joins the header, lines and footer of a document into one form and gathers their values into a
 * single FormValues. The injected description fixes the texts and whether a new document gets
 * suggested parties. Header and footer are required children, while the lines section may be
 * absent, so each access to it allows for undefined.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  viewChild,
  type AfterViewInit,
} from '@angular/core';
import type { TradeDocument } from '../../core/documents';
import { AppServices } from '../../platform/host';
import { DocumentFormFooter, DocumentFormHeader, DocumentFormItems, type ShopVAT } from '../form';
import { DOCUMENT_DESCRIPTION, isSale, type DocumentLocks } from './document-description';
import { isMerged, type FormValues } from './written-document';

/** Head, lines and foot, set up for one kind of document. It reads its inputs once. */
@Component({
  selector: 'sv-document-form',
  imports: [DocumentFormFooter, DocumentFormHeader, DocumentFormItems],
  templateUrl: './document-form.html',
  host: { class: 'sv-scroll sv-body' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentForm implements AfterViewInit {
  /** None for a new one. */
  readonly document = input<TradeDocument>();
  readonly profile = input<ShopVAT>();
  readonly locks = input<DocumentLocks>({});
  readonly onChange = output();
  readonly onDelete = output();

  protected readonly description = inject(DOCUMENT_DESCRIPTION);
  protected readonly isSale = isSale(this.description);
  protected readonly texts = `database.${this.description.path}.form.`;
  protected readonly hasLines = computed(() => !isMerged(this.document()));
  private readonly app = inject(AppServices);
  private readonly header = viewChild.required(DocumentFormHeader);
  private readonly items = viewChild(DocumentFormItems);
  private readonly footer = viewChild.required(DocumentFormFooter);

  ngAfterViewInit(): void {
    // The header can be reached only once the view exists. A document that was passed in keeps its
    // own parties, and only sales start with the user as contact.
    if (this.document() || !this.isSale) return;
    this.header().suggest('fromContact', this.app.user);
    // For 'userIssues' the user also fills the issuer itself. For 'branchIssues' writtenDocument
    // puts the branch there instead.
    if (this.description.ownParty === 'userIssues') this.header().suggest('from', this.app.user);
  }

  openSelectItemModal(): void {
    void this.items()?.addNewItem();
  }

  /** Resolves when no picked line is on its way into the form. */
  async settled(): Promise<void> {
    await this.items()?.settled();
  }

  /** Lines and header show their faults; the topmost keeps the cursor. */
  invalid(): boolean {
    // map asks both sections before the result is read, so both show their faults; a chain of ||
    // would stop at the first. A missing lines section yields undefined, which does not count as a
    // fault.
    return [this.items(), this.header()].map(section => section?.invalid()).includes(true);
  }

  getData(): FormValues {
    // Without a lines section the list is empty, and writtenDocument takes the contents of a
    // merged document from the stored one.
    const lines = this.items()?.getData().items ?? [];
    return { header: this.header().getData(), lines, footer: this.footer().getData() };
  }
}
