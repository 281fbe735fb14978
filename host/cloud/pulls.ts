import { ROUTES, type QueryAnswer, type StatusAnswer } from '../../contracts/cloud-api';
import type { CloudDocument, CloudQuery, FieldMap } from '../../contracts/cloud';
import type { PullOutcome } from '../../contracts/gateway';
import type { AccountStore } from '../database';
import type { Access } from './access';
import type { OutboxSender } from './outbox-sender';

/** Records fetched at a time: the first pull of a large shop brings tens of thousands. */
const PAGE = 4_000;

/** What waits longer is laid over what the pull brings. */
const FLUSH_PATIENCE = 10_000;

/** Copies cloud records into an account's local database. */
export async function pull(access: Access, sender: OutboxSender, query: CloudQuery): Promise<PullOutcome> {
  await sender.flush(FLUSH_PATIENCE);
  const { status } = await access.json<StatusAnswer>(ROUTES.status);
  const outcome: PullOutcome = { ...nothing(), syncedAt: status[query.collection] };
  // What leaves the outbox between the question and the writing would be missing from both.
  const page = (part: CloudQuery, isNew: (document: CloudDocument) => boolean = () => true) =>
    sender.still(async () => {
      const { documents } = await access.json<QueryAnswer>(ROUTES.query, { body: part });
      await write(sender.store, query.collection, documents.filter(isNew), outcome);
      return documents;
    });
  if (query.limit || query.orderBy || query.startAfter) await page(query);
  else await inPages(query, page);
  return outcome;
}

/** Records that a page has at hand: a live query's, or those of an answer of the REST API. */
export async function lay(sender: OutboxSender, collection: string, records: FieldMap[]): Promise<PullOutcome> {
  const outcome = nothing();
  const documents = records
    .filter(({ _id }) => String(_id).startsWith(`${collection}:`))
    .map(({ _rev, _attachments, ...data }) => ({ key: String(data['_id']).slice(collection.length + 1), data }));
  await sender.still(() => write(sender.store, collection, documents, outcome));
  return outcome;
}

async function write(store: AccountStore, collection: string, documents: CloudDocument[], outcome: PullOutcome) {
  const { written, created, deleted, files } = await store.writePulled(collection, documents);
  const changed = new Set(written.map(({ _id }) => _id));
  const keyOf = (id: string) => id.slice(collection.length + 1);
  // One commit, and so one page, may hold more records than a call takes arguments.
  outcome.written = outcome.written.concat(written);
  outcome.created = outcome.created.concat(created);
  outcome.deleted = outcome.deleted.concat(deleted);
  for (const { id, name } of files) outcome.files.push({ _id: id, name, file: { collection, key: keyOf(id), name } });
  for (const document of documents) {
    outcome.keys.push(document.key);
    if (!changed.has(`${collection}:${document.key}`)) outcome.unchanged.push(document);
  }
}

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
    // Of two bounds on the stamp, the server's index goes by the first.
    const where = [...(from ? [['$syncedAt', '>=', from] as const] : []), ...(query.where ?? [])];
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
