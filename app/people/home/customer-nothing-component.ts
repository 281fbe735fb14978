/*
 * Shows the cards of the customer tasks or, in select mode, a panel that deletes the customers
 * ticked in the list. The mode and the ticks live in CustomerPicking, which the customer page
 * provides, so the list beside this component reacts to the same state. The remove card turns the
 * mode on; going back, finishing a deletion or leaving turns it off and clears the ticks.
 */
import { ChangeDetectionStrategy, Component, inject, type OnDestroy } from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { archiveOutline } from 'ionicons/icons';
import { AlertServices } from '../../platform/alerts';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { CustomerServices } from '../../services/people';
import { CustomerActions } from '../../store';
import { NavCardComponent } from '../../widgets/navigation-cards';
import { Saving } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CustomerPicking } from '../list/customer-picking';
import { CUSTOMERS, type Person } from '../party-kinds';
import { taskCard } from './task-cards';

addIcons({ archiveOutline });

/** The tasks that are shown while no customer is open. Deleting several customers happens here. */
@Component({
  selector: 'sv-customer-nothing-component',
  imports: [SharedCommonModule, NavCardComponent],
  template: `
    @if (picking.isSelectMode()) {
      <div class="sv-empty">
        <ion-icon name="archive-outline" aria-hidden="true" />
        <p>{{ 'database.customer.nothing.remove_customer_description' | translate }}</p>
        <ion-button color="danger" [disabled]="saving.isBusy()" (click)="deleteCustomers()">
          {{ 'database.customer.nothing.button.remove_customer_submit' | translate }}
        </ion-button>
        <ion-button fill="clear" (click)="picking.selectMode(false)">
          {{ 'database.customer.nothing.button.back' | translate }}
        </ion-button>
      </div>
    } @else {
      <div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators" /></div>
    }
  `,
  styleUrl: '../../widgets/page-parts/columns.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerNothingComponent implements OnDestroy {
  private readonly alerts = inject(AlertServices);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly spinner = inject(SpinnerService);
  private readonly store = inject(Store);
  /**
   * Needs i18n to be set already and is itself needed by navigators, so these fields must keep
   * their order.
   */
  private readonly card = taskCard.bind(null, this.i18n, CUSTOMERS);

  protected readonly picking = inject(CustomerPicking);
  protected readonly saving = new Saving();
  /**
   * The remove card is given a function where the others are given a page, so it switches the mode
   * in place without navigating.
   */
  protected readonly navigators = [
    [
      this.card('add_new_customer', 'create'),
      this.card('import_customer', 'import'),
      this.card('export_customer', 'export'),
      this.card('remove_customer', () => this.picking.selectMode(true)),
    ],
    [this.card('history_report', 'report')],
  ];

  ngOnDestroy(): void {
    // Without this the list would go on ticking customers instead of opening them after this
    // component has gone.
    this.picking.selectMode(false);
  }

  protected deleteCustomers(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      // Read once, before the question is asked: the loop below works through this array and not
      // through whatever is ticked by then.
      const picked = this.picking.selectedCustomers();
      if (!picked.length) return this.saving.refuse('database.customer.nothing.toast.min');
      const message = this.i18n.text('database.customer.nothing.alert.message');
      const submit = this.i18n.text('database.customer.nothing.alert.submit');
      // Declining leaves the mode and the ticks as they are, so the user can correct the choice
      // and submit again.
      if (!(await this.alerts.ask({ message, submit, danger: true }))) return;

      // Splits the picked customers by outcome. If three are picked and the second can't be
      // deleted, deleted holds two, failed holds one, and both parts below run.
      const [deleted, failed]: Person[][] = [[], []];
      await this.spinner.during(async () => {
        // One deletion is awaited before the next starts. A falsy result puts the customer among
        // the failed and the loop goes on.
        for (const customer of picked)
          ((await this.customers.deleteCustomer(customer._id)) ? deleted : failed).push(customer);
      });
      // The store hears of the deletions in one action, with the ids of those that succeeded, and
      // of nothing when none did.
      if (deleted.length)
        this.store.dispatch(CustomerActions.deletedCustomer({ customer: deleted.map(({ _id }) => _id) }));
      // This clears the ticks of the failed customers too, which is why their names are taken from
      // the local array afterwards.
      this.picking.selectMode(false);
      if (!failed.length) return this.saving.succeed('customer.toast.cancelled_success');
      const value = failed.map(({ name }) => name).join(', ');
      await this.alerts.error(this.i18n.text('database.customer.nothing.alert.not_deleted', { value }));
    });
  }
}
