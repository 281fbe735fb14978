/*
 * Supplies the contact's part of the saving that `CreateDialog` runs. Its `submit` calls
 * `entered`, then `findDuplicate`, then `save`, and goes on only while each gives it reason to.
 */
import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import type { Contact } from '../../core/records';
import { ContactServices } from '../../services/people';
import { ContactActions } from '../../store';
import { ContactForm, type ContactValues } from '../contact-form';
import { DialogFrame } from '../party-parts';
import { SharedCommonModule } from '../shared';
import { CreateDialog } from './create-dialog';

/** Closes with `contact`, the stored record. */
@Component({
  selector: 'sv-contact-create-modal',
  imports: [ContactForm, DialogFrame, SharedCommonModule],
  templateUrl: './contact-create-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactCreateModal extends CreateDialog<ContactValues> {
  /**
   * Also the key of the closing answer and part of a message name: a duplicate name gives
   * `already_exist_contact_name`.
   */
  protected readonly kind = 'contact';
  protected readonly texts = {
    group: 'contact.create_modal.alert',
    invalid: 'please_try_again_later',
    failed: 'please_try_again_later',
  };
  private readonly form = viewChild.required(ContactForm);
  private readonly contacts = inject(ContactServices);
  private readonly store = inject(Store);

  protected entered(): ContactValues | undefined {
    // Undefined ends `submit` with the `invalid` text, before duplicates are looked for.
    return this.form().invalid() ? undefined : this.form().prepareData();
  }

  protected findDuplicate() {
    return this.form().invalidExistContact();
  }

  protected async save(values: ContactValues): Promise<Contact> {
    // A rejection passes through to `submit`, which shows `failed`; neither action below is then
    // dispatched.
    const newContact = await this.contacts.createContact(values);
    this.store.dispatch(ContactActions.resetContacts());
    this.store.dispatch(ContactActions.createdContact({ newContact }));
    return newContact;
  }
}
