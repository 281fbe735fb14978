import { Directive, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { AuthServices } from '../../platform/auth';
import { ContactServices } from '../../services/people';
import { SettingsFormPage } from '../form';
import { type BranchRecord, OWN_SETTINGS, effectiveRecord, hasOwnSettings } from './branch-settings';

/** A page that keeps one group of options on the record of the current branch. */
@Directive()
export abstract class BranchSettingsPage extends SettingsFormPage {
  /** The branch's own record; none when it could not be read. */
  protected readonly profile = signal<BranchRecord | undefined>(undefined);

  private readonly contacts = inject(ContactServices);
  private readonly auth = inject(AuthServices);

  protected abstract setFormGroupValues(record: BranchRecord): void;

  /** The group's fields as they are stored. */
  protected abstract prepareData(): BranchRecord;

  protected async load(): Promise<void> {
    const profile = await this.getProfile();
    this.profile.set(profile);
    const mainBranchProfile = hasOwnSettings(profile) ? {} : await this.auth.getProfile();
    this.setFormGroupValues(effectiveRecord(profile, mainBranchProfile));
  }

  protected async save(): Promise<boolean> {
    // The form then shows defaults: they must not replace what the branch has chosen.
    if (!this.profile()) throw new Error('The record of the branch could not be read.');
    const data: BranchRecord = { ...this.prepareData(), configFlag: OWN_SETTINGS };
    await this.contacts.updateContact(this.branchId, data, false);
    return true;
  }

  private async getProfile(): Promise<BranchRecord | undefined> {
    const contact = await firstValueFrom(this.contacts.getContact(this.branchId, false));
    return contact ? { ...contact } : undefined;
  }
}
