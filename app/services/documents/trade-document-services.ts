import { Injectable, inject } from '@angular/core';
import type { Condition, FieldMap } from '../../../contracts/cloud';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { DeliverableDocument, type TradeDocument } from '../../core/documents';
import { readDate } from '../../core/utils';
import { ContactServices, CustomerServices } from '../people';
import { partyIds, statusOf } from '../shared';
import { DocumentDeed, DocumentRefusal } from './document-deed';
import {
  DOCUMENT_KINDS,
  cloudPlaceOf,
  isIdOf,
  newDocumentId,
  successorOf,
  type DocumentKind,
  type DocumentModels,
} from './document-kinds';
import { documentModel, editedFields } from './document-records';
import { documentSearch } from './document-search';

export interface DocumentQuery {
  branchId?: string;
  /** A part of a number, or the ids of parties joined by commas. */
  find?: string | null;
  date?: { start?: Date | string | null; end?: Date | string | null } | null;
  /** Billing notes with a receipt, or those without. */
  receiptStatus?: boolean | null;
  /** The last document of the page before. */
  after?: Pick<TradeDocument, '_id' | 'date'>;
  limit?: number;
}

/** Throws a `DocumentRefusal` when the stored document may not be changed. */
export type DocumentCheck<Model> = (stored: Model) => void;

const PAGE = 24;
/** Each further attempt means that another till has written one of the same records in that very moment. */
const ATTEMPTS = 4;
const CONFLICT = 409;

/** Quotations, delivery notes, billing notes, orders, goods receipts and returns. They lie in the cloud alone. */
@Injectable({ providedIn: 'root' })
export class TradeDocumentServices {
  private readonly dbCloud = inject(CloudDatabase);
  private readonly customers = inject(CustomerServices);
  private readonly contacts = inject(ContactServices);

  /**
   * Does one deed as one commit, and resolves when the server has it. When another till was faster, `plan` runs again
   * on what is stored then, and so comes to its own refusal: it reads through the deed, makes its ids anew, and leaves
   * nothing behind but the deed's writes.
   */
  async perform<Result>(plan: (deed: DocumentDeed) => Promise<Result>): Promise<Result> {
    for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
      const deed = new DocumentDeed(this.dbCloud);
      const result = await plan(deed);
      const { writes } = deed;
      try {
        if (!writes.length || (await this.dbCloud.commitConfirmed(writes))) return result;
        throw new DocumentRefusal('unconfirmed');
      } catch (error) {
        if (statusOf(error) !== CONFLICT) throw error;
      }
    }
    throw new DocumentRefusal('changed');
  }

  /** A further try with the same id and number, after one whose answer was lost, stores no second document. */
  create<Kind extends DocumentKind>(kind: Kind, document: DocumentModels[Kind]): Promise<DocumentModels[Kind]> {
    return this.perform(async deed => {
      if (!isIdOf(kind, document._id)) document._id = newDocumentId(kind);
      const stored = await deed.read(kind, document._id);
      if (stored && stored.documentNo === document.documentNo) return rewrite(deed, kind, stored, document);
      if (stored) document._id = newDocumentId(kind);
      return deed.create(kind, document);
    });
  }

  /** Refused once the document is locked. Answers it as it is stored now. */
  update<Kind extends DocumentKind>(
    kind: Kind,
    id: string,
    edited: DocumentModels[Kind],
    check?: DocumentCheck<DocumentModels[Kind]>,
  ): Promise<DocumentModels[Kind]> {
    return this.perform(async deed => {
      const stored = await deed.require(kind, id);
      check?.(stored);
      return rewrite(deed, kind, stored, edited);
    });
  }

  /** For documents that no other names. Answers the document as it was; one that is gone already is no failure. */
  delete<Kind extends DocumentKind>(kind: Kind, id: string): Promise<DocumentModels[Kind] | undefined> {
    return this.perform(async deed => {
      const stored = await deed.read(kind, id);
      if (!stored) return undefined;
      if (isLocked(kind, stored)) throw new DocumentRefusal('locked', stored);
      deed.remove(id);
      return stored;
    });
  }

  /** A document that doesn't exist comes back empty, without an id. */
  async get<Kind extends DocumentKind>(kind: Kind, id: string): Promise<DocumentModels[Kind]> {
    const { collection, key } = cloudPlaceOf(id);
    const record = isIdOf(kind, id) ? await this.dbCloud.getDataOnCloud(collection, key) : undefined;
    return documentModel(kind, record?.['_deleted'] ? undefined : record);
  }

  /** One page, the oldest first; those of parties, the newest first. */
  async list<Kind extends DocumentKind>(kind: Kind, query: DocumentQuery): Promise<DocumentModels[Kind][]> {
    const { collection, parties } = DOCUMENT_KINDS[kind];
    const conditions: Condition[] = [
      ['branch._id', '==', query.branchId || MAIN_BRANCH],
      ['_deleted', '!=', true],
    ];
    const [start, end] = [query.date?.start, query.date?.end].map(day => readDate(day)?.toISOString());
    if (start && end) conditions.push(['date', '>=', start], ['date', '<=', end]);
    const text = query.find?.trim() ?? '';
    const ids = partyIds(text, parties);
    if (ids) conditions.push([parties === 'customers' ? 'to._id' : 'from._id', 'in', ids]);
    else if (text) conditions.push(['documentNo', 'contains', text]);
    if (kind === 'billingNote' && typeof query.receiptStatus === 'boolean')
      conditions.push(['receipt._id', query.receiptStatus ? '!=' : '==', null]);
    const from = await this.startOf(query.after);
    const { data } = await this.dbCloud.getDataListOnCloud<FieldMap>(collection, conditions, selection => {
      const ordered = selection.orderBy('date', ids ? 'desc' : 'asc');
      return (from ? ordered.startAfter(from) : ordered).limit(query.limit || PAGE);
    });
    return data.map(record => documentModel(kind, record));
  }

  /** What `list` is asked for when a text is typed into the search field of a list page. */
  searchFor(parties: 'customers' | 'contacts', text: string): Promise<string> {
    return documentSearch(text.trim(), name =>
      parties === 'customers' ? this.customers.findCustomersV1(name) : this.contacts.findContactsV1(name),
    );
  }

  /** Many documents share a date: a page goes on after the document itself, as long as that exists. */
  private async startOf(last: DocumentQuery['after']): Promise<unknown> {
    if (!last?._id) return undefined;
    const { collection, key } = cloudPlaceOf(last._id);
    const stored = await this.dbCloud.getDocRef(collection, key).get();
    return stored.exists ? stored : last.date;
  }
}

/** A further document was issued from it, or its goods are in stock: it can be neither edited nor deleted. */
export const isLocked = (kind: DocumentKind, document: TradeDocument): boolean =>
  !!successorOf(kind, document) || document.status === 'added';

const goodsOf = ({ items }: TradeDocument): string =>
  items
    .map(({ _id, unit, quantity }) => JSON.stringify([_id, unit?.name, quantity]))
    .sort()
    .join();

function rewrite<Kind extends DocumentKind>(
  deed: DocumentDeed,
  kind: Kind,
  stored: DocumentModels[Kind],
  edited: DocumentModels[Kind],
): DocumentModels[Kind] {
  if (isLocked(kind, stored)) throw new DocumentRefusal('locked', stored);
  // The form may have been opened before the note was merged, or before its goods left.
  if (stored.status === 'canceled') throw new DocumentRefusal('canceled', stored);
  if (stored instanceof DeliverableDocument && stored.deliveredAt && goodsOf(stored) !== goodsOf(edited))
    throw new DocumentRefusal('delivered', stored);
  const fields = editedFields(kind, edited);
  deed.change(stored._id, fields);
  return documentModel(kind, { ...stored.toJSON(), ...fields });
}
