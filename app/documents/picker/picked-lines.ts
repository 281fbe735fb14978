import { Injectable, computed, inject, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import type { DocumentLine } from '../../core/documents';
import { selectPickedItems, type DocumentSourceKind } from '../../store';

export type SelectorType = 'search' | 'outOfStock' | 'expired' | DocumentSourceKind;
export type LineSort = '' | 'name' | 'barcode' | 'category';

/** One unit of one product, as a tab offers it and as a form takes it. */
export type PickedLine = DocumentLine & {
  /** The product, in `_id` too. */
  itemId?: string;
  /** Picked in the dialog, and so still to be priced by the form. */
  isNew?: boolean;
  /** The expiring lot: all lots of a unit share one `itemKey`. */
  stockId?: string;
  min?: number;
  minInStockAt?: string;
} & Partial<Record<`${DocumentSourceKind}Id`, string>>;

export const stockKey = (itemId = '', unitName = ''): string => `search_items:${itemId}:${unitName}`;
const goodsOf = ({ _id, unitName }: PickedLine): string => `${_id} ${unitName}`;

/** The lines that a form holds, as the picker counts them. Further lots of a line stay with the form. */
const workingCopies = (lines: readonly PickedLine[]): PickedLine[] =>
  lines
    .filter(({ childItem }) => !childItem)
    .map(line => {
      const unitName = line.unit?.name || line.unitName || '';
      return {
        ...line,
        unitName,
        itemKey: line.itemKey || stockKey(line._id, unitName),
        selectorType: line.selectorType || 'search',
      };
    });

const SORT_TEXTS: Record<Exclude<LineSort, ''>, (line: PickedLine) => string | undefined> = {
  name: ({ displayName }) => displayName ?? '',
  barcode: ({ unit }) => unit?.barcode || undefined,
  category: ({ category }) => (typeof category === 'string' ? category : category?.name) || undefined,
};

/** Lines that lack what is sorted by come last, in their former order. */
export function sortedLines<Line extends PickedLine>(lines: readonly Line[], sort: LineSort): Line[] {
  if (!sort) return [...lines];
  const textOf = SORT_TEXTS[sort];
  const sortable = lines.filter(line => textOf(line) !== undefined);
  sortable.sort((one, other) => textOf(one)!.localeCompare(textOf(other)!, 'th'));
  return [...sortable, ...lines.filter(line => textOf(line) === undefined)];
}

/** What is ticked in all tabs of one picker. A unit of a product can be picked from one place only. */
@Injectable()
export class PickedLines {
  private readonly list = signal(workingCopies(inject(Store).selectSignal(selectPickedItems)()));
  private readonly byGoods = computed(() => new Map(this.list().map(line => [goodsOf(line), line])));
  readonly lines = this.list.asReadonly();

  standingOf(row: PickedLine): 'free' | 'picked' | 'taken' {
    const held = this.byGoods().get(goodsOf(row));
    if (!held) return 'free';
    return held.itemKey === row.itemKey && (!held.stockId || held.stockId === row.stockId) ? 'picked' : 'taken';
  }

  set(rows: readonly PickedLine[], isPicked: boolean): void {
    const changing = rows.filter(row => this.standingOf(row) === (isPicked ? 'free' : 'picked'));
    const goods = new Set(changing.map(goodsOf));
    this.list.update(lines =>
      isPicked
        ? [...lines, ...changing.map(row => ({ ...row, isNew: true }))]
        : lines.filter(line => !goods.has(goodsOf(line))),
    );
  }
}
