/*
 * Supplies the customer's part of the saving that `CreateDialog` runs. The form's values and the
 * allergy travel as one entry through `submit`, and `save` parts them again for the store action.
 * The record comes back in the answering action, not from a service call.
 */
import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import type { Customer } from '../../core/records';
import { AppServices } from '../../platform/host';
import { CustomerActions, Requests } from '../../store';
import { type AllergyEntry, CustomerForm, type CustomerValues } from '../customer-form';
import { DialogFrame } from '../party-parts';
import { SharedCommonModule } from '../shared';
import { CreateDialog } from './create-dialog';

type NewCustomer = CustomerValues & { drugAllergy: AllergyEntry | null };

/** Closes with `customer`, the stored record; his first allergy is stored in the same transaction. */
@Component({
  selector: 'sv-customer-create-modal',
  imports: [CustomerForm, DialogFrame, SharedCommonModule],
  templateUrl: './customer-create-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerCreateModal extends CreateDialog<NewCustomer> {
  protected readonly kind = 'customer';
  protected readonly texts = { group: 'customer.form.toast', invalid: 'invalid', failed: 'unknown' };
  private readonly form = viewChild.required(CustomerForm);
  private readonly app = inject(AppServices);
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);

  protected entered(): NewCustomer | undefined {
    const form = this.form();
    return form.invalid() ? undefined : { ...form.getData(), drugAllergy: form.getDrugAllergyValue() };
  }

  protected findDuplicate() {
    return this.form().invalidExistCustomer();
  }

  /**
   * The allergy is taken out here so that it goes beside the customer and doesn't become a field
   * of the record.
   */
  protected async save({ drugAllergy, ...values }: NewCustomer): Promise<Customer | null> {
    const { branch, user } = this.app;
    // Branch and user come from the app's current state and override fields of the same name in
    // the form. Where either is missing, its id and name are empty strings.
    const customer = {
      ...values,
      branch: { _id: branch?._id ?? '', branchName: branch?.name ?? '' },
      user: { _id: user?._id ?? '', name: user?.name ?? '' },
    };
    // Dispatched before the outcome is known, so a failed save has reset the customers too.
    this.store.dispatch(CustomerActions.resetCustomers());
    const saved = await this.requests.ask(
      CustomerActions.createCustomer({ customer, drugAllergy }),
      CustomerActions.createdCustomer,
    );
    // Null makes `submit` show the `failed` text and leave the dialog open for another try.
    return saved.ok ? saved.answer.newCustomer : null;
  }
}
