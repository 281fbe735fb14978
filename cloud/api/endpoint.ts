import type { FastifyInstance } from 'fastify';
import { ROUTES, type RestApi } from '../../contracts/cloud-api';
import type { Caller } from '../accounts/tokens';

type Names<Path extends keyof RestApi> = Partial<Record<keyof RestApi[Path]['body'], object>>;

/** A call of the REST API. It takes the access token too; `fields` says what its body must hold. */
export function endpoint<Path extends keyof RestApi>(
  app: FastifyInstance,
  path: Path,
  fields: Names<Path>,
  /** A long answer may come as its JSON text. */
  answer: (body: RestApi[Path]['body'], caller: Caller) => Promise<RestApi[Path]['answer'] | Buffer>,
): void {
  const body = { type: 'object', required: Object.keys(fields), properties: fields };
  const options = { schema: { body }, config: { tokens: ['access' as const] } };
  app.post<{ Body: RestApi[Path]['body'] }>(`${ROUTES.api}${path}`, options, ({ body, caller }, reply) => {
    reply.type('application/json');
    return answer(body as RestApi[Path]['body'], caller);
  });
}

export const text = { type: 'string', maxLength: 4000 };
export const texts = { type: 'array', items: text };
/** Each is noted, also when there is no such receipt yet. A busy month has fewer. */
export const receiptIds = { ...texts, maxItems: 20_000 };
export const orNull = <Schema extends object>(schema: Schema) => ({ ...schema, nullable: true });

const id = orNull(text);
/** Another record that one names. Where it names none, it may hold anything that is no record. */
const named = { if: { type: 'object' }, then: { type: 'object', properties: { _id: id, branchId: id } } };
export const records = {
  type: 'array',
  items: { type: 'object', properties: { _id: text, itemId: id, branchId: id, branch: named, receipt: named } },
};
