/*
 * Names the events of customers, their allergies, histories and selection. Names with spaces
 * become camel case members, so 'Create Customer' is dispatched as createCustomer, while the type
 * string keeps the words as written. The selection events are handled by the reducer alone;
 * updateCustomerRemark is taken by both the reducer and an effect.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { DrugAllergy } from '../../core/documents';
import type { Customer } from '../../core/records';
import type { CustomerHistory, CustomerRecord, StoredAllergy } from '../../services/people';
import type { PageRequest } from '../contacts';
import type { Deleted, Page } from '../frame';

/**
 * Each field can be left out. The effect fills in only customerId, from the last requestCustomer
 * or else with an empty string, and passes the others to the service as they are.
 */
export interface HistoryRequest {
  /** The customer last asked for unless given. */
  customerId?: string;
  branchId?: string | null;
  date?: { start?: Date | string; end?: Date | string };
  limit?: number | null;
  sort?: 'asc' | 'desc';
}

/**
 * Changing the wording of an event changes both its member name and its type, and the reducer
 * compares that type when a request has failed.
 */
export const CustomerActions = createActionGroup({
  source: 'Customer API',
  events: {
    requestDrugAllergies: props<{ _id: string }>(),
    requestedDrugAllergies: props<{ drugAllergies: StoredAllergy[] }>(),
    resetDrugAllergies: emptyProps(),
    'Create Customer': props<{ customer: CustomerRecord; drugAllergy?: DrugAllergy | null }>(),
    /** Null when the customer could not be stored. */
    'Created Customer': props<{ newCustomer: Customer | null }>(),
    'Created Customers': emptyProps(),
    'Reset Customers': emptyProps(),
    'Request Customers': props<PageRequest>(),
    'Requested Customers': props<{ customers: Customer[] } & Page<Customer>>(),
    'Request Customer': props<{ id: string }>(),
    'Requested Customer': props<{ customer: Customer | null }>(),
    'delete Customer': props<{ customer: { _id: string } }>(),
    'deleted Customer': props<{ customer: Deleted }>(),
    updatedCustomer: props<{ customer: CustomerRecord & { _id?: string } }>(),
    updateCustomerRemark: props<{ customerId: string; customerRemark: string | null }>(),
    requestCustomerHistories: props<HistoryRequest>(),
    requestedCustomerHistories: props<{ histories: CustomerHistory[] }>(),
    addSelectedCustomers: props<{ customer: Customer; reset?: boolean }>(),
    resetSelectedCustomers: emptyProps(),
    removeSelectedCustomers: props<{ customer: Customer }>(),
  },
});
