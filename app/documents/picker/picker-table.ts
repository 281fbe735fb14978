import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { checkbox, medkitOutline, squareOutline } from 'ionicons/icons';
import { keyOf } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { AppServices } from '../../platform/host';
import { InventoryServices } from '../../services/products';
import { LoadState } from '../../widgets/load-state';
import { ScrollViewportComponent } from '../../widgets/scroll-list';
import { SharedCommonModule } from '../../widgets/shared';
import { PickedLines } from './picked-lines';
import type { PickerColumn } from './picker-columns';
import type { PickerRow } from './picker-rows';

addIcons({ checkbox, medkitOutline, squareOutline });

/** The table of every tab, with what stands in its place while there are no rows. */
@Component({
  selector: 'sv-table-scroll-viewport-component',
  imports: [SharedCommonModule, LoadState, ScrollViewportComponent],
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
  readonly hasMore = input(false);
  readonly emptyText = input.required<string>();
  readonly searchText = input('');
  readonly loadData = output();
  readonly retry = output();
  readonly ticked = output();

  readonly viewport = viewChild.required<ScrollViewportComponent<PickerRow>>(ScrollViewportComponent);
  protected readonly rows$ = toObservable(this.rows);
  protected readonly widths = computed(() =>
    this.columns()
      .map(({ width }) => `${width}px`)
      .join(' '),
  );
  protected readonly pictures = signal<Record<string, string | undefined>>({});
  private readonly picked = inject(PickedLines);
  private readonly products = inject(InventoryServices);
  private readonly app = inject(AppServices);
  private readonly owner = inject(DestroyRef);
  private readonly pictured = new Set<string>();

  constructor() {
    effect(() => {
      const [reading, viewport] = [this.reading(), this.viewport()];
      untracked(() => (reading === 'first' ? viewport.reset() : reading || viewport.updateScroll()));
    });
    effect(() => {
      const ids = this.rows().flatMap(({ lines, heading }) => (heading ? [] : (lines[0].itemId ?? [])));
      untracked(() => void this.loadPictures(ids).catch((error: unknown) => Logger.warn('pictures not loaded', error)));
    });
  }

  /** Ticks the row that the arrow keys have marked. */
  tickMarked(): void {
    const row = this.rows()[this.viewport().currentItemIndex];
    if (row) this.tick(row, this.viewport().currentItemIndex);
  }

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
    this.picked.set(row.lines, this.standingOf(row) !== 'picked');
    this.ticked.emit();
  }

  private async loadPictures(ids: string[]): Promise<void> {
    const unknown = ids.filter(id => !this.pictured.has(id) && this.pictured.add(id));
    for (const { _id, _rev } of unknown.length ? await this.products.getItemRecords(unknown) : []) {
      if (this.owner.destroyed) return;
      const product = { _id, _rev, docId: keyOf(_id), baseModelName: 'items' };
      await this.products.loadProductPictures([product], {}, this.app.appStage.stage === 'online');
      const picture = PictureCache.ProductPictures[_id];
      if (picture && picture !== PLACEHOLDER_PICTURE) this.pictures.update(known => ({ ...known, [_id]: picture }));
    }
  }
}
