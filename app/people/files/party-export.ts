/*
 * Offers a checkbox for each customer or contact type and saves the people of the ticked types as
 * a CSV file. The abstract base builds the boxes and runs the export; each page hands it a kind
 * and a list of types, and supplies the file's text through fileOf. An undefined text means that
 * nobody matched, and is refused instead of saved.
 */
import { ChangeDetectionStrategy, Component, Directive, inject } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CUSTOMER_TYPES } from '../../core/records';
import { I18nService } from '../../platform/texts';
import { ContactServices, CustomerServices } from '../../services/people';
import { exportFileName, saveCsv } from '../../widgets/csv';
import { PageBar, Saving } from '../../widgets/page-parts';
import { CheckboxGrid, type Checkbox } from '../../widgets/selectors';
import { SharedCommonModule } from '../../widgets/shared';
import { CONTACTS, CUSTOMERS, type PartyKind } from '../party-kinds';
import { CONTACT_TYPES, contactFile, customerFile, type Translate } from './party-csv';

/** Saves the customers or contacts of the ticked types as a CSV file. */
@Directive({ host: { class: 'sv-page' } })
abstract class PartyExport {
  protected readonly texts: string;
  protected readonly boxes: (Checkbox & { value: string })[];
  protected readonly saving = new Saving();
  private readonly i18n = inject(I18nService);

  /* eslint-disable @angular-eslint/prefer-inject -- each page hands over its own kind and types */
  protected constructor(
    protected readonly kind: PartyKind,
    types: readonly { name: string; value: string }[],
  ) {
    this.texts = `database.${kind.name}.export_${kind.collection}`;
    // All types start ticked, and a reset ticks them again. The names are translated once, when
    // the page is built; the export goes by `value`.
    this.boxes = types.map(({ name, value }) => ({
      value,
      name: this.i18n.text(name),
      control: new FormControl(true, { nonNullable: true }),
    }));
  }
  /* eslint-enable @angular-eslint/prefer-inject */

  /** Nothing when nobody is of these types. */
  protected abstract fileOf(types: string[], text: Translate): Promise<string | undefined>;

  protected submit(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      const types = this.boxes.filter(({ control }) => control.value).map(({ value }) => value);
      // Checked before fileOf, so nothing is fetched when no box is ticked.
      if (!types.length) return this.saving.refuse(`${this.texts}.toast.invalid_${this.kind.name}_type`);
      const file = await this.fileOf(types, key => this.i18n.text(key));
      if (!file) return this.saving.refuse(`${this.texts}.toast.not_found_${this.kind.name}`);
      saveCsv(exportFileName(new Date()), file);
      await this.saving.succeed(`${this.texts}.toast.success`);
    });
  }
}

@Component({
  selector: 'sv-export-customers-component',
  imports: [SharedCommonModule, CheckboxGrid, PageBar],
  templateUrl: './party-export.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExportCustomersComponent extends PartyExport {
  private readonly customers = inject(CustomerServices);

  constructor() {
    // The base constructor must not call fileOf: `customers` is set only after super returns.
    super(CUSTOMERS, CUSTOMER_TYPES);
  }

  /**
   * A customer without a type counts as WALK_IN and is exported when that type is ticked. One
   * without a name is left out.
   */
  protected async fileOf(types: string[], text: Translate): Promise<string | undefined> {
    return customerFile(await this.customers.getCustomersByCharIndex(), types, text);
  }
}

@Component({
  selector: 'sv-export-contacts-component',
  imports: [SharedCommonModule, CheckboxGrid, PageBar],
  templateUrl: './party-export.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExportContactsComponent extends PartyExport {
  private readonly contacts = inject(ContactServices);

  constructor() {
    super(CONTACTS, CONTACT_TYPES);
  }

  /**
   * A contact may fit several types but is written once, under the first that fits. One with a
   * pharmacistName and the contactType `branch` is exported when either box is ticked, and appears
   * as a pharmacist.
   */
  protected async fileOf(types: string[], text: Translate): Promise<string | undefined> {
    return contactFile(await this.contacts.getContacts(), types, text);
  }
}
