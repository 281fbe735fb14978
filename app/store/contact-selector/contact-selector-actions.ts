import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { Contact } from '../../core/records';
import type { PageRequest } from '../contacts';
import type { Page } from '../frame';

/** Title, placeholders and the like, in the words of the page that opens the picker. */
export type SelectorText = Record<string, unknown>;

export interface SelectorSettings {
  /** "contacts", or anything else for customers. */
  contactType: string;
  /** Runs with the chosen entry. */
  method?: ((contact: Contact) => void) | null;
  toggleMethod?: ((...values: never[]) => void) | null;
  selectorText?: SelectorText;
  disabledCreate?: boolean;
  toggleModel?: boolean;
}

export const ContactSelectorActions = createActionGroup({
  source: 'Contact Selector API',
  events: {
    requestSelectorContacts: props<PageRequest>(),
    requestedSelectorContacts: props<{ contacts: Contact[] } & Page<Contact>>(),
    resetSelectorContacts: emptyProps(),
    selectedContact: props<{ contact: Contact }>(),
    setContactComponent: props<SelectorSettings>(),
    resetContactSelector: emptyProps(),
  },
});
