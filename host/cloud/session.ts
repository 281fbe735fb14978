import {
  ROUTES,
  type AccountAnswer,
  type CloudAccount,
  type Credentials,
  type ProfileRequest,
  type SignedIn,
} from '../../contracts/cloud-api';
import { Access, type Witness } from './access';
import type { KeptSignIn } from './kept-sign-in';
import { tokenRefused, type ServerClient } from './server-client';

/**
 * Who is signed in. The tokens are held here and nowhere else; with a sign-out or another account's sign-in they are
 * gone at once.
 */
export class Session {
  access: Access | undefined;

  constructor(
    private readonly client: ServerClient,
    private readonly kept: KeptSignIn,
    /** A lasting name for the server: the own one changes its port at every start. */
    private readonly server: string,
    /** Told when somebody has signed in or out, and when the server has ended the session. */
    private readonly changed: () => void,
    private readonly log: (message: string, error?: unknown) => void,
    private readonly witnessOf: (account: string) => Witness | undefined,
  ) {
    const signIn = kept.read();
    if (signIn?.server === server && !signIn.ended) this.access = this.open(signIn.account, signIn.refreshToken);
    else if (signIn) kept.forget();
  }

  get account(): CloudAccount | null {
    return this.access?.account ?? null;
  }

  /** The access of the account that is signed in, and of no other. */
  accessOf(account: string | undefined): Access {
    if (!this.access || this.access.account.uid !== account) throw tokenRefused();
    return this.access;
  }

  async signIn(route: string, credentials: Partial<Credentials> = {}): Promise<CloudAccount> {
    const answer = await this.client.send(route, { body: credentials, onlyOnce: true });
    const signedIn = await answer.json<SignedIn>();
    this.end();
    this.access = this.open(signedIn.account, signedIn.refreshToken);
    this.access.take(signedIn, answer);
    this.changed();
    return signedIn.account;
  }

  signOut(): void {
    if (!this.access) return;
    this.end();
    this.changed();
  }

  link(credentials: Credentials): Promise<CloudAccount> {
    return this.update(ROUTES.link, credentials);
  }

  updateProfile(profile: ProfileRequest): Promise<CloudAccount> {
    return this.update(ROUTES.profile, profile);
  }

  private open(account: CloudAccount, refreshToken: string): Access {
    const changed = () => {
      if (access !== this.access) return;
      this.keep(access);
      if (access.isEnded) this.changed();
    };
    const access: Access = new Access(this.client, account, refreshToken, changed, () => this.witnessOf(account.uid));
    return access;
  }

  private async update(route: string, body: unknown): Promise<CloudAccount> {
    const { access } = this;
    if (!access) throw tokenRefused();
    const { account } = await access.json<AccountAnswer>(route, { body });
    access.account = account;
    if (access === this.access) this.keep(access);
    return account;
  }

  private keep({ account, refreshToken, isEnded }: Access): void {
    try {
      this.kept.write({ server: this.server, account, refreshToken, ended: isEnded });
    } catch (error) {
      this.log('The sign-in could not be kept for the next start.', error);
    }
  }

  private end(): void {
    const { access } = this;
    this.access = undefined;
    this.kept.forget();
    // Without a network the server never hears of it; the tokens are gone from here all the same.
    access?.close().catch(() => undefined);
  }
}
