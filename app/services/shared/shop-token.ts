import type { AuthServices } from '../../platform/auth';
import { statusOf } from './failures';

/**
 * Whether the REST API may be asked: false when nobody is signed in, for the demo account, which never reaches it, and
 * without a token. Rejects when no token can be had. The token itself stays with the host.
 */
export async function hasShopToken(auth: AuthServices, isForced = false): Promise<boolean> {
  return !!auth.user && !auth.user.isAnonymous && hasToken(auth, isForced);
}

/** The same for any account; rejects when nobody is signed in. */
export async function hasToken({ user }: AuthServices, isForced = false): Promise<boolean> {
  if (!user) throw new Error('Nobody is signed in.');
  return !!(await user.getIdToken(isForced));
}

/** Does work that the server may refuse for an old token, with a fresh one if need be. */
export async function withFreshToken<Result>(work: (isForced: boolean) => Promise<Result>): Promise<Result> {
  try {
    return await work(false);
  } catch (error) {
    if (statusOf(error) !== 403) throw error;
    return work(true);
  }
}
