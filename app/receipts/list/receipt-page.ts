/*
 * Supplies the shared document list with receipts and opens the one that is clicked. readPage asks
 * the store for a page and notes whether another may follow, while the rows themselves come from
 * the store's slice through a selector. Today's page uses the same slice, so this page empties it
 * when it is built. An opened receipt appears through a child route, and its id marks the current
 * row.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { DocumentListBase, DocumentListFrame, type ListQuery, type ListTexts } from '../../documents';
import { RECEIPT_PAGE_SIZE, ReceiptActions, Requests, selectReceipts, type ListedReceipt } from '../../store';
import { openRecordId } from '../../widgets/page-parts';
import { ReceiptComponent } from './receipt-component';

const TEXTS: ListTexts = {
  title: 'database.receipt.page.page_title',
  placeholder: 'database.receipt.page.searchbar_placeholder',
  searchTitle: 'database.receipt.page.search_title',
  empty: 'database.receipt.list.no_receipt_yet',
  notFound: 'database.receipt.list.not_found_receipt_by_search',
};

/** The branch's receipts of a period, from all its tills; or those of any branch with a number or a buyer. */
@Component({
  selector: 'sv-receipt-page',
  imports: [DocumentListFrame, ReceiptComponent],
  host: { class: 'sv-page' },
  template: `
    <sv-document-list-frame [list]="this" [texts]="texts" [row]="row" />
    <ng-template #row let-receipt let-index="index">
      <button
        type="button"
        class="sv-row"
        [id]="'receipt-selector-' + index"
        [attr.aria-current]="receipt._id === openId()"
        (click)="open(receipt)"
      >
        <sv-receipt-component [receipt]="receipt" />
      </button>
    </ng-template>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptPage extends DocumentListBase<ListedReceipt> {
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);

  readonly rows = this.store.selectSignal(selectReceipts);
  readonly hasMore = signal(false);
  protected readonly texts = TEXTS;
  protected readonly openId = openRecordId();

  constructor() {
    super();
    // The app field comes from the base class, so it can be used only after super().
    this.app.view = 'receipt';
    // Today's receipts share the slice, and may have left theirs in it.
    this.resetList();
  }

  /**
   * The flag and the rows are cleared together, so that an emptied list does not offer a next
   * page.
   */
  protected resetList(): void {
    this.hasMore.set(false);
    this.store.dispatch(ReceiptActions.resetReceipts());
  }

  protected async readPage(query: ListQuery, isFirst: boolean) {
    // Only the first page of a query is requested with isLoading set.
    const request = ReceiptActions.requestReceiptsByOnline({ ...query, branch: this.app.branch, isLoading: isFirst });
    const read = await this.requests.ask(request, ReceiptActions.requestedReceiptsByOnline);
    // A full page means that more may follow; a shorter one is the last. If the final page happens
    // to be exactly full, one more read returns nothing and ends the list. A failed or late answer
    // leaves the flag as it was.
    if (read.ok && !read.isLate) this.hasMore.set(read.answer.receipts.length === RECEIPT_PAGE_SIZE);
    return read;
  }

  protected open({ _id }: ListedReceipt): void {
    // Replacing the address keeps receipts opened one after another from piling up in the browser
    // history.
    void this.router.navigate(['/database/receipt/view', _id], { replaceUrl: true });
  }
}
