/*
 * Names the events by which contacts are asked for, answered and changed. The effects answer the
 * two list and single requests and the deletion; createdContact and updatedContact go straight to
 * the reducer, which does no reading or writing itself.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { Contact } from '../../core/records';
import type { Page } from '../frame';
import type { PageRequest } from './party-pages';

export const ContactActions = createActionGroup({
  source: 'Contact API',
  events: {
    requestContacts: props<PageRequest>(),
    requestedContacts: props<{ contacts: Contact[] } & Page<Contact>>(),
    resetContact: emptyProps(),
    resetContacts: emptyProps(),
    createdContact: props<{ newContact: Contact }>(),
    requestContact: props<{ id: string }>(),
    /** False when there is no such contact. */
    requestedContact: props<{ contact: Contact | false }>(),
    deleteContact: props<{ contact: { _id: string } }>(),
    deletedContact: props<{ contact: { _id: string } }>(),
    updatedContact: props<{ contact: { _id?: string } }>(),
  },
});
