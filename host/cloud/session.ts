import {
  ROUTES,
  type AccountAnswer,
  type CloudAccount,
  type Credentials,
  type ProfileRequest,
  type SignedIn,
} from '../../contracts/cloud-api';
import type { KeptSignIn, SignIn } from './kept-sign-in';
import { CloudError, tokenRefused, type ServerAnswer, type ServerClient, type ServerRequest } from './server-client';

interface Held extends SignIn {
  idToken?: string;
  /** When a new identity token is due, by this computer's clock. */
  renewAt: number;
  renewal?: Promise<void>;
}

/**
 * Who is signed in, and the tokens that prove it. They are held here and nowhere else; with the end of the session or
 * another account's sign-in they are gone at once, whatever is still under way.
 */
export class Session {
  private held: Held | undefined;

  constructor(
    private readonly client: ServerClient,
    private readonly kept: KeptSignIn,
    /** A lasting name for the server: its own one changes its port at every start. */
    private readonly server: string,
    private readonly changed: () => void,
    private readonly log: (message: string, error?: unknown) => void,
  ) {
    const signIn = kept.read();
    if (signIn?.server === server && !signIn.ended) this.held = { ...signIn, renewAt: 0 };
    else if (signIn) kept.forget();
  }

  get account(): CloudAccount | null {
    return this.held?.account ?? null;
  }

  /** The server has ended the session. The shop goes on selling; the next start asks for the password. */
  get isEnded(): boolean {
    return this.held?.ended === true;
  }

  async signIn(route: string, credentials: Partial<Credentials> = {}): Promise<CloudAccount> {
    const response = await this.client.send(route, { body: credentials, onlyOnce: true });
    const answer = await response.json<SignedIn>();
    this.end();
    this.held = { server: this.server, account: answer.account, refreshToken: answer.refreshToken, renewAt: 0 };
    this.take(this.held, answer, response);
    this.changed();
    return answer.account;
  }

  async link(credentials: Credentials): Promise<CloudAccount> {
    return this.update(ROUTES.link, credentials);
  }

  updateProfile(profile: ProfileRequest): Promise<CloudAccount> {
    return this.update(ROUTES.profile, profile);
  }

  signOut(): void {
    if (!this.held) return;
    this.end();
    this.changed();
  }

  /** A valid identity token; a new one when forced. */
  async token(forced = false): Promise<string> {
    const { held } = this;
    if (!held || held.ended) throw tokenRefused();
    if (forced || !held.idToken || Date.now() >= held.renewAt)
      await (held.renewal ??= this.renew(held).finally(() => (held.renewal = undefined)));
    if (held !== this.held || !held.idToken) throw tokenRefused();
    return held.idToken;
  }

  /** A request in the account's name. A token that the server refuses before its time is renewed once. */
  async send(path: string, request: ServerRequest = {}): Promise<ServerAnswer> {
    try {
      return await this.client.send(path, { ...request, token: await this.token() });
    } catch (error) {
      if (!isTokenRefused(error) || this.isEnded) throw error;
      return this.client.send(path, { ...request, token: await this.token(true) });
    }
  }

  async json<Answer>(path: string, request: ServerRequest = {}): Promise<Answer> {
    return (await this.send(path, request)).json<Answer>();
  }

  private async update(route: string, body: unknown): Promise<CloudAccount> {
    const { held } = this;
    const { account } = await this.json<AccountAnswer>(route, { body });
    if (held && held === this.held) {
      held.account = account;
      this.keep(held);
    }
    return account;
  }

  private async renew(held: Held): Promise<void> {
    try {
      const answer = await this.client.send(ROUTES.refresh, { body: { refreshToken: held.refreshToken } });
      this.take(held, await answer.json<SignedIn>(), answer);
    } catch (error) {
      if (!isTokenRefused(error)) throw error;
      held.ended = true;
      held.idToken = undefined;
      if (held !== this.held) throw error;
      this.keep(held);
      this.changed();
      throw error;
    }
  }

  private take(held: Held, { account, idToken, expiresAt, refreshToken }: SignedIn, answer: ServerAnswer): void {
    // The lifetime is counted from the server's own time: this computer's clock may be wrong.
    const now = Date.parse(answer.header('date') ?? '') || Date.now();
    const renewAt = Date.now() + (Date.parse(expiresAt) - now) * 0.8;
    Object.assign(held, { account, idToken, refreshToken, renewAt });
    if (held === this.held) this.keep(held);
  }

  private keep({ server, account, refreshToken, ended }: Held): void {
    try {
      this.kept.write({ server, account, refreshToken, ended });
    } catch (error) {
      this.log('The sign-in could not be kept for the next start.', error);
    }
  }

  private end(): void {
    const { held } = this;
    this.held = undefined;
    this.kept.forget();
    // Without a network the server never hears of it; the tokens are gone from here all the same.
    if (held && !held.ended) this.revoke(held).catch(() => undefined);
  }

  private async revoke(held: Held): Promise<void> {
    if (!held.idToken || Date.now() >= held.renewAt) await this.renew(held);
    await this.client.json(ROUTES.signOut, { body: {}, token: held.idToken });
  }
}

export const isTokenRefused = (error: unknown): boolean => error instanceof CloudError && error.status === 403;
