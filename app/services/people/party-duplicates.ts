import { Injectable, inject } from '@angular/core';
import { type IdentifyingField, type PartyCollection, partyMarks } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import type { Stored } from '../shared';
import type { PartyFields } from './records';

/** `customers` holds the one stored record that clashes, a contact too. */
export interface Duplicate {
  field: IdentifyingField;
  customers: Stored<PartyFields>[];
}

/** Finds out whether somebody is in the books already. */
@Injectable({ providedIn: 'root' })
export class PartyDuplicates {
  private readonly db = inject(LocalDatabase);

  /** The first clashing record in id order, and its first clashing field. Rejects when the database can't be read. */
  async find(
    collection: PartyCollection,
    party: Partial<Record<IdentifyingField | 'branchName', unknown>>,
    exceptId?: string,
  ): Promise<Duplicate | false> {
    const marks = partyMarks(collection, party);
    if (!marks.length) return false;
    const keys = marks.map(({ key }) => key);
    const { rows } = await this.db.query<Stored<PartyFields>>('party_marks', { keys, include_docs: true });
    const [first] = rows
      .filter(({ id }) => id !== exceptId)
      .sort((a, b) => (a.id === b.id ? keys.indexOf(a.key) - keys.indexOf(b.key) : a.id < b.id ? -1 : 1));
    const mark = marks.find(({ key }) => key === first?.key);
    return mark && first?.doc ? { field: mark.field, customers: [first.doc] } : false;
  }
}
