import { inject } from '@angular/core';
import type { Action, Selector } from '@ngrx/store';
import type { PartyCollection } from '../../contracts/rules';
import type { Customer } from '../core/records';
import type { PartyFields } from '../services/people';
import {
  ContactActions,
  CustomerActions,
  Requests,
  selectContacts,
  selectCustomers,
  type Asked,
  type PageRequest,
} from '../store';
import { RoutedRecord } from '../widgets/page-parts';

/** A customer or contact as these pages hold it. The marks are those of a row that was changed since it was listed. */
export type Person = Customer &
  Pick<PartyFields, 'user' | 'branch'> & { hasUpdated?: boolean; isDeleted?: boolean; updatedAt?: unknown };

/** What differs between the pages of customers and those of contacts. */
export interface PartyKind {
  /** In addresses and in the keys of texts. */
  name: 'customer' | 'contact';
  collection: PartyCollection;
  address: string;
  rows: Selector<object, Person[]>;
  resetList(): Action;
  readPage(requests: Requests, request: PageRequest): Promise<Asked<Person[]>>;
  /** Null when there is no such record. */
  readOne(requests: Requests, id: string): Promise<Asked<Person | null>>;
  /** The types of the store's actions. */
  additions: string[];
  deletion: { request: string; answer: string };
}

async function taking<Answer, Part>(
  asked: Promise<Asked<Answer>>,
  part: (answer: Answer) => Part,
): Promise<Asked<Part>> {
  const read = await asked;
  return read.ok ? { ...read, answer: part(read.answer) } : read;
}

export const CUSTOMERS: PartyKind = {
  name: 'customer',
  collection: 'customers',
  address: '/database/customer',
  rows: selectCustomers,
  resetList: CustomerActions.resetCustomers,
  readPage: (requests, request) =>
    taking(
      requests.ask(CustomerActions.requestCustomers(request), CustomerActions.requestedCustomers),
      ({ customers }) => customers,
    ),
  readOne: (requests, id) =>
    taking(
      requests.ask(CustomerActions.requestCustomer({ id }), CustomerActions.requestedCustomer),
      ({ customer }) => customer,
    ),
  additions: [CustomerActions.createdCustomer.type, CustomerActions.createdCustomers.type],
  deletion: { request: CustomerActions.deleteCustomer.type, answer: CustomerActions.deletedCustomer.type },
};

export const CONTACTS: PartyKind = {
  name: 'contact',
  collection: 'contacts',
  address: '/database/contact',
  rows: selectContacts,
  resetList: ContactActions.resetContacts,
  readPage: (requests, request) =>
    taking(
      requests.ask(ContactActions.requestContacts(request), ContactActions.requestedContacts),
      ({ contacts }) => contacts,
    ),
  readOne: (requests, id) =>
    taking(
      requests.ask(ContactActions.requestContact({ id }), ContactActions.requestedContact),
      ({ contact }) => contact || null,
    ),
  additions: [ContactActions.createdContact.type],
  deletion: { request: ContactActions.deleteContact.type, answer: ContactActions.deletedContact.type },
};

export type RoutedPerson = RoutedRecord<Person | null, Person | null>;

/** Whom the address names. An id of another collection names nobody: it would open that record to this page's form. */
export function routedPerson(kind: PartyKind): RoutedPerson {
  const requests = inject(Requests);
  const ask = async (id: string): Promise<Asked<Person | null>> =>
    id.startsWith(`${kind.collection}:`) ? kind.readOne(requests, id) : { ok: true, answer: null, isLate: false };
  return new RoutedRecord(ask, person => person);
}
