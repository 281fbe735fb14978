import { CdkFixedSizeVirtualScroll, CdkVirtualForOf, CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { NgTemplateOutlet } from '@angular/common';
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  NgZone,
  type TemplateRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type Observable, fromEvent } from 'rxjs';
import { Sweep } from './sweep';

/** The next page is asked for while this many rows are still below the visible ones. */
const ROWS_AHEAD = 5;
/** A list with fewer rows is taken for complete: no host reads smaller pages. */
const SMALLEST_PAGE = 12;
/** Rows that stay in sight beyond the marked one. */
const MARGIN = 0.5;

/**
 * A long list of rows of one height that draws only those in view. It asks for the next page near its end, moves a
 * mark with the arrow keys that its host passes on, and reports the rows that a held mouse sweeps over.
 */
@Component({
  selector: 'sv-scroll-viewport-component',
  imports: [
    CdkFixedSizeVirtualScroll,
    CdkVirtualForOf,
    CdkVirtualScrollViewport,
    IonSpinner,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './scroll-viewport-component.html',
  styleUrl: './scroll-viewport-component.css',
  host: { '[hidden]': 'hide()', '[style.--sv-list-row.px]': 'itemSize()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ScrollViewportComponent<Item extends { _id?: string } = { _id?: string }> implements AfterViewInit {
  readonly items$ = input.required<Observable<readonly Item[] | null | undefined>>();
  /** Gets the item, its `index`, and an `id` made of the prefix and the index. A swept row needs `data-item-id`. */
  readonly template = input.required<TemplateRef<unknown>>();
  /** How many rows the mark can reach; all of them unless set. */
  readonly maxItems = input<number>();
  readonly prefixItemSelector = input('');
  readonly loadingText = input<string>();
  /** No further page is asked for. */
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly hide = input(false, { transform: booleanAttribute });
  /** The first arrow key starts at the top of the list instead of at the rows in view. */
  readonly scrolledIndexChangeDisabled = input(false, { transform: booleanAttribute });
  readonly itemSize = input(78);
  /** Leaves a margin for the initials of a list by the alphabet. */
  readonly indexed = input(false, { transform: booleanAttribute });

  /** The next page is wanted. The host answers with `updateScroll`. */
  readonly loadDataEvent = output<void>();
  readonly mouseScrolledId = output<string>();
  readonly mouseScrolledIdUp = output<true>();

  protected readonly items = signal<readonly Item[]>([]);
  private readonly count = computed(() => this.items().length);
  private readonly hasNoMore = linkedSignal(() => this.disabled());
  private readonly isOff = computed(() => this.hasNoMore() || this.hide());
  /** Starts anew whenever the loader is switched: a page that never came doesn't block the next list. */
  protected readonly loader = linkedSignal<'off' | 'idle' | 'waiting'>(() => (this.isOff() ? 'off' : 'idle'));
  private readonly markedIndex = signal(-1);
  private readonly isMarkShown = signal(false);
  private readonly viewport = viewChild.required(CdkVirtualScrollViewport);
  private readonly zone = inject(NgZone);
  private readonly destroyed = inject(DestroyRef);
  private pressY: number | undefined;
  private sweep: Sweep | undefined;

  constructor() {
    effect(onCleanup => {
      const rows = this.items$().subscribe(items => this.items.set(items ?? []));
      onCleanup(() => rows.unsubscribe());
    });
    afterRenderEffect(() => {
      this.count();
      untracked(() => this.askToFill());
    });
  }

  /** The row that the arrow keys have marked; -1 for none. */
  get currentItemIndex(): number {
    return this.markedIndex();
  }

  set currentItemIndex(index: number) {
    this.markedIndex.set(index);
  }

  get displaySelector(): boolean {
    return this.isMarkShown();
  }

  set displaySelector(isShown: boolean) {
    this.isMarkShown.set(isShown);
  }

  ngAfterViewInit(): void {
    const viewport = this.viewport();
    const element = viewport.elementRef.nativeElement;
    // These come many times a second, and nearly always change nothing on the page.
    this.zone.runOutsideAngular(() => {
      const on = <Kind extends Event>(target: EventTarget, type: string, handle: (event: Kind) => void) =>
        fromEvent<Kind>(target, type, { passive: true }).pipe(takeUntilDestroyed(this.destroyed)).subscribe(handle);
      on(element, 'scroll', () => this.askNearEnd());
      on(element, 'wheel', () => this.ionContentMouseWheel());
      on<MouseEvent>(element, 'mousedown', event => this.press(event));
      on<MouseEvent>(element, 'mousemove', event => this.sweepOver(event));
      on<MouseEvent>(document, 'mouseup', event => this.release(event));
      // The viewport measures itself only once, and a list that starts hidden has no height then.
      const sizes = new ResizeObserver(() => {
        viewport.checkViewportSize();
        this.askToFill();
      });
      sizes.observe(element);
      this.destroyed.onDestroy(() => sizes.disconnect());
    });
  }

  /** The page that was asked for has come. `done`: ask for no more. */
  updateScroll(done = false): void {
    if (this.loader() === 'waiting') this.loader.set(done ? 'off' : 'idle');
  }

  disable(flag?: boolean): void {
    this.hasNoMore.set(flag !== false);
  }

  /** For another list: at the top, without a mark, and ready to ask for pages. */
  reset(): void {
    this.hasNoMore.set(this.disabled());
    this.loader.set(this.isOff() ? 'off' : 'idle');
    this.dropMark();
    this.viewport().scrollToOffset(0);
  }

  setItemIndex(index: number): void {
    this.currentItemIndex = index;
  }

  getCurrentItemIndex(): number {
    return this.currentItemIndex;
  }

  getCurrentItem(): Promise<Item | null> {
    return Promise.resolve(this.items()[this.currentItemIndex] ?? null);
  }

  nextScrollTo(): void {
    const isFresh = this.currentItemIndex < 0 && !this.displaySelector && !this.scrolledIndexChangeDisabled();
    const firstInView = Math.floor(this.viewport().measureScrollOffset('top') / this.itemSize());
    // In a scrolled list the first row in view is mostly cut off.
    const from = isFresh && firstInView > 0 ? firstInView : this.currentItemIndex;
    this.mark(Math.min(from + 1, (this.maxItems() ?? this.items().length) - 1));
  }

  previousScrollTo(): void {
    this.mark(Math.max(this.currentItemIndex - 1, -1));
  }

  /** The list follows the mouse on itself; these three are for what lies around it. */
  ionContentMouseDown(event: MouseEvent): void {
    this.pressY = event.pageY;
  }

  ionContentMouseUp(event: MouseEvent): void {
    if (this.pressY !== undefined && Math.abs(event.pageY - this.pressY) > this.itemSize() / 2) this.dropMark();
    this.pressY = undefined;
  }

  ionContentMouseWheel(_event?: Event): void {
    this.dropMark();
  }

  protected idOf(index: number, item: Item): string | number {
    return item._id ?? index;
  }

  private mark(index: number): void {
    this.currentItemIndex = index;
    this.displaySelector = true;
    if (index < 0) return;
    const viewport = this.viewport();
    const top = viewport.measureScrollOffset('top');
    const least = (index + 1 + MARGIN) * this.itemSize() - viewport.getViewportSize();
    const most = (index - MARGIN) * this.itemSize();
    viewport.scrollToOffset(Math.min(Math.max(top, least), most));
  }

  private dropMark(): void {
    this.currentItemIndex = -1;
    this.displaySelector = false;
  }

  private askNearEnd(): void {
    const viewport = this.viewport();
    if (this.loader() !== 'idle' || viewport.measureScrollOffset('top') <= 0) return;
    if (viewport.measureScrollOffset('bottom') <= ROWS_AHEAD * this.itemSize()) this.ask();
  }

  /** On a tall screen a whole page fits, and what can't be scrolled would never come to its next one. */
  private askToFill(): void {
    const fits = this.count() * this.itemSize() <= this.viewport().elementRef.nativeElement.clientHeight;
    if (this.loader() === 'idle' && this.count() >= SMALLEST_PAGE && fits) this.ask();
  }

  private ask(): void {
    this.zone.run(() => {
      this.loader.set('waiting');
      this.loadDataEvent.emit();
    });
  }

  private press(event: MouseEvent): void {
    if (event.button !== 0) return;
    this.ionContentMouseDown(event);
    this.sweep = new Sweep(event.screenY, this.itemSize());
  }

  private sweepOver({ target, screenY }: MouseEvent): void {
    if (!this.sweep) return;
    const id = (target as Element).closest('[data-item-id]')?.getAttribute('data-item-id');
    for (const swept of id ? this.sweep.move(id, screenY) : []) this.zone.run(() => this.mouseScrolledId.emit(swept));
  }

  private release(event: MouseEvent): void {
    if (!this.sweep) return;
    this.sweep = undefined;
    this.ionContentMouseUp(event);
    this.zone.run(() => this.mouseScrolledIdUp.emit(true));
  }
}
