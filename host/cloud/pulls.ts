import { ROUTES, type QueryAnswer, type StatusAnswer } from '../../contracts/cloud-api';
import type { CloudDocument, CloudQuery, FieldMap } from '../../contracts/cloud';
import type { Rows, StoredDocument } from '../../contracts/database';
import type { PullOutcome } from '../../contracts/gateway';
import type { AccountStore, DatabaseService } from '../database';
import { RawJson } from '../service';
import type { Access } from './access';
import { fileChanges } from './file-marks';
import type { OutboxSender } from './outbox-sender';

/** Records fetched at a time: the first pull of a large shop brings tens of thousands. */
const PAGE = 1_000;

/** What waits longer is laid over what the pull brings. */
const FLUSH_PATIENCE = 10_000;

/** Copies cloud records into an account's local database. */
export class Pulls {
  constructor(private readonly database: DatabaseService) {}

  async pull(access: Access, sender: OutboxSender, query: CloudQuery): Promise<PullOutcome> {
    await sender.flush(FLUSH_PATIENCE);
    const { status } = await access.json<StatusAnswer>(ROUTES.status);
    const outcome: PullOutcome = { ...nothing(), syncedAt: status[query.collection] };
    // What leaves the outbox between the question and the writing would be missing from both.
    const page = (part: CloudQuery, isNew: (document: CloudDocument) => boolean = () => true) =>
      sender.still(async () => {
        const { documents } = await access.json<QueryAnswer>(ROUTES.query, { body: part });
        await this.write(sender.store, query.collection, documents.filter(isNew), outcome);
        return documents;
      });
    if (query.limit || query.orderBy || query.startAfter) await page(query);
    else await inPages(query, page);
    return outcome;
  }

  /** Records that a page has at hand: a live query's, or those of an answer of the REST API. */
  async lay(sender: OutboxSender, collection: string, records: FieldMap[]): Promise<PullOutcome> {
    const outcome = nothing();
    const documents = records
      .filter(({ _id }) => String(_id).startsWith(`${collection}:`))
      .map(({ _rev, _attachments, ...data }) => ({ key: String(data['_id']).slice(collection.length + 1), data }));
    await sender.still(() => this.write(sender.store, collection, documents, outcome));
    return outcome;
  }

  private async write(store: AccountStore, collection: string, documents: CloudDocument[], outcome: PullOutcome) {
    const idOf = ({ key }: CloudDocument) => `${collection}:${key}`;
    const before = await this.stored(store.account, documents.map(idOf));
    // A live query or an answer may tell of a state that this till has since changed on the server.
    const news = documents.filter(document => {
      const known = before.get(idOf(document))?.['$syncedAt'];
      return typeof known !== 'string' || !(String(document.data['$syncedAt'] ?? '') < known);
    });
    const plain = news.map(({ key, data }) => ({ key, data: withTexts(data) as FieldMap }));
    const now = await store.writePulled(collection, plain);
    for (const doc of now.documents) {
      const { wanted, gone } = fileChanges(doc, before.get(doc._id));
      outcome.files.push(...wanted);
      for (const name of gone) doc._rev = await this.removeFile(store.account, doc, name);
    }
    const unchanged = new Set(now.unchanged);
    const removed = now.deleted.map(doc => ({ ...doc, _deleted: true }));
    const written = [...now.documents.filter(({ _id }) => !unchanged.has(_id)), ...removed];
    const changed = new Set(written.map(({ _id }) => _id));
    outcome.written.push(...written);
    outcome.created.push(...now.created);
    outcome.deleted.push(...removed.map(({ _id }) => _id));
    outcome.keys.push(...documents.map(({ key }) => key));
    outcome.unchanged.push(...documents.filter(document => !changed.has(idOf(document))));
  }

  private async removeFile(account: string, { _id, _rev }: StoredDocument, name: string): Promise<string | undefined> {
    const removed = await this.database.handle('removeAttachment', [account, _id, name, _rev], HOST);
    return (removed as { rev?: string }).rev ?? _rev;
  }

  private async stored(account: string, keys: string[]): Promise<Map<string, StoredDocument>> {
    const answer = await this.database.handle('allDocs', [account, { keys, include_docs: true }], HOST);
    const { rows } = JSON.parse((answer as RawJson).text) as Rows;
    return new Map(rows.map(({ id, doc }) => [id, doc!]));
  }
}

const HOST = { window: 'host', emit: () => undefined };

const nothing = (): PullOutcome => ({ written: [], created: [], deleted: [], files: [], keys: [], unchanged: [] });

/**
 * All matching records, oldest change first. A record that changes meanwhile comes again with a later stamp, so
 * none is missed; those that share the last stamp of a page are asked for once more and passed over.
 */
async function inPages(
  query: CloudQuery,
  page: (part: CloudQuery, isNew: (document: CloudDocument) => boolean) => Promise<CloudDocument[]>,
): Promise<void> {
  let limit = PAGE;
  let from: string | undefined;
  let seen = new Set<string>();
  for (;;) {
    const where = [...(query.where ?? []), ...(from ? [['$syncedAt', '>=', from] as const] : [])];
    const part = {
      ...query,
      where: where as CloudQuery['where'],
      orderBy: [['$syncedAt', 'asc']],
      limit,
    } as CloudQuery;
    const known = seen;
    const documents = await page(part, ({ key, data }) => data['$syncedAt'] !== from || !known.has(key));
    if (documents.length < limit) return;
    const last = documents.at(-1)!.data['$syncedAt'] as string;
    // A whole page of one commit: only a larger one gets past it.
    if (last === from) limit *= 2;
    from = last;
    seen = new Set(documents.filter(({ data }) => data['$syncedAt'] === last).map(({ key }) => key));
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
