import { randomBytes } from 'node:crypto';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { SignJWT, errors, jwtVerify } from 'jose';
import { Refusal } from '../refusal';

export type TokenKind = 'identity' | 'access';

/** Whose request it is, and the sign-in it belongs to. */
export interface Caller {
  account: string;
  session: string;
}

/** The REST access token is fetched once a start and a till runs for weeks; it ends with its session in any case. */
const LIFETIME: Record<TokenKind, number> = { identity: 60 * 60, access: 30 * 24 * 60 * 60 };

export const tokenRefused = () =>
  new Refusal(403, 'auth/token-refused', 'The token has expired or was refused. Please sign in again.');

export class Tokens {
  constructor(
    private readonly key: Uint8Array,
    private readonly now: () => Date,
  ) {}

  async issue(kind: TokenKind, { account, session }: Caller): Promise<{ token: string; expiresAt: string }> {
    const issued = Math.floor(this.now().getTime() / 1000);
    const expires = issued + LIFETIME[kind];
    const token = await new SignJWT({ sid: session })
      .setProtectedHeader({ alg: 'HS256' })
      .setSubject(account)
      .setAudience(kind)
      .setIssuedAt(issued)
      .setExpirationTime(expires)
      .sign(this.key);
    return { token, expiresAt: new Date(expires * 1000).toISOString() };
  }

  async read(token: string, kinds: TokenKind[]): Promise<Caller> {
    try {
      const options = { algorithms: ['HS256'], audience: kinds, currentDate: this.now() };
      const { payload } = await jwtVerify(token, this.key, options);
      return { account: String(payload.sub), session: String(payload['sid']) };
    } catch (error) {
      // A fault of the server must not sign anybody out.
      if (!(error instanceof errors.JOSEError)) throw error;
      throw tokenRefused();
    }
  }
}

/** The key that signs the tokens, made at the server's first start. */
export function signingKey(file: string): Uint8Array {
  try {
    return readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    const key = randomBytes(32);
    // Renamed when complete, so that a sudden end leaves no half a key behind.
    writeFileSync(`${file}.new`, key, { mode: 0o600, flush: true });
    renameSync(`${file}.new`, file);
    return key;
  }
}
