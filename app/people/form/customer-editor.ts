/*
 * Creates and edits customers through the shared CustomerForm, supplying the steps that
 * PartyEditor calls while saving. The two ways of storing differ: a new customer is requested
 * through a store action and its answer awaited, while a change goes straight to the service and
 * is then announced to the store. Either step reports failure by giving no id.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, viewChild } from '@angular/core';
import type { IdentifyingField } from '../../../contracts/rules';
import { I18nService } from '../../platform/texts';
import { CustomerServices } from '../../services/people';
import { CustomerActions, Requests } from '../../store';
import { CustomerForm, type CustomerValues } from '../../widgets/customer-form';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CUSTOMERS } from '../party-kinds';
import { PersonState } from '../view/person-state';
import { PartyEditor, type Change } from './party-editor';

/**
 * The `branchName` entry is no identifying field; it replaces the others when the customer has a
 * branch.
 */
const DUPLICATES: Record<IdentifyingField | 'branchName', string> = {
  name: 'customer.form.toast.already_exist_customer_name',
  phoneNumber: 'customer.form.toast.already_exist_phone_number',
  email: 'customer.form.toast.already_exist_email',
  taxId: 'customer.form.toast.already_exist_tax_id',
  branchName: 'customer.form.toast.already_exist_branch',
};

@Directive()
abstract class CustomerEditor extends PartyEditor<CustomerValues> {
  private readonly form = viewChild.required(CustomerForm);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly requests = inject(Requests);

  constructor() {
    super(CUSTOMERS);
  }

  protected entered(): CustomerValues | undefined {
    return this.form().invalid() ? undefined : this.form().getData();
  }

  protected findDuplicate(exceptId?: string) {
    return this.form().invalidExistCustomer(exceptId);
  }

  protected invalidText(): string {
    return this.i18n.text('customer.form.toast.invalid');
  }

  /**
   * The value that clashed fills the placeholder: for a duplicate email without a branch, the
   * email text is shown with that email as `name`.
   */
  protected duplicateText(field: IdentifyingField, values: CustomerValues): string {
    return this.i18n.text(DUPLICATES[values.branchName ? 'branchName' : field], { name: values[field] });
  }

  protected async create(customer: CustomerValues): Promise<string | undefined> {
    // The allergies are not part of the customer's values, so they are read from the form and
    // travel beside them in the same request.
    const request = CustomerActions.createCustomer({ customer, drugAllergy: this.form().getDrugAllergyValue() });
    const saved = await this.requests.ask(request, CustomerActions.createdCustomer);
    // A failed request and an answer without a customer both give undefined, which the base
    // reports as a failed save; the form's entries then stay guarded as unsaved.
    return saved.ok ? saved.answer.newCustomer?._id : undefined;
  }

  protected async update(id: string, change: Change<CustomerValues>): Promise<string | undefined> {
    const customer = await this.customers.updateCustomer(id, change);
    // Without a returned customer nothing is dispatched, so the store keeps its old record, and
    // the missing id makes the base report a failure.
    if (customer) this.store.dispatch(CustomerActions.updatedCustomer({ customer }));
    return customer?._id;
  }
}

@Component({
  selector: 'sv-customer-create-component',
  imports: [SharedCommonModule, CustomerForm, PageBar, PersonState],
  templateUrl: './customer-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerCreateComponent extends CustomerEditor {}

@Component({
  selector: 'sv-customer-edit',
  imports: [SharedCommonModule, CustomerForm, PageBar, PersonState],
  templateUrl: './customer-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerEdit extends CustomerEditor {}
