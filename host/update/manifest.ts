import { createPublicKey, sign, verify, type KeyObject } from 'node:crypto';
import { isVersion } from '../../contracts/release';

/** What the publisher vouches for. */
export interface Manifest {
  version: string;
  /** Of the archive, as are its bytes. */
  sha256: string;
  size: number;
  leastNode: string;
}

/** The feed's index. The manifest travels as a text, so that the very bytes that were signed are checked. */
export function signManifest(fields: Manifest, privateKey: KeyObject): string {
  const manifest = JSON.stringify(fields);
  return JSON.stringify({ manifest, signature: sign(null, Buffer.from(manifest), privateKey).toString('base64') });
}

export function readManifest(index: string, publicKey: string): Manifest {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
  const { manifest, signature } = JSON.parse(index) as { manifest?: unknown; signature?: unknown };
  const isSigned =
    typeof manifest === 'string' &&
    typeof signature === 'string' &&
    verify(null, Buffer.from(manifest), key, Buffer.from(signature, 'base64'));
  if (!isSigned) throw new Error("The release doesn't bear the publisher's signature.");
  const { version, sha256, size, leastNode } = JSON.parse(manifest) as Record<string, unknown>;
  if (!isVersion(version) || !isVersion(leastNode) || typeof sha256 !== 'string' || typeof size !== 'number')
    throw new Error("The release's manifest can't be read.");
  return { version, sha256, size, leastNode };
}

/** The public key as the tills' setting holds it. */
export function publicKeyOf(privateKey: KeyObject): string {
  return createPublicKey(privateKey).export({ format: 'der', type: 'spki' }).toString('base64');
}
