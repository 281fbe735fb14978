import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { AgGridAngular } from 'ag-grid-angular';
import type { CellValueChangedEvent, ColDef, GridApi, GridOptions, IRowNode } from 'ag-grid-community';
import { addIcons } from 'ionicons';
import { alertCircle } from 'ionicons/icons';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ScannerService } from '../../platform/scanner';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { CsvReader, type CsvRows } from '../csv';
import {
  AutoCompleteComponent,
  type AutoCompleteParams,
  GRID_MODULES,
  GRID_THEME,
  SimpleTooltipComponent,
} from '../grid';
import { PageBar } from '../page-parts';
import { SharedCommonModule } from '../shared';
import { isBlankRow, type Complaint, type SheetColumn, type SheetFault, type SheetRow } from './sheet-rules';

addIcons({ alertCircle });

const READ_ONLY = ['no', '_id'];
const TOLD_ROWS = 30;

const cellKey = (row: number | null | undefined, field: string | undefined) => `${row}:${field}`;

/**
 * The page of an import: a grid that is filled by hand or from a CSV file, and in which faults are marked and
 * corrected. What a file or a row must be like, and what becomes of it, is the business of the page around it.
 */
@Component({
  selector: 'sv-import-sheet',
  imports: [SharedCommonModule, AgGridAngular, CsvReader, PageBar],
  templateUrl: './import-sheet.html',
  styleUrl: './import-sheet.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ImportSheet {
  /** The group of the page's texts: `page_title`, `button`, `table`, `confirm`, and the keys of its complaints. */
  readonly texts = input.required<string>();
  readonly heading = input.required<string>();
  readonly subtitle = input.required<string>();
  /** Where the way back leads. */
  readonly back = input.required<string>();
  readonly columns = input.required<readonly SheetColumn[]>();
  /** Blank rows fill the grid up to so many. */
  readonly minRows = input.required<number>();
  readonly isBusy = input(false);

  /** A chosen file has been split into its rows. The busy sign is off again. */
  readonly fileRead = output<CsvRows>();
  /** The main button was pressed; a cell that was being edited has taken its text. */
  readonly send = output();
  readonly templateAsked = output();

  protected readonly spinner = inject(SpinnerService);
  protected readonly toast = inject(ToastService);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly reader = viewChild.required(CsvReader);

  protected readonly modules = GRID_MODULES;
  protected readonly maxFileSize = 5 * 1024 * 1024;
  protected readonly options: GridOptions<SheetRow> = {
    theme: GRID_THEME.withParams({ cellHorizontalPadding: 8, columnBorder: true, wrapperBorder: false }),
    defaultColDef: { cellDataType: false, sortable: false, wrapHeaderText: true, autoHeaderHeight: true },
    localeText: { noRowsToShow: 'ไม่พบข้อมูล', loadingOoo: 'โปรดรอสักครู่...' },
    suppressMovableColumns: true,
    enterNavigatesVerticallyAfterEdit: true,
    animateRows: false,
    rowBuffer: 20,
    tooltipShowDelay: 500,
    tooltipHideDelay: 30_000,
    tooltipMouseTrack: true,
  };
  protected readonly columnDefs = computed(() => this.columns().map(column => this.columnDef(column)));
  protected readonly rowData = linkedSignal(() => this.padded([]));
  protected readonly faults = signal<readonly SheetFault[]>([]);
  /** The place among the faults of the one that the summary spells out. */
  protected readonly shown = signal(0);
  protected api: GridApi<SheetRow> | undefined;

  // Of two faults of one cell the first is told.
  private readonly marks = computed(
    () => new Map([...this.faults()].reverse().map(fault => [cellKey(fault.row, fault.field), fault])),
  );
  private isReading = false;
  private isEdited = false;

  constructor() {
    const scans = inject(ScannerService).undoScans(() => this.rememberCell());
    inject(DestroyRef).onDestroy(() => {
      scans.unsubscribe();
      if (this.isReading) this.spinner.hide();
    });
  }

  /** Every row as it stands now, the blank ones too. */
  rows(): SheetRow[] {
    return this.rowData().map(row => ({ ...row }));
  }

  /** Whether work by hand would be lost with the page. A file can be chosen again. */
  hasEdits(): boolean {
    this.api?.stopEditing();
    return this.isEdited && !this.rowData().every(isBlankRow);
  }

  load(rows: readonly SheetRow[]): void {
    this.api?.stopEditing(true);
    this.isEdited = false;
    this.faults.set([]);
    this.rowData.set(this.padded(rows));
    this.api?.ensureIndexVisible(0);
  }

  /** Marks the cells, sums the faults up and goes to the first. An empty list takes the marks away. */
  mark(faults: readonly SheetFault[]): void {
    this.faults.set(faults);
    this.api?.refreshCells({ force: true });
    this.goTo(0);
  }

  /** Says why a file or the grid was refused: an alert for the keys under "alert", a toast for the others. */
  async refuse(complaint: Complaint): Promise<void> {
    const { advice, otherRows = [] } = complaint;
    const rows = otherRows.slice(0, TOLD_ROWS).join(', ') + (otherRows.length > TOLD_ROWS ? ', …' : '');
    const others = rows && this.i18n.text('csv_reader.faults.other_rows', { count: otherRows.length, rows });
    const message = [this.say(complaint), advice && this.say({ key: advice }), others].filter(Boolean).join('\n');
    await (complaint.key.startsWith('alert.') ? this.alerts.danger(message) : this.toast.danger(message));
  }

  /** Asks whether so many records are to be added and changed. `note` is the key of a closing remark. */
  confirm(added: number, changed: number, note?: string): Promise<boolean> {
    const count = (kind: string, value: number) =>
      this.say({ key: value ? `confirm.${kind}` : `confirm.no_${kind}`, values: { value } });
    const counts = [count('new', added), count('update', changed)];
    if (changed) counts.reverse();
    const message = `${counts.join(', ')} ${note ? this.say({ key: note }) : ''}`.trim();
    return this.alerts.ask({ header: 'confirm', message, submit: this.say({ key: 'confirm.submit' }) });
  }

  say({ key, values }: Complaint): string {
    return this.i18n.text(`${this.texts()}.${key}`, values);
  }

  protected onBeforeRead(): void {
    this.isReading = true;
    this.spinner.show();
  }

  protected onRead(rows: CsvRows): void {
    this.isReading = false;
    this.spinner.hide();
    this.reader().clear();
    this.fileRead.emit(rows);
  }

  protected onSend(): void {
    this.api?.stopEditing();
    this.send.emit();
  }

  /** A corrected cell loses its mark; whether it is right now shows at the next try. */
  protected onEdited({ node, colDef }: CellValueChangedEvent<SheetRow>): void {
    if (!this.faultOf(node, colDef.field)) return;
    const isOther = ({ row, field }: SheetFault) => row !== node.rowIndex || field !== colDef.field;
    const before = this.faults().slice(0, this.shown()).filter(isOther).length;
    this.faults.update(faults => faults.filter(isOther));
    this.shown.set(before < this.faults().length ? before : 0);
    this.api?.refreshCells({ rowNodes: [node], force: true });
  }

  protected goTo(place: number): void {
    this.shown.set(place % this.faults().length || 0);
    const fault = this.faults()[this.shown()];
    if (!fault || !this.api) return;
    this.api.ensureIndexVisible(fault.row, 'middle');
    this.api.ensureColumnVisible(fault.field, 'middle');
    this.api.setFocusedCell(fault.row, fault.field);
  }

  /** A scanner's first key opens the cell that has the cursor, and types over what it holds. */
  private rememberCell(): ((code: string) => void) | undefined {
    const { api } = this;
    const cell = api?.getFocusedCell();
    if (!api || !cell || !this.host.querySelector('ag-grid-angular:focus-within')) return undefined;
    const field = cell.column.getColId();
    const wasOpen = api.getEditingCells().length > 0;
    const takesScans = this.columns().some(column => column.field === field && column.takesScans) && !this.isBusy();
    return code => {
      if (wasOpen && !takesScans) return;
      api.stopEditing(true);
      if (takesScans) api.getDisplayedRowAtIndex(cell.rowIndex)?.setDataValue(field, code);
      api.setFocusedCell(cell.rowIndex, field);
    };
  }

  private faultOf(node: IRowNode | undefined, field: string | undefined): SheetFault | undefined {
    return this.marks().get(cellKey(node?.rowIndex, field));
  }

  private padded(rows: readonly SheetRow[]): SheetRow[] {
    return Array.from({ length: Math.max(rows.length, this.minRows()) }, (_, index) => ({ ...rows[index] }));
  }

  private columnDef({ field, header, width, align, choices }: SheetColumn): ColDef<SheetRow> {
    const isReadOnly = READ_ONLY.includes(field);
    const title = this.say({ key: `table.${field}` });
    const column: ColDef<SheetRow> = {
      field,
      headerName: title.endsWith(`.table.${field}`) ? header : title,
      initialWidth: width,
      resizable: field !== 'no',
      initialPinned: field === 'no',
      editable: () => !isReadOnly && !this.isBusy(),
      cellClass: [align ?? 'left', isReadOnly ? 'read-only' : 'editable'],
      headerClass: align,
      cellClassRules: { 'sv-faulty': ({ node }) => !!this.faultOf(node, field) },
      valueSetter: ({ data, newValue }) => {
        const text = String(newValue ?? '');
        if (text === (data[field] ?? '')) return false;
        data[field] = text;
        return (this.isEdited = true);
      },
      tooltipValueGetter: ({ node }) => {
        const fault = this.faultOf(node, field);
        return fault && this.say(fault);
      },
    };
    if (field === '_id')
      return { ...column, tooltipValueGetter: ({ data }) => data?.['_id'], tooltipComponent: SimpleTooltipComponent };
    if (!choices) return column;
    const cellEditorParams: AutoCompleteParams = {
      rowData: choices.map(choice => ({ [field]: choice })),
      columnDefs: [{ field, headerName: header }],
      propertyRendered: field,
    };
    return { ...column, cellEditor: AutoCompleteComponent, cellEditorPopup: true, cellEditorParams };
  }
}
