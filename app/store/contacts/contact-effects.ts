/*
 * Reads and deletes contacts through ContactServices and turns each result into the action that
 * the reducer stores. A page of the list also depends on the slice: the listed contacts and their
 * paging go into nextPeople, and its answer extends that same list. The picker builds its source
 * with contactsOf as well, so both page through contacts alike.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import type { Contact } from '../../core/records';
import { ContactServices } from '../../services/people';
import { requestServer } from '../frame';
import { ContactActions } from './contact-actions';
import { selectContactSlice } from './contact-slice';
import { nextPeople, type PeopleSource } from './party-pages';

export const contactsOf = (services: ContactServices): PeopleSource<Contact> => ({
  collection: 'contacts',
  // The arrow functions matter: nextPeople takes byName and search out of the object and calls
  // them bare, where a plain method would lose its this.
  byName: (letters, options) => services.getContacts(letters, options),
  search: (text, options, listed) => services.findContactsV1(text, options, listed),
});

@Injectable()
export class ContactEffects {
  private readonly services = inject(ContactServices);
  private readonly state = inject(Store).selectSignal(selectContactSlice);
  private readonly serve = requestServer();

  readonly delete = this.serve.write(ContactActions.deleteContact, {
    code: '[137.001]',
    work: ({ contact }) => this.services.deleteContact(contact._id),
    answer: contact => ContactActions.deletedContact({ contact }),
  });

  readonly one = this.serve.read(ContactActions.requestContact, {
    code: '[137.003]',
    endedBy: [ContactActions.resetContact],
    work: ({ id }) => this.services.getContact(id),
    answer: contact => ContactActions.requestedContact({ contact }),
  });

  readonly list = this.serve.read(ContactActions.requestContacts, {
    code: '[137.004]',
    endedBy: [ContactActions.resetContacts],
    work: request => nextPeople(contactsOf(this.services), request, this.state().contacts, this.state()),
    answer: ({ people, page }) => ContactActions.requestedContacts({ contacts: people, ...page }),
  });
}
