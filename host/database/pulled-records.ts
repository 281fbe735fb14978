import type { CloudDocument, CloudWrite, FieldMap } from '../../contracts/cloud';
import type { StoredDocument } from '../../contracts/database';
import { applyWrite, sameValue } from '../../contracts/record-changes';
import { isSettledLot } from '../../contracts/rules';
import type { PulledDocuments } from './account-store';
import { cloudFields, type Documents } from './documents';
import { markedFiles } from './file-marks';
import type { OutboxTables } from './outbox';
import type { WaitingFiles } from './waiting-files';

/** Brings records of the cloud into the local documents, in the transaction of the caller. */
export class PulledRecords {
  constructor(
    private readonly documents: Documents,
    private readonly outbox: OutboxTables,
    private readonly waitingFiles: WaitingFiles,
  ) {}

  write(collection: string, records: CloudDocument[]): PulledDocuments {
    const waiting = new Map<string, CloudWrite[]>();
    for (const write of this.outbox.waiting(collection))
      waiting.set(write.key, [...(waiting.get(write.key) ?? []), write]);
    const pulled: PulledDocuments = { written: [], created: [], deleted: [], files: [] };
    for (const { key, data } of records) this.writeOne(`${collection}:${key}`, data, waiting.get(key) ?? [], pulled);
    return pulled;
  }

  private writeOne(id: string, data: FieldMap, waiting: CloudWrite[], pulled: PulledDocuments): void {
    const before = this.documents.get(id);
    // A live query or an answer may tell of a state that this till has since changed on the server.
    if (before && String(data['$syncedAt'] ?? '') < String(before.doc['$syncedAt'] ?? '')) return;
    const record = isSettledLot(data) ? data : waiting.reduce<FieldMap | undefined>(applyWrite, data);
    if (!record || record['_deleted'] === true) {
      if (!before) return;
      this.documents.erase(id, before);
      pulled.deleted.push(id);
      pulled.written.push({ ...before.doc, _deleted: true });
      return;
    }
    this.followFiles(id, before?.doc, record, pulled);
    const fields = { ...(withTexts(record) as FieldMap), _id: id, $syncedAt: data['$syncedAt'] ?? null };
    if (before && sameValue(cloudFields(before.doc), cloudFields(fields))) {
      this.documents.amend(id, { ...before, sent: 1 }, fields);
      return;
    }
    if (!before) pulled.created.push(id);
    pulled.written.push(this.documents.store(id, before, fields, true));
  }

  /** Files whose own change still waits here are left alone: it counts as the later one. */
  private followFiles(id: string, before: StoredDocument | undefined, record: FieldMap, pulled: PulledDocuments): void {
    const { files } = this.documents;
    files.askAgain(id);
    for (const { name, isThere, isKnown } of markedFiles(record, before)) {
      const isHere = before?._attachments?.[name] !== undefined;
      if ((isHere && isKnown) || this.waitingFiles.has(id, name)) continue;
      // The old picture must not pass for the new one, should that fail to arrive.
      if (isHere) files.remove(id, name);
      if (isThere) pulled.files.push({ id, name });
    }
  }
}

/** Local documents keep date-times as ISO texts. */
function withTexts(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withTexts);
  if (typeof value !== 'object' || value === null) return value;
  const { $date } = value as { $date?: unknown };
  if (typeof $date === 'string') return $date;
  return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, withTexts(entry)]));
}
