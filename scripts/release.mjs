// Builds, packs and signs a release of the version that package.json names, or makes the key for it.
import { parseArgs } from 'node:util';
import { root, setUp } from './setup.mjs';

const USAGE = `npm run release -- --new-key FILE            makes the key pair, once
npm run release -- --key FILE --feed FOLDER  puts a signed release into the feed's folder`;

try {
  const text = { type: 'string' };
  const options = { 'new-key': text, key: text, feed: text };
  const { 'new-key': newKey, key, feed } = parseArgs({ options }).values;
  // --new-key stands alone, while a release needs both --key and --feed; any other mix prints the
  // usage and exits with 1.
  if (newKey ? key || feed : !key || !feed) throw new Error(USAGE);

  setUp();
  // Imported only after setUp, because build.mjs loads esbuild, which a fresh machine does not
  // have yet.
  const { buildPages, buildPrograms } = await import('./build.mjs');
  await buildPrograms();
  // This module is itself built by the line before, so it cannot be imported at the top.
  const { makeKeyPair, publish } = await import('../dist/publish.js');
  if (newKey) {
    const publicKey = makeKeyPair(newKey);
    console.log(`Keep ${newKey} secret and safe. Every till needs:\nSAVANTO_UPDATE_KEY=${publicKey}`);
  } else {
    // A new key needs no pages, so only a release builds them.
    await buildPages();
    const { version, size } = await publish(root, feed, key);
    console.log(`Savanto ${version} (${(size / 1e6).toFixed(1)} MB) is signed and lies in ${feed}.`);
  }
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
