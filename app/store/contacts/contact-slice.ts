/*
 * Keeps the list of contacts apart from the single contact of the open page. Pages are appended to
 * the list, while a single answer replaces contact. The resets are just as separate: resetContacts
 * spares the open contact and its loading flag, resetContact spares the list.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import { Contact, fillModel } from '../../core/records';
import { appendedNew, lettersWith, sliceReducer, turned, without, type Lettered, type Paging } from '../frame';
import { ContactActions } from './contact-actions';

export interface ContactState extends Paging<Contact>, Lettered {
  contacts: Contact[];
  /** Of the view or edit page; false when there is no such contact. */
  contact?: Contact | false;
  newContact?: Contact;
  isListLoading: boolean;
  isLoading: boolean;
}

/**
 * Both flags start true, so an empty list before the first answer doesn't pass for a shop without
 * contacts.
 */
const initial: ContactState = { contacts: [], charIndexes: [], isListLoading: true, isLoading: true };

export const contactReducer = sliceReducer(
  initial,
  [
    [ContactActions.requestContacts, ContactActions.requestedContacts, 'isListLoading'],
    [ContactActions.requestContact, ContactActions.requestedContact, 'isLoading'],
  ],
  on(ContactActions.requestedContacts, (state, { contacts, ...page }) => ({
    ...state,
    ...turned(state, page),
    contacts: appendedNew(state.contacts, contacts),
    charIndexes: lettersWith(state.charIndexes, page.charIndex),
  })),
  on(ContactActions.resetContact, state => ({ ...state, contact: undefined, isLoading: true })),
  on(ContactActions.resetContacts, ({ contact, isLoading }) => ({ ...initial, contact, isLoading })),
  on(ContactActions.createdContact, (state, { newContact }) => ({ ...state, newContact })),
  on(ContactActions.requestedContact, (state, { contact }) => ({ ...state, contact })),
  on(ContactActions.updatedContact, (state, { contact }) => ({
    ...state,
    contacts: state.contacts.map(row =>
      row._id === contact._id ? fillModel(new Contact(), { ...row, ...contact }) : row,
    ),
  })),
  on(ContactActions.deletedContact, (state, { contact }) => ({
    ...state,
    contacts: withoutContact(state.contacts, contact),
  })),
);

/** The letter's heading moves on to the next contact of the letter. */
function withoutContact(contacts: Contact[], deleted: { _id: string }): Contact[] {
  const position = contacts.findIndex(({ _id }) => _id === deleted._id);
  // For a contact that isn't listed the position is -1 and charIndex stays undefined, which also
  // stops the heading from going to the first row.
  const { charIndex } = contacts[position] ?? {};
  const next = contacts[position + 1];
  const rest = without(contacts, deleted);
  // After the removal the next contact stands at the old position. With Ake (A), Arun, Boon (B),
  // removing Ake gives Arun the A; removing Arun instead moves nothing, as he bears no heading.
  // The neighbour is rebuilt, not changed, because the earlier state still holds it.
  if (charIndex && next && !next.charIndex) rest[position] = fillModel(new Contact(), { ...next, charIndex });
  return rest;
}

export const selectContactSlice = createFeatureSelector<ContactState>('contact');
export const selectContacts = createSelector(selectContactSlice, ({ contacts }) => contacts);
