/*
 * Fills a grid with customers, from a CSV file or by hand, and stores them in one go. A read file
 * passes through readCustomerFile, which yields either rows for the sheet or a complaint for it.
 * On sending, the sheet's rows are checked by customerFaults, split by customerRecords into new
 * and changed ones, and after a confirmation handed to the customer service. Both paths fetch the
 * stored customers anew, because the outcome for a cell depends on what is stored at that moment.
 */
import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { CUSTOMER_TYPES } from '../../core/records';
import { AlertServices } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { I18nService, TranslationTables, textOf, type LanguageCode } from '../../platform/texts';
import { CustomerServices } from '../../services/people';
import { CustomerActions } from '../../store';
import { saveCsv, type CsvRows } from '../../widgets/csv';
import { ImportSheet, type SheetColumn } from '../../widgets/import-sheet';
import { Saving } from '../../widgets/page-parts';
import { recordedBy } from '../form/party-rules';
import { CUSTOMERS } from '../party-kinds';
import { MAX_CUSTOMERS, customerFaults, customerRecords, readCustomerFile, type Known } from './customer-rows';
import { CUSTOMER_CSV_COLUMNS, customerTemplate, type Translate } from './party-csv';

/**
 * A type cell is compared with its name in both of these, so a file exported under one page
 * language can be read under the other.
 */
const LANGUAGES: LanguageCode[] = ['th-TH', 'en-US'];
const WIDTHS: Partial<Record<string, number>> = { _id: 120, name: 240 };

/** Adds and changes many customers at once, from a file or as typed into the grid. */
@Component({
  selector: 'sv-import-customers-component',
  imports: [ImportSheet, TranslatePipe],
  template: `
    <sv-import-sheet
      texts="database.customer.import_customers"
      [heading]="'database.customer.import_customers.form_title' | translate"
      [subtitle]="'database.customer.import_customers.form_subtitle' | translate: { value: maxCustomers }"
      [back]="back"
      [columns]="columns"
      [minRows]="40"
      [isBusy]="saving.isBusy()"
      (fileRead)="onCSVReaderSubmit($event)"
      (send)="submit()"
      (templateAsked)="downloadTemplate()"
    />
  `,
  styles: 'sv-import-sheet { min-height: 0 }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ImportCustomersComponent {
  private readonly alerts = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly store = inject(Store);
  private readonly sheet = viewChild.required(ImportSheet);
  /**
   * An arrow function, so that it can be handed on as a Translate without losing `this`. The
   * columns below call it while the fields are being set, so it and i18n must stay above them.
   */
  private readonly text = (key: string) => this.i18n.text(key);

  protected readonly back = CUSTOMERS.address;
  protected readonly maxCustomers = MAX_CUSTOMERS;
  protected readonly saving = new Saving();
  /**
   * `no` is no customer field and is never stored. In a read file it counts from the header as 0,
   * so the first row below the header shows 1. The choices hold translated names, not stored
   * values; customerRecords turns them back.
   */
  protected readonly columns: SheetColumn[] = [
    { field: 'no', header: 'ลำดับ', width: 60, align: 'centre' },
    ...Object.entries(CUSTOMER_CSV_COLUMNS).map(([field, header]) => ({
      field,
      header,
      width: WIDTHS[field] ?? 160,
      choices: field === 'customerType' ? CUSTOMER_TYPES.map(({ name }) => this.text(name)) : undefined,
    })),
  ];

  constructor() {
    this.app.view = 'import-customer';
  }

  protected downloadTemplate(): void {
    saveCsv('sample_customer_data.csv', customerTemplate());
  }

  protected onCSVReaderSubmit(file: CsvRows): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      const read = readCustomerFile(file, await this.languages(), await this.known());
      // A complaint is a plain object, so being an array is what tells success apart. The refusal
      // is not awaited, and the task ends without it.
      if (Array.isArray(read)) this.sheet().load(read);
      else void this.sheet().refuse(read);
    });
  }

  protected submit(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      const sheet = this.sheet();
      const rows = sheet.rows();
      const known = await this.known();
      const faults = customerFaults(rows, known);
      // Runs before the check below, so the sheet also receives the empty list once no faults
      // remain.
      sheet.mark(faults);
      if (faults.length) return;
      // One time serves the whole batch; the place in the grid keeps the ids apart. The row at
      // index 7 gets an id ending in `:0007`.
      const { added, changed } = customerRecords(rows, this.text, known, new Date().toISOString());
      // Each named row lands in one of the two lists, even a known one without differences, so
      // both are empty only when no row has a name.
      if (!added.length && !changed.length) return sheet.refuse({ key: 'toast.notFoundCustomers' });
      if (!(await sheet.confirm(added.length, changed.length))) return;

      // Only new records get these fields; a change carries just its id and the cells that differ.
      const stamped = added.map(customer => ({ ...customer, ...recordedBy(this.app) }));
      const stored = await this.customers.importCustomers(stamped, changed, !this.auth.user?.isAnonymous);
      if (stored.length) {
        this.store.dispatch(CustomerActions.createdCustomers());
        await this.saving.succeed('database.customer.import_customers.toast.success', CUSTOMERS.address);
      }
      // New rows have no `_id` and are left out. If rows A and B were to be changed and only A
      // comes back, B is named here, even after the success message. The quotes keep `value` from
      // being empty when a missing row has no name.
      const missing = rows.filter(({ _id }) => _id && !stored.some(customer => customer._id === _id));
      const value = missing.map(({ name }) => `"${name}"`).join(', ');
      if (value) await this.alerts.tell(sheet.say({ key: 'toast.notFoundCustomersToUpdate', values: { value } }));
    });
  }

  private async known(): Promise<Known> {
    return new Map((await this.customers.getCustomersByCharIndex()).map(customer => [customer._id, customer]));
  }

  /** That of the pages first. A file may have been exported in another. */
  private async languages(): Promise<Translate[]> {
    const tables = await Promise.all(LANGUAGES.map(code => TranslationTables.table(code)));
    // The order matters: readCustomerFile writes the recognised type with the first entry. That is
    // the text the grid's choices use and the one submit looks up again; a name in another
    // language would be stored as WALK_IN.
    return [this.text, ...tables.map(table => (key: string) => textOf(table, key))];
  }
}
