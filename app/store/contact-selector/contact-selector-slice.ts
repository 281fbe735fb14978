/*
 * Holds what the picker lists together with what its opener has set. setContactComponent brings
 * the settings, and each requestedSelectorContacts adds a page to the list. The effects read the
 * same slice for the source, the place to go on from and the callback. Of the two resets,
 * resetContactSelector goes deeper: it drops the callbacks and keeps only the texts.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { Contact } from '../../core/records';
import { appendedNew, lettersWith, sliceReducer, turned, type Lettered, type Paging } from '../frame';
import { ContactSelectorActions, type SelectorSettings, type SelectorText } from './contact-selector-actions';

export interface ContactSelectorState extends Paging<Contact>, Lettered {
  currentContactType: string;
  /**
   * Customers too, when the type says so. The next page starts counting at the length of this
   * list, so entries of both kinds must not mix.
   */
  contacts: Contact[];
  /** The entry last chosen. */
  contact?: Contact;
  /**
   * Overwritten by every setContactComponent, with undefined if left out: a former opener's
   * callback is not called for the next one.
   */
  method?: SelectorSettings['method'];
  toggleMethod?: SelectorSettings['toggleMethod'];
  toggleModel: boolean;
  disabledCreate: boolean;
  selectorText: SelectorText;
  isListLoading: boolean;
  isLoading: boolean;
}

const initial: ContactSelectorState = {
  currentContactType: 'contacts',
  contacts: [],
  charIndexes: [],
  toggleModel: false,
  disabledCreate: false,
  selectorText: {},
  isListLoading: true,
  isLoading: true,
};

/**
 * Setting the same contactType again keeps the listed entries; going from contacts to customers
 * empties the list and forgets its start key.
 */
export const contactSelectorReducer = sliceReducer(
  initial,
  [[ContactSelectorActions.requestSelectorContacts, ContactSelectorActions.requestedSelectorContacts, 'isListLoading']],
  on(ContactSelectorActions.requestedSelectorContacts, (state, { contacts, ...page }) => ({
    ...state,
    ...turned(state, page),
    contacts: appendedNew(state.contacts, contacts),
    charIndexes: lettersWith(state.charIndexes, page.charIndex),
  })),
  // Each search begins with it: what the opener has set stays.
  on(ContactSelectorActions.resetSelectorContacts, state => ({
    ...state,
    ...{ contacts: [], charIndexes: [], latestItem: undefined, skip: undefined, startkey: undefined },
    ...{ isListLoading: true, isLoading: true },
  })),
  on(ContactSelectorActions.selectedContact, (state, { contact }) => ({ ...state, contact })),
  on(
    ContactSelectorActions.setContactComponent,
    (state, { contactType, method, toggleMethod, selectorText = {}, disabledCreate, toggleModel }) => ({
      ...state,
      ...(contactType !== state.currentContactType && { contacts: [], startkey: undefined, skip: undefined }),
      currentContactType: contactType,
      method,
      toggleMethod,
      selectorText,
      disabledCreate: disabledCreate === true,
      toggleModel: toggleModel === true,
    }),
  ),
  on(ContactSelectorActions.resetContactSelector, ({ selectorText }) => ({ ...initial, selectorText })),
);

/**
 * The store must hold the reducer under this very key.
 */
export const selectContactSelector = createFeatureSelector<ContactSelectorState>('contactSelector');
const field = <Name extends keyof ContactSelectorState>(name: Name) =>
  createSelector(selectContactSelector, slice => slice[name]);
export const selectSelectorContacts = field('contacts');
export const selectSelectorContactType = field('currentContactType');
