import { ROUTES, type RestApi, type WithDeeds } from '../../contracts/cloud-api';
import { TOKEN_MARKER, type RestRequest } from '../../contracts/gateway';
import type { Access } from './access';
import { CloudError, type ServerClient, type ServerRequest } from './server-client';

/** Reports over a long time take theirs. */
export const REST_PATIENCE = 60_000;

const SIGN_IN = 'user/init';

/** Calls that write, and are simply made again when the server has lost them. Those that move goods answer deeds. */
const REPEATABLE: string[] = [
  'inventory/history',
  'reports/generate/receipt',
  'reports/generate/goods_receipt',
] satisfies (keyof RestApi)[];

/** A call of the REST API. A refused token is the caller's business: he asks for a new one and tries again. */
export async function callRestApi(client: ServerClient, access: Access, request: RestRequest): Promise<unknown> {
  const { method, path, body } = request;
  const { pathname, search } = client.locate(`${ROUTES.api}${path}`);
  if (!pathname.startsWith(ROUTES.api)) throw new CloudError(404, 'request/unknown', 'There is no such address.');
  const token = await access.token();
  const sent: ServerRequest = { method, patience: REST_PATIENCE, token };
  if (method === 'POST') sent.body = path === SIGN_IN ? { token } : body;
  const answered = await access.sendAsItIs(pathname + search, sent);
  const { deeds = [], ...answer } = await answered.json<WithDeeds>();
  await access.keep(answered, REPEATABLE.includes(path) ? [{ kind: 'call', path, body }] : deeds);
  // The access token stays here like the other one.
  return path === SIGN_IN ? { ...answer, access_token: TOKEN_MARKER } : answer;
}
