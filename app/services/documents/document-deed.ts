import type { CloudWrite, FieldMap } from '../../../contracts/cloud';
import type { CloudBatch, CloudDatabase, CloudReference } from '../../core/cloud';
import { cloudPlaceOf, isIdOf, newDocumentId, type DocumentKind, type DocumentModels } from './document-kinds';
import { documentModel, newDocumentRecord } from './document-records';

/**
 * Why a deed was not done; the pages have words for each reason.
 * - `gone`: the document doesn't exist any more
 * - `locked`: a further document was issued from it, or its goods are in stock
 * - `canceled`: it was cancelled
 * - `delivered`: its goods have left the stock, and can't be changed
 * - `changed`: it isn't what the user saw when asking for the deed
 * - `unconfirmed`: the line broke before the server answered; the deed happens whole, or not at all, once it is back
 */
export class DocumentRefusal extends Error {
  constructor(
    readonly reason: 'gone' | 'locked' | 'canceled' | 'delivered' | 'changed' | 'unconfirmed',
    /** The document that stands in the way, as it is stored. */
    readonly document?: { _id?: string; documentNo?: string },
  ) {
    super(`Refused: ${reason}`);
  }
}

/**
 * Everything that one deed writes. The server takes it as a whole, and only while every record that was read through
 * the deed is still as it was read: whatever several tills do with one document, it is billed or booked once.
 */
export class DocumentDeed {
  readonly now = new Date().toISOString();
  private readonly expected: CloudWrite[] = [];
  private readonly changes: CloudWrite[] = [];

  constructor(private readonly dbCloud: CloudDatabase) {}

  get writes(): CloudWrite[] {
    return this.changes.length ? [...this.expected, ...this.changes] : [];
  }

  /** Any cloud record, or nothing; the deed relies on either. */
  async readRecord<Fields extends { $syncedAt?: unknown } = FieldMap>(id: string): Promise<Fields | undefined> {
    const { collection, key } = cloudPlaceOf(id);
    const record = await this.dbCloud.getDataOnCloud<Fields>(collection, key);
    this.expect(id, record?.$syncedAt);
    return record;
  }

  async read<Kind extends DocumentKind>(kind: Kind, id: string): Promise<DocumentModels[Kind] | undefined> {
    const record = isIdOf(kind, id) ? await this.readRecord(id) : undefined;
    return record && !record['_deleted'] ? documentModel(kind, record) : undefined;
  }

  async require<Kind extends DocumentKind>(kind: Kind, id: string): Promise<DocumentModels[Kind]> {
    const document = await this.read(kind, id);
    if (!document) throw new DocumentRefusal('gone', { _id: id });
    return document;
  }

  /** Stores a calculated document, under a new id unless it has one. Answers it as it will be stored. */
  create<Kind extends DocumentKind>(
    kind: Kind,
    document: DocumentModels[Kind],
    further?: FieldMap,
  ): DocumentModels[Kind] {
    if (!isIdOf(kind, document._id)) document._id = newDocumentId(kind);
    const record = { ...newDocumentRecord(kind, document), ...further };
    this.insert(document._id, record);
    return documentModel(kind, record);
  }

  /** A new record of any collection. Ids are times: it never takes the place of another till's. */
  insert(id: string, record: object): void {
    this.expect(id, null);
    this.set(id, record);
  }

  /** Writes a whole record, whatever stands under its id. */
  set(id: string, record: object): void {
    this.add(this.batch(id, (batch, ref) => batch.set(ref, record)));
  }

  /** Replaces the given fields of a record that exists. */
  change(id: string, fields: FieldMap): void {
    this.add(this.batch(id, (batch, ref) => batch.update(ref, fields)));
  }

  remove(id: string): void {
    this.add(this.batch(id, (batch, ref) => batch.delete(ref)));
  }

  /** Histories, movements and whatever else comes as writes. */
  add(writes: readonly CloudWrite[]): void {
    for (const write of writes) this.changes.push(write);
  }

  private expect(id: string, $syncedAt: unknown = null): void {
    this.expected.push({ ...cloudPlaceOf(id), kind: 'expect', fields: { $syncedAt } });
  }

  private batch(id: string, write: (batch: CloudBatch, ref: CloudReference) => CloudBatch): CloudWrite[] {
    const { collection, key } = cloudPlaceOf(id);
    return write(this.dbCloud.batch(), this.dbCloud.getDocRef(collection, key)).writes;
  }
}
