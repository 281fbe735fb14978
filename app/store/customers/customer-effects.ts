/*
 * Carries customer requests to CustomerServices and turns the results into the actions that the
 * reducer stores. The list and the histories also read the slice, one for the listed customers and
 * their paging, the other for the customer last asked for. The remark has an effect of its own
 * that dispatches nothing, since the reducer has already changed the row by then. The picker takes
 * its customers through customersOf.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { concatMap } from 'rxjs';
import type { Customer } from '../../core/records';
import { CustomerServices } from '../../services/people';
import { nextPeople, type PeopleSource } from '../contacts';
import { requestServer } from '../frame';
import { CustomerActions } from './customer-actions';
import { selectCustomerSlice } from './customer-slice';

export const customersOf = (services: CustomerServices): PeopleSource<Customer> => ({
  collection: 'customers',
  // Wrapped in arrow functions so that the service keeps its this when nextPeople calls them
  // without the object.
  byName: (letters, options) => services.getCustomersByCharIndex(letters, options),
  search: (text, options, listed) => services.findCustomersV1(text, options, listed),
});

@Injectable()
export class CustomerEffects {
  private readonly services = inject(CustomerServices);
  private readonly state = inject(Store).selectSignal(selectCustomerSlice);
  private readonly serve = requestServer();

  readonly histories = this.serve.read(CustomerActions.requestCustomerHistories, {
    code: '[132.001]',
    // The default applies only when customerId is undefined. After requestCustomer with id
    // 'customers:1', a request for histories without an id reads those of 'customers:1'.
    work: ({ customerId = this.state().customerId ?? '', branchId, date, limit, sort }) =>
      this.services.getCustomerHistoriesByOnline(customerId, branchId, date, limit, sort),
    answer: histories => CustomerActions.requestedCustomerHistories({ histories }),
  });

  readonly delete = this.serve.write(CustomerActions.deleteCustomer, {
    code: '[132.003]',
    // A null result becomes a rejection, so deletedCustomer isn't dispatched and the row isn't
    // marked as deleted.
    work: ({ customer }) => this.services.deleteCustomer(customer._id).then(required),
    answer: customer => CustomerActions.deletedCustomer({ customer }),
  });

  readonly create = this.serve.write(CustomerActions.createCustomer, {
    code: '[132.004]',
    // Unlike a deletion, a null result is passed on here: createdCustomer carries it to
    // newCustomer, where the page can see that nothing was stored.
    work: ({ customer, drugAllergy }) => this.services.createCustomer(customer, drugAllergy),
    answer: newCustomer => CustomerActions.createdCustomer({ newCustomer }),
  });

  readonly one = this.serve.read(CustomerActions.requestCustomer, {
    code: '[132.005]',
    work: ({ id }) => this.services.getCustomer(id),
    answer: customer => CustomerActions.requestedCustomer({ customer }),
  });

  readonly list = this.serve.read(CustomerActions.requestCustomers, {
    code: '[132.006]',
    endedBy: [CustomerActions.resetCustomers],
    // The state is read when the request is worked on, so each page goes on from the customers
    // listed by then.
    work: request => nextPeople(customersOf(this.services), request, this.state().customers, this.state()),
    answer: ({ people, page }) => CustomerActions.requestedCustomers({ customers: people, ...page }),
  });

  readonly drugAllergies = this.serve.read(CustomerActions.requestDrugAllergies, {
    code: '[132.007]',
    endedBy: [CustomerActions.resetDrugAllergies],
    work: ({ _id }) => this.services.getDrugAllergies(_id),
    answer: drugAllergies => CustomerActions.requestedDrugAllergies({ drugAllergies }),
  });

  /** Nobody waits for it; remarks of several customers are all written. */
  readonly remark = createEffect(
    () =>
      inject(Actions).pipe(
        ofType(CustomerActions.updateCustomerRemark),
        concatMap(({ customerId, customerRemark }) => this.services.updateCustomerRemark(customerId, customerRemark)),
      ),
    { dispatch: false },
  );
}

/** Nobody is told that a customer is gone who isn't. */
function required<Result>(result: Result | null): Result {
  // Only null counts as failure; any other result is handed through unchanged.
  if (result === null) throw new Error('The customer was not deleted.');
  return result;
}
