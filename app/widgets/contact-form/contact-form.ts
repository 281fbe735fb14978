/*
 * Fills a form from a contact record, hands out its values and starts the record's deletion. The
 * `contact` input feeds a local, writable copy; whenever that copy changes, an effect fills the
 * controls anew. Clearing empties the copy as well as the controls, and deleting works on the
 * copy, so the two always concern the same record. Filling, clearing and the output events build
 * on the `PartyForm` base class.
 */
import { ChangeDetectionStrategy, Component, effect, inject, input, linkedSignal, untracked } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { AlertServices } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { type ContactRecord, type Duplicate, PartyDuplicates } from '../../services/people';
import { ContactActions } from '../../store';
import { AvatarUploader } from '../avatar-uploader';
import { CONTACT_FORM_FIELDS, PartyForm } from '../party-form';
import { TextField, textControl, textControls } from '../text-fields';

type FieldName = keyof typeof CONTACT_FORM_FIELDS | 'avatar';

export type ContactValues = Record<FieldName, string>;

/** The form of every contact: a supplier, a member of staff, a branch. */
@Component({
  selector: 'sv-contact-form',
  imports: [AvatarUploader, IonButton, ReactiveFormsModule, TextField, TranslatePipe],
  host: { '(keydown)': 'onKey($event)' },
  templateUrl: './contact-form.html',
  styleUrl: '../party-form/party-form.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactForm extends PartyForm<FieldName> {
  readonly contact = input<(ContactRecord & { _id?: string }) | null>();
  /** Shows the name and licence that drug labels carry. */
  readonly pharmacist = input(false);
  readonly disabled = input(false);

  protected readonly fields = CONTACT_FORM_FIELDS;
  protected readonly pharmacistFields = ['pharmacistName', 'licenseNo'] as const;
  /**
   * Follows the input but can be overwritten here, which an input doesn't allow.
   */
  private readonly record = linkedSignal(this.contact);
  private readonly alerts = inject(AlertServices);
  private readonly duplicates = inject(PartyDuplicates);
  private readonly i18n = inject(I18nService);
  private readonly store = inject(Store);

  constructor() {
    super({ avatar: textControl(), ...textControls(CONTACT_FORM_FIELDS) });
    effect(() => {
      // Read only to make the effect depend on it.
      this.record();
      // Untracked, so that signals read while filling don't trigger another fill, which would
      // overwrite what the user has typed.
      untracked(() => this.setFormValues());
    });
    // The avatar control is switched here in code, silently: without `emitEvent: false` its value
    // changes would be announced as if somebody had edited the form.
    effect(() => this.controls.avatar[this.disabled() ? 'disable' : 'enable']({ emitEvent: false }));
  }

  setFormValues(): void {
    this.fill(this.record()?._id, this.record() ?? {});
  }

  override clearForm(): void {
    // From here on `delete` finds no record. Passing the same contact object again doesn't bring
    // it back, as the input then hasn't changed.
    this.record.set(undefined);
    super.clearForm();
  }

  prepareData(): ContactValues {
    return this.values;
  }

  /** Rejects when the contacts can't be read. */
  invalidExistContact(exceptId?: string): Promise<Duplicate | false> {
    return this.duplicates.find('contacts', this.prepareData(), exceptId);
  }

  /**
   * `confirmed` skips the question but not the checks: the main branch and a user who is leader
   * are refused either way, and a contact without an `_id` has nothing to delete.
   */
  async delete(confirmed = false): Promise<void> {
    const contact = this.record();
    if (this.disabled() || !contact?._id) return;
    const text = (key: string) => this.i18n.text(`contact.form.alert.${key}`, { name: contact.name });
    if (contact._id === MAIN_BRANCH) return void this.alerts.danger(text('warning_delete_main_branch'));
    if (contact.contactType === 'user' && contact.role === 'leader')
      return void this.alerts.danger(text('warning_delete_leader'));
    const question = { message: text('warning_delete_contact'), submit: text('remove'), danger: true };
    if (!confirmed && !(await this.alerts.ask(question))) return;
    // Announced before the action is dispatched, so it tells that deletion was decided, not that
    // it succeeded.
    this.onDelete.emit({});
    // Naming `_id` again gives the type checker an id that is surely present; in the record's type
    // it is optional.
    this.store.dispatch(ContactActions.deleteContact({ contact: { ...contact, _id: contact._id } }));
  }

  protected onKey(event: KeyboardEvent): void {
    if (!this.disabled() && this.isEnterInField(event)) this.onSubmit.emit(event);
  }
}
