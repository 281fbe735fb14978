import type { FastifyInstance } from 'fastify';
import {
  ROUTES,
  type CommitAnswer,
  type CommitRequest,
  type GetAnswer,
  type GetRequest,
  type QueryRequest,
  type StatusAnswer,
} from '../../contracts/cloud-api';
import type { FoundRecord } from '../store/document-store';
import type { Documents } from './documents';

const text = { type: 'string', minLength: 1, maxLength: 4000 };
const document = { type: 'object', required: ['collection', 'key'], properties: { collection: text, key: text } };

const commitBody = {
  type: 'object',
  required: ['id', 'writes'],
  properties: {
    id: text,
    writes: {
      type: 'array',
      items: {
        ...document,
        required: ['collection', 'key', 'kind', 'fields'],
        properties: {
          ...document.properties,
          kind: { enum: ['set', 'merge', 'update', 'create', 'delete'] },
          fields: { type: 'object' },
        },
      },
    },
  },
};

const list = (minItems: number) => ({ type: 'array', items: { type: 'array', minItems } });

const queryBody = {
  type: 'object',
  required: ['collection'],
  properties: {
    collection: text,
    where: list(3),
    orderBy: list(2),
    startAfter: { type: 'object' },
    limit: { type: 'integer', minimum: 0 },
  },
};

export function documentRoutes(app: FastifyInstance, documents: Documents): void {
  app.post<{ Body: CommitRequest }>(
    ROUTES.commit,
    { schema: { body: commitBody } },
    ({ body, caller }): Promise<CommitAnswer> => documents.commit(caller.account, body),
  );
  app.post<{ Body: GetRequest }>(
    ROUTES.get,
    { schema: { body: document } },
    async ({ body: { collection, key }, caller }): Promise<GetAnswer> => {
      const data = await documents.get(caller.account, collection, key);
      return { document: data ? { key, data } : null };
    },
  );
  app.post<{ Body: QueryRequest }>(ROUTES.query, { schema: { body: queryBody } }, async ({ body, caller }, reply) => {
    const found = await documents.find(caller.account, body);
    return reply.type('application/json').send(`{"documents":${listText(found)}}`);
  });
  app.get(ROUTES.status, async ({ caller }): Promise<StatusAnswer> => {
    return { status: await documents.status(caller.account) };
  });
}

/** The records as `CloudDocument`s, already written as JSON. */
export function listText(found: FoundRecord[]): string {
  return `[${found.map(({ key, json }) => `{"key":${JSON.stringify(key)},"data":${json}}`).join(',')}]`;
}
