import { ROUTES, type CloudAccount, type SignedIn } from '../../contracts/cloud-api';
import { MARK_HEADER, SERVER_BEHIND, type Confirmed } from '../../contracts/history';
import {
  CloudError,
  noAnswer,
  tokenRefused,
  type ServerAnswer,
  type ServerClient,
  type ServerRequest,
} from './server-client';

/** Who remembers how far the account's history had come on the server. */
export interface Witness {
  /** What a request shows. Rejects as a dead line does while the server is behind. */
  mark(): Promise<string>;
  heard(mark: string): Promise<void>;
  keep(mark: string, entries: Confirmed[]): Promise<void>;
  /** The server doesn't know the mark that it was shown. */
  fellBehind(shown: string): void;
}

/**
 * One account's way to the server, from its sign-in to its end. Whoever works for an account keeps hold of its access:
 * when somebody else has signed in meanwhile, the work is refused instead of reaching the wrong account.
 */
export class Access {
  /** The server has ended the session. The shop goes on selling; the next start asks for the password. */
  isEnded = false;
  private isClosed = false;
  private idToken: string | undefined;
  /** When a new identity token is due, by this computer's clock. */
  private renewAt = 0;
  private renewal: Promise<void> | undefined;

  constructor(
    private readonly client: ServerClient,
    public account: CloudAccount,
    public refreshToken: string,
    /** Told when there is something new to keep for the next start. */
    private readonly changed: () => void,
    /** None before the account's database is open, and for a demo account. */
    readonly witness: () => Witness | undefined,
  ) {}

  /** A valid identity token; a new one when forced. */
  async token(forced = false): Promise<string> {
    if (this.isEnded || this.isClosed) throw tokenRefused();
    if (forced || !this.idToken || Date.now() >= this.renewAt)
      await (this.renewal ??= this.renew().finally(() => (this.renewal = undefined)));
    if (this.isClosed || !this.idToken) throw tokenRefused();
    return this.idToken;
  }

  /** A request in the account's name. A token that the server refuses before its time is renewed once. */
  async send(path: string, request: ServerRequest = {}): Promise<ServerAnswer> {
    try {
      return await this.sendAsItIs(path, { ...request, token: await this.token() });
    } catch (error) {
      if (!isTokenRefused(error)) throw error;
      return this.sendAsItIs(path, { ...request, token: await this.token(true) });
    }
  }

  /** With the request's own token. Nothing gets to a server that is behind, or comes from it, but under a mark of its own. */
  async sendAsItIs(path: string, request: ServerRequest): Promise<ServerAnswer> {
    const witness = request.mark === undefined ? this.witness() : undefined;
    if (!witness) return this.client.send(path, request);
    const mark = await witness.mark();
    try {
      const answer = await this.client.send(path, { ...request, mark });
      await witness.heard(answer.header(MARK_HEADER) ?? '');
      return answer;
    } catch (error) {
      if (!(error instanceof CloudError) || error.code !== SERVER_BEHIND) throw error;
      witness.fellBehind(mark);
      throw noAnswer();
    }
  }

  /** Keeps what an answer confirms, should the server lose it. */
  async keep(answer: ServerAnswer, entries: Confirmed[]): Promise<void> {
    const mark = answer.header(MARK_HEADER);
    if (mark) await this.witness()?.keep(mark, entries);
  }

  async json<Answer>(path: string, request: ServerRequest = {}): Promise<Answer> {
    return (await this.send(path, request)).json<Answer>();
  }

  take({ account, idToken, expiresAt, refreshToken }: SignedIn, answer: ServerAnswer): void {
    // The lifetime is counted from the server's own time: this computer's clock may be wrong.
    const now = Date.parse(answer.header('date') ?? '') || Date.now();
    this.renewAt = Date.now() + (Date.parse(expiresAt) - now) * 0.8;
    Object.assign(this, { account, idToken, refreshToken });
    if (!this.isClosed) this.changed();
  }

  /** Nothing of this sign-in is in force from here on. The server hears of it when it can. */
  async close(): Promise<void> {
    const isKnown = this.idToken && Date.now() < this.renewAt;
    this.isClosed = true;
    if (this.isEnded) return;
    if (!isKnown) await this.renew();
    await this.client.json(ROUTES.signOut, { body: {}, token: this.idToken });
  }

  private async renew(): Promise<void> {
    try {
      const answer = await this.client.send(ROUTES.refresh, { body: { refreshToken: this.refreshToken } });
      this.take(await answer.json<SignedIn>(), answer);
    } catch (error) {
      if (isTokenRefused(error) && !this.isClosed) {
        this.isEnded = true;
        this.changed();
      }
      throw error;
    }
  }
}

const isTokenRefused = (error: unknown): boolean => error instanceof CloudError && error.status === 403;
