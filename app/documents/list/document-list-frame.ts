import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  untracked,
  viewChild,
  type TemplateRef,
} from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { addIcons } from 'ionicons';
import { clipboardOutline, cloudOfflineOutline } from 'ionicons/icons';
import { LoadState } from '../../widgets/load-state';
import { PageBar, SearchBox } from '../../widgets/page-parts';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import type { DocumentListBase } from './document-list-base';
import { PeriodButton } from './period-button';

addIcons({ clipboardOutline, cloudOfflineOutline });

/** Translation keys. */
export interface ListTexts {
  title: string;
  empty: string;
  /** A list without these three has neither search nor period. */
  placeholder?: string;
  searchTitle?: string;
  notFound?: string;
  /** Stands before the day when an empty list is of a single one; without it, that day is named as start and end. */
  singleDay?: string;
}

/** A list of documents with its search and period, beside whichever document or task is open. Content goes into its bar. */
@Component({
  selector: 'sv-document-list-frame',
  imports: [PageBar, SharedCommonModule, RouterOutlet, LoadState, PeriodButton, ScrollViewportComponent, SearchBox],
  templateUrl: './document-list-frame.html',
  styleUrls: ['../../widgets/page-parts/columns.css', './document-list-frame.css'],
  host: { class: 'sv-columns' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentListFrame {
  readonly list = input.required<DocumentListBase>();
  readonly texts = input.required<ListTexts>();
  /** Draws one `sv-row` of the document it is given. */
  readonly row = input.required<TemplateRef<unknown>>();
  /** The `data-item-id` of each row that a held mouse sweeps over. */
  readonly mouseScrolledId = output<string>();
  readonly mouseScrolledIdUp = output();

  protected readonly rows = computed(() => this.list().rows());
  protected readonly rows$ = toObservable(this.rows);
  private readonly viewport = viewChild.required(ScrollViewportComponent);
  private readonly searchBox = viewChild(SearchBox);
  private readonly router = inject(Router);

  constructor() {
    effect(() => {
      const [reading, viewport] = [this.list().reading(), this.viewport()];
      untracked(() => (reading === 'first' ? viewport.reset() : reading || viewport.updateScroll()));
    });
  }

  /** Empties the search field, and lists the period anew. */
  clearSearch(): void {
    this.searchBox()?.seek('');
  }

  protected navBack(): void {
    void this.router.navigateByUrl('/database', { replaceUrl: true });
  }
}
