// Tells whether the build in dist/ is older than what it is made from.
import { mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { root } from './setup.mjs';

const SOURCES = ['app', 'host', 'cloud', 'contracts', 'assets', 'angular.json', 'package-lock.json', 'tsconfig.json'];
const STAMP = path.join(root, 'dist', '.built');

export function isStale() {
  const built = statSync(STAMP, { throwIfNoEntry: false })?.mtimeMs;
  return built === undefined || SOURCES.some(source => newest(path.join(root, source)) > built);
}

/** Call with the time at which the build began: what changed meanwhile is built next time. */
export function markBuilt(began) {
  mkdirSync(path.dirname(STAMP), { recursive: true });
  writeFileSync(STAMP, began.toISOString());
}

function newest(file) {
  const found = statSync(file, { throwIfNoEntry: false });
  if (!found) return 0;
  if (!found.isDirectory()) return found.mtimeMs;
  return readdirSync(file).reduce((latest, name) => Math.max(latest, newest(path.join(file, name))), found.mtimeMs);
}
