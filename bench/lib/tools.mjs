import { build } from 'esbuild';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

export const root = fileURLToPath(new URL('../..', import.meta.url));
const cache = path.join(root, 'node_modules/.cache', `savanto-bench-${process.pid}`);
const made = [cache];
process.on('exit', () => made.forEach(folder => rmSync(folder, { recursive: true, force: true })));

/** Loads a module of the program, such as "host/database/account-database.ts", as the program would run it. */
export async function load(file) {
  const outfile = path.join(cache, file.replace(/\.ts$/, '.mjs'));
  mkdirSync(path.dirname(outfile), { recursive: true });
  const options = { bundle: true, platform: 'node', target: 'node20', format: 'esm', packages: 'external' };
  // The module finds its neighbours where its source lies.
  const define = { 'import.meta.dirname': JSON.stringify(path.dirname(path.join(root, file))) };
  await build({ ...options, entryPoints: [path.join(root, file)], outfile, define, logLevel: 'warning' });
  return import(pathToFileURL(outfile).href);
}

/** A folder that is gone when the bench ends. */
export function temporaryFolder() {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-bench-'));
  made.push(folder);
  return folder;
}

/** How long the work takes, in milliseconds. */
export async function time(work) {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

/** The time that 95 % of the runs stay under. The work gets the number of its run. */
export async function usual(runs, work) {
  const times = [];
  for (let run = 0; run < runs; run++) times.push(await time(() => work(run)));
  return times.sort((one, other) => one - other)[Math.ceil(runs * 0.95) - 1];
}

export const ms = value => `${value < 10 ? value.toFixed(1) : Math.round(value).toLocaleString('en')} ms`;
