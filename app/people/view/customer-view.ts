/*
 * Shows a customer under tabs, with the open tab kept in the address and not in the component.
 * Choosing a tab navigates, the route parameter changes, and `currentSegment` follows from it.
 * Editing goes through the same navigation helper, while adding a drug allergy is passed on to the
 * allergy component in the view.
 */
import { ChangeDetectionStrategy, Component, computed, inject, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { AppServices } from '../../platform/host';
import { Rights } from '../../store';
import { routeParameter } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CustomerDrugAllergy } from '../allergies/customer-drug-allergy';
import { CUSTOMERS, routedPerson } from '../party-kinds';
import { CustomerHistories } from './customer-histories';
import { PartyInformation } from './party-information';
import { PersonBar } from './person-bar';
import { PersonState } from './person-state';

/**
 * The slugs are part of the address, and the first entry is the one opened when the address names
 * no known tab.
 */
const TABS = [
  { slug: 'information', name: 'database.customer.view.segment_information' },
  { slug: 'drug_allergy', name: 'database.customer.view.segment_drug_allergy' },
  { slug: 'histories', name: 'database.customer.view.segment_history' },
];

/** The customer that the address names, one tab at a time. */
@Component({
  selector: 'sv-customer-view',
  imports: [SharedCommonModule, CustomerDrugAllergy, CustomerHistories, PartyInformation, PersonBar, PersonState],
  templateUrl: './customer-view.html',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerView {
  private readonly router = inject(Router);
  private readonly tabSlug = routeParameter('tabSlug');
  private readonly allergies = viewChild(CustomerDrugAllergy);

  protected readonly kind = CUSTOMERS;
  protected readonly tabs = TABS;
  protected readonly app = inject(AppServices);
  protected readonly rights = inject(Rights);
  protected readonly routed = routedPerson(CUSTOMERS);
  /**
   * An absent or unknown slug falls back to "information", so the result is always one of the
   * slugs in `TABS`.
   */
  protected readonly currentSegment = computed(
    () => (TABS.find(({ slug }) => slug === this.tabSlug()) ?? TABS[0]).slug,
  );

  protected onTabChange(slug: string): void {
    this.open(`view/${this.routed.id}/${slug}`);
  }

  protected editCustomer(): void {
    this.open(`edit/${this.routed.id}`);
  }

  protected addNewDrugAllergy(): void {
    // The query has a result only while the allergy component is rendered; otherwise this does
    // nothing.
    void this.allergies()?.openDrugAllergyModal();
  }

  private open(page: string): void {
    // Replacing the entry keeps tab changes out of the browser history, so one step back leaves
    // the customer instead of walking through the tabs.
    void this.router.navigateByUrl(`${CUSTOMERS.address}/${page}`, { replaceUrl: true });
  }
}
