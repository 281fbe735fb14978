import type { FastifyInstance } from 'fastify';
import {
  ROUTES,
  type AccountAnswer,
  type Credentials,
  type Done,
  type ProfileRequest,
  type RefreshRequest,
  type ResetRequest,
  type SignedIn,
} from '../../contracts/cloud-api';
import { Refusal } from '../refusal';
import { open, texts } from '../requests';
import type { Accounts } from './accounts';
import { RESET_PATH, resetDonePage, resetPage } from './reset-mail';

const credentials = texts('email', 'password');

export function accountRoutes(app: FastifyInstance, accounts: Accounts): void {
  app.post<{ Body: Credentials }>(ROUTES.signUp, { ...open, ...credentials }, ({ body, ip }): Promise<SignedIn> => {
    return accounts.signUp(body, ip);
  });
  app.post<{ Body: Credentials }>(ROUTES.signIn, { ...open, ...credentials }, ({ body, ip }): Promise<SignedIn> => {
    return accounts.signIn(body, ip);
  });
  app.post(ROUTES.anonymous, open, ({ ip }): Promise<SignedIn> => accounts.signInAnonymously(ip));
  app.post<{ Body: RefreshRequest }>(
    ROUTES.refresh,
    { ...open, ...texts('refreshToken') },
    ({ body }): Promise<SignedIn> => accounts.refresh(body.refreshToken),
  );
  app.post<{ Body: Credentials }>(ROUTES.link, credentials, async ({ body, caller, ip }): Promise<AccountAnswer> => {
    return { account: await accounts.link(caller, body, ip) };
  });
  app.post<{ Body: Credentials }>(ROUTES.checkPassword, credentials, async ({ body, caller, ip }): Promise<Done> => {
    await accounts.checkPassword(caller, body, ip);
    return { ok: true };
  });
  app.post(ROUTES.signOut, async ({ caller }): Promise<Done> => {
    await accounts.signOut(caller);
    return { ok: true };
  });
  app.post<{ Body: ProfileRequest }>(
    ROUTES.profile,
    { schema: { body: { type: 'object', properties: { displayName: text, photoURL: text } } } },
    async ({ body: { displayName, photoURL }, caller }): Promise<AccountAnswer> => {
      const given = { ...(displayName !== undefined && { displayName }), ...(photoURL !== undefined && { photoURL }) };
      return { account: await accounts.updateProfile(caller, given) };
    },
  );
  app.post<{ Body: ResetRequest }>(
    ROUTES.resetPassword,
    { ...open, ...texts('email') },
    async ({ body, ip }): Promise<Done> => {
      await accounts.requestReset(body.email, ip);
      return { ok: true };
    },
  );
  resetPages(app, accounts);
}

const text = { type: 'string', maxLength: 10_000 };

/** The page that the mail points to. It comes from a browser, so it sends a form and gets HTML. */
function resetPages(app: FastifyInstance, accounts: Accounts): void {
  app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_, body, done) =>
    done(null, Object.fromEntries(new URLSearchParams(String(body)))),
  );
  app.get<{ Querystring: { code?: string } }>(RESET_PATH, open, ({ query }, reply) =>
    reply.type('text/html').send(resetPage(String(query.code ?? ''))),
  );
  app.post<{ Body: { code: string; password: string } }>(
    RESET_PATH,
    { ...open, ...texts('code', 'password') },
    async ({ body }, reply) => {
      reply.type('text/html');
      try {
        await accounts.reset(body.code, body.password);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return reply.code(error.status).send(resetPage(body.code, error.message));
      }
      return reply.send(resetDonePage());
    },
  );
}
