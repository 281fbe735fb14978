/*
 * Answers watch requests over WebSockets with the current state of a document or query, and sends
 * that state again when a change alters it. The upgrade handler checks path, token and mark,
 * holding back early messages, then hands the client to the function that serves it. There,
 * requests and document changes both only mark watches as due; a single loop reads the states and
 * sends them one at a time. That loop and the handlers share the same map and set, which the close
 * handler empties.
 */
import { createHash } from 'node:crypto';
import type { Server } from 'node:http';
import { WebSocketServer, type WebSocket } from 'ws';
import {
  LIVE_SERVER_BEHIND,
  LIVE_TOKEN_REFUSED,
  ROUTES,
  type CloudFailure,
  type LiveAnswer,
  type LiveRequest,
} from '../../contracts/cloud-api';
import { MARK_HEADER } from '../../contracts/history';
import type { Accounts } from '../accounts/accounts';
import type { Caller } from '../accounts/tokens';
import { Refusal } from '../refusal';
import { bearer } from '../requests';
import type { Change, Documents } from './documents';

const HEARTBEAT = 30_000;
/** Far more than all windows of a till ask for. */
const MOST_WATCHES = 1000;
const LONGEST_REQUEST = 64 * 1024;

type WatchRequest = Extract<LiveRequest, { kind: 'watch' }>;

interface Watch {
  request: WatchRequest;
  /** Digest of the state that the client has: the lists themselves are long. */
  told?: string;
}

/** Live documents and live queries, over one WebSocket for each client. */
export function liveConnections(server: Server, accounts: Accounts, documents: Documents): () => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_REQUEST });
  server.on('upgrade', (request, socket, head) => {
    // Compared as text: what strangers ask for need not be an address.
    if (request.url?.split('?')[0] !== ROUTES.live) return void socket.destroy();
    sockets.handleUpgrade(request, socket, head, client => {
      // What the client asks before its token has been read waits for the answer.
      const early: string[] = [];
      const keep = (data: unknown) => early.push(String(data));
      client.on('message', keep);
      // An 'error' event without a listener would be thrown, and a message above the payload limit
      // is enough to raise one.
      client.on('error', () => client.terminate());
      // Starting inside a promise turns even a synchronous throw while the token is read into a
      // rejection, so it ends as a refused token.
      Promise.resolve()
        .then(() => accounts.identify(bearer(request), ['identity']))
        .then(
          async caller => {
            // A failure of this lookup is no fault of the token: it skips the handler below and
            // reaches the last catch, which cuts the connection.
            const mark = request.headers[MARK_HEADER]?.toString();
            if (mark && !(await documents.knows(caller.account, mark)))
              return client.close(LIVE_SERVER_BEHIND, 'behind');
            // No await may come between this and the new listener in the next call, or a message
            // arriving then would be lost.
            client.off('message', keep);
            serve(client, caller, accounts, documents, early);
          },
          () => client.close(LIVE_TOKEN_REFUSED, 'token refused'),
        )
        .catch(() => client.terminate());
    });
  });
  return () => {
    for (const client of sockets.clients) client.terminate();
    sockets.close();
  };
}

function serve(client: WebSocket, caller: Caller, accounts: Accounts, documents: Documents, early: string[]): void {
  // Who hung up while the token was read will not do so again: nothing below would ever end.
  if (client.readyState !== client.OPEN) return;
  // Keyed by the id that the client chose. What is due is held apart, and as a set, so ten changes
  // before a read cost one read.
  const watches = new Map<number, Watch>();
  const due = new Set<Watch>();
  let isTelling = false;

  /**
   * One state after the other, each when the client has taken the one before. Changes that come meanwhile are joined,
   * so that neither many watches nor a slow client pile up work or lists here.
   */
  const tell = async () => {
    if (isTelling) return;
    isTelling = true;
    // A set's loop also visits what is added while it runs. The watch leaves the set before its
    // state is read, so a change during the read puts it back and it is read again.
    for (const watch of due) {
      due.delete(watch);
      const { id } = watch.request;
      const { state, isRefused } = await stateOf(watch.request, caller.account, documents);
      const digest = createHash('sha256').update(state).digest('base64');
      // During the read the client may have dropped this watch or put another under its id; the
      // old answer must not go out then. An equal digest means that the change made no difference
      // to the result.
      if (watches.get(id) !== watch || digest === watch.told) continue;
      watch.told = digest;
      // A refused watch gets no further states: the client has to ask again.
      if (isRefused) watches.delete(id);
      // The callback's error, if there is one, only resolves the promise, so a closed connection
      // can't leave the loop hanging.
      await new Promise(taken => client.send(state, { binary: false }, taken));
    }
    isTelling = false;
  };

  const receive = (text: string) => {
    const request = readRequest(text);
    if (!request) return client.close(1008, 'invalid request');
    // A repeated id replaces its watch. Removing it first also keeps it out of the count: with
    // 1000 watches, asking again for one of them finds 999 and passes.
    watches.delete(request.id);
    if (request.kind === 'unwatch') return;
    if (watches.size >= MOST_WATCHES) return client.send(refused(request.id, tooMany));
    const watch = { request };
    watches.set(request.id, watch);
    due.add(watch);
    void tell();
  };

  const unlisten = documents.onChange(change => {
    if (change.account !== caller.account) return;
    for (const watch of watches.values()) if (isTouched(watch.request, change)) due.add(watch);
    void tell();
  });
  const unguard = accounts.onSessionEnded(session => {
    if (session === caller.session) client.close(LIVE_TOKEN_REFUSED, 'session ended');
  });

  let alive = true;
  // A ping that is unanswered by the next round ends the connection: sent at 30 seconds, it has
  // until 60.
  const heartbeat = setInterval(() => {
    if (!alive) return client.terminate();
    alive = false;
    client.ping();
  }, HEARTBEAT);
  client.on('pong', () => (alive = true));
  client.on('message', data => receive(String(data)));
  client.on('close', () => {
    clearInterval(heartbeat);
    unlisten();
    unguard();
    watches.clear();
    due.clear();
  });
  // Last, since these requests need the listeners and the close handler in place; they are taken
  // in the order they came.
  early.forEach(receive);
}

/**
 * A query is due after any change in its collection, as a document may enter or leave its result;
 * a single document only when its own key is touched.
 */
function isTouched(request: WatchRequest, { touched }: Change): boolean {
  if ('query' in request) return touched.has(request.query.collection);
  return touched.get(request.document.collection)?.has(request.document.key) ?? false;
}

async function stateOf(
  request: WatchRequest,
  account: string,
  documents: Documents,
): Promise<{ state: string | Buffer; isRefused?: boolean }> {
  const { id } = request;
  try {
    if ('query' in request) {
      const start = `{"kind":"list","id":${String(id)},"documents":`;
      return { state: await documents.search(account, request.query, { start }) };
    }
    const { collection, key } = request.document;
    const data = await documents.get(account, collection, key);
    const answer: LiveAnswer = { kind: 'document', id, document: data ? { key, data } : null };
    return { state: JSON.stringify(answer) };
  } catch (error) {
    // Refusals are expected answers and carry their own code. Anything else is logged in full
    // here, while the client gets a general message.
    if (!(error instanceof Refusal)) console.error('A live query failed:', error);
    const { code, message } =
      error instanceof Refusal ? error : { code: 'server/failed', message: 'The server could not read this.' };
    return { state: refused(id, { code, message }), isRefused: true };
  }
}

const refused = (id: number, { code, message }: CloudFailure): string =>
  JSON.stringify({ kind: 'refused', id, code, message } satisfies LiveAnswer);
const tooMany = { code: 'documents/too-many-watches', message: 'This connection watches too much already.' };

/**
 * JSON such as null or 5 parses well, but the 'in' check throws on it, so it ends in the catch
 * like broken JSON.
 */
function readRequest(text: string): LiveRequest | undefined {
  try {
    const request = JSON.parse(text) as Partial<WatchRequest & Record<'document' | 'query', unknown>>;
    const target = 'query' in request ? request.query : request.document;
    const isKnown = (request.kind as string) === 'unwatch' || (typeof target === 'object' && target !== null);
    return typeof request.id === 'number' && isKnown ? (request as LiveRequest) : undefined;
  } catch {
    return undefined;
  }
}
