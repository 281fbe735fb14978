/*
 * Reads the stored record by the customer's id and turns it into named groups of rows for the
 * template. The customer passed in fills the rows while that read runs, and also when it fails or
 * finds nothing.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WALK_IN } from '../../core/records';
import { CustomerTypeTextPipe } from '../../core/ui';
import { I18nService } from '../../platform/texts';
import { type CustomerRecord, CustomerServices } from '../../services/people';
import { Loading } from '../loading';
import { DialogFrame, PartyAvatar, type ShownParty } from '../party-parts';

/** Everything that is on file about a customer, to be read. */
@Component({
  selector: 'sv-customer-information-modal',
  imports: [DialogFrame, Loading, PartyAvatar, TranslatePipe],
  templateUrl: './customer-information-modal.html',
  styleUrl: './customer-dialogs.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerInformationModal {
  readonly customer = input.required<ShownParty>();

  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);

  /** The copy in a held receipt doesn't say who recorded the customer. */
  protected readonly stored = resource({
    // Without an `_id` this is undefined, which keeps the resource idle: the loader isn't called.
    params: () => this.customer()._id,
    // A failed read ends as null, so that `groups` falls back on the input instead of meeting a
    // resource in error.
    loader: ({ params: id }): Promise<CustomerRecord | null> => this.customers.getCustomer(id).catch(() => null),
  });

  protected readonly groups = computed(() => {
    // One record replaces the other whole; fields aren't merged.
    const shown: Omit<CustomerRecord, 'avatar'> = this.stored.value() ?? this.customer();
    const type = new CustomerTypeTextPipe().transform(shown.customerType || WALK_IN);
    const groups = {
      general: {
        customer_type: this.i18n.text(type),
        name: shown.name,
        phone_number: shown.phoneNumber,
        email: shown.email,
      },
      contact: {
        address: shown.address,
        province: shown.province,
        postal_code: shown.postalCode,
        tax_id: shown.taxId,
        branch: shown.branchName,
        branch_code: shown.branchCode,
      },
      remark: { remark: shown.remark },
      user: { user_name: shown.user?.name || 'เจ้าของบัญชี', branch_name: shown.branch?.branchName || 'สาขาหลัก' },
    };
    // `{ remark: { remark: 'x' } }` becomes `[{ name: 'remark', rows: [['remark', 'x']] }]`. Rows
    // keep the order written above, and empty ones stay in.
    return Object.entries(groups).map(([name, rows]) => ({ name, rows: Object.entries(rows) }));
  });
}
