/*
 * Edits the contact record that describes the seller at the current branch. One table of field
 * rules yields the form controls, the type of the details and their empty defaults. Saving first
 * looks for a clash with other contacts, then writes through the account service for the main
 * branch or the contact service for others. After the write, the picture cache, the app and the
 * store get the new branch, so the rest of the program sees it without a reload.
 */
import { ChangeDetectionStrategy, Component, afterRenderEffect, inject } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { AuthServices } from '../../platform/auth';
import { focusFirst } from '../../platform/keyboard';
import { ContactServices, PartyDuplicates } from '../../services/people';
import { ShopActions } from '../../store';
import { AvatarUploader } from '../../widgets/avatar-uploader';
import { SharedCommonModule } from '../../widgets/shared';
import { type FieldRules, TextField, textControls } from '../../widgets/text-fields';
import { optionsOf } from '../branch/branch-settings';
import { SettingsFormPage, SettingsFrame, SettingsSection } from '../form';

/**
 * The label and the fault texts have separate keys because they can differ, as with 'telephone'
 * and 'phone_number'.
 */
const field = (label: string, faults: string, rules: Partial<FieldRules>): FieldRules => ({
  label: `main_profile.${label}`,
  faults: `main_profile.invalid_form.*_${faults}`,
  ...rules,
});
/**
 * Shared by the tax id and the branch code. In spite of the kind, the pattern also lets through
 * spaces and the signs *, # and +.
 */
const NUMBER = { kind: 'digits', pattern: /^[0-9*#+ ]+$/, max: 13 } as const;

/**
 * The keys are the names of the controls and of the stored fields. A new entry reaches the form
 * and the details by itself, but has to be added to identity or others by hand. The phone pattern
 * allows commas and hyphens, so two numbers fit: '02-000-0000, 080-000-0000' takes 25 of the 36
 * characters.
 */
const FIELDS = {
  name: field('name', 'name', { required: true, min: 4, max: 160 }),
  phoneNumber: field('telephone', 'phone_number', { kind: 'tel', pattern: /^[0-9*#+ ,-]+$/, max: 36 }),
  email: field('email', 'email', { kind: 'email', max: 100 }),
  address: field('address', 'address', { min: 4, max: 100 }),
  province: field('province', 'province', { max: 100 }),
  postalCode: field('postal_code', 'postal_code', { max: 24 }),
  taxId: field('tax_id', 'tax_id', NUMBER),
  branchName: field('branch_name', 'branch_name', { min: 4, max: 100 }),
  branchCode: field('branch_code', 'branch_code', NUMBER),
};
type Details = Record<keyof typeof FIELDS, string>;

/**
 * Gives each text field an empty string, so that a field missing from the stored contact has a
 * value to start from.
 */
const EMPTY = Object.fromEntries(Object.keys(FIELDS).map(name => [name, ''])) as Details;

/**
 * The keys are the fields by which a clash can be reported.
 */
const DUPLICATE_TEXTS = {
  name: 'main_profile.toast.already_exist_contact_name',
  phoneNumber: 'main_profile.toast.already_exist_phone_number',
  email: 'main_profile.toast.already_exist_email',
  taxId: 'main_profile.toast.already_exist_tax_id',
};

/** Who the seller is at this branch: logo, name, address and tax details, as they stand on its receipts. */
@Component({
  selector: 'sv-profile-edit-page',
  imports: [SharedCommonModule, ReactiveFormsModule, SettingsFrame, SettingsSection, TextField, AvatarUploader],
  templateUrl: './profile-edit-page.html',
  styleUrls: ['../form/settings-page.css', './profile-edit-page.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileEditPage extends SettingsFormPage {
  readonly texts = 'main_profile';
  protected readonly view = 'profileEdit';
  /**
   * The picture is no text field, so it stands outside the table and is handled separately in load
   * and save.
   */
  readonly form = new FormGroup({ avatar: new FormControl<string | undefined>(''), ...textControls(FIELDS) });
  protected readonly fields = FIELDS;
  protected readonly identity = ['name', 'phoneNumber', 'email'] as const;
  protected readonly others = ['address', 'province', 'postalCode', 'taxId', 'branchName', 'branchCode'] as const;

  private readonly contacts = inject(ContactServices);
  private readonly duplicates = inject(PartyDuplicates);
  private readonly auth = inject(AuthServices);
  private readonly store = inject(Store);
  /**
   * The picture as last loaded or saved. Comparing with it decides whether a save has to send the
   * picture.
   */
  private storedAvatar = '';

  constructor() {
    super();
    // Runs after rendering and again when ready changes, since the input has to be in the page
    // before it can be focused.
    afterRenderEffect(() => this.ready() && this.firstFocus());
  }

  /** The way back leads to this very page: all there is to close is what was typed. */
  override async close(): Promise<void> {
    await this.dropChanges();
  }

  protected async load(): Promise<void> {
    // The first answer is enough, so later changes to the contact don't overwrite what is being
    // typed. A missing contact leads to an empty form.
    const profile = (await firstValueFrom(this.contacts.getContact(this.branchId, false))) || undefined;
    this.storedAvatar = profile?.avatar ?? '';
    // The control and storedAvatar start out equal, so an untouched picture is not taken for a
    // change.
    this.form.reset({ ...optionsOf(EMPTY, { ...profile }), avatar: this.storedAvatar });
  }

  protected async save(): Promise<boolean> {
    const details = optionsOf(EMPTY, this.form.getRawValue());
    const avatar = this.form.controls.avatar.value ?? '';
    // Comes before any write: after a clash the stored data, the caches and the store are as
    // before.
    if (await this.invalidExistContact(details)) return false;

    // A logo that nobody has touched stays as it is stored, also one that this computer could not show.
    const withPicture = avatar !== this.storedAvatar;
    // The form has no control for the contact type, so it is set here on each save.
    const data = { ...details, avatar, contactType: 'branch' };
    const _id = this.branchId;
    // The attachments are split off, so that they don't travel into the app and the store with the
    // branch.
    const { _attachments, ...saved } =
      _id === MAIN_BRANCH
        ? await this.auth.updateProfile(data, withPicture)
        : await this.contacts.updateContact(_id, data, withPicture);
    // Set once the write has succeeded. After a failed one the picture still differs, and the next
    // attempt sends it again.
    this.storedAvatar = avatar;
    if (withPicture) cacheAvatar(_id, avatar);

    // The order of the spreads matters: the typed details win over the answer, and the id and the
    // empty avatar win over both. The picture itself goes to the cache instead.
    const branch = { ...saved, ...details, _id, avatar: '' };
    this.app.setBranch(branch);
    this.store.dispatch(ShopActions.setCurrentBranch({ branch }));
    // The main branch also stands for the shop's profile, so the remembered logo is dropped and
    // the profile in the store is renewed.
    if (_id === MAIN_BRANCH) {
      localStorage.removeItem('logo');
      this.store.dispatch(ShopActions.updatedProfile({ profile: branch }));
    }
    return true;
  }

  /** Says so when another contact has the same name, phone, e-mail or tax id under the same branch name. */
  private async invalidExistContact(details: Details): Promise<boolean> {
    const clash = await this.duplicates.find('contacts', details, this.branchId);
    if (!clash) return false;
    // With a branch name filled in, the message speaks of the branch whichever field clashed.
    // Without one, a clash of the tax id gets the text for tax ids. Either way the clashing value
    // is put into the message.
    const key = details.branchName ? 'main_profile.toast.already_exist_branch' : DUPLICATE_TEXTS[clash.field];
    void this.toast.danger(this.i18n.text(key, { name: details[clash.field] }));
    return true;
  }

  private firstFocus(): void {
    focusFirst(this.element.querySelector<HTMLElement>('sv-text-field input'), 'sv-profile-edit-page');
  }
}

/**
 * An empty picture for an id that the cache doesn't hold changes nothing.
 */
function cacheAvatar(id: string, avatar: string): void {
  if (avatar) PictureCache.ContactAvatars[id] = avatar;
  // For an id that it doesn't hold the cache would forget everybody's picture.
  else if (id in PictureCache.ContactAvatars) PictureCache.ClearContactAvatar(id);
}
