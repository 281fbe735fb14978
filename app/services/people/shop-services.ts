import { Injectable, inject } from '@angular/core';
import { type Observable, defer } from 'rxjs';
import type { Attachment, StoredDocument } from '../../../contracts/database';
import { keyOf } from '../../../contracts/rules';
import { AttachmentService } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { Contact, TREATMENT_CLASSES, fillModel } from '../../core/records';
import { LAST, type Stored, editRecord, report, statusOf, timeStamp } from '../shared';
import { type Avatar, avatarFile, avatarOf } from './avatars';
import type { ContactRecord } from './records';
import { slugOf } from './party-texts';

export interface NewStaffOrBranch {
  name: string;
  /** As it is to be stored: the pages hand over the hash, never the digits. */
  pin?: string;
  role?: string;
  mainBranch?: boolean;
  avatar?: Avatar | null;
}

/** Whoever or whatever is chosen; a record without an id stands for nobody. */
type Chosen = { _id?: string; name?: string } | null | undefined;

/** One of the two choices that a device remembers: who works here, and at which branch. */
interface Choice {
  document: string;
  /** The field with the id of the chosen contact. */
  field: 'userId' | 'branchId';
  fields(chosen: { name?: string }): Record<string, unknown>;
  /** Codes of a failed write: of a known choice, of a first one, and of one after a failed read. */
  codes: { replace: string; first: string; unread: string };
}

const USER: Choice = {
  document: 'local:currentUser',
  field: 'userId',
  fields: ({ name }) => ({ name }),
  codes: { replace: '[119.002]', first: '[119.003]', unread: '[119.004]' },
};

const BRANCH: Choice = {
  document: 'local:currentBranch',
  field: 'branchId',
  fields: ({ name }) => ({ shopName: name, branchName: name }),
  codes: { replace: '[119.005]', first: '[119.006]', unread: '[119.007]' },
};

/** The shop's branches and staff, which are contacts, and the device's choice among them. */
@Injectable({ providedIn: 'root' })
export class ShopServices {
  private readonly db = inject(LocalDatabase);
  private readonly attachments = inject(AttachmentService);

  getCurrentUser(): Observable<Stored<ContactRecord> | null> {
    return defer(() => this.chosen(USER));
  }

  getCurrentBranch(): Observable<Stored<ContactRecord> | null> {
    return defer(() => this.chosen(BRANCH));
  }

  setCurrentUser(user: Chosen): Promise<true> {
    return this.choose(USER, user);
  }

  setCurrentBranch(branch: Chosen): Promise<true> {
    return this.choose(BRANCH, branch);
  }

  async setCurrentUserAndBranch(user: Chosen, branch?: Chosen): Promise<true> {
    await this.setCurrentUser(user);
    return branch ? this.setCurrentBranch(branch) : true;
  }

  clearCurrentUser(): Promise<true> {
    return this.clear(USER);
  }

  clearCurrentBranch(): Promise<true> {
    return this.clear(BRANCH);
  }

  /** Rejects when the contacts can't be read: an empty list means a shop that has not begun. */
  getBranches(_unused?: unknown): Promise<Contact[]> {
    return this.ownContacts('branch');
  }

  /** Rejects like `getBranches`. */
  getUsers(_unused?: unknown): Promise<Contact[]> {
    return this.ownContacts('user');
  }

  /** Whether another contact of any kind carries exactly this name. */
  async isNameTaken(name: string, ownId?: string): Promise<boolean> {
    if (!this.db.instance) throw new Error('No account is open.');
    const { rows } = await this.db.instance.allDocs<ContactRecord>({ prefixes: ['contacts:'], include_docs: true });
    return rows.some(({ id, doc }) => id !== ownId && doc?.name?.trim() === name);
  }

  createUserOrShop(form: NewStaffOrBranch, contactType: 'user' | 'branch'): Promise<{ id: string; rev: string }> {
    const isUser = contactType === 'user';
    return this.db.add('contacts', {
      _attachments: this.createAttachments(form.avatar),
      type: 'contact',
      contactType,
      role: (isUser && form.role) || '',
      mainBranch: isUser && form.mainBranch === true,
      slug: this.prepareUserOrShopId(form),
      name: form.name,
      pin: form.pin ?? '',
    });
  }

  /** The PIN is stored as it is given: in its hashed form. False when there is no such member of staff. */
  updatePin(contactId: string, pin: string): Observable<boolean> {
    return defer(async () => {
      try {
        await editRecord<ContactRecord>(
          this.db,
          () => this.db.one(contactId),
          stored => {
            if (stored.contactType !== 'user') throw new Error('Only members of staff have a PIN.');
            return { record: { ...stored, pin } };
          },
        );
        return true;
      } catch (error) {
        Logger.warn('PIN not stored', error);
        return false;
      }
    });
  }

  loadAvatarURL(contact: { _id: string }, asBlob?: false): Promise<string>;
  loadAvatarURL(contact: { _id: string }, asBlob: boolean): Promise<string | Blob>;
  async loadAvatarURL({ _id }: { _id: string }, asBlob = false): Promise<string | Blob> {
    try {
      const file = await avatarOf(this.attachments, { _id }, false);
      if (!file) return '';
      return asBlob ? file : URL.createObjectURL(file);
    } catch (error) {
      report('[119.001]', error, { modelId: _id });
      return '';
    }
  }

  async getTreatmentClasses(): Promise<typeof TREATMENT_CLASSES> {
    return TREATMENT_CLASSES;
  }

  createAttachments(avatar: Avatar | null | undefined): Record<string, Attachment> | undefined {
    return avatarFile(avatar);
  }

  prepareUserOrShopId({ name }: { name: string }): string {
    return slugOf(name, timeStamp());
  }

  private async ownContacts(kind: 'user' | 'branch'): Promise<Contact[]> {
    const range = { startkey: `${kind}:`, endkey: `${kind}:${LAST}`, include_docs: true };
    const { rows } = await this.db.query<StoredDocument>('shop_contacts', range);
    return rows.flatMap(({ doc }) => (doc ? fillModel(new Contact(), { ...doc, docId: keyOf(doc._id) }) : []));
  }

  private async chosen({ document, field }: Choice): Promise<Stored<ContactRecord> | null> {
    try {
      const id = (await this.db.one(document))[field];
      return id ? await this.db.one<Stored<ContactRecord>>(id as string) : null;
    } catch (error) {
      if (statusOf(error) !== 404) Logger.warn(document, error);
      return null;
    }
  }

  private async choose({ document, field, fields, codes }: Choice, chosen: Chosen): Promise<true> {
    const id = chosen?._id;
    const body = id ? { [field]: id, ...fields(chosen) } : {};
    let code = codes.replace;
    try {
      const stored = await this.db.one(document).catch((error: unknown) => {
        code = statusOf(error) === 404 ? codes.first : codes.unread;
        return undefined;
      });
      if (stored ? chosen && stored[field] === id : !id) return true;
      if (stored) await this.db.update(document, stored._rev, body, {}, false);
      else await this.db.add('local', { ...body, _id: document }, undefined, false);
    } catch (error) {
      report(code, error, { [field]: id });
    }
    return true;
  }

  private async clear({ document }: Choice): Promise<true> {
    try {
      const { _rev } = await this.db.one(document);
      await this.db.update(document, _rev, {}, {}, false);
    } catch (error) {
      if (statusOf(error) !== 404) Logger.warn(document, error);
    }
    return true;
  }
}
