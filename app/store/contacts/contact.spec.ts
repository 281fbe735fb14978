/*
 * Runs the contact list and the picker against a real test store with three contacts and two
 * customers. Both tests share that store and depend on their order: the first deletes Ake and
 * Boon, and the second expects Arun to be the only contact left. Requests go through ask, which is
 * given the action to wait for; plain dispatches are checked at once.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import type { Contact } from '../../core/records';
import { ContactServices, CustomerServices } from '../../services/people';
import { openTestStore, type TestStore } from '../../testing/test-store';
import { ContactSelectorActions } from '../contact-selector';
import { ContactActions } from '.';

let pages: TestStore;
beforeAll(async () => {
  pages = await openTestStore();
  const contacts = pages.shop.get(ContactServices);
  for (const name of ['Arun', 'Ake', 'Boon']) await contacts.createContact({ name });
  await pages.shop.get(CustomerServices).importCustomers([{ name: 'Mali' }, { name: 'Nok' }]);
});
afterAll(() => pages.close());

const marked = (contacts: Contact[]) => contacts.map(({ name, charIndex }) => [name, charIndex]);

it('hands the heading of a letter on when its first contact goes', async () => {
  await pages.ask(ContactActions.requestContacts({}), ContactActions.requestedContacts);
  // The list comes by name, Ake before Arun, although Arun was created first.
  const [ake, arun, boon] = pages.state().contact.contacts;
  const remove = (contact: Contact) =>
    pages.ask(ContactActions.deleteContact({ contact }), ContactActions.deletedContact);
  await remove(ake!);
  expect(marked(pages.state().contact.contacts)).toEqual([
    ['Arun', 'A'],
    ['Boon', 'B'],
  ]);
  // Boon is the last row and has no neighbour to take the B, so that heading disappears with him.
  await remove(boon!);
  expect(marked(pages.state().contact.contacts)).toEqual([['Arun', 'A']]);
  await pages.ask(ContactActions.requestContact({ id: arun!._id }), ContactActions.requestedContact);
  // Emptying the list must leave the open contact and its finished loading flag as they are.
  pages.store.dispatch(ContactActions.resetContacts());
  expect(pages.state().contact).toMatchObject({ contacts: [], contact: { name: 'Arun' }, isLoading: false });
  // Boon was deleted above, so the answer is false, which differs from undefined for a contact not
  // yet read.
  await pages.ask(ContactActions.requestContact({ id: boon!._id }), ContactActions.requestedContact);
  expect(pages.state().contact.contact).toBe(false);
});

it('picks a contact or a customer for the page that asks, and outlives its mistakes', async () => {
  // Silences the log and counts the report of the failing callback below.
  const error = vi.spyOn(Logger, 'error').mockImplementation(() => {});
  const { setContactComponent, selectedContact, requestSelectorContacts, requestedSelectorContacts } =
    ContactSelectorActions;
  const slice = () => pages.state().contactSelector;
  const list = async (find?: string) => {
    await pages.ask(requestSelectorContacts({ find }), requestedSelectorContacts);
    return slice().contacts.map(({ name }) => name);
  };
  const method = vi.fn();
  pages.store.dispatch(setContactComponent({ contactType: 'contacts', selectorText: { title: 'To' } }));
  expect(await list()).toEqual(['Arun']);
  pages.store.dispatch(setContactComponent({ contactType: 'customers', method, disabledCreate: true }));
  // Arun is missing here because the change of type has emptied the list; otherwise the customers
  // would have been added behind him.
  expect(await list()).toEqual(['Mali', 'Nok']);
  const [mali, nok] = slice().contacts;
  pages.store.dispatch(selectedContact({ contact: nok! }));
  expect(method).toHaveBeenCalledExactlyOnceWith(nok);

  // A new search forgets the list but not the callback, the type or the last choice.
  pages.store.dispatch(ContactSelectorActions.resetSelectorContacts());
  expect(slice()).toMatchObject({ currentContactType: 'customers', contact: nok, method, disabledCreate: true });
  expect(await list('mali')).toEqual(['Mali']);
  method.mockImplementation(() => {
    throw new Error('the page is gone');
  });
  pages.store.dispatch(selectedContact({ contact: mali! }));
  expect(error).toHaveBeenCalledOnce();
  pages.store.dispatch(ContactSelectorActions.resetContactSelector());
  // The callback went with the reset, so the count stays at two: one call for Nok and the one for
  // Mali that threw. The choice itself is still stored.
  pages.store.dispatch(selectedContact({ contact: nok! }));
  expect(method).toHaveBeenCalledTimes(2);
  expect(slice()).toMatchObject({ currentContactType: 'contacts', contact: nok });
});
