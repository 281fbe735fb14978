// The publisher's side: `npm run release`.
import { createHash, createPrivateKey, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { archiveName, FEED_INDEX, isHigher, isVersion } from '../../contracts/release';
import { replaceFile } from '../replace-file';
import { publicKeyOf, readManifest, signManifest, type Manifest } from './manifest';
import { BUILT_FOLDERS, LOCK_FILE, PACKAGE_FILE, packageOf } from './program';

/** Writes the private key, never over another one, and gives the public key. */
export function makeKeyPair(keyFile: string): string {
  const { privateKey } = generateKeyPairSync('ed25519');
  // With `wx` the write throws when the file exists, so an older key stays untouched; the mode
  // lets only its owner read the new one.
  writeFileSync(keyFile, privateKey.export({ format: 'pem', type: 'pkcs8' }), { flag: 'wx', mode: 0o600 });
  return publicKeyOf(privateKey);
}

/** Packs the built program into the feed's folder and signs it. */
export async function publish(program: string, feed: string, keyFile: string): Promise<Manifest> {
  const key = createPrivateKey(readFileSync(keyFile));
  const { version, engines } = packageOf(program);
  if (!isVersion(version)) throw new Error(`A version is three numbers, such as 1.2.0; "${version}" is none.`);
  const latest = latestOf(feed, key);
  // An empty feed takes any version. Otherwise the same number is refused like a lower one.
  if (latest && !isHigher(version, latest))
    throw new Error(`The feed has ${latest} already. Raise the version in ${PACKAGE_FILE}.`);

  const archive = await pack(program);
  // Takes the first three runs of digits and fills up with zeros: ">=999.1" becomes 999.1.0, and a
  // package without engines gets 0.0.0.
  const [major = '0', minor = '0', patch = '0'] = engines?.node?.match(/\d+/g) ?? [];
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const manifest = { version, sha256, size: archive.length, leastNode: `${major}.${minor}.${patch}` };
  mkdirSync(feed, { recursive: true });
  // The index last: a till that asks meanwhile finds the release before.
  writeFileSync(path.join(feed, archiveName(version)), archive);
  replaceFile(path.join(feed, FEED_INDEX), signManifest(manifest, key), 0o644);
  return manifest;
}

function latestOf(feed: string, key: KeyObject): string | undefined {
  const index = path.join(feed, FEED_INDEX);
  if (!existsSync(index)) return undefined;
  try {
    // Reading the index with the public half of this very key shows whether the same key signed
    // it.
    return readManifest(readFileSync(index, 'utf8'), publicKeyOf(key)).version;
  } catch (error) {
    throw new Error(`${index} was not signed with this key: its tills would refuse the release.`, { cause: error });
  }
}

/**
 * Gives the whole archive in memory, since publish() needs its hash and length before it writes
 * anything. Entries are named relative to the program's folder.
 */
function pack(program: string): Promise<Buffer> {
  const built = BUILT_FOLDERS.flatMap(folder =>
    readdirSync(path.join(program, folder), { recursive: true, encoding: 'utf8' }).map(name => path.join(folder, name)),
  );
  const zip = new ZipFile();
  for (const name of [PACKAGE_FILE, LOCK_FILE, ...built]) {
    const file = path.join(program, name);
    // The recursive listing names folders too, and those can't be read as files. Source maps stay
    // out of the release.
    if (!name.endsWith('.map') && statSync(file).isFile()) zip.addBuffer(readFileSync(file), name);
  }
  // Without end() the output stream would never finish, and buffer() would wait forever.
  zip.end();
  return buffer(zip.outputStream);
}
