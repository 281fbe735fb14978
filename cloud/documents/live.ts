import type { Server } from 'node:http';
import { WebSocketServer, type WebSocket } from 'ws';
import { LIVE_TOKEN_REFUSED, ROUTES, type LiveAnswer, type LiveRequest } from '../../contracts/cloud-api';
import type { Accounts } from '../accounts/accounts';
import type { Caller } from '../accounts/tokens';
import { Refusal } from '../refusal';
import { bearer } from '../requests';
import type { Change, Documents } from './documents';
import { listText } from './routes';

const HEARTBEAT = 30_000;

type Target = Extract<LiveRequest, { kind: 'watch' }>;

/** Live documents and live queries, over one WebSocket for each client. */
export function liveConnections(server: Server, accounts: Accounts, documents: Documents): () => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 });
  server.on('upgrade', (request, socket, head) => {
    if (new URL(request.url ?? '', 'http://server').pathname !== ROUTES.live) return void socket.destroy();
    sockets.handleUpgrade(request, socket, head, client => {
      // What the client asks before its token has been read waits for the answer.
      const early: string[] = [];
      const keep = (data: unknown) => early.push(String(data));
      client.on('message', keep);
      client.on('error', () => client.terminate());
      Promise.resolve()
        .then(() => accounts.identify(bearer(request), ['identity']))
        .then(
          caller => {
            client.off('message', keep);
            serve(client, caller, accounts, documents, early);
          },
          () => client.close(LIVE_TOKEN_REFUSED, 'token refused'),
        );
    });
  });
  return () => {
    for (const client of sockets.clients) client.terminate();
    sockets.close();
  };
}

function serve(client: WebSocket, caller: Caller, accounts: Accounts, documents: Documents, early: string[]): void {
  const watches = new Map<number, Watch>();
  const receive = (text: string) => {
    const request = readRequest(text);
    if (!request) return client.close(1008, 'invalid request');
    watches.get(request.id)?.stop();
    watches.delete(request.id);
    if (request.kind === 'unwatch') return;
    const watch = new Watch(request, caller.account, documents, answer => client.send(answer));
    watches.set(request.id, watch);
    watch.refresh();
  };

  const unlisten = documents.onChange(change => {
    if (change.account !== caller.account) return;
    for (const watch of watches.values()) if (watch.isTouchedBy(change)) watch.refresh();
  });
  const unguard = accounts.onSessionEnded(session => {
    if (session === caller.session) client.close(LIVE_TOKEN_REFUSED, 'session ended');
  });

  let alive = true;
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
    for (const watch of watches.values()) watch.stop();
  });
  early.forEach(receive);
}

class Watch {
  private sent = '';
  private running = false;
  private again = false;
  private stopped = false;

  constructor(
    private readonly target: Target,
    private readonly account: string,
    private readonly documents: Documents,
    private readonly send: (answer: string) => void,
  ) {}

  isTouchedBy({ touched }: Change): boolean {
    if ('document' in this.target)
      return touched.get(this.target.document.collection)?.has(this.target.document.key) ?? false;
    return touched.has(this.target.query.collection);
  }

  /** Sends the present state when it is another one than before. Changes that come meanwhile are joined into one. */
  refresh(): void {
    if (this.running) {
      this.again = true;
      return;
    }
    this.running = true;
    void this.state().then(state => {
      this.running = false;
      if (this.stopped) return;
      if (state !== this.sent) this.send((this.sent = state));
      if (this.again) {
        this.again = false;
        this.refresh();
      }
    });
  }

  stop(): void {
    this.stopped = true;
  }

  private async state(): Promise<string> {
    const { id } = this.target;
    try {
      if ('document' in this.target) {
        const { collection, key } = this.target.document;
        const data = await this.documents.get(this.account, collection, key);
        return JSON.stringify({ kind: 'document', id, document: data ? { key, data } : null } satisfies LiveAnswer);
      }
      const found = await this.documents.find(this.account, this.target.query);
      return `{"kind":"list","id":${String(id)},"documents":${listText(found)}}`;
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('A live query failed:', error);
      const { code, message } =
        error instanceof Refusal ? error : { code: 'server/failed', message: 'The server could not read this.' };
      return JSON.stringify({ kind: 'refused', id, code, message } satisfies LiveAnswer);
    }
  }
}

function readRequest(text: string): LiveRequest | undefined {
  try {
    const request = JSON.parse(text) as Partial<Target>;
    const isKnown = (request.kind as string) === 'unwatch' || 'document' in request || 'query' in request;
    return typeof request.id === 'number' && isKnown ? (request as LiveRequest) : undefined;
  } catch {
    return undefined;
  }
}
