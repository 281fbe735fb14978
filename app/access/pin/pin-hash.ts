// Four digits are quickly tried out by whoever has the records, so the hash is made slow; a till still checks one
// in a tenth of a second.
const SCHEME = 'pbkdf2-sha256';
const ROUNDS = 200_000;
const SALT_BYTES = 16;
const KEY_BYTES = 32;

/** The stored form of a PIN: scheme, rounds, salt and key, joined by "$". Every call draws a fresh salt. */
export async function hashPin(digits: string): Promise<string> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
  const key = await derive(digits, salt, ROUNDS);
  return [SCHEME, ROUNDS, toBase64(salt), toBase64(key)].join('$');
}

/**
 * Whether the digits are the stored PIN. Without digits or without a stored PIN there is nothing to agree on: false,
 * never "anything goes".
 */
export async function verifyPin(digits: string, stored: string | null | undefined): Promise<boolean> {
  if (!digits || !stored) return false;
  if (isPlainPin(stored)) return digits === stored;
  const [scheme, rounds, salt, key] = stored.split('$');
  if (scheme !== SCHEME || !/^[1-9]\d{0,7}$/.test(rounds ?? '') || !salt || !key) return false;
  try {
    return sameBytes(await derive(digits, fromBase64(salt), Number(rounds)), fromBase64(key));
  } catch {
    // Not a hash that was ever written here.
    return false;
  }
}

/** A PIN from before they were hashed. */
export function isPlainPin(stored: string | null | undefined): boolean {
  return /^\d{4}$/.test(stored ?? '');
}

async function derive(digits: string, salt: Uint8Array<ArrayBuffer>, iterations: number): Promise<Uint8Array> {
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(digits), 'PBKDF2', false, ['deriveBits']);
  const parameters = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations };
  return new Uint8Array(await crypto.subtle.deriveBits(parameters, key, KEY_BYTES * 8));
}

/** Takes the same time wherever the first difference is. */
function sameBytes(one: Uint8Array, other: Uint8Array): boolean {
  if (one.length !== other.length) return false;
  return one.reduce((difference, byte, index) => difference | (byte ^ (other[index] ?? 0)), 0) === 0;
}

const toBase64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes));
const fromBase64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0));
