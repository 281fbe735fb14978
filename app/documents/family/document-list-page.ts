/*
 * Shows the stored list of one document kind and keeps store, router and list in step. Rows come
 * from the store; readPage requests more of them, and the actions created, updated, deleted and
 * outdated cause a reload. A click opens a document, or ticks it while the selection route is
 * active beside the list; the ticks live in the store as well. Leaving select mode or destroying
 * the page clears them.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, NavigationEnd, Router } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { funnel } from 'ionicons/icons';
import { filter, map, startWith } from 'rxjs';
import type { TradeDocument } from '../../core/documents';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { Requests, familyOf, type Asked } from '../../store';
import { openRecordId } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { DocumentListBase, DocumentListFrame, type ListQuery, type ListTexts } from '../list';
import { DOCUMENT_DESCRIPTION, addressOf, type DocumentDescription, type DocumentNews } from './document-description';
import { DocumentRow } from './document-row';
import { newsWords } from './document-words';
import type { RowContent } from './row-content';

// Registers the icon by name, which has to happen before a template asks for it.
addIcons({ funnel });

/**
 * The path occurs twice in the keys for an empty list and for a search without result: once as the
 * group of texts and once inside the key itself.
 */
const listTexts = ({ path, namesSingleDay }: DocumentDescription): ListTexts => ({
  title: `database.${path}.page.page_title`,
  placeholder: `database.${path}.page.searchbar_placeholder`,
  searchTitle: `database.${path}.page.search_title`,
  empty: `database.${path}.list.no_${path}_yet`,
  notFound: `database.${path}.list.not_found_${path}_by_search`,
  singleDay: namesSingleDay ? 'date.within' : undefined,
});

/** The documents of one kind. It opens or ticks them, and follows what the pages beside it store and delete. */
@Component({
  selector: 'sv-document-list-page',
  imports: [DocumentListFrame, DocumentRow, SharedCommonModule],
  templateUrl: './document-list-page.html',
  styles: `
    :host {
      display: contents;
    }

    .filtered {
      margin: -16px 4px 0 -6px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentListPage extends DocumentListBase<TradeDocument> {
  private readonly description = inject(DOCUMENT_DESCRIPTION);
  private readonly family = familyOf(this.description.kind);
  private readonly i18n = inject(I18nService);
  private readonly requests = inject(Requests);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly toast = inject(ToastService);
  private readonly frame = viewChild.required(DocumentListFrame);

  readonly rows = this.store.selectSignal(this.family.selectors.documents);
  readonly hasMore = this.store.selectSignal(this.family.selectors.hasMore);
  protected readonly texts = listTexts(this.description);
  protected readonly openId = openRecordId();
  /**
   * Undefined for kinds without list options, hence the optional access wherever it is used.
   */
  protected readonly options = this.description.listOptions && inject(this.description.listOptions);
  /**
   * Loading starts with the page, and readPage waits for this same promise, so the options are
   * loaded once however many pages are read.
   */
  private readonly optionsLoaded = this.options?.load();

  /**
   * Select mode is not stored but derived from the address: it holds while the first child route
   * is the selection's. It is worked out again after each finished navigation. startWith delivers
   * a value at once, which requireSync demands; without it toSignal would throw.
   */
  protected readonly isSelectMode = toSignal(
    this.router.events.pipe(
      filter(event => event instanceof NavigationEnd),
      startWith(undefined),
      map(() => {
        const { selection } = this.description;
        return !!selection && this.route.snapshot.firstChild?.routeConfig?.path === selection.path;
      }),
    ),
    { requireSync: true },
  );
  private readonly selected = this.store.selectSignal(this.family.selectors.selected);
  /**
   * A set, so that asking whether a row is ticked does not search the whole selection.
   */
  protected readonly selectedIds = computed(() => new Set(this.selected().map(({ _id }) => _id)));
  /** Whether the running sweep of the mouse ticks or unticks: what it did to its first row. */
  private sweepTicks: boolean | undefined;

  constructor() {
    super();
    this.app.view = this.description.viewName;
    const { actions } = this.family;
    // Each kind of news has its own subscription, so follow knows which one arrived. inject and
    // takeUntilDestroyed both need the injection context, which still holds inside this loop.
    for (const news of ['created', 'updated', 'deleted'] as const)
      inject(Actions)
        .pipe(ofType(actions[news]), takeUntilDestroyed())
        .subscribe(({ document }) => void this.follow(news, document));
    // Outdated rows are just read again, with no navigation and no message.
    inject(Actions)
      .pipe(ofType(actions.outdated), takeUntilDestroyed())
      .subscribe(() => void this.reload());
    // Runs once at the start and again when the mode changes, so ticks do not outlast select mode.
    // untracked keeps signals that are read during the dispatch from becoming dependencies of the
    // effect.
    effect(() => {
      if (!this.isSelectMode()) untracked(() => this.store.dispatch(actions.resetSelected()));
    });
    // The store outlives the page, so rows and ticks left in it would meet the next list of this
    // kind.
    inject(DestroyRef).onDestroy(() => {
      this.resetList();
      this.store.dispatch(actions.resetSelected());
    });
  }

  protected resetList(): void {
    this.store.dispatch(this.family.actions.resetList());
  }

  protected async readPage(query: ListQuery, isFirst: boolean): Promise<Asked<unknown>> {
    // The filter below is read after this wait, so even the first request carries the loaded
    // options. If loading fails, no request is sent and the promise rejects.
    if (this.optionsLoaded) await this.optionsLoaded;
    const { requestList, requestedList } = this.family.actions;
    const request = {
      ...query,
      branch: this.app.branch ?? undefined,
      options: this.options?.filter(),
      isLoading: isFirst,
    };
    return this.requests.ask(requestList(request), requestedList);
  }

  protected contentOf(document: TradeDocument): RowContent {
    // List options, where the kind has them, describe the row in place of the description.
    return (this.options ?? this.description).row(document);
  }

  protected isSelectable(document: TradeDocument): boolean {
    return this.isSelectMode() && !!this.description.selection?.isSelectable(document);
  }

  /**
   * Outside select mode a click opens the document. In select mode it toggles the tick of a
   * selectable row, while for another row it shows the refusal, if there is one, as a toast of the
   * refusal's tone.
   */
  protected choose(document: TradeDocument): void {
    if (!this.isSelectMode()) return void this.open(document._id);
    // The click settles its own direction, and the next sweep must take its own from its first
    // row.
    this.endSweep();
    if (this.isSelectable(document)) return this.tick(document, !this.selectedIds().has(document._id));
    const refusal = this.description.selection?.refusal(document);
    if (refusal) void this.toast[refusal.tone](this.i18n.text(refusal.message));
  }

  protected sweepOver(id: string): void {
    const document = this.rows().find(({ _id }) => _id === id);
    if (!document || !this.isSelectable(document)) return;
    // The first selectable row decides for the whole sweep. If it was ticked, sweepTicks becomes
    // false and the rows after it are unticked too, whatever state they were in. Rows that cannot
    // be selected are passed over without setting the direction.
    this.sweepTicks ??= !this.selectedIds().has(id);
    this.tick(document, this.sweepTicks);
  }

  protected endSweep(): void {
    this.sweepTicks = undefined;
  }

  protected async openOptions(event: Event): Promise<void> {
    // The search is cleared only when choose resolves to something truthy.
    if (await this.options?.choose(event)) this.frame().clearSearch();
  }

  private tick(document: TradeDocument, isTicked: boolean): void {
    const { addSelected, removeSelected } = this.family.actions;
    this.store.dispatch(isTicked ? addSelected({ document }) : removeSelected({ document }));
  }

  /** The view of a document, or the landing page. */
  private open(id?: string): Promise<boolean> {
    // replaceUrl swaps the history entry, so going back does not step through each document that
    // was opened.
    return this.router.navigate([addressOf(this.description), ...(id ? ['view', id] : [])], { replaceUrl: true });
  }

  /**
   * The reload is not awaited, so navigation starts at once. A deleted document has no view left
   * to show, so the landing page takes its place.
   */
  private async follow(news: DocumentNews, { _id, documentNo }: TradeDocument): Promise<void> {
    void this.reload();
    await this.open(news === 'deleted' ? undefined : _id);
    const { toasts, noun } = this.description;
    // Comes after the navigation has ended, and also when that resolved to false because a guard
    // held the page. A kind's own toasts take precedence over the general wording.
    void this.toast.success(toasts ? this.i18n.text(toasts[news]) : newsWords(news, noun, documentNo));
  }
}
