import { createHash, randomBytes, randomInt, timingSafeEqual } from 'node:crypto';
import { EventEmitter } from 'node:events';
import type { CloudAccount, Credentials, ProfileRequest, SignedIn } from '../../contracts/cloud-api';
import { Refusal } from '../refusal';
import { readRecord, type DocumentStore, type Records } from '../store/document-store';
import { Attempts } from './attempts';
import { DEMO_LIFE, DEMO_ROOM } from './demo-accounts';
import { hashPassword, isPassword, type PasswordHash } from './passwords';
import { tokenRefused, type Caller, type TokenKind, type Tokens } from './tokens';

/** The list of all accounts is kept like an account of its own; no person's id is this short. */
const DIRECTORY = 'directory';
const RESET_MINUTES = 60;
const THIS_COMPUTER = ['127.0.0.1', '::1', '::ffff:127.0.0.1'];

type AccountRecord = CloudAccount & {
  password?: PasswordHash;
  createdAt: string;
  /** When a demo account last renewed its token, as a running till does every hour. */
  seenAt?: string;
};
type SessionRecord = { uid: string; secret: string; createdAt: string };
type ResetRecord = { uid: string; expiresAt: string };

/** Sends the address for choosing a new password to the owner of an account. */
export type SendReset = (email: string, code: string) => Promise<void>;

export class Accounts {
  private readonly attempts: Attempts;
  private readonly ended = new EventEmitter<{ ended: [string] }>().setMaxListeners(0);

  constructor(
    private readonly store: DocumentStore,
    private readonly tokens: Tokens,
    private readonly now: () => Date,
    private readonly sendReset?: SendReset,
  ) {
    this.attempts = new Attempts(now);
  }

  async signUp(credentials: Credentials, from: string): Promise<SignedIn> {
    const email = emailOf(credentials);
    this.slowDownCreation(from);
    const password = await newPassword(credentials);
    return this.create({ email, isAnonymous: false }, password);
  }

  async signInAnonymously(from: string): Promise<SignedIn> {
    this.slowDownCreation(from);
    return this.create({ email: null, isAnonymous: true });
  }

  async signIn(credentials: Credentials, from: string): Promise<SignedIn> {
    return this.startSession(await this.proven(credentials, from));
  }

  /**
   * Makes the demo account a registered one, without what was tried out in it. A repeat, after a lost answer, is as good
   * as the first time.
   */
  async link({ account }: Caller, credentials: Credentials, from: string): Promise<CloudAccount> {
    const email = emailOf(credentials);
    const present = await this.account(account);
    if (!present.isAnonymous) {
      if (present.email !== email)
        throw new Refusal(409, 'auth/provider-already-linked', 'This account is registered already.');
      return publicAccount(await this.proven(credentials, from));
    }
    const password = await newPassword(credentials);
    // In this order a refusal takes nothing away, and a sudden end leaves no shop with a demo's records.
    await this.directory(records => refuseTaken(records, email, account));
    await this.store.transaction(account, records => records.clear());
    return this.directory(async records => {
      await claim(records, email, account);
      const linked: AccountRecord = { ...(await readAccount(records, account)), email, isAnonymous: false, password };
      await records.put('accounts', account, linked);
      return publicAccount(linked);
    });
  }

  async checkPassword({ account }: Caller, credentials: Credentials, from: string): Promise<void> {
    const proven = await this.proven(credentials, from);
    if (proven.uid !== account)
      throw new Refusal(400, 'auth/user-mismatch', 'These credentials belong to another account.');
  }

  /** Renews the identity token. The refresh token stays the same: an answer that was lost must not end the session. */
  async refresh(refreshToken: string): Promise<SignedIn> {
    const [session = '', secret = ''] = refreshToken.split('.');
    const account = await this.directory(async records => {
      const found = await records.get<SessionRecord>('sessions', session);
      if (!found || !sameText(found.secret, digest(secret))) throw tokenRefused();
      const account = await readAccount(records, found.uid);
      if (account.isAnonymous)
        await records.put('accounts', account.uid, { ...account, seenAt: this.now().toISOString() });
      return account;
    });
    return this.signedIn(account, session, refreshToken);
  }

  async signOut({ session }: Caller): Promise<void> {
    await this.directory(records => records.remove('sessions', session));
    this.ended.emit('ended', session);
  }

  async updateProfile({ account }: Caller, profile: ProfileRequest): Promise<CloudAccount> {
    return this.directory(async records => {
      const changed: AccountRecord = { ...(await readAccount(records, account)), ...profile };
      await records.put('accounts', account, changed);
      return publicAccount(changed);
    });
  }

  /** The caller behind a token whose session still runs. */
  async identify(token: string, kinds: TokenKind[]): Promise<Caller> {
    const caller = await this.tokens.read(token, kinds);
    const session = await this.directory(records => records.get<SessionRecord>('sessions', caller.session));
    if (session?.uid !== caller.account) throw tokenRefused();
    return caller;
  }

  async isDemo(account: string): Promise<boolean> {
    return (await this.account(account)).isAnonymous;
  }

  async roomOf(account: string): Promise<number> {
    return (await this.isDemo(account)) ? DEMO_ROOM : Infinity;
  }

  /** Removes the demo accounts that nobody has used for long. Their entries go last: what fails is tried again. */
  async removeAbandoned(): Promise<void> {
    const since = new Date(this.now().getTime() - DEMO_LIFE).toISOString();
    const { abandoned, ended } = await this.directory(async records => {
      const demos = await records.find({ collection: 'accounts', where: [['isAnonymous', '==', true]] });
      const unused = demos.map(readRecord<AccountRecord>).filter(demo => (demo.seenAt ?? demo.createdAt) < since);
      const abandoned = new Set(unused.map(({ uid }) => uid));
      const sessions = abandoned.size ? await records.find({ collection: 'sessions' }) : [];
      const ended = sessions.filter(session => abandoned.has(readRecord<SessionRecord>(session).uid));
      for (const { key } of ended) await records.remove('sessions', key);
      return { abandoned, ended };
    });
    for (const { key } of ended) this.ended.emit('ended', key);
    for (const uid of abandoned) {
      await this.store.remove(uid);
      await this.directory(records => records.remove('accounts', uid));
    }
  }

  accessToken(caller: Caller): Promise<{ token: string }> {
    return this.tokens.issue('access', caller);
  }

  /** Calls when a session ends before its tokens do, until the returned function is called. */
  onSessionEnded(listener: (session: string) => void): () => void {
    this.ended.on('ended', listener);
    return () => this.ended.off('ended', listener);
  }

  async requestReset(address: string, from: string): Promise<void> {
    if (!this.sendReset)
      throw new Refusal(
        501,
        'auth/operation-not-allowed',
        'Not available: this server has no mail server to send a password reset with.',
      );
    const email = emailOf({ email: address });
    this.attempts.begin(`reset ${from}`);
    const code = randomBytes(32).toString('base64url');
    await this.directory(async records => {
      const uid = await ownerOf(records, email);
      if (!uid) throw unknownEmail();
      const expiresAt = new Date(this.now().getTime() + RESET_MINUTES * 60_000).toISOString();
      await records.put('resets', digest(code), { uid, expiresAt } satisfies ResetRecord);
    });
    await this.sendReset(email, code);
  }

  /** Sets a new password with a code from the mail. Whoever was signed in with the old one has to sign in again. */
  async reset(code: string, password: string): Promise<void> {
    const hashed = await newPassword({ password });
    const ended = await this.directory(async records => {
      const reset = await records.get<ResetRecord>('resets', digest(code));
      if (!reset || reset.expiresAt < this.now().toISOString())
        throw new Refusal(400, 'auth/invalid-action-code', 'This address has been used already or is too old.');
      const account = await readAccount(records, reset.uid);
      await records.put('accounts', reset.uid, { ...account, password: hashed });
      const removeAll = async (collection: string) => {
        const found = await records.find({ collection, where: [['uid', '==', reset.uid]] });
        for (const { key } of found) await records.remove(collection, key);
        return found;
      };
      await removeAll('resets');
      return removeAll('sessions');
    });
    for (const { key } of ended) this.ended.emit('ended', key);
  }

  private directory<Result>(work: (records: Records) => Promise<Result>): Promise<Result> {
    return this.store.transaction(DIRECTORY, work);
  }

  private account(uid: string): Promise<AccountRecord> {
    return this.directory(records => readAccount(records, uid));
  }

  /** Every account is room and a turn of its own. The server's own computer is no stranger; a proxy names who is. */
  private slowDownCreation(from: string): void {
    if (!THIS_COMPUTER.includes(from)) this.attempts.begin(`create ${from}`);
  }

  private async create(kind: Pick<CloudAccount, 'email' | 'isAnonymous'>, password?: PasswordHash): Promise<SignedIn> {
    const uid = newAccountId();
    const createdAt = this.now().toISOString();
    const account: AccountRecord = { uid, ...kind, displayName: '', photoURL: '', createdAt, password };
    await this.directory(async records => {
      if (account.email) await claim(records, account.email, uid);
      await records.put('accounts', uid, account);
    });
    return this.startSession(account);
  }

  /** The account whose e-mail and password these are. */
  private async proven(credentials: Credentials, from: string): Promise<AccountRecord> {
    const email = emailOf(credentials);
    // Many strangers' wrong guesses must not keep the owner out, so they count for each place on its own.
    const who = `${email} ${from}`;
    this.attempts.begin(who);
    const account = await this.directory(async records => {
      const uid = await ownerOf(records, email);
      return uid === undefined ? undefined : readAccount(records, uid);
    });
    if (!account?.password) throw unknownEmail();
    if (!(await isPassword(String(credentials.password), account.password)))
      throw new Refusal(400, 'auth/wrong-password', 'The password is wrong.');
    this.attempts.succeeded(who);
    return account;
  }

  private async startSession(account: AccountRecord): Promise<SignedIn> {
    const session = randomBytes(16).toString('hex');
    const secret = randomBytes(32).toString('base64url');
    const record: SessionRecord = { uid: account.uid, secret: digest(secret), createdAt: this.now().toISOString() };
    await this.directory(records => records.put('sessions', session, record));
    return this.signedIn(account, session, `${session}.${secret}`);
  }

  private async signedIn(account: AccountRecord, session: string, refreshToken: string): Promise<SignedIn> {
    const { token, expiresAt } = await this.tokens.issue('identity', { account: account.uid, session });
    return { account: publicAccount(account), idToken: token, expiresAt, refreshToken };
  }
}

async function readAccount(records: Records, uid: string): Promise<AccountRecord> {
  const account = await records.get<AccountRecord>('accounts', uid);
  if (!account) throw tokenRefused();
  return account;
}

async function ownerOf(records: Records, email: string): Promise<string | undefined> {
  return (await records.get<{ uid: string }>('emails', email))?.uid;
}

async function refuseTaken(records: Records, email: string, uid: string): Promise<void> {
  const owner = await ownerOf(records, email);
  if (owner !== undefined && owner !== uid)
    throw new Refusal(409, 'auth/email-already-in-use', 'An account with this e-mail address exists already.');
}

async function claim(records: Records, email: string, uid: string): Promise<void> {
  await refuseTaken(records, email, uid);
  await records.put('emails', email, { uid });
}

function publicAccount({ uid, isAnonymous, email, displayName, photoURL }: AccountRecord): CloudAccount {
  return { uid, isAnonymous, email, displayName, photoURL };
}

function emailOf({ email }: Pick<Credentials, 'email'>): string {
  const address = email.trim().toLowerCase();
  if (address.length > 254 || !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address))
    throw new Refusal(400, 'auth/invalid-email', 'This is no e-mail address.');
  return address;
}

async function newPassword({ password }: Pick<Credentials, 'password'>): Promise<PasswordHash> {
  if (password.length < 6 || password.length > 1024)
    throw new Refusal(400, 'auth/weak-password', 'The password must have at least 6 characters.');
  return hashPassword(password);
}

const unknownEmail = () => new Refusal(404, 'auth/user-not-found', 'There is no account with this e-mail address.');

/** Folders are named after account ids, also where case makes no difference: a-z and 0-9 only. */
function newAccountId(): string {
  return Array.from({ length: 28 }, () => randomInt(36).toString(36)).join('');
}

const digest = (secret: string): string => createHash('sha256').update(secret).digest('base64url');

function sameText(one: string, other: string): boolean {
  return one.length === other.length && timingSafeEqual(Buffer.from(one), Buffer.from(other));
}
