/*
 * Feeds 10,000 made-up rows to the scrolling list in portions, beside an index of initials and
 * some navigation cards. `matches` holds the rows of the chosen initial and `rows$` the part of
 * them loaded so far, so loading more lengthens that part and choosing an initial starts it again.
 * Row ids reported by a sweep gather in `swept`, which the output element shows.
 */
import { JsonPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { AppServices } from '../../../app/platform/host';
import { CharIndexes } from '../../../app/widgets/char-index';
import { type NavCard, NavCardComponent } from '../../../app/widgets/navigation-cards';
import { ScrollViewportComponent } from '../../../app/widgets/scroll-list';

/**
 * Both the size of a portion and the run of rows per initial: row 5000 gets letter 5000 / 2500 = 2
 * and is named "C 5000". Four letters cover exactly the 10,000 rows.
 */
const PAGE = 2500;
const ALL = Array.from({ length: 10_000 }, (_, index) => ({
  _id: `${index}`,
  name: `${'ABCก'[Math.floor(index / PAGE)]} ${index}`,
}));

@Component({
  selector: 'sv-list-page',
  imports: [CharIndexes, JsonPipe, NavCardComponent, ScrollViewportComponent],
  template: `
    <div class="sv-page sv-page-list">
      <div class="sv-columns">
        <sv-scroll-viewport-component
          #list
          indexed
          loadingText="app.loading"
          [items$]="rows$"
          [template]="row"
          (loadDataEvent)="loadMore()"
          (mouseScrolledId)="swept.set(swept().concat($event))"
        />
        <sv-char-indexes (onSubmit)="startWith($event)" />
      </div>
    </div>
    <ng-template #row let-item let-index="index">
      <div class="sv-row" [attr.data-item-id]="item._id" [attr.aria-current]="index === list.currentItemIndex">
        <span class="sv-cut">{{ item.name }}</span>
      </div>
    </ng-template>
    <div class="sv-page">
      <div class="sv-scroll sv-body">
        <sv-nav-card-component [navigators]="cards" />
        <output id="state">{{ { swept: swept() } | json }}</output>
      </div>
    </div>
  `,
  host: {
    class: 'sv-columns',
    '(window:keydown.arrowdown)': 'scroller().nextScrollTo(); $event.preventDefault()',
    '(window:keydown.arrowup)': 'scroller().previousScrollTo(); $event.preventDefault()',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ListPage {
  private readonly app = inject(AppServices);
  private matches = ALL;
  protected readonly rows$ = new BehaviorSubject(ALL.slice(0, PAGE));
  protected readonly scroller = viewChild.required(ScrollViewportComponent);
  protected readonly swept = signal<string[]>([]);
  protected readonly cards: NavCard[][] = [
    [{ title: 'นำเข้าสินค้า', name: 'เฉพาะเจ้าของร้าน', url: '/fields', leaderAndMainBranch: true }],
    [
      {
        title: 'Owner',
        url: '/import',
        // Makes the user a leader at the branch `contacts:profile`, after which the card marked
        // `leaderAndMainBranch` is shown too.
        method: () => this.app.setUserAndBranch({ _id: 'u', role: 'leader' }, { _id: 'contacts:profile' }),
      },
      { title: 'สินค้าใกล้หมดอายุ', name: 'แจ้งเตือน', hasNotification: true, numNotifications: 100 },
    ],
  ];

  /**
   * A slice past the end adds nothing, and the unchanged length tells the list that it has reached
   * the end. From 7500 rows it grows to 10,000 and passes false; the next call stays at 10,000 and
   * passes true.
   */
  protected loadMore(): void {
    const loaded = this.rows$.value.length;
    this.rows$.next(this.matches.slice(0, loaded + PAGE));
    this.scroller().updateScroll(this.rows$.value.length === loaded);
  }

  /**
   * `matches` is replaced first because `loadMore` cuts its portions from it. An empty initial
   * fits every name and so brings the whole list back.
   */
  protected startWith(initial: string): void {
    this.matches = ALL.filter(({ name }) => name.startsWith(initial));
    this.scroller().reset();
    this.rows$.next(this.matches.slice(0, PAGE));
  }
}
