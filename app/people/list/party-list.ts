/*
 * Shows the rows of one kind of party and reads them in pages. Each new query object empties the
 * list in the store and asks for the first page; the rows then come back through the store's
 * selector, while the answer itself only settles the loading, failure and scroll state. The parent
 * decides what a chosen row means.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
  type OnDestroy,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { peopleOutline } from 'ionicons/icons';
import { Requests, type PageRequest } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import type { PartyKind, Person } from '../party-kinds';
import { PartyRow } from './party-row';

addIcons({ peopleOutline });

/** The customers or contacts that a query finds, page by page as the user scrolls. */
@Component({
  selector: 'sv-party-list',
  imports: [SharedCommonModule, LoadState, PartyRow, ScrollViewportComponent],
  templateUrl: './party-list.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  styles: `
    /* Over the emptied list, which keeps its size meanwhile. */
    .over {
      position: absolute;
      inset: 0;
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PartyList implements OnDestroy {
  readonly kind = input.required<PartyKind>();
  /** Each new object begins a new list. */
  readonly query = input.required<PageRequest>();
  readonly currentId = input<string>();
  /** Given while rows are ticked instead of opened. */
  readonly pickedIds = input<ReadonlySet<string>>();
  readonly chosen = output<Person>();
  readonly addWanted = output();

  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  /**
   * Undefined until the view has been rendered, hence the optional calls on it.
   */
  private readonly viewport = viewChild(ScrollViewportComponent);

  protected readonly rows$ = computed(() => this.store.select(this.kind().rows));
  protected readonly rows = this.store.selectSignal(state => this.kind().rows(state));
  protected readonly isLoading = signal(true);
  protected readonly failure = signal<string | undefined>(undefined);

  constructor() {
    // Depends on the identity of the query: a copy with the same contents begins the list again,
    // which PartyPage uses after a sync.
    effect(() => {
      this.query();
      // begin and the first part of readPage read further signals, such as viewport. If they were
      // tracked, the viewport's first appearance would begin the list a second time.
      untracked(() => this.begin());
    });
  }

  ngOnDestroy(): void {
    // The rows are in the store and would otherwise outlive this component.
    this.store.dispatch(this.kind().resetList());
  }

  protected begin(): void {
    this.isLoading.set(true);
    this.failure.set(undefined);
    this.viewport()?.reset();
    this.store.dispatch(this.kind().resetList());
    // The first page starts at the query's own charIndex, which is undefined after a plain search.
    void this.readPage(this.query().charIndex);
  }

  protected async readPage(charIndex?: string | null): Promise<void> {
    const query = this.query();
    const page = await this.kind().readPage(this.requests, { find: query.find, charIndex });
    // The query was replaced during the wait, so this answer belongs to an old list. Loading stays
    // on, since the newer query's begin settles it.
    if (query !== this.query()) return;
    this.isLoading.set(false);
    // The viewport is told whether the page came back empty.
    if (page.ok) this.viewport()?.updateScroll(!page.answer.length);
    else this.failure.set(page.code);
  }
}
