import { Directive, type OnDestroy, inject, signal } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';
import type { IdentifyingField } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import type { Contact } from '../../core/records';
import { type ShownToast, ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import type { Duplicate } from '../../services/people';
import { PartyAvatars, dialogCloser } from '../party-parts';

addIcons({ checkmark });

type Entry = Record<IdentifyingField | 'branchName', string>;

export interface CreateTexts {
  /** The group that holds the messages, and the names in it. */
  group: string;
  invalid: string;
  failed: string;
}

/** Adds somebody without leaving the sale or document: one save at a time, and the dialog closes once it is stored. */
@Directive()
export abstract class CreateDialog<Values extends Entry> implements OnDestroy {
  protected readonly isLoading = signal(false);
  protected abstract readonly kind: 'contact' | 'customer';
  protected abstract readonly texts: CreateTexts;
  private readonly avatars = inject(PartyAvatars);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly close = dialogCloser();
  private complaint: Promise<ShownToast | undefined> | undefined;

  /** Nothing when the form is not valid. */
  protected abstract entered(): Values | undefined;
  protected abstract findDuplicate(): Promise<Duplicate | false>;
  protected abstract save(values: Values): Promise<Contact | null>;

  ngOnDestroy(): void {
    this.withdrawComplaint();
  }

  async submit(): Promise<void> {
    if (this.isLoading()) return;
    const values = this.entered();
    if (!values) return this.complain(this.texts.invalid);
    // It stays busy while it closes: a second Enter would store the record once more.
    this.isLoading.set(true);
    try {
      const duplicate = await this.findDuplicate();
      if (duplicate) return this.complain(this.duplicateText(duplicate, values), { name: values[duplicate.field] });
      const stored = await this.save(values);
      if (!stored?._id) return this.complain(this.texts.failed);
      if (stored.avatar?.startsWith('data:image')) this.avatars.put(stored._id, stored.avatar);
      this.close({ [this.kind]: stored });
    } catch (error) {
      Logger.error(`${this.kind} not stored`, error);
      this.complain(this.texts.failed);
    }
  }

  private duplicateText({ field }: Duplicate, { branchName }: Values): string {
    const names = { name: `${this.kind}_name`, phoneNumber: 'phone_number', email: 'email', taxId: 'tax_id' };
    return `already_exist_${branchName ? 'branch' : names[field]}`;
  }

  private complain(name: string, values?: Record<string, unknown>): void {
    this.isLoading.set(false);
    this.withdrawComplaint();
    this.complaint = this.toast.danger(this.i18n.text(`${this.texts.group}.${name}`, values));
  }

  /** "Already exists" must not stand over a record that has been stored since. */
  private withdrawComplaint(): void {
    void this.complaint?.then(shown => shown && this.toast.dismiss(shown.toastId));
  }
}
