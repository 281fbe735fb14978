import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { ROUTES, type GetAnswer, type QueryAnswer, type StatusAnswer } from '../../contracts/cloud-api';
import { TOKEN_MARKER, type CloudEvents, type CloudService, type CloudSession } from '../../contracts/gateway';
import type { DatabaseService } from '../database';
import type { Caller, HostedService } from '../service';
import type { Access } from './access';
import { Connection } from './connection';
import { fetchAttachments, findFile, serveFile } from './files';
import { KeptSignIn } from './kept-sign-in';
import { LiveConnection } from './live-connection';
import { Outboxes } from './outboxes';
import { OwnServer } from './own-server';
import { lay, pull } from './pulls';
import { REST_PATIENCE, callRestApi } from './rest-calls';
import { CloudError, ServerClient, noAnswer, type ServerAnswer, type ServerRequest } from './server-client';
import { Session } from './session';
import { StockExamination } from './stock-examination';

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
  /** Resolves when the program's own server has started, and at once where it runs none. */
  readonly ownServerRuns: Promise<void>;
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

/** How long a question waits for what was written before it; a long backlog must not stop the pages. */
const READER_PATIENCE = 10_000;
/** How long the first page waits to hear whether the program is online; without a network it must start all the same. */
const START_PATIENCE = 3_000;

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
  private readonly own: OwnServer | undefined;
  private readonly outboxes: Outboxes;
  private readonly pages = new Set<Caller>();
  private readonly started: Promise<unknown>;
  private lastExamination: Promise<unknown> = Promise.resolve();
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
    const historyOf = (account: string) => this.outboxes.historyOf(account);
    this.session = new Session(this.client, kept, server ?? 'own', () => this.sessionChanged(), log, historyOf);
    this.live = new LiveConnection(this.client, this.session, () => this.canSend);
    this.outboxes = new Outboxes(database, this.session, {
      isReached: () => this.isAnswered,
      historyChanged: () => this.follow(),
      doubt: () => this.connection.heard(false),
      refused: (collections, error) => this.refused(collections, error),
      log,
    });
    if (!server)
      this.own = new OwnServer(serverProgram, path.join(appPath, 'cloud'), () => void this.connection.check(), log);
    const patience = new Promise(done => setTimeout(done, START_PATIENCE).unref());
    this.started = Promise.race([this.start(), patience]);
  }

  get ownServerRuns(): Promise<void> {
    return this.own?.running ?? Promise.resolve();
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
    return this.session.accessOf(account).send(path, request);
  }

  serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    return serveFile(this.session.access, request, response);
  }

  async close(): Promise<void> {
    this.connection.close();
    this.live.end();
    this.outboxes.close();
    this.client.abandon();
    this.client.close();
    await this.own?.close();
  }

  /** On a slow computer the first page is there before the program's own server. */
  private async signIn(...request: Parameters<Session['signIn']>) {
    await this.own?.first;
    return this.session.signIn(...request);
  }

  private readonly handlers: Handlers = {
    session: async caller => {
      await this.started;
      this.pages.add(caller);
      return this.state;
    },

    signIn: (_, credentials) => this.signIn(ROUTES.signIn, credentials),
    signInAnonymously: () => this.signIn(ROUTES.anonymous),
    signUp: (_, credentials) => this.signIn(ROUTES.signUp, credentials),
    link: async (caller, credentials) => {
      const { uid, isAnonymous } = this.session.accessOf(this.account).account;
      // Nothing of the demo may arrive after the server has emptied the account.
      await this.outboxes.flush(uid, READER_PATIENCE);
      const linked = await this.session.link(credentials);
      // Its records never went to the server: kept, they would be this till's alone.
      if (isAnonymous) await this.options.database.handle('destroy', [uid], caller);
      return linked;
    },
    checkPassword: async (_, credentials) => {
      await this.session.accessOf(this.account).json(ROUTES.checkPassword, { body: credentials });
    },
    resetPassword: async (_, email) => {
      await this.client.json(ROUTES.resetPassword, { body: { email }, onlyOnce: true });
    },
    updateProfile: (_, profile) => this.session.updateProfile(profile),
    signOut: async () => this.session.signOut(),
    idToken: async (_, account, force) => {
      await this.session.accessOf(account).token(force);
      return TOKEN_MARKER;
    },

    get: async (_, account, collection, key) => {
      const access = await this.reader(account);
      return (await access.json<GetAnswer>(ROUTES.get, { body: { collection, key } })).document;
    },
    query: async (_, account, query) => {
      const access = await this.reader(account);
      return (await access.json<QueryAnswer>(ROUTES.query, { body: query })).documents;
    },
    status: async (_, account) => {
      const access = await this.reader(account);
      return (await access.json<StatusAnswer>(ROUTES.status)).status;
    },
    commit: async (_, account, writes, insists) => {
      const access = this.session.accessOf(account);
      return { sent: await this.outboxes.write(access, writes, this.isOnline, insists === true) };
    },
    watch: async (caller, account, id, target) => {
      this.session.accessOf(account);
      this.live.watch(caller, id, target);
    },
    unwatch: async (caller, id) => this.live.unwatch(caller, id),

    pull: async (_, account, query) => pull(this.reachable(account), this.outboxes.of(account), query),
    lay: async (_, account, collection, records) => {
      this.session.accessOf(account);
      return lay(this.outboxes.of(account), collection, records);
    },

    findFile: async (_, account, file) => findFile(this.reachable(account), file),
    deleteFile: async (_, account, file) => {
      this.session.accessOf(account);
      await this.outboxes.removeFile(account, file);
    },
    fetchAttachments: async (_, account, files) =>
      fetchAttachments(this.reachable(account), this.outboxes.of(account).store, files),

    examineStock: (_, account, branchIds) => {
      // A page that is loaded anew asks again while its pass goes on: side by side, the two would tell everything twice.
      const examination = this.lastExamination.then(async () =>
        new StockExamination(await this.reader(account), this.outboxes.of(account)).run(branchIds),
      );
      this.lastExamination = examination.catch(() => undefined);
      return examination;
    },

    rollback: async (_, account) => (await this.outboxes.of(account).store.history.state()).untold ?? null,
    rollbackTold: (_, account) => this.outboxes.of(account).store.history.change({ untold: undefined }),

    request: async (_, account, request) => {
      const access = this.reachable(account);
      if (request.behindOutbox) await this.outboxes.flush(access.account.uid, REST_PATIENCE);
      return callRestApi(this.client, access, request);
    },
  };

  private get state(): CloudSession {
    return {
      user: this.session.account,
      online: this.isOnline,
      ...(this.session.access?.isEnded && { isEnded: true }),
    };
  }

  /** The server answers, and answers this account. */
  private get isAnswered(): boolean {
    return this.connection.reached && !this.session.access?.isEnded;
  }

  /** And it has all that it has confirmed to this till. */
  private get canSend(): boolean {
    return this.isAnswered && !this.outboxes.historyOf(this.account)?.isBehind;
  }

  private async start(): Promise<void> {
    await this.own?.first;
    await this.connection.check();
    const { access } = this.session;
    if (this.connection.reached) await access?.token().catch(() => undefined);
    // Nobody sells yet: an account whose session has ended signs in again.
    if (access?.isEnded && access === this.session.access) this.session.signOut();
    this.isStarting = false;
    this.follow();
  }

  private sessionChanged(): void {
    // A session that the server has ended goes on here, without the server.
    if (this.session.access?.isEnded) this.emit('session-ended', undefined);
    else {
      this.live.end();
      this.emit('session', this.state);
    }
    this.follow();
  }

  private follow(): void {
    if (this.isStarting) return;
    this.live.follow();
    if (!this.canSend) this.announce(false);
    if (!this.isAnswered) return;
    // What was written without a network goes first. Until then pages go on as before, and nobody waits at the
    // counter for yesterday's sales.
    void this.outboxes.sendAll().then(() => this.announce(this.canSend));
  }

  private announce(online: boolean): void {
    if (online === this.isOnline) return;
    this.isOnline = online;
    this.emit(online ? 'online' : 'offline', undefined);
  }

  private emit<Event extends keyof CloudEvents>(event: Event, data: CloudEvents[Event]): void {
    for (const page of this.pages) page.emit(event, data);
  }

  private reachable(account: string | undefined): Access {
    const access = this.session.accessOf(account);
    if (!this.connection.reached) throw noAnswer();
    return access;
  }

  /** For questions whose answer must know everything written before. */
  private async reader(account: string): Promise<Access> {
    const access = this.reachable(account);
    await this.outboxes.flush(account, READER_PATIENCE);
    return access;
  }

  private refused(collections: string[], { status, code, message }: CloudError): void {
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
