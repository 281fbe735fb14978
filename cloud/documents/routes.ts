/*
 * Offers commit, get, query and status over HTTP, each for the account of the caller that the
 * request carries. The schemas turn away malformed bodies before a handler runs, and the handlers
 * pass the rest to the documents, where the actual work is done.
 */
import type { FastifyInstance } from 'fastify';
import { LARGEST_COMMIT } from '../../contracts/cloud';
import {
  ROUTES,
  type CommitAnswer,
  type CommitRequest,
  type GetAnswer,
  type GetRequest,
  type QueryRequest,
  type StatusAnswer,
} from '../../contracts/cloud-api';
import type { Documents } from './documents';

const text = { type: 'string', minLength: 1, maxLength: 4000 };
const document = { type: 'object', required: ['collection', 'key'], properties: { collection: text, key: text } };

/** Room for what stands around a commit's writes. */
const ENVELOPE = 16 * 1024;

/**
 * The later 'required' and 'properties' replace those spread in from the document schema, so the
 * shared names are repeated. Only the outer shape of the fields is checked here, not their values.
 * Resent deeds are held to this schema too.
 */
export const writesSchema = {
  type: 'array',
  items: {
    ...document,
    required: ['collection', 'key', 'kind', 'fields'],
    properties: {
      ...document.properties,
      kind: { enum: ['set', 'merge', 'update', 'create', 'delete', 'expect'] },
      fields: { type: 'object' },
    },
  },
};

const commitBody = { type: 'object', required: ['id', 'writes'], properties: { id: text, writes: writesSchema } };

/** The rest is looked at where the search is made, for live queries too. */
const queryBody = { type: 'object', required: ['collection'] };

export function documentRoutes(app: FastifyInstance, documents: Documents): void {
  app.post<{ Body: CommitRequest }>(
    ROUTES.commit,
    { schema: { body: commitBody }, bodyLimit: LARGEST_COMMIT + ENVELOPE },
    ({ body, caller }): Promise<CommitAnswer> => documents.commit(caller.account, body),
  );
  app.post<{ Body: GetRequest }>(
    ROUTES.get,
    { schema: { body: document } },
    async ({ body: { collection, key }, caller }): Promise<GetAnswer> => {
      const data = await documents.get(caller.account, collection, key);
      // A missing document is an ordinary answer with null, not a 404.
      return { document: data ? { key, data } : null };
    },
  );
  app.post<{ Body: QueryRequest }>(ROUTES.query, { schema: { body: queryBody } }, async ({ body, caller }, reply) => {
    const answer = await documents.search(caller.account, body, { start: '{"documents":' });
    // The search result is already JSON text, so the type must be set by hand; Fastify would not
    // label a string as JSON.
    return reply.type('application/json').send(answer);
  });
  app.get(ROUTES.status, async ({ caller }): Promise<StatusAnswer> => {
    return { status: await documents.status(caller.account) };
  });
}
