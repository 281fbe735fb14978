import { Readable } from 'node:stream';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { CloudFailure } from '../contracts/cloud-api';
import type { Accounts } from './accounts/accounts';
import { tokenRefused, type Caller, type TokenKind } from './accounts/tokens';
import { Refusal } from './refusal';
import { isTooDeep } from './store/nesting';
import { machineTrouble } from './store/troubles';

declare module 'fastify' {
  interface FastifyRequest {
    /** Whose request this is; unset on open routes. */
    caller: Caller;
  }
  interface FastifyContextConfig {
    /** Needs no token. */
    open?: boolean;
    /** Kinds of token that open the route besides the identity token. */
    tokens?: TokenKind[];
  }
}

/** Marks a route that needs no token. Strangers have little to say. */
export const open = { config: { open: true }, bodyLimit: 64 * 1024 };

/** The body of a route: an object that holds these texts. */
export function texts(...names: string[]) {
  const properties = Object.fromEntries(names.map(name => [name, { type: 'string', maxLength: 10_000 }]));
  return { schema: { body: { type: 'object', required: names, properties } } };
}

/** Each request shows a token, which alone decides the account. */
export function requireTokens(app: FastifyInstance, accounts: Accounts): void {
  app.decorateRequest('caller', null as unknown as Caller);
  app.addHook('onRequest', async request => {
    const { open: isOpen, tokens = [] } = request.routeOptions.config;
    if (!isOpen) request.caller = await accounts.identify(bearer(request), ['identity', ...tokens]);
  });
}

/** Merging, comparing and writing all go down level by level. */
export function refuseDeepBodies(app: FastifyInstance): void {
  app.addHook('preValidation', async ({ body }) => {
    if (!(body instanceof Readable) && isTooDeep(body))
      throw new Refusal(400, 'request/invalid', 'The request is nested too deeply.');
  });
}

export function bearer({ headers }: Pick<FastifyRequest, 'headers'>): string {
  const token = /^Bearer (.+)$/i.exec(headers.authorization ?? '')?.[1];
  if (!token) throw tokenRefused();
  return token;
}

/** One shape for all that goes wrong. What the caller can't help is logged here and told in general words. */
export function answerFailures(app: FastifyInstance): void {
  app.setErrorHandler<Error & { statusCode?: number; code?: string }>((error, request, reply) => {
    if (error instanceof Refusal) return reply.code(error.status).send(failure(error.code, error.message));
    const status = error.statusCode ?? 500;
    if (status < 500) return reply.code(status).send(failure('request/invalid', error.message));
    console.error(`${request.method} ${request.routeOptions.url ?? ''} failed:`, error);
    const trouble = machineTrouble(error);
    if (trouble) return reply.code(trouble.status).send(failure(trouble.code, trouble.message));
    return reply.code(500).send(failure('server/failed', 'The server could not do this. Please try again.'));
  });
  app.setNotFoundHandler((_, reply) => reply.code(404).send(failure('request/unknown', 'There is no such address.')));
}

const failure = (code: string, message: string): CloudFailure => ({ code, message });
