import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { CloudWrite } from '../../contracts/cloud';
import { ROUTES, type CommitAnswer, type GetAnswer, type QueryAnswer } from '../../contracts/cloud-api';
import {
  TOKEN_MARKER,
  type CloudEvents,
  type CloudService,
  type CloudSession,
  type FileName,
  type RestRequest,
  type WantedFile,
} from '../../contracts/gateway';
import type { AccountStore, DatabaseService, OutboxEntry } from '../database';
import type { Caller, HostedService } from '../service';
import { Connection } from './connection';
import { fileMark, getFile, locate, putFile, serveFile } from './files';
import { KeptSignIn } from './kept-sign-in';
import { LiveConnection } from './live-connection';
import { OutboxSender } from './outbox-sender';
import { OwnServer } from './own-server';
import { Pulls } from './pulls';
import {
  CloudError,
  ServerClient,
  noAnswer,
  tokenRefused,
  type ServerAnswer,
  type ServerRequest,
} from './server-client';
import { Session } from './session';

export interface CloudServiceOptions {
  /** The application data folder. */
  appPath: string;
  database: DatabaseService;
  /** Address of the product's server. Without one the program runs its own, with its data in the data folder. */
  server?: string;
  /** The own server's program; the one built beside the host unless given. */
  serverProgram?: string;
  /** Where the key of the kept sign-in lies, apart from the data folder. */
  keyFolder?: string;
  log?(message: string, error?: unknown): void;
}

/** The host's service `cloud`, and what the host itself asks of it. */
export interface CloudHost extends HostedService {
  /** The account whose tokens are in force. */
  readonly account: string | undefined;
  /**
   * A request in the account's name to the product's server, such as a backup going up. Rejects with the server's
   * `status`, 0 when there is no answer, and 403 when another account, or none, is signed in.
   */
  request(account: string, path: string, request?: ServerRequest): Promise<ServerAnswer>;
}

type Handlers = {
  [Method in keyof CloudService]: (
    caller: Caller,
    ...args: Parameters<CloudService[Method]>
  ) => Promise<ReturnType<CloudService[Method]>>;
};

const NO_FILE = 'storage/object-not-found';
/** How long a question waits for what was written before it; a long backlog must not stop the pages. */
const READER_PATIENCE = 10_000;
const REST_PATIENCE = 60_000;
/** How long the first page waits to hear whether the program is online; without a network it must start all the same. */
const START_PATIENCE = 3_000;
const FETCHES_AT_ONCE = 6;

export function createCloudService(options: CloudServiceOptions): CloudHost {
  return new Service(options);
}

class Service implements CloudHost {
  readonly name = 'cloud';
  readonly servedPath = '/files/';
  private readonly client: ServerClient;
  private readonly connection: Connection;
  private readonly session: Session;
  private readonly live: LiveConnection;
  private readonly pulls: Pulls;
  private readonly own: OwnServer | undefined;
  private readonly pages = new Set<Caller>();
  private readonly senders = new Map<string, OutboxSender>();
  private readonly unlisten: () => void;
  private readonly started: Promise<unknown>;
  private isOnline = false;
  private isStarting = true;

  constructor(private readonly options: CloudServiceOptions) {
    const { appPath, database, server, serverProgram = besideTheHost(), keyFolder } = options;
    const log = (message: string, error?: unknown) => this.log(message, error);
    this.client = new ServerClient(
      () => server ?? this.own?.address,
      answered => this.connection.heard(answered),
    );
    this.connection = new Connection(this.client, () => {
      if (!this.connection.reached) this.client.abandon();
      this.follow();
    });
    const kept = new KeptSignIn(appPath, keyFolder);
    this.session = new Session(this.client, kept, server ?? 'own', () => this.sessionChanged(), log);
    this.live = new LiveConnection(this.client, this.session, () => this.canSend);
    this.pulls = new Pulls(this.session, database);
    if (!server)
      this.own = new OwnServer(serverProgram, path.join(appPath, 'cloud'), () => void this.connection.check(), log);
    this.unlisten = database.onOpened(store => this.opened(store));
    const patience = new Promise(done => setTimeout(done, START_PATIENCE).unref());
    this.started = Promise.race([this.start(), patience]);
  }

  get account(): string | undefined {
    return this.session.account?.uid;
  }

  async handle(method: string, args: unknown[], caller: Caller): Promise<unknown> {
    if (!Object.hasOwn(this.handlers, method))
      throw new CloudError(400, 'request/unknown', `The cloud has no call "${method}".`);
    const handler = this.handlers[method as keyof CloudService] as (...args: unknown[]) => Promise<unknown>;
    return handler(caller, ...args);
  }

  released(caller: Caller): void {
    this.pages.delete(caller);
    this.live.unwatch(caller);
  }

  async request(account: string, path: string, request?: ServerRequest): Promise<ServerAnswer> {
    return this.sessionOf(account).send(path, request);
  }

  serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    return serveFile(this.session, request, response);
  }

  async close(): Promise<void> {
    this.unlisten();
    this.connection.close();
    this.live.end();
    for (const sender of this.senders.values()) sender.close();
    this.client.abandon();
    this.client.close();
    await this.own?.close();
  }

  private readonly handlers: Handlers = {
    session: async caller => {
      await this.started;
      this.pages.add(caller);
      return this.state;
    },

    signIn: (_, credentials) => this.session.signIn(ROUTES.signIn, credentials),
    signInAnonymously: () => this.session.signIn(ROUTES.anonymous),
    signUp: (_, credentials) => this.session.signIn(ROUTES.signUp, credentials),
    link: (_, credentials) => this.session.link(credentials),
    checkPassword: async (_, credentials) => {
      await this.session.json(ROUTES.checkPassword, { body: credentials });
    },
    resetPassword: async (_, email) => {
      await this.client.json(ROUTES.resetPassword, { body: { email }, onlyOnce: true });
    },
    updateProfile: (_, profile) => this.session.updateProfile(profile),
    signOut: async () => this.session.signOut(),
    idToken: async (_, account, force) => {
      await this.sessionOf(account).token(force);
      return TOKEN_MARKER;
    },

    get: async (_, account, collection, key) => {
      const body = { collection, key };
      return (await (await this.reader(account)).json<GetAnswer>(ROUTES.get, { body })).document;
    },
    query: async (_, account, query) =>
      (await (await this.reader(account)).json<QueryAnswer>(ROUTES.query, { body: query })).documents,
    status: async (_, account) =>
      (await (await this.reader(account)).json<{ status: Record<string, string> }>(ROUTES.status)).status,
    commit: async (_, account, writes) => ({ sent: await this.commit(account, writes) }),
    watch: async (caller, account, id, target) => {
      this.sessionOf(account);
      this.live.watch(caller, id, target);
    },
    unwatch: async (caller, id) => this.live.unwatch(caller, id),

    pull: async (_, account, query) => {
      this.reachable(account);
      return this.pulls.pull(this.senderOf(account), query);
    },
    lay: async (_, account, collection, records) => {
      this.sessionOf(account);
      return this.pulls.lay(this.senderOf(account), collection, records);
    },

    findFile: async (_, account, file) => {
      const session = await this.reader(account);
      try {
        await (await session.send(locate(file), { method: 'HEAD' })).bytes();
      } catch (error) {
        if (!(error instanceof CloudError) || error.status !== 404) throw error;
        // An answer without a body doesn't tell whether it was the storage that said so.
        await (await getFile(session, file)).bytes();
      }
    },
    storeFile: async (_, account, file, contentType, base64) =>
      this.storeFile(this.reachable(account), file, contentType, Buffer.from(base64, 'base64')),
    deleteFile: async (_, account, file) => {
      const session = this.reachable(account);
      await session.json(locate(file), { method: 'DELETE' });
      await this.mark(session, file, undefined);
    },
    fetchAttachments: async (_, account, files) => {
      const session = await this.reader(account);
      const { store } = this.senderOf(account);
      const waiting = [...files];
      const done: string[] = [];
      const fetchNext = async (): Promise<void> => {
        for (let file = waiting.shift(); file; file = waiting.shift())
          if (await this.fetchAttachment(session, store, file)) done.push(file._id);
      };
      await Promise.all(Array.from({ length: FETCHES_AT_ONCE }, fetchNext));
      return done;
    },

    request: async (_, account, request) => this.rest(account, request),
  };

  private get state(): CloudSession {
    return { user: this.session.account, online: this.isOnline };
  }

  /** The server answers, and answers this account. */
  private get canSend(): boolean {
    return this.connection.reached && !this.session.isEnded;
  }

  private async start(): Promise<void> {
    await this.own?.first;
    await this.connection.check();
    if (this.connection.reached && this.session.account) await this.session.token().catch(() => undefined);
    // Nobody sells yet: an account whose session has ended signs in again.
    if (this.session.isEnded) this.session.signOut();
    this.isStarting = false;
    this.follow();
  }

  private sessionChanged(): void {
    this.emit('session', this.state);
    if (!this.session.isEnded) this.live.end();
    this.follow();
  }

  private follow(): void {
    if (this.isStarting) return;
    this.live.follow();
    if (!this.canSend) return this.announce(false);
    const waiting = [...this.senders.values()].map(sender => sender.flush());
    if (this.isOnline) return;
    // What was written without a network goes first. Until then pages go on as before, and nobody waits at the
    // counter for yesterday's sales.
    void Promise.all(waiting).then(() => this.announce(this.canSend));
  }

  private announce(online: boolean): void {
    if (online === this.isOnline) return;
    this.isOnline = online;
    this.emit(online ? 'online' : 'offline', undefined);
  }

  private emit<Event extends keyof CloudEvents>(event: Event, data: CloudEvents[Event]): void {
    for (const page of this.pages) page.emit(event, data);
  }

  private opened(store: AccountStore): void {
    this.senders.get(store.account)?.close();
    const sender = new OutboxSender(store, {
      isReached: () => this.canSend && this.account === store.account,
      doubt: () => this.connection.heard(false),
      send: entry => this.deliver(store.account, entry),
      refused: (entry, error) => this.refused(entry, error),
      log: (message, error) => this.log(message, error),
    });
    this.senders.set(store.account, sender);
  }

  /** The tokens in force, for the account they belong to and no other. */
  private sessionOf(account: string | undefined): Session {
    if (!account || account !== this.account) throw tokenRefused();
    return this.session;
  }

  private reachable(account: string | undefined): Session {
    const session = this.sessionOf(account);
    if (!this.connection.reached) throw noAnswer();
    return session;
  }

  /** For questions whose answer must know everything written before. */
  private async reader(account: string): Promise<Session> {
    const session = this.reachable(account);
    await this.senders.get(account)?.flush(READER_PATIENCE);
    return session;
  }

  private senderOf(account: string): OutboxSender {
    const sender = this.senders.get(account);
    if (!sender?.store.isOpen) throw new CloudError(410, 'database/closed', 'The account’s database is closed.');
    return sender;
  }

  private async commit(account: string, writes: CloudWrite[]): Promise<boolean> {
    const session = this.sessionOf(account);
    const sender = this.senders.get(account);
    if (sender?.store.isOpen) return sender.write(writes, this.isOnline);
    // Before the account's database is open there is nowhere to wait.
    await session.json<CommitAnswer>(ROUTES.commit, { body: { id: randomUUID(), writes } });
    return true;
  }

  private async deliver(account: string, entry: OutboxEntry): Promise<CommitAnswer | undefined> {
    const session = this.sessionOf(account);
    if (entry.kind === 'commit') {
      const { id, writes } = entry;
      return session.json<CommitAnswer>(ROUTES.commit, { body: { id, writes } });
    }
    await this.storeFile(session, entry, entry.contentType, entry.data);
    return undefined;
  }

  private async storeFile(session: Session, file: FileName, contentType: string, data: Uint8Array): Promise<void> {
    await putFile(session, file, contentType, data);
    await this.mark(session, file, data);
  }

  private async mark(session: Session, { collection, key, name }: FileName, data: Uint8Array | undefined) {
    const write: CloudWrite = { collection, key, kind: 'update', fields: fileMark(name, data) };
    try {
      await session.json(ROUTES.commit, { body: { id: randomUUID(), writes: [write] } });
    } catch (error) {
      // A file without a record has nobody to tell.
      if (!(error instanceof CloudError) || error.status !== 404) throw error;
    }
  }

  private async fetchAttachment(session: Session, store: AccountStore, { _id, name, file }: WantedFile) {
    try {
      const found = await getFile(session, file);
      const type = found.header('content-type') ?? 'application/octet-stream';
      await store.keepFile(_id, name, type, await found.bytes());
      return true;
    } catch (error) {
      if (!(error instanceof CloudError) || error.code !== NO_FILE) throw error;
      await store.markNoFile(_id, name);
      return false;
    }
  }

  private async rest(account: string | undefined, { method, path, body, behindOutbox }: RestRequest): Promise<unknown> {
    const session = this.reachable(account);
    if (behindOutbox) await this.senders.get(session.account!.uid)?.flush(REST_PATIENCE);
    const isSignIn = path === 'user/init';
    const token = await session.token();
    const request: ServerRequest = { method, patience: REST_PATIENCE, token };
    if (method === 'POST') request.body = isSignIn ? { token } : body;
    const target = this.client.locate(`${ROUTES.api}${path}`);
    if (!target.pathname.startsWith(ROUTES.api)) throw new CloudError(404, 'request/unknown', 'No such address.');
    const answer = await this.client.json<unknown>(target.pathname + target.search, request);
    // The access token stays here like the other one.
    return isSignIn ? { ...(answer as object), access_token: TOKEN_MARKER } : answer;
  }

  private refused(entry: OutboxEntry, { status, code, message }: CloudError): void {
    const collections = entry.kind === 'commit' ? entry.writes.map(write => write.collection) : [entry.collection];
    this.log(`The server refused a waiting write (${status} ${code}).`);
    const count = collections.length;
    // One window is enough to report it.
    const [page] = this.pages;
    page?.emit('write-refused', { collections: [...new Set(collections)], count, code, status, message });
  }

  private log(message: string, error?: unknown): void {
    (this.options.log ?? console.warn)(message, error ?? '');
  }
}

const besideTheHost = () => fileURLToPath(new URL('../cloud/index.js', import.meta.url));
