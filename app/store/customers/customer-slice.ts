/*
 * Keeps the customer list, the open customer with allergies and histories, and the customers
 * ticked for selection. Answers from the effects land here, and updates and remarks change the
 * listed row without a new read. A failed read of allergies is stored as well, because an empty
 * list alone would look like a customer without any. Emptying the list for a new search leaves the
 * open customer, the allergies and the selection in place.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import { Customer, fillModel } from '../../core/records';
import type { CustomerHistory, StoredAllergy } from '../../services/people';
import {
  appendedNew,
  changed,
  lettersWith,
  markedDeleted,
  picked,
  requestFailed,
  sliceReducer,
  turned,
  without,
  type Lettered,
  type Paging,
} from '../frame';
import { CustomerActions } from './customer-actions';

export interface CustomerState extends Paging<Customer>, Lettered {
  customers: Customer[];
  /** Of the view or edit page; null when there is no such customer. */
  customer?: Customer | null;
  /**
   * Set by the request, not by the answer, so it can be ahead of customer while the read is under
   * way.
   */
  customerId?: string;
  /**
   * Null after a failed creation, undefined before the first one.
   */
  newCustomer?: Customer | null;
  drugAllergies: StoredAllergy[];
  /** The allergies could not be read: the empty list doesn't say that there are none. */
  areDrugAllergiesUnknown: boolean;
  histories: CustomerHistory[];
  /**
   * Kept apart from customers, so someone ticked in one search stays ticked when the next search
   * doesn't list them.
   */
  selectedCustomers: Customer[];
  isListLoading: boolean;
  isLoading: boolean;
  isDrugAllergiesLoading: boolean;
}

/**
 * The loading flags start true, so that the empty lists aren't taken for answers before anything
 * has been read.
 */
const initial: CustomerState = {
  customers: [],
  charIndexes: [],
  drugAllergies: [],
  areDrugAllergiesUnknown: false,
  histories: [],
  selectedCustomers: [],
  isListLoading: true,
  isLoading: true,
  isDrugAllergiesLoading: true,
};

/**
 * Later fields win: changes are laid over a copy of the customer, and a new Customer is filled
 * from it. The old object stays as it was, so earlier states keep their values and a changed row
 * is a new reference.
 */
const remade = (customer: Customer, changes: object) => fillModel(new Customer(), { ...customer, ...changes });

/** The list with changes of one customer. */
const withChanges = (customers: Customer[], id: string | undefined, changes: object) =>
  customers.map(customer => (id && customer._id === id ? remade(customer, changes) : customer));

/**
 * Of the failed requests only the one for allergies matters here, recognised by its action type.
 * It also empties the list, since the allergies of the customer read before must not stand under
 * another name. A deleted customer stays in the list with a mark, unlike a deselected one, who is
 * taken out. A remark shows at once, before it is written, and an update without an _id changes no
 * row.
 */
export const customerReducer = sliceReducer(
  initial,
  [
    [CustomerActions.requestCustomers, CustomerActions.requestedCustomers, 'isListLoading'],
    [CustomerActions.requestCustomer, CustomerActions.requestedCustomer, 'isLoading'],
    [CustomerActions.requestDrugAllergies, CustomerActions.requestedDrugAllergies, 'isDrugAllergiesLoading'],
  ],
  on(CustomerActions.requestedCustomers, (state, { customers, ...page }) => ({
    ...state,
    ...turned(state, page),
    customers: appendedNew(state.customers, customers),
    charIndexes: lettersWith(state.charIndexes, page.charIndex),
  })),
  // The open customer stays, and so does what is known of his allergies. Those who are ticked outlast a search.
  on(
    CustomerActions.resetCustomers,
    ({ customer, isLoading, drugAllergies, areDrugAllergiesUnknown, isDrugAllergiesLoading, selectedCustomers }) => ({
      ...initial,
      selectedCustomers,
      ...{ customer, isLoading, drugAllergies, areDrugAllergiesUnknown, isDrugAllergiesLoading },
    }),
  ),
  on(CustomerActions.requestCustomer, (state, { id }) => ({ ...state, customerId: id })),
  on(CustomerActions.requestedCustomer, (state, { customer }) => ({ ...state, customer })),
  on(CustomerActions.createdCustomer, (state, { newCustomer }) => ({ ...state, newCustomer })),
  on(CustomerActions.deletedCustomer, (state, { customer }) => ({
    ...state,
    customers: markedDeleted(state.customers, customer, remade),
  })),
  on(CustomerActions.updatedCustomer, (state, { customer }) => ({
    ...state,
    customers: withChanges(state.customers, customer._id, changed(customer)),
  })),
  on(CustomerActions.updateCustomerRemark, (state, { customerId, customerRemark: remark }) => ({
    ...state,
    customers: withChanges(state.customers, customerId, { remark }),
  })),
  on(CustomerActions.requestedDrugAllergies, (state, { drugAllergies }) => ({
    ...state,
    drugAllergies,
    areDrugAllergiesUnknown: false,
  })),
  on(CustomerActions.resetDrugAllergies, state => ({
    ...state,
    drugAllergies: [],
    areDrugAllergiesUnknown: false,
    isDrugAllergiesLoading: true,
  })),
  on(requestFailed, (state, { request }) =>
    request === CustomerActions.requestDrugAllergies.type
      ? { ...state, drugAllergies: [], areDrugAllergiesUnknown: true }
      : state,
  ),
  on(CustomerActions.requestedCustomerHistories, (state, { histories }) => ({ ...state, histories })),
  on(CustomerActions.addSelectedCustomers, (state, { customer, reset }) => ({
    ...state,
    selectedCustomers: picked(state.selectedCustomers, customer, reset),
  })),
  on(CustomerActions.removeSelectedCustomers, (state, { customer }) => ({
    ...state,
    selectedCustomers: without(state.selectedCustomers, customer),
  })),
  on(CustomerActions.resetSelectedCustomers, state => ({ ...state, selectedCustomers: [] })),
);

/**
 * The store must hold the reducer under this key, or all selectors below find nothing.
 */
export const selectCustomerSlice = createFeatureSelector<CustomerState>('customer');
/**
 * Builds one memoized selector per field, so a page is told only when that field gets a new value.
 */
const field = <Name extends keyof CustomerState>(name: Name) =>
  createSelector(selectCustomerSlice, slice => slice[name]);
export const selectCustomers = field('customers');
export const selectSelectedCustomers = field('selectedCustomers');
/**
 * An empty list means no allergies only when areDrugAllergiesUnknown and isDrugAllergiesLoading
 * are both false.
 */
export const selectDrugAllergies = field('drugAllergies');
export const selectAreDrugAllergiesUnknown = field('areDrugAllergiesUnknown');
export const selectIsDrugAllergiesLoading = field('isDrugAllergiesLoading');
