/*
 * Keeps one WebSocket to the server for the watches of all callers and hands each answer to the
 * caller it belongs to. The map of watches is the lasting state and the socket is replaceable:
 * whenever a new one opens, listen asks for everything in the map again. watch, follow and a
 * broken socket all lead to connect, which starts the dialling loop in open unless one runs or a
 * socket exists. Dropping the socket on purpose clears the field first, which tells the close
 * handler not to dial again.
 */
import { WebSocket } from 'ws';
import {
  LIVE_SERVER_BEHIND,
  LIVE_TOKEN_REFUSED,
  ROUTES,
  type LiveAnswer,
  type LiveRequest,
} from '../../contracts/cloud-api';
import type { WatchTarget, WatchedState } from '../../contracts/gateway';
import { MARK_HEADER } from '../../contracts/history';
import type { Caller } from '../service';
import { Pauses } from './pauses';
import type { Session } from './session';
import type { ServerClient } from './server-client';

interface Watch {
  caller: Caller;
  /** The page's own number for it. */
  id: number;
  target: WatchTarget;
}

/** Live documents and queries of all windows over one connection, which is made anew whenever it breaks. */
export class LiveConnection {
  /**
   * By a number of this class's own, since two callers may use the same id. The server sees only
   * this number, and deliver turns it back into the caller's id.
   */
  private readonly watches = new Map<number, Watch>();
  private readonly pauses = new Pauses(250, 30_000);
  private socket: WebSocket | undefined;
  /**
   * True while the loop in open runs, so that a second call can't dial beside it.
   */
  private connecting = false;
  /** The token was refused before its time. */
  private isRefused = false;
  /**
   * Whether the present socket has brought an answer; decides if its end is followed by a pause.
   */
  private wasHeard = false;
  private last = 0;

  constructor(
    private readonly client: ServerClient,
    private readonly session: Session,
    private readonly isReached: () => boolean,
  ) {}

  watch(caller: Caller, id: number, target: WatchTarget): void {
    this.unwatch(caller, id);
    const number = ++this.last;
    this.watches.set(number, { caller, id, target });
    // While no socket is open, nothing is sent here: the watch is in the map already, and listen
    // asks for it once one opens.
    if (this.socket?.readyState === WebSocket.OPEN) this.ask({ kind: 'watch', id: number, ...target });
    else this.connect();
  }

  /**
   * Without an id, all watches of the caller go. With the last watch the connection goes too.
   */
  unwatch(caller: Caller, id?: number): void {
    for (const [number, watch] of this.watches) {
      if (watch.caller !== caller || (id !== undefined && watch.id !== id)) continue;
      this.watches.delete(number);
      this.ask({ kind: 'unwatch', id: number });
    }
    if (!this.watches.size) this.drop();
  }

  /** Another account, or nobody, is signed in. */
  end(): void {
    this.watches.clear();
    this.drop();
  }

  /** The server answers again, or has stopped answering: a silent connection would not notice by itself. */
  follow(): void {
    if (this.isReached()) this.connect();
    else this.drop();
  }

  private drop(): void {
    // The field is emptied before the socket ends: its close handler then finds another value
    // there and doesn't reconnect.
    const { socket } = this;
    this.socket = undefined;
    socket?.terminate();
  }

  private connect(): void {
    // Stands before the check, so that it also reaches a loop that is pausing in open.
    this.pauses.skip();
    if (!this.connecting && !this.socket) void this.open();
  }

  private async open(): Promise<void> {
    this.connecting = true;
    // Looked at anew in each round, because watches, reachability and the account can change
    // during the awaits. listen sets the socket, which ends the loop.
    while (this.watches.size && this.isReached() && !this.socket) {
      const { access } = this.session;
      if (!access || access.isEnded) break;
      try {
        const witness = access.witness();
        const token = await access.token(this.isRefused);
        const mark = (await witness?.mark()) ?? '';
        const socket = await this.dial(token, mark);
        // Gets the very mark that was sent with this connection. Registered before the close
        // handler of listen, it runs first, so the witness is told before the next dialling.
        socket.once('close', code => code === LIVE_SERVER_BEHIND && witness?.fellBehind(mark));
        // Signed out meanwhile: this connection belongs to the former account.
        if (access === this.session.access) this.listen(socket);
        else socket.terminate();
      } catch {
        await this.pauses.wait();
      }
    }
    this.connecting = false;
  }

  private dial(token: string, mark: string): Promise<WebSocket> {
    const url = this.client.locate(ROUTES.live);
    // Turns 'http:' into 'ws:' and 'https:' into 'wss:', as only the first match is replaced and
    // the 's' stays.
    url.protocol = url.protocol.replace('http', 'ws');
    const headers = { Authorization: `Bearer ${token}`, [MARK_HEADER]: mark };
    const socket = new WebSocket(url, { headers, handshakeTimeout: 10_000 });
    return new Promise((opened, failed) => {
      socket.once('open', () => opened(socket));
      socket.once('error', failed);
    });
  }

  private listen(socket: WebSocket): void {
    this.socket = socket;
    this.wasHeard = this.isRefused = false;
    socket.on('message', data => this.deliver(JSON.parse(String(data)) as LiveAnswer));
    // An error event without a listener would be thrown by Node. Here it ends the socket, and the
    // close handler does the rest.
    socket.on('error', () => socket.terminate());
    socket.on('close', code => {
      if (this.socket !== socket) return;
      this.socket = undefined;
      this.isRefused = code === LIVE_TOKEN_REFUSED;
      // One that breaks before it has said anything would be made again and again without a pause.
      void (this.wasHeard ? Promise.resolve() : this.pauses.wait()).then(() => this.connect());
    });
    // Also covers watches added during the dialling. The numbers stay the same across connections,
    // so callers notice nothing of the change.
    for (const [id, { target }] of this.watches) this.ask({ kind: 'watch', id, ...target });
  }

  private ask(request: LiveRequest): void {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(request));
  }

  private deliver(answer: LiveAnswer): void {
    this.wasHeard = true;
    this.pauses.reset();
    const watch = this.watches.get(answer.id);
    // An answer can still be under way when its watch is given up.
    if (!watch) return;
    const { id, caller } = watch;
    // A refused watch must not be asked for again on the next connection.
    if (answer.kind === 'refused') this.watches.delete(answer.id);
    caller.emit('watched', stateOf(id, answer));
  }
}

function stateOf(id: number, answer: LiveAnswer): WatchedState {
  if (answer.kind === 'document') return { id, document: answer.document };
  if (answer.kind === 'list') return { id, documents: answer.documents };
  return { id, error: { code: answer.code, message: answer.message } };
}
