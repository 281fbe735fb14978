import type { FastifyInstance } from 'fastify';
import { ROUTES, type RestApi } from '../contracts/cloud-api';
import type { Accounts } from './accounts/accounts';
import type { Documents } from './documents/documents';
import { open, texts } from './requests';

type Answer<Path extends keyof RestApi> = Promise<RestApi[Path]['answer']>;

/** The REST API of the pages. */
export function apiRoutes(app: FastifyInstance, accounts: Accounts, _documents: Documents): void {
  app.post<{ Body: RestApi['user/init']['body'] }>(
    `${ROUTES.api}user/init`,
    { ...open, ...texts('token') },
    async ({ body }): Answer<'user/init'> => {
      const caller = await accounts.identify(body.token, ['identity']);
      return { success: true, access_token: (await accounts.accessToken(caller)).token };
    },
  );
}
