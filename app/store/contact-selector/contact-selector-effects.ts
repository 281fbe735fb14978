/*
 * Answers the picker's requests for people and hands a chosen entry to the callback of the page
 * that opened it. Both effects read the slice when their action arrives, so setContactComponent
 * has to be dispatched before the first request or choice. A page of people returns to the slice
 * as requestedSelectorContacts; a choice ends in the callback.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { tap } from 'rxjs';
import type { Contact } from '../../core/records';
import { ContactServices, CustomerServices } from '../../services/people';
import { report } from '../../services/shared';
import { contactsOf, nextPeople, type PeopleSource } from '../contacts';
import { customersOf } from '../customers';
import { requestServer } from '../frame';
import { ContactSelectorActions } from './contact-selector-actions';
import { selectContactSelector } from './contact-selector-slice';

@Injectable()
export class ContactSelectorEffects {
  private readonly contacts = contactsOf(inject(ContactServices));
  private readonly customers = customersOf(inject(CustomerServices)) as PeopleSource<Contact>;
  private readonly state = inject(Store).selectSignal(selectContactSelector);
  private readonly serve = requestServer();

  readonly list = this.serve.read(ContactSelectorActions.requestSelectorContacts, {
    code: '[151.001]',
    endedBy: [ContactSelectorActions.resetSelectorContacts, ContactSelectorActions.resetContactSelector],
    // The state is read once per request, so that the source, the listed entries and the paging
    // all belong to the same moment.
    work: request => {
      const state = this.state();
      const source = state.currentContactType === 'contacts' ? this.contacts : this.customers;
      return nextPeople(source, request, state.contacts, state);
    },
    answer: ({ people, page }) => ContactSelectorActions.requestedSelectorContacts({ contacts: people, ...page }),
  });

  /** The callback belongs to the page that opened the picker: its failure must not take the store with it. */
  readonly chosen = createEffect(
    () =>
      inject(Actions).pipe(
        ofType(ContactSelectorActions.selectedContact),
        tap(({ contact }) => {
          // Reducers run before effects, so the entry is already stored as contact here, even when
          // the callback is absent or throws.
          try {
            this.state().method?.(contact);
          } catch (error) {
            report('[151.002]', error);
          }
        }),
      ),
    { dispatch: false },
  );
}
