/*
 * Leads product rows through two stages, filling the grid and sending it. A file is refused with a
 * single complaint, or loaded into the sheet once its names are compared with the stored ones.
 * Sending starts again from the sheet's current rows, since they may have been edited after
 * loading: it fetches the catalogue, marks faults, makes a plan and writes it after a
 * confirmation. The rows stay in the sheet, while the component keeps the category names and
 * whether an import has succeeded.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, signal, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { Logger } from '../../core/logger';
import { TREATMENT_CLASSES, ITEM_TYPES, UNIT_NAMES } from '../../core/records';
import { timeStamp } from '../../core/utils';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { SpinnerService } from '../../platform/spinner';
import { CategoryServices } from '../../services/categories';
import { InventoryActions } from '../../store';
import { saveCsv, type CsvRows } from '../../widgets/csv';
import { ImportSheet, isBlankRow, type Complaint, type SheetColumn } from '../../widgets/import-sheet';
import { Saving } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { MAX_ITEMS, readProductFile } from './import-file';
import { importFaults, prepareData, takenNames, type ImportPlan } from './import-plan';
import { IMPORT_ITEM_COLUMNS, ITEM_STATUSES, VAT_TYPES, WEIGHT_UNITS, nameOf } from './product-columns';
import { ProductFiles } from './product-files';
import { templateFile } from './sample-item-rows';

const ONLY_ONLINE = 'การนำเข้าข้อมูลต้องอยู่ในโหมดออนไลน์เท่านั้น';
/** Of the names that are taken, so many are told. */
const TOLD_NAMES = 5;

/**
 * Entries without a name are left out, as flatMap drops the empty array that stands in for them.
 */
const namesOf = (entries: readonly { name?: string }[]) => entries.flatMap(({ name }) => name ?? []);

/** Adds and changes products by the thousand, from a file or from what is typed into the grid. */
@Component({
  selector: 'sv-import-items-component',
  imports: [SharedCommonModule, ImportSheet],
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-import-sheet
      texts="inventory.import_item"
      back="/inventory"
      [heading]="'inventory.import_item.title' | translate"
      [subtitle]="'inventory.import_item.subtitle' | translate: { value: maxItems }"
      [columns]="columns()"
      [minRows]="20"
      [isBusy]="saving.isBusy()"
      (fileRead)="onCSVReaderSubmit($event)"
      (send)="submit()"
      (templateAsked)="downloadTemplate()"
    />
  `,
})
export class ImportItemsComponent {
  protected readonly maxItems = MAX_ITEMS;
  protected readonly saving = new Saving();
  /**
   * Worked out again when the category names arrive, so the grid can be shown before they are
   * read.
   */
  protected readonly columns = computed((): SheetColumn[] => {
    const choices: Partial<Record<string, string[]>> = {
      itemType: namesOf(ITEM_TYPES),
      status: namesOf(ITEM_STATUSES),
      vatType: namesOf(VAT_TYPES),
      unitName: namesOf(UNIT_NAMES),
      weightUnit: WEIGHT_UNITS.map(({ value }) => value),
      category: this.categoryNames(),
      treatmentClasses: namesOf(TREATMENT_CLASSES),
      dosageUnitName: namesOf(UNIT_NAMES),
    };
    // Fields without a list above get undefined as their choices.
    return IMPORT_ITEM_COLUMNS.map(column => ({ ...column, choices: choices[column.field] }));
  });

  private readonly sheet = viewChild.required(ImportSheet);
  private readonly categoryNames = signal<string[]>([]);
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly files = inject(ProductFiles);
  private readonly store = inject(Store);
  private readonly spinner = inject(SpinnerService);
  private readonly toast = inject(ToastService);
  private readonly alerts = inject(AlertServices);
  /**
   * Set only after a successful write. Until then edits in the sheet hold the user on the page.
   */
  private isImported = false;

  constructor() {
    const viewBefore = this.app.view;
    this.app.view = 'import-item';
    // The former view is put back only if nobody has set another one meanwhile. Otherwise a late
    // destroy would overwrite the next page's value.
    inject(DestroyRef).onDestroy(() => {
      if (this.app.view === 'import-item') this.app.view = viewBefore;
    });
    // A failure here is only logged: the category column then has an empty list of choices, and
    // the rest of the page works on.
    inject(CategoryServices)
      .getCategories()
      .then(categories => this.categoryNames.set(namesOf(categories)))
      .catch((error: unknown) => Logger.warn('categories not read', error));
  }

  canDeactivate(): boolean {
    return this.isImported || !this.sheet().hasEdits();
  }

  protected downloadTemplate(): void {
    saveCsv('sample_item_data.csv', templateFile());
  }

  protected onCSVReaderSubmit(file: CsvRows): Promise<void> {
    return this.saving.run('changeProducts', async () => {
      const rows = readProductFile(file);
      // An array is the rows, anything else is the complaint.
      if (!Array.isArray(rows)) return this.sheet().refuse(rows);
      // Names are compared before loading, so a file that would take another product's name never
      // reaches the grid. A row that carries the ID of the product with that name isn't counted.
      const taken = takenNames(rows, await this.spinner.during(() => this.files.itemsOf(rows)));
      if (taken.length) return this.sheet().refuse(this.namesTaken(taken.map(({ row }) => nameOf(rows[row]!))));
      this.sheet().load(rows);
    });
  }

  protected submit(): Promise<void> {
    return this.saving.run('changeProducts', async () => {
      // Comes before any reading, so a refused user causes no request for the catalogue.
      if (this.auth.user?.isAnonymous || this.app.appStage.stage !== 'online') return this.toast.danger(ONLY_ONLINE);
      const sheet = this.sheet();
      const rows = sheet.rows();
      const catalogue = await this.spinner.during(() => this.files.catalogueFor(rows));
      const faults = importFaults(rows, catalogue);
      // The sheet is told of an empty list too, not just of faults.
      sheet.mark(faults);
      if (faults.length) return;
      // The cell checks skip blank rows, so a grid with nothing in it has no faults and must be
      // stopped here.
      if (rows.every(isBlankRow)) return sheet.refuse({ key: 'toast.notFoundItems' });
      // One time serves the whole plan. It goes into the IDs of new products, where the row's
      // place tells them apart, as well as into their created and updated times.
      const plan = prepareData(rows, catalogue, timeStamp());
      if (await sheet.confirm(plan.created.length, plan.stored, 'confirm.exclude_unit'))
        await this.submitImportItems(plan);
    });
  }

  private async submitImportItems(plan: ImportPlan): Promise<void> {
    try {
      await this.spinner.during(tell =>
        this.files.import(plan, ({ collectionName, index, chunkData }) =>
          tell(`กำลังบันทึก ${collectionName}(${index + 1}/${chunkData.length})`),
        ),
      );
    } catch (error) {
      Logger.warn('products not imported', error);
      // Returning here leaves isImported false, so the edits in the grid still count as unsaved.
      return void this.alerts.error(this.sheet().say({ key: 'alert.notWritten' }));
    }
    // Must come before succeed, which is given the path to go to: canDeactivate would otherwise
    // still answer by the sheet's edits.
    this.isImported = true;
    this.store.dispatch(InventoryActions.createdItems());
    await this.saving.succeed('inventory.import_item.toast.success', '/inventory');
  }

  private namesTaken(names: readonly string[]): Complaint {
    // A product with several units has its name in several rows, so repeats are dropped before
    // counting.
    const told = [...new Set(names)];
    // splice cuts the list to its first five names and returns the rest. With eight names, five
    // stay in told and value is 3.
    const value = told.splice(TOLD_NAMES).length;
    if (value) told.push(this.sheet().say({ key: 'toast.invalidOtherItems', values: { value } }).trim());
    return { key: 'toast.exists', values: { value: told.join(', ') } };
  }
}
