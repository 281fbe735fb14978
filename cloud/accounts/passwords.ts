import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from '../refusal';

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** How slow a guess is. It is kept with each hash, so that it can grow later. */
const COST = { N: 2 ** 15, r: 8, p: 1 };
const LENGTH = 32;

export interface PasswordHash {
  salt: string;
  hash: string;
  N: number;
  r: number;
  p: number;
}

export async function hashPassword(password: string): Promise<PasswordHash> {
  const salt = randomBytes(16);
  const hash = await digest(password, salt, COST);
  return { salt: salt.toString('base64'), hash: hash.toString('base64'), ...COST };
}

export async function isPassword(password: string, { salt, hash, N, r, p }: PasswordHash): Promise<boolean> {
  const given = await digest(password, Buffer.from(salt, 'base64'), { N, r, p });
  return timingSafeEqual(given, Buffer.from(hash, 'base64'));
}

/**
 * Hashes made at the same time. Every request needs one of the same four threads to have its token checked: without a
 * limit, a crowd of strangers at the door would stop the work of all who are signed in.
 */
const AT_ONCE = 2;
const MOST_WAITING = 50;
let running = 0;
const waiting: (() => void)[] = [];

async function digest(password: string, salt: Buffer, cost: typeof COST): Promise<Buffer> {
  if (running < AT_ONCE) running++;
  else if (waiting.length < MOST_WAITING) await new Promise<void>(go => waiting.push(go));
  else throw new Refusal(429, 'auth/too-many-requests', 'Too many people are signing in. Please try again soon.');
  try {
    return await derive(password.normalize('NFKC'), salt, LENGTH, { ...cost, maxmem: 256 * cost.N * cost.r });
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}
