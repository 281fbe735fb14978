import { Injectable, computed, inject, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import { CustomerActions, selectSelectedCustomers } from '../../store';
import type { Person } from '../party-kinds';

/** While a task beside the list wants customers, a click ticks one instead of opening it. */
@Injectable()
export class CustomerPicking {
  private readonly store = inject(Store);

  readonly isSelectMode = signal(false);
  /** In the order in which they were ticked. */
  readonly selectedCustomers = this.store.selectSignal(selectSelectedCustomers);
  readonly pickedIds = computed(() => new Set(this.selectedCustomers().map(({ _id }) => _id)));

  /** Either way nobody is ticked afterwards. */
  selectMode(isOn: boolean): void {
    this.store.dispatch(CustomerActions.resetSelectedCustomers());
    this.isSelectMode.set(isOn);
  }

  toggle(customer: Person): void {
    const isTicked = this.pickedIds().has(customer._id);
    this.store.dispatch(
      isTicked
        ? CustomerActions.removeSelectedCustomers({ customer })
        : CustomerActions.addSelectedCustomers({ customer, reset: false }),
    );
  }
}
