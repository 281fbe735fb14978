import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  afterNextRender,
  afterRenderEffect,
  computed,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import type { ICellEditorAngularComp } from 'ag-grid-angular';
import type { ICellEditorParams } from 'ag-grid-community';

type Choice = Record<string, unknown>;

/** What a column passes as its `cellEditorParams`. */
export interface AutoCompleteParams {
  /** The allowed values. */
  rowData?: readonly Choice[];
  /** The field that is shown, searched and returned. */
  propertyRendered: string;
  /** The column of that field gives the list its heading. */
  columnDefs?: readonly { field?: string; headerName?: string }[];
  /** The cell gets the whole record instead of its field. */
  returnObject?: boolean;
  gridWidth?: number;
  gridHeight?: number;
  notFoundText?: string;
}

/** A cell editor for values from a fixed list: a text box over the cell, and below it the values that begin so. */
@Component({
  selector: 'sv-auto-complete-component',
  templateUrl: './auto-complete-component.html',
  styleUrl: './auto-complete-component.css',
  host: { '[style.width.px]': 'params.column.getActualWidth()', '(keydown)': 'onKeydown($event)' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AutoCompleteComponent implements ICellEditorAngularComp {
  protected params!: ICellEditorParams & AutoCompleteParams;
  protected heading: string | undefined;
  /** Absent in an empty cell until something is typed. */
  protected readonly text = signal<string | undefined>(undefined);
  protected readonly rows = computed(() => {
    const start = this.text()?.toLowerCase() ?? '';
    return (this.params.rowData ?? []).filter(row => this.label(row).toLowerCase().startsWith(start));
  });
  /** The row that Enter would take; -1 for none. */
  protected readonly selected = signal(-1);
  /** The arrow keys have left the box for the list. */
  protected readonly isInList = signal(false);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');
  private readonly options = viewChildren<ElementRef<HTMLElement>>('option');
  private chosen: Choice | undefined;
  private beganByTyping = false;

  constructor() {
    afterNextRender(() => this.afterGuiAttached());
    afterRenderEffect(() => this.options()[this.selected()]?.nativeElement.scrollIntoView({ block: 'nearest' }));
  }

  agInit(params: ICellEditorParams & AutoCompleteParams): void {
    this.params = params;
    this.heading = params.columnDefs?.find(({ field }) => field === params.propertyRendered)?.headerName;
    const { eventKey, value } = params;
    this.beganByTyping = eventKey?.length === 1;
    const held = value && typeof value === 'object' ? this.label(value) : String(value ?? '');
    this.updateFilter(this.beganByTyping ? eventKey! : held || undefined);
    // "Box" also begins "Box of 10", which may come first: Enter alone must not change the cell.
    const same = this.rows().findIndex(row => this.label(row) === held);
    if (!this.beganByTyping && held && same >= 0) this.selected.set(same);
  }

  afterGuiAttached(): void {
    const box = this.box().nativeElement;
    if (document.activeElement === box) return;
    box.value = this.text() ?? '';
    box.focus();
    if (!this.beganByTyping) box.select();
  }

  getValue(): unknown {
    return this.params.returnObject ? this.chosen : this.chosen?.[this.params.propertyRendered];
  }

  isPopup(): boolean {
    return true;
  }

  isCancelAfterEnd(): boolean {
    return !this.chosen;
  }

  protected label(row: Choice): string {
    return String(row[this.params.propertyRendered] ?? '');
  }

  protected updateFilter(text: string | undefined): void {
    this.text.set(text);
    this.isInList.set(false);
    this.selected.set(text ? 0 : -1);
  }

  protected onKeydown(event: KeyboardEvent): void {
    event.stopPropagation();
    if (event.key === 'Escape') this.end(undefined);
    else if (event.key === 'Enter' || event.key === 'Tab') this.rowConfirmed();
    else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') this.navigateGrid(event.key === 'ArrowUp' ? -1 : 1);
    else return;
    event.preventDefault();
  }

  /** Without a row the cell keeps its value. */
  protected end(row: Choice | undefined): void {
    this.chosen = row;
    this.params.stopEditing(true);
  }

  private rowConfirmed(): void {
    const isEmptied = this.text() === '' && !this.isInList();
    this.end(isEmptied ? { [this.params.propertyRendered]: '' } : this.rows()[this.selected()]);
  }

  /** Either arrow enters the list at its first row; up from there is the box again. */
  private navigateGrid(step: number): void {
    const index = Math.min(this.isInList() ? this.selected() + step : 0, this.rows().length - 1);
    this.selected.set(index);
    this.isInList.set(index >= 0);
  }
}
