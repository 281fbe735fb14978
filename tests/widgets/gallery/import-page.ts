/*
 * Shows the CSV reader beside a grid whose unit cell is edited from a list. Rows that the reader
 * submits are cut down to a summary in `read`, its warnings and errors both end in `message`, and
 * the output element writes the two as JSON for the tests.
 */
import { JsonPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { AgGridAngular } from 'ag-grid-angular';
import type { ColDef } from 'ag-grid-community';
import { CsvReader, type CsvRows } from '../../../app/widgets/csv';
import {
  AutoCompleteComponent,
  type AutoCompleteParams,
  GRID_MODULES,
  GRID_THEME,
  SimpleTooltipComponent,
} from '../../../app/widgets/grid';

/**
 * Two units begin with "Box", the longer one first, so typing "b" leaves a choice to be made with
 * the arrow keys.
 */
const units: AutoCompleteParams = {
  rowData: ['Box of 10', 'Box', 'Vial', 'แผง', 'ขวด'].map(name => ({ name })),
  columnDefs: [{ field: 'name', headerName: 'หน่วยนับ' }],
  propertyRendered: 'name',
};

/**
 * A warning arrives as a string, an error as an object with a message. A good file does not empty
 * `message`, so an earlier complaint stays until the page is loaded anew.
 */
@Component({
  selector: 'sv-import-page',
  imports: [AgGridAngular, CsvReader, JsonPipe],
  template: `
    <button type="button" class="sv-chip" (click)="reader.trigger()">Choose</button>
    <sv-csv-reader
      #reader
      [maxFileSize]="5242880"
      (onSubmit)="take($event); reader.clear()"
      (onWarning)="message.set($event)"
      (onError)="message.set($event.message)"
    />
    <ag-grid-angular
      style="height: 360px"
      [modules]="modules"
      [theme]="theme"
      [components]="components"
      [columnDefs]="columns"
      [rowData]="products"
      [tooltipShowDelay]="200"
    />
    <output id="state">{{ { read: read(), message: message() } | json }}</output>
  `,
  host: { class: 'sv-scroll sv-body' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ImportPage {
  protected readonly modules = GRID_MODULES;
  protected readonly theme = GRID_THEME;
  /**
   * The key is the name by which the unit column asks for its editor.
   */
  protected readonly components = { autoComplete: AutoCompleteComponent };
  protected readonly columns: ColDef[] = [
    { field: 'name', headerName: 'ชื่อสินค้า', tooltipField: '_id', tooltipComponent: SimpleTooltipComponent },
    { field: 'unit', editable: true, cellEditor: 'autoComplete', cellEditorParams: units, cellEditorPopup: true },
  ];
  protected readonly products = [{ _id: 'items:<i>1</i>', name: 'พาราเซตามอล', unit: 'Box' }];
  protected readonly read = signal<object | null>(null);
  protected readonly message = signal('');

  /**
   * Keeps the count and the two end rows, as a large file would otherwise be written whole into
   * the page.
   */
  protected take(rows: CsvRows): void {
    this.read.set({ count: rows.length, first: rows[0], last: rows.at(-1) });
  }
}
