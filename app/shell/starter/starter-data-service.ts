import { Injectable, inject } from '@angular/core';
import { hashPin } from '../../access/pin/pin-hash';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { type SampleProduct, pictureAttachment, sampleRecords } from './sample-products';
import { type SeedCategory, type SeedRecord, categoryRecords, newShopContacts } from './seed-records';

interface SampleContact {
  _id: string;
  avatar?: string;
  pin?: string;
  [field: string]: unknown;
}

const FOLDER = 'assets/guest';

/**
 * What a shop needs before anyone has entered anything. Every step first looks whether its collection holds records
 * already, so running it again is harmless.
 */
@Injectable({ providedIn: 'root' })
export class StarterDataService {
  private readonly db = inject(LocalDatabase);

  /** The owner and the main branch of a new shop. Resolves false when there are contacts already. */
  async initialContactDataForFirstTime() {
    if (await this.holds('contacts')) return false;
    return this.writeShared(newShopContacts(new Date().toISOString()));
  }

  /** Must run before the contacts: a shop that has a profile may have removed its categories on purpose. */
  async initialCategoryData(): Promise<SeedCategory[] | false> {
    if ((await this.holds('categories')) || (await this.hasProfile())) return false;
    const categories = categoryRecords(new Date().toISOString());
    await this.writeShared(categories);
    return categories;
  }

  /** The demo's products, prices and lots. */
  async initialProductDataForGuest(categories?: readonly Pick<SeedCategory, '_id' | 'name'>[]): Promise<boolean> {
    if ((await this.holds('items')) || (await this.hasProfile())) return false;
    const rows = await readSample<SampleProduct>('sampleProducts');
    await this.write(sampleRecords(rows, categories));
    return true;
  }

  /** The demo's owner and shop. They come last: the other steps take a profile for a shop that is set up. */
  async initialContactDataForGuest() {
    if (await this.holds('contacts')) return false;
    const rows = await readSample<SampleContact>('sampleContacts');
    const now = new Date().toISOString();
    return this.write(
      await Promise.all(
        rows.map(async ({ pin, ...row }) => ({
          ...row,
          ...(pin && { pin: await hashPin(pin) }),
          $createdAt: now,
          $updatedAt: now,
          $syncedAt: now,
          $deletedAt: null,
          type: 'contact',
          _deleted: false,
          avatar: null,
          _attachments: { 'avatar.jpg': pictureAttachment(row.avatar) },
        })),
      ),
    );
  }

  private async write(records: SeedRecord[]) {
    try {
      return await this.db.instance?.bulkDocs(records, { atomic: true });
    } catch (error) {
      Logger.warn('starter data not written', error);
      return undefined;
    }
  }

  /**
   * Locally and in the cloud, or neither. There the records are only created where none exist: a second computer that
   * starts at the same moment must never put a blank shop over the real one.
   */
  private writeShared(records: SeedRecord[]) {
    const writes = records.map(({ _id, ...fields }) => {
      const [collection = '', ...key] = _id.split(':');
      return { collection, key: key.join(':'), kind: 'create' as const, fields: { _id, ...fields } };
    });
    return this.db.commit(records, writes, { sync: false });
  }

  private async holds(collection: string): Promise<boolean> {
    try {
      const range = { startkey: `${collection}:`, endkey: `${collection}:\uffff`, limit: 1 };
      return !this.db.instance || (await this.db.instance.allDocs(range)).rows.length > 0;
    } catch (error) {
      // Unknown counts as full: nothing may be written over it.
      Logger.warn('starter data', error);
      return true;
    }
  }

  private async hasProfile(): Promise<boolean> {
    try {
      await this.db.one('contacts:profile');
      return true;
    } catch (error) {
      if ((error as { status?: number }).status === 404) return false;
      throw error;
    }
  }
}

async function readSample<Row>(name: string): Promise<Row[]> {
  const answer = await fetch(`${FOLDER}/${name}.json`);
  const rows: unknown = answer.status === 200 ? await answer.json() : undefined;
  if (!Array.isArray(rows) || !rows.length) throw new Error(`${name}: no sample rows (${answer.status})`);
  return rows as Row[];
}
