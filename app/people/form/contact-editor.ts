/*
 * Creates and edits contacts through the shared ContactForm. PartyEditor drives the saving: it
 * asks for the entered values, then for a duplicate, and then calls create or update; the base
 * class here answers those calls for contacts. It adds a lock for users who may not edit the
 * contact. Both pages share this behaviour, and the address decides between creating and editing.
 */
import { ChangeDetectionStrategy, Component, Directive, computed, inject, viewChild } from '@angular/core';
import { addIcons } from 'ionicons';
import { lockClosedOutline } from 'ionicons/icons';
import type { IdentifyingField } from '../../../contracts/rules';
import { ContactServices } from '../../services/people';
import { ContactActions } from '../../store';
import { ContactForm, type ContactValues } from '../../widgets/contact-form';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CONTACTS } from '../party-kinds';
import { PersonState } from '../view/person-state';
import { PartyEditor, type Change } from './party-editor';
import { duplicateContactText, mayEditContact } from './party-rules';

addIcons({ lockClosedOutline });

@Directive()
abstract class ContactEditor extends PartyEditor<ContactValues> {
  /**
   * Without a record this is false, so a new contact is never locked.
   */
  protected readonly isDisable = computed(() => {
    const contact = this.routed.record();
    return !!contact && !mayEditContact(this.app.user, contact);
  });

  private readonly form = viewChild.required(ContactForm);
  private readonly contacts = inject(ContactServices);

  constructor() {
    super(CONTACTS);
  }

  /**
   * The lock is checked here as well, so a submit that is triggered anyway ends silently, with no
   * toast and nothing stored.
   */
  protected override async submit(): Promise<void> {
    if (!this.isDisable()) await super.submit();
  }

  /**
   * The base takes undefined as invalid, shows invalidText and stops before looking for
   * duplicates.
   */
  protected entered(): ContactValues | undefined {
    return this.form().invalid() ? undefined : this.form().prepareData();
  }

  protected findDuplicate(exceptId?: string) {
    return this.form().invalidExistContact(exceptId);
  }

  protected invalidText(): string {
    return 'โปรดตรวจสอบข้อมูลให้ถูกต้อง';
  }

  protected duplicateText(field: IdentifyingField, values: ContactValues): string {
    return duplicateContactText(field, values[field], !!values.branchName);
  }

  /**
   * The store hears of the contact only after the service has answered; if that call rejects,
   * nothing is dispatched. The id returned is used for the picture and the address to open.
   */
  protected async create(values: ContactValues): Promise<string> {
    const newContact = await this.contacts.createContact(values);
    this.store.dispatch(ContactActions.createdContact({ newContact }));
    return newContact._id;
  }

  protected async update(id: string, change: Change<ContactValues>): Promise<string> {
    const contact = await this.contacts.updateContact(id, change);
    this.store.dispatch(ContactActions.updatedContact({ contact }));
    // Drug labels print these two of whoever is signed in.
    const { pharmacistName, licenseNo } = change;
    // Applies only when people edit their own record. The user is replaced by a copy with the two
    // values just entered, so labels need no new sign-in to follow the change.
    if (this.app.user?._id === id) this.app.setUser({ ...this.app.user, pharmacistName, licenseNo });
    return id;
  }
}

@Component({
  selector: 'sv-contact-create-component',
  imports: [SharedCommonModule, ContactForm, PageBar, PersonState],
  templateUrl: './contact-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactCreateComponent extends ContactEditor {}

@Component({
  selector: 'sv-contact-edit',
  imports: [SharedCommonModule, ContactForm, PageBar, PersonState],
  templateUrl: './contact-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactEditPage extends ContactEditor {}
