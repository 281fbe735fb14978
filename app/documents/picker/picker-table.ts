/*
 * Shows the rows that a tab hands in and turns clicks and key ticks into changes of `PickedLines`.
 * It keeps no selection itself: each row's standing is worked out from the shared picks, so a tick
 * in one tab shows in the others. Reading further pages and retrying are left to the tab through
 * outputs.
 */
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
} from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { checkbox, cloudOfflineOutline, medkitOutline, squareOutline } from 'ionicons/icons';
import { LoadState } from '../../widgets/load-state';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import { LinePictures } from './line-pictures';
import { PickedLines } from './picked-lines';
import type { PickerColumn } from './picker-columns';
import type { PickerRow } from './picker-rows';

addIcons({ checkbox, cloudOfflineOutline, medkitOutline, squareOutline });

/** The table of every tab, with what stands in its place while there are no rows. */
@Component({
  selector: 'sv-table-scroll-viewport-component',
  imports: [SharedCommonModule, LoadState, ScrollViewportComponent],
  providers: [LinePictures],
  templateUrl: './picker-table.html',
  styleUrl: './picker-table.css',
  host: { class: 'sv-page', '[style.--columns]': 'widths()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TableScrollViewportComponent {
  readonly rows = input.required<readonly PickerRow[]>();
  readonly columns = input.required<readonly PickerColumn[]>();
  /** Which page is being read. */
  readonly reading = input<'first' | 'further'>();
  readonly failure = input<string>();
  /** Its rows lie in the cloud, which is out of reach. */
  readonly isOffline = input(false);
  readonly hasMore = input(false);
  readonly emptyText = input.required<string>();
  readonly searchText = input('');
  readonly loadData = output();
  readonly retry = output();
  readonly ticked = output();

  readonly viewport = viewChild.required<ScrollViewportComponent<PickerRow>>(ScrollViewportComponent);
  protected readonly rows$ = toObservable(this.rows);
  /**
   * Widths of 80 and 120 become "80px 120px" in the host's `--columns` property.
   */
  protected readonly widths = computed(() =>
    this.columns()
      .map(({ width }) => `${width}px`)
      .join(' '),
  );
  protected readonly pictures = inject(LinePictures);
  private readonly picked = inject(PickedLines);

  constructor() {
    // A first page resets the viewport, a further page leaves it alone, and the end of any read
    // updates its scrolling. `untracked` keeps signals read inside those calls from running the
    // effect again.
    effect(() => {
      const [reading, viewport] = [this.reading(), this.viewport()];
      untracked(() => (reading === 'first' ? viewport.reset() : reading || viewport.updateScroll()));
    });
    // A document's line arrives twice here, once in its heading and once in its own row.
    effect(() => {
      const lines = this.rows().flatMap(row => row.lines);
      untracked(() => void this.pictures.load(lines));
    });
  }

  /** Ticks the row that the arrow keys have marked. */
  tickMarked(): void {
    // The index may point at no row, for instance in an empty table; then nothing is ticked.
    const row = this.rows()[this.viewport().currentItemIndex];
    if (row) this.tick(row, this.viewport().currentItemIndex);
  }

  /**
   * One free line makes a heading free, so free plus picked ticks the rest, while picked plus
   * taken unticks. `documentRows` makes no heading without lines.
   */
  protected standingOf({ lines, heading }: PickerRow): 'free' | 'picked' | 'taken' {
    if (!heading) return this.picked.standingOf(lines[0]);
    const standings = lines.map(line => this.picked.standingOf(line));
    return standings.includes('free') ? 'free' : standings.includes('picked') ? 'picked' : 'taken';
  }

  protected click(row: PickerRow, index: number): void {
    this.viewport().displaySelector = false;
    this.tick(row, index);
  }

  private tick(row: PickerRow, index: number): void {
    this.viewport().setItemIndex(index);
    // The standing is read before the change. A taken row also asks to be picked, and
    // `PickedLines` turns that down.
    this.picked.set(row.lines, this.standingOf(row) !== 'picked');
    this.ticked.emit();
  }
}
