import { Injectable, inject } from '@angular/core';
import { type Observable, defer } from 'rxjs';
import { MAIN_BRANCH, keyOf } from '../../../contracts/rules';
import { AttachmentService } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { Contact, fillModel } from '../../core/records';
import { LAST, type Stored, report, statusOf, timeStamp } from '../shared';
import { AVATAR, type Pictured, avatarFile, avatarOf, cacheAvatars, dataUrlOf } from './avatars';
import { changeParty } from './party-changes';
import { type ListOptions, PartyLists, type SearchOptions } from './party-lists';
import { keywordsOf, slugOf } from './party-texts';
import type { ContactRecord } from './records';

/** The parties of the shop's documents, among them the shop itself, its branches and its staff. */
@Injectable({ providedIn: 'root' })
export class ContactServices {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly attachments = inject(AttachmentService);
  private readonly lists = new PartyLists(
    this.db,
    'contacts',
    'contact_name_index',
    (index, charIndex) => new Contact('contacts', index, charIndex),
  );

  async createContact(data: ContactRecord): Promise<Contact> {
    const { _id, _rev, ...fields } = data as Stored<ContactRecord>;
    const { id } = await this.db.add('contacts', {
      ...fields,
      ...derived(fields),
      avatar: '',
      _attachments: avatarFile(fields.avatar),
    });
    return fillModel(new Contact(), { ...fields, _id: id, id });
  }

  /** Fails when the contact can't be read or written. */
  async updateContact(id: string, change: ContactRecord, withPicture = true): Promise<Stored<ContactRecord>> {
    const codes = { picture: '[122.002]', cloudPicture: '[122.003]' };
    const saved = await changeParty(this.db, this.dbCloud, id, change, { withPicture, derive: derived, codes });
    // The start-up page shows the shop's logo from there and reads it anew when it is missing.
    if (id === MAIN_BRANCH) localStorage.removeItem('logo');
    return saved;
  }

  /** False when there is no such contact. The picture comes as an object address or, on request, as a data URL. */
  getContact(id: string, asAddress = true): Observable<Contact | false> {
    return defer(async () => {
      try {
        const { _attachments, ...stored } = await this.db.one<Stored<ContactRecord>>(id);
        const avatar = _attachments?.[AVATAR] ? await this.loadAvatar(stored, asAddress) : '';
        return fillModel(new Contact(), { ...stored, type: 'contact', docId: keyOf(id), avatar });
      } catch (error) {
        if (statusOf(error) !== 404) Logger.error('contact not read', error);
        return false;
      }
    });
  }

  async loadAvatar(record: Pictured, asAddress = true): Promise<string> {
    const file = await avatarOf(this.attachments, record).catch((error: unknown) => {
      report('[122.004]', error, { _id: record._id });
      return undefined;
    });
    if (!file) return '';
    if (asAddress) return URL.createObjectURL(file);
    return dataUrlOf(file).catch((error: unknown) => {
      report('[122.005]', error, { _id: record._id });
      return '';
    });
  }

  /** Fills the picture cache; without `fetches` only with what is on this computer. */
  loadAvatars(
    contacts: readonly Pictured[],
    options?: { placeholderPicture?: string; type?: 'base64' },
    fetches = true,
  ) {
    return cacheAvatars(this.attachments, contacts, options, fetches);
  }

  getContacts(letters: readonly string[] = [], options: ListOptions = {}): Promise<Contact[]> {
    return this.lists.byName(letters, options);
  }

  /** The next page of matches behind those that are listed already; without a limit all of them. */
  findContactsV1(text: string, options?: SearchOptions, listed?: readonly { _id: string }[]): Promise<Contact[]> {
    return this.lists.search(text, options, listed);
  }

  /** The shop, its branches and its staff are counted too. */
  async countContacts(): Promise<number> {
    const { rows } = await this.db.instance!.allDocs({ startkey: 'contacts:', endkey: `contacts:${LAST}` });
    return rows.length;
  }

  async deleteContact(id: string): Promise<{ ok: true; _id: string; id: string; rev: string }> {
    return { ...(await this.db.deleteById(id)), _id: id };
  }
}

const derived = (contact: ContactRecord) => ({
  type: 'contact',
  slug: slugOf(contact.name, timeStamp()),
  keywords: keywordsOf(contact),
});
