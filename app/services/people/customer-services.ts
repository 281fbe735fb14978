import { Injectable, inject } from '@angular/core';
import type { Condition } from '../../../contracts/cloud';
import { kebabCase, keyOf } from '../../../contracts/rules';
import { AttachmentService } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { DrugAllergy } from '../../core/documents';
import { ALLERGY_SERIOUSNESS, Customer, fillModel } from '../../core/records';
import { readDate } from '../../core/utils';
import { LAST, type Stored, againOnConflict, editRecord, report, statusOf, timeStamp } from '../shared';
import { AVATAR, type Pictured, avatarFile, avatarOf, cacheAvatars } from './avatars';
import { type StoredAllergy, newAllergy, readAllergies } from './drug-allergies';
import { changeParty } from './party-changes';
import { type ListOptions, PartyLists, type SearchOptions } from './party-lists';
import { keywordsOf } from './party-texts';
import type { CustomerHistory, CustomerRecord } from './records';

const CUSTOMERS = 'customers';

/** Whoever buys here: their records, what they don't tolerate, and what they have bought. */
@Injectable({ providedIn: 'root' })
export class CustomerServices {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly attachments = inject(AttachmentService);
  private readonly lists = new PartyLists(
    this.db,
    CUSTOMERS,
    'customer_name_index',
    (index, charIndex) => new Customer(index, charIndex),
  );

  /** The customer and the allergy are stored together or not at all: null then. */
  async createCustomer(data: CustomerRecord, allergy?: DrugAllergy | null): Promise<Customer | null> {
    const { _rev, ...fields } = data as Stored<CustomerRecord>;
    const id = `${CUSTOMERS}:${timeStamp()}:${crypto.randomUUID().slice(0, 8)}`;
    const customer = {
      type: 'customer',
      ...fields,
      _id: id,
      avatar: '',
      keywords: keywordsOf(fields),
      _attachments: avatarFile(fields.avatar),
    };
    const isAllergic = allergy && (allergy.name || allergy.symptom || allergy.seriousness);
    try {
      await this.db.commit(isAllergic ? [customer, newAllergy(id, allergy)] : [customer]);
    } catch (error) {
      report('[161.011]', error);
      return null;
    }
    return fillModel(new Customer(), { ...fields, _id: id, id });
  }

  /** Null when the customer can't be read; fails when the change can't be stored. */
  async updateCustomer(id: string, change: CustomerRecord): Promise<Stored<CustomerRecord> | null> {
    try {
      await this.db.one(id);
    } catch (error) {
      report('[161.001]', error, { _id: id });
      return null;
    }
    const derive = (merged: CustomerRecord) => ({ keywords: keywordsOf(merged) });
    const codes = { picture: '[117.005]', cloudPicture: '[117.006]' };
    return changeParty(this.db, this.dbCloud, id, change, { derive, codes });
  }

  updateCustomerRemark(id: string, remark: string | null): Promise<boolean> {
    return this.edit<CustomerRecord>(id, { remark }, { read: '[117.003]', write: '[117.004]' });
  }

  /**
   * Stores the new customers and lays the changes over those that are stored: all of it or, when it rejects, nothing.
   * A change for somebody who isn't stored is missing from the answer. `isPushed` is false for the demo account.
   */
  async importCustomers(
    added: readonly (CustomerRecord & { _id?: string })[],
    changes: readonly Stored<CustomerRecord>[] = [],
    isPushed = true,
  ): Promise<Stored<CustomerRecord>[]> {
    const now = timeStamp();
    const created = added.map((customer, position) => ({
      type: 'customer',
      keywords: keywordsOf(customer),
      ...customer,
      _id: customer._id || `${CUSTOMERS}:${now}:${String(position).padStart(4, '0')}`,
    }));
    const write = async () => {
      const { changed, untouched } = await this.merged(changes.filter(({ _id }) => _id.startsWith(`${CUSTOMERS}:`)));
      const records = [...created, ...changed];
      return [...(records.length ? await this.db.commit(records, [], { sync: isPushed }) : []), ...untouched];
    };
    try {
      // Somebody may have changed one of them in between: the rest of it must stay, so all are read again, once.
      return await againOnConflict(write);
    } catch (error) {
      report(changes.length ? '[117.007]' : '[161.003]', error, { added: added.length, changed: changes.length });
      throw error;
    }
  }

  async deleteCustomer(id: string): Promise<{ ok: true; _id: string; id: string; rev: string } | null> {
    try {
      return { ...(await this.db.deleteById(id)), _id: id };
    } catch (error) {
      report('[161.002]', error, { _id: id });
      return null;
    }
  }

  async countCustomers(): Promise<number> {
    const { rows } = await this.db.instance!.allDocs({ startkey: `${CUSTOMERS}:`, endkey: `${CUSTOMERS}:${LAST}` });
    return rows.length;
  }

  /** Null when there is no such customer. Rejects when the record can't be read. */
  async getCustomer(id: string): Promise<Customer | null> {
    try {
      const { _attachments, ...stored } = await this.db.one<Stored<CustomerRecord>>(id);
      const avatar = _attachments?.[AVATAR] ? await this.loadAvatar(stored) : '';
      return fillModel(new Customer(), { ...stored, docId: keyOf(id), avatar });
    } catch (error) {
      if (statusOf(error) === 404) return null;
      report('[161.010]', error, { _id: id });
      throw error;
    }
  }

  async loadAvatar(record: Pictured): Promise<string> {
    try {
      const file = await avatarOf(this.attachments, record);
      return file ? URL.createObjectURL(file) : '';
    } catch (error) {
      report('[117.011]', error, { _id: record._id });
      return '';
    }
  }

  loadAvatars(customers: readonly Pictured[], options?: { placeholderPicture?: string; type?: 'base64' }) {
    return cacheAvatars(this.attachments, customers, options);
  }

  async getCustomersByCharIndex(letters: readonly string[] = [], options: ListOptions = {}): Promise<Customer[]> {
    try {
      return await this.lists.byName(letters, options);
    } catch (error) {
      report('[161.008]', error);
      throw error;
    }
  }

  /** The next page of matches behind those that are listed already; without a limit all of them. */
  findCustomersV1(text: string, options?: SearchOptions, listed?: readonly { _id: string }[]): Promise<Customer[]> {
    return this.lists.search(text, options, listed);
  }

  /** Rejects when the cloud can't be read: that isn't a customer who has bought nothing. */
  async getCustomerHistoriesByOnline(
    customerId: string,
    branchId?: string | null,
    range?: { start?: unknown; end?: unknown } | null,
    limit?: number | null,
    order: 'asc' | 'desc' = 'asc',
  ): Promise<CustomerHistory[]> {
    const conditions: Condition[] = [
      ['customerId', '==', customerId],
      ['_deleted', '!=', true],
    ];
    if (branchId) conditions.push(['branch._id', '==', branchId]);
    const [from, to] = [readDate(range?.start), readDate(range?.end)];
    if (from) conditions.push(['createdAt', '>=', from.toISOString()]);
    if (to) conditions.push(['createdAt', '<=', to.toISOString()]);
    try {
      const { data } = await this.dbCloud.getDataListOnCloud<CustomerHistory>(
        'customer_histories',
        conditions,
        selection => {
          const ordered = selection.orderBy('createdAt', order);
          return limit ? ordered.limit(limit) : ordered;
        },
      );
      return data;
    } catch (error) {
      report('[161.009]', error, { customerId, branchId });
      throw error;
    }
  }

  /** Rejects when the allergies can't be read: whoever asks must not take that for "none". */
  async getDrugAllergies(customerId: string): Promise<StoredAllergy[]> {
    try {
      return await readAllergies(this.db, customerId);
    } catch (error) {
      report('[161.004]', error, { customerId });
      throw error;
    }
  }

  /** True only when the allergy is stored; false also when the customer has one to the same drug already. */
  async createDrugAllergy({ _id }: { _id: string }, allergy: DrugAllergy): Promise<boolean> {
    try {
      const record = newAllergy(_id, allergy);
      const known = await readAllergies(this.db, _id);
      if (known.some(({ keyword }) => keyword === record.keyword)) return false;
      // An allergy that was changed to another drug keeps the id of its first one.
      if (known.some(other => other._id === record._id)) record._id += `:${timeStamp()}`;
      await this.db.add('drug_allergies', record);
      return true;
    } catch (error) {
      report('[161.012]', error, { customerId: _id });
      return false;
    }
  }

  updateDrugAllergy({ _id, keyword, name, ...others }: DrugAllergy & { _id: string }): Promise<boolean> {
    // Without the name of its drug the allergy would never warn again.
    keyword ||= kebabCase(name ?? '');
    const change = { ...others, ...(keyword && { keyword }), ...(name && { name }) };
    return this.edit<DrugAllergy>(_id, change, { read: '[161.006]', write: '[117.010]' });
  }

  async deleteDrugAllergy({ _id }: { _id?: string }): Promise<boolean> {
    if (!_id) return false;
    try {
      await this.db.deleteById(_id);
      return true;
    } catch (error) {
      report('[161.005]', error);
      return false;
    }
  }

  getDrugAllergySeriousness(): typeof ALLERGY_SERIOUSNESS {
    return ALLERGY_SERIOUSNESS;
  }

  /** Whom nothing is said about is not written again: that could undo what another till has changed meanwhile. */
  private async merged(changes: readonly Stored<CustomerRecord>[]) {
    const changeOf = new Map(changes.map(({ _id, ...change }) => [_id, change]));
    const keys = [...changeOf.keys()];
    const { rows } = await this.db.instance!.allDocs<Stored<CustomerRecord>>({ keys, include_docs: true });
    const $updatedAt = timeStamp();
    const [changed, untouched]: Stored<CustomerRecord>[][] = [[], []];
    for (const doc of rows.flatMap(({ doc }) => doc ?? [])) {
      const { _id, _rev, $createdAt } = doc;
      const change = changeOf.get(_id) ?? {};
      const merged = { ...doc, ...change, _rev, $createdAt, $updatedAt, $syncedAt: null };
      if (Object.keys(change).length) changed.push({ ...merged, keywords: keywordsOf(merged) });
      else untouched.push(doc);
    }
    return { changed, untouched };
  }

  private async edit<Fields>(id: string, change: Fields, codes: { read: string; write: string }): Promise<boolean> {
    let code = codes.read;
    try {
      await editRecord<Fields>(
        this.db,
        () => this.db.one(id),
        stored => {
          code = codes.write;
          return { record: { ...stored, ...change, _rev: stored._rev } };
        },
      );
      return true;
    } catch (error) {
      report(code, error);
      return false;
    }
  }
}
