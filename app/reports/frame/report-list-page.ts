/*
 * Lists the stored reports of the kind that the injected description names. The description picks
 * a store family, whose state signal feeds the rows and whose actions load, reset and refresh
 * them. Created and deleted reports make the list reload, and a new one may also be opened in the
 * view beside it.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { chevronForward } from 'ionicons/icons';
import { DocumentListBase, DocumentListFrame, PdfPreviewService, type ListTexts } from '../../documents';
import { REPORT_KINDS, type ReportEntry } from '../../services/reports';
import { REPORT_FAMILIES, Requests, type Asked } from '../../store';
import { openRecordId } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { REPORT_DESCRIPTION, addressOf, textsOf } from './report-description';

addIcons({ chevronForward });

/** The branch's reports of one kind, the newest first. It opens them, and follows what is made and deleted. */
@Component({
  selector: 'sv-report-list-page',
  imports: [DocumentListFrame, SharedCommonModule],
  template: `
    <ng-template #row let-entry>
      <button type="button" class="sv-row" [attr.aria-current]="entry._id === openId()" (click)="open(entry)">
        <span class="sv-lines">
          <span class="sv-cut">{{ entry.name }}</span>
          <span class="sv-cut sv-quiet">
            {{ group + '.list.created_at' | translate }} <b>{{ entry.requestedAt | dateText: 'd/M/yy, HH:mm' }}</b>
          </span>
        </span>
        <ion-icon name="chevron-forward" aria-hidden="true" />
      </button>
    </ng-template>
    <sv-document-list-frame [list]="this" [texts]="texts" [row]="row" />
  `,
  styles: ':host { display: contents }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportListPage extends DocumentListBase<ReportEntry> {
  private readonly description = inject(REPORT_DESCRIPTION);
  /**
   * The fields below build on `description`, and initializers run from top to bottom, so it has to
   * stay first.
   */
  private readonly family = REPORT_FAMILIES[this.description.kind];
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly state = this.store.selectSignal(this.family.selectState);

  readonly rows = computed(() => this.state().entries);
  readonly hasMore = computed(() => this.state().hasMore);
  protected readonly openId = openRecordId();
  protected readonly group = textsOf(this.description);
  protected readonly texts: ListTexts = {
    title: `${this.group}.page.page_title`,
    empty: `${this.group}.list.no_${REPORT_KINDS[this.description.kind].type}_yet`,
  };

  constructor() {
    super();
    this.app.view = `${this.description.kind}Report`;
    inject(PdfPreviewService).warmUp();
    const { created, deleted } = this.family.actions;
    const news = inject(Actions);
    // `takeUntilDestroyed()` without an argument needs an injection context, so both subscriptions
    // are made in the constructor.
    news.pipe(ofType(deleted), takeUntilDestroyed()).subscribe(() => void this.reload());
    news.pipe(ofType(created), takeUntilDestroyed()).subscribe(({ entry }) => {
      if (!entry) return;
      void this.reload();
      // Whoever has opened another report meanwhile stays with it.
      if (!this.openId()) this.open(entry, true);
    });
  }

  protected resetList(): void {
    this.store.dispatch(this.family.actions.resetList());
  }

  /**
   * The answer is not where the rows come from: `rows` and `hasMore` read the family's state. The
   * branch is looked up at each call, so a reload asks for the one that is current then.
   */
  protected readPage(): Promise<Asked<unknown>> {
    const { requestList, requestedList } = this.family.actions;
    return this.requests.ask(requestList({ branchId: this.app.branch?._id }), requestedList);
  }

  /**
   * For the daily kind this leads to `/sale_report/daily/view/<_id>`. The history entry is
   * replaced, so going back does not step through each report that was opened. `info` lives only
   * as long as the navigation and is not part of the address; `ReportView` reads it in its
   * constructor.
   */
  protected open({ _id }: ReportEntry, showPreview = false): void {
    void this.router.navigate([addressOf(this.description), 'view', _id], { replaceUrl: true, info: { showPreview } });
  }
}
